#pragma once

#include "kit/conference/messages/Shapes.h"

// The session of one module. Requests go to its server id or root server id, answers to the id that
// the user has in the session.

struct CVmSvrSessRegistRqst {
    static constexpr uint16_t type = 1011;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t rootSvrId = 0;
};

struct CVmSvrSessRegisterRspn {
    static constexpr uint16_t type = 1012;
    NodeId srcId{};
    uint32_t channel = 0; // the user's id in the room
    NodeId userId{};      // his id in the session
    uint32_t groupId = 0; // the session's server id from now on
    uint32_t value = 0;
    uint16_t sessionType = 0;
    int32_t result = 0; // 9 is a success too
    ResourceList resources{};
};

struct CVmSvrSessUnRegisterRqst {
    static constexpr uint16_t type = 1013;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t rootSvrId = 0;
    int32_t reason = 0;
};

struct CVmSvrSessUnRegisterRspn {
    static constexpr uint16_t type = 1014;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    int32_t reason = 0;
};

using CVmSvrSessAppData = RoutedAppData<1015>; // channel: the destination
using CVmSvrSessUpdateResourceRqst = ResourceUpdates<1016>;
using CVmSvrSessUpdateResourceRspn = ResourceUpdates<1017>;

struct CVmSvrQueryUserIdRqst {
    static constexpr uint16_t type = 1018;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId nodeId{};
};

struct CVmSvrQueryUserIdRspn {
    static constexpr uint16_t type = 1019;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId nodeId{};
    NodeId userId{};
};

struct CVmSvrSessionVideoSubChangNotify {
    static constexpr uint16_t type = 1030;
    uint32_t videoChannel = 0;
    uint32_t channel = 0;
    bool subscribed = false;
};

using CVmSvrSessToken_Rqst = TokenRequest<1040>;

struct CVmSvrSessToken_Rspn {
    static constexpr uint16_t type = 1041;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId requesterId{};
    uint32_t value = 0;
    std::string tokenName{};
    std::string desc{};
    bool setOrRemove = false;
    int32_t result = 0;

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.requesterId, m.value, m.tokenName, m.desc,
           trueIfOne<uint32_t>(m.setOrRemove), m.result);
    }
};

using CVmSvrSessTokenListNotify = TokenList<1042>;
using CVmSvrSessUserData_Rqst = UserData<1043>;
using CVmSvrSessUserData_Rspn = UserData<1044>;
using CVmSvrSessUserDataListNotify = UserDataList<1045>;

struct CVmSvrSpeakerChannNumNotify {
    static constexpr uint16_t type = 1221;
    NodeId srcId{};
    uint32_t channel = 0;
    uint16_t value = 0;
    uint16_t speakerChannels = 0;
};
