#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>

/// A real web server on free ports of its own. It serves the files of `folder`, "/moved/x" leads to
/// "/x", "/list/" is sent in chunks and "/count" says how many requests its connection has brought.
/// The certificate is good for 127.0.0.1 only, and trusted by this process.
class Nginx {
public:
    Nginx();
    ~Nginx();

    std::string url(const std::string& path) const;
    std::string secureUrl(const std::string& path, const std::string& host = "127.0.0.1") const;

    std::filesystem::path folder;

private:
    /// A free port that is kept from everybody but the server.
    struct Port {
        Port();
        ~Port();
        int socket;
        uint16_t number;
    };

    Port plain_, secure_;
    pid_t process_ = -1;
};
