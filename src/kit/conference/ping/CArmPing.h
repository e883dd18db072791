#pragma once

#include <memory>

#include "kit/conference/ping/CPingTransport.h"

/// Asks the load balancer (ALB) once which conference server to use: over HTTP when its address is
/// a web address, otherwise over TP. Where the answer offers several, the fastest is reported.
class CArmPing final : private IIDCCheckResult {
public:
    CArmPing(std::string address, std::string backupAddress, IArmPingSink* sink);
    ~CArmPing() override;

    /// For a failover: the server in use competes with those of the answer.
    void SetCurrentServer(std::string server) { currentServer_ = std::move(server); }

    /// Sends the request until it is answered, also when the first attempt fails.
    int BuildRequest(const PingRequest& request);
    /// Ends the asking; with `all`, the timing of servers too.
    void Stop(bool all);

    // For the transports, which may be deleted in the call.
    void HandleResponse(PingResult answer, const std::string& otherServers);
    void HandlePingInfo(const std::string& xml);

private:
    void OnIDCResult(std::string label, uint32_t ipOwner, uint32_t time) override;
    void Report(PingResult result);

    const std::string address_;
    const std::string backupAddress_;
    IArmPingSink* const sink_;
    bool requested_ = false;
    std::string confId_;
    std::string currentServer_;
    std::unique_ptr<CPingTransport> transport_;
    std::unique_ptr<CCheckIDC> probe_;
    std::vector<PingResult> candidates_;
};
