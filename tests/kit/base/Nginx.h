#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>

/// A real web server on free ports of its own. It serves the files of `folder`, "/moved/x" leads to
/// "/x" and "/list/" is sent in chunks. The certificate is good for 127.0.0.1 only, and trusted by
/// this process.
class Nginx {
public:
    Nginx();
    ~Nginx();

    static bool isInstalled();
    bool isRunning() const { return process_ > 0; }

    std::string url(const std::string& path) const;
    std::string secureUrl(const std::string& path, const std::string& host = "127.0.0.1") const;

    std::filesystem::path folder;

private:
    uint16_t port_ = 0;
    uint16_t securePort_ = 0;
    pid_t process_ = -1;
};
