#pragma once

#include <string>
#include <vector>

#include "kit/conference/messages/Ids.h"
#include "kit/conference/ping/CCheckIDC.h"

/// What the load balancer is asked.
struct PingRequest {
    uint64_t siteId = 0;
    std::string confId{};
    std::string confName{};
    std::string confPassword{};
    std::string mainIdc{};
    uint32_t serviceType = 0;
    UserId userId{};
    std::string idc{}; // "5": any host of that IDC; "5_9": any but host 9; "5+9": host 9
    uint32_t siteSeats = 0;
    uint32_t ipOwner = 0;
    uint32_t startTime = 0;
    uint32_t endTime = 0;
    bool host = false;
    bool failover = false;
};

struct PingResult {
    int result = RESULT_OK;
    std::string connectServer{};
    std::string topServer{};
    uint32_t ipOwner = 0;
    std::string idcId{};
    std::string hostId{};
    std::string setting{};
};

/// Hears once from a ping, which it may delete in the call.
class IArmPingSink {
public:
    virtual ~IArmPingSink() = default;

    virtual void OnPingResult(PingResult result) = 0;
    /// The load balancer wants these data centres timed before it is asked again.
    virtual void OnPingInfo(std::vector<IdcInfo> idcs) = 0;
};
