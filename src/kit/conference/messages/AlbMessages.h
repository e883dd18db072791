/*
 * Gives the shape of the requests and answers that lead a client to its server. Each fields
 * function passes the members in wire order, and an extended message passes those of its base
 * before its own. AlbFamily gathers them under a header with a 16-bit type.
 */
#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Ids.h"

// Asking the load balancer for a conference server, over TP.

struct CAlbUserPingRequest {
    static constexpr uint16_t type = 13569;
    uint64_t siteId = 0;
    std::string confId{};
    std::string confName{};
    std::string confPassword{};
    uint32_t serviceType = 0;
    UserId userId{};
    std::string idc{};
    uint32_t ipOwner = 0;
    bool failover = false;

    // Two numbers are narrower on the wire than in memory: serviceType has to fit 16 bits and
    // ipOwner 8.
    static void fields(auto& m, auto&& io) {
        io(m.siteId, m.confId, m.confName, m.confPassword, as<uint16_t>(m.serviceType), m.userId,
           m.idc, as<uint8_t>(m.ipOwner), m.failover);
    }
};

struct CAlbUserPingCreateRequest : CAlbUserPingRequest {
    // One layout serves both numbers, so the number is a member here and hides the constant of the
    // base.
    static constexpr uint16_t types[] = {13570, 13575};
    uint16_t type = 13575;
    std::string mainIdc{};
    uint32_t siteSeats = 0;
    uint32_t startTime = 0; // seconds since 1970
    uint32_t endTime = 0;
    bool host = false;

    static void fields(auto& m, auto&& io) {
        CAlbUserPingRequest::fields(m, io);
        io(m.mainIdc, m.siteSeats, m.startTime, m.endTime, m.host);
    }
};

struct CAlbPingResponse {
    static constexpr uint16_t type = 13571;
    int32_t result = 0;
    std::string connectServer{};
    std::string topServer{};

    static void fields(auto& m, auto&& io) {
        io(m.result);
        // The result has to pass first, since it decides whether the addresses follow.
        if (m.result == 0) io(m.connectServer, m.topServer);
    }
};

struct CAlbPingResponseEx : CAlbPingResponse {
    static constexpr uint16_t types[] = {13572, 13577, 13578};
    uint16_t type = 13578;
    uint16_t ipOwner = 0;
    std::string idcId{};
    std::string setting{};
    std::string hostId{};
    std::string otherServers{};

    // The type decides the length: 13572 ends after idcId, 13577 adds setting, and 13578 adds
    // hostId and otherServers as well. It must therefore be set before the fields are passed.
    static void fields(auto& m, auto&& io) {
        CAlbPingResponse::fields(m, io);
        io(m.ipOwner, m.idcId);
        if (m.type >= 13577) io(m.setting);
        if (m.type == 13578) io(m.hostId, m.otherServers);
    }
};

/// The data centres that are to be timed first, as XML.
struct CAlbPingInfo {
    static constexpr uint16_t type = 13573;
    std::string text{};
};

struct AlbFamily {
    using Header = WireHeader<uint16_t>;
    using Members = WireMembers<CAlbUserPingRequest, CAlbUserPingCreateRequest, CAlbPingResponse,
                                CAlbPingResponseEx, CAlbPingInfo>;
    static constexpr WireRules rules{.factory = "CAlbPingBase::Decode"};
};

extern template class WirePdu<AlbFamily>;
using CAlbPingBase = WirePdu<AlbFamily>;
