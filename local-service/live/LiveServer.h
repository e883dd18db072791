#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kit/base/thread/CThreadWrapper.h"
#include "kit/conference/messages/Records.h"
#include "local-service/live/Troubles.h"

namespace local {

/// The servers behind a live class, on free ports of 127.0.0.2: load balancer, conference server,
/// upload node and red packets. A conference of any id opens with its first join, has the sessions
/// of all modules, and lasts until its organizer closes it.
///
/// They run on the kits' network thread; the kits are started if need be. Any thread may call.
class LiveServer {
public:
    using Step = live::Step;
    using Manner = live::Manner;

    LiveServer();
    ~LiveServer();
    bool isListening() const;

    std::string albUrl() const;        // the load balancer by HTTP; any path below it is a probe
    std::string albAddress() const;    // the same by TP
    std::string serverAddress() const; // the conference server, by TCP and UDP
    std::string uploadUrl() const;
    std::string hongbaoUrl() const;

    /// The element "conf" that the load balancer hands out, for all conferences.
    void setSettings(const std::string& xml);
    /// They stand in the roster, each once, and do nothing by themselves.
    void addVisitors(const std::string& confId, const std::vector<MeetingUserInfo>& users);
    /// A message of the chat module, from that member to all.
    void chatAs(const std::string& confId, UserId user, const std::string& xml);
    /// As its organizer would.
    void close(const std::string& confId);

    // What happens next, for tests
    void refuse(Step step, int result);
    void stall(Step step);
    void recover();
    void drop(UserId user); // his connections
    void dropAll();
    /// Another conference server takes over, at another port, and knows nothing of the classes.
    void failOver();
    void serveBlocksByHttp();
    void imitate(Manner manner); // before anybody is there

    // What has happened
    std::vector<MeetingUserInfo> roster(const std::string& confId) const;
    int acceptedConnections() const;                     // by the present conference server
    std::string uploaded(const std::string& name) const; // empty when it wasn't

private:
    class Servers;

    template <class Work>
    auto there(Work work) const;

    CSmartPointerT<CThreadWrapper> thread_;
    std::unique_ptr<Servers> servers_;
};

} // namespace local
