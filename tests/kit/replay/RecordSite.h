#pragma once

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <vector>

class CTcpAcceptor;

/// Serves the sample records as "/NAME/FILE", with ranges and dates, and from several machines:
/// they have ETags of their own. It runs on the network thread of the kits, so the held clock waits
/// for it.
class RecordSite {
public:
    struct Trouble {
        int status = 0;
        bool ignoresRanges = false;
        bool refusesRanges = false;
        bool noLength = false;
        bool noDate = false;
        bool noVersion = false;
        bool busyBetween = false;           // every other request finds the server busy
        size_t cutAt = std::string::npos;   // bytes of the body before the connection closes
        size_t stallAt = std::string::npos; // the same before it falls silent
        int times = -1;                     // for so many requests
    };
    struct Request {
        std::string path;
        uint64_t from = 0;
        std::string body;
    };

    RecordSite();
    ~RecordSite();

    std::string url(const std::string& path) const;
    /// In place of the file. Several answers are given one after the other.
    void answer(const std::string& path, std::vector<std::string> bodies);
    void trouble(const std::string& path, const Trouble& trouble);
    /// Connections are lost, and new ones too, until the network is whole again.
    void breakConnections(bool broken);
    std::vector<Request> requests(const std::string& path);

private:
    class Connection;

    void run(const std::function<void()>& work);

    uint16_t port_ = 0;
    bool broken_ = false;
    bool isBusy_ = false;
    std::unique_ptr<CTcpAcceptor> acceptor_;
    std::list<Connection> connections_;
    std::map<std::string, std::vector<std::string>> answers_;
    std::map<std::string, Trouble> troubles_;
    std::vector<Request> requests_;
};
