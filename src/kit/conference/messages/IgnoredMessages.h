#pragma once

#include "kit/conference/messages/ConferenceMessages.h"

// Messages about conferences and sessions that a client can read and has no use for. Only the
// servers know what their values mean.

struct CVmSvrBindDataChannRqstEx : CVmSvrBindDataChannRqst {
    static constexpr uint16_t type = 121;
    uint8_t value = 0;

    static void fields(auto& m, auto&& io) {
        CVmSvrBindDataChannRqst::fields(m, io);
        io(m.value);
    }
};

struct CVmSvrMcuClientSystemInfoReport {
    static constexpr uint16_t type = 122;
    std::string text{};

    static void fields(auto& m, auto&& io) { io(m.text); }
};

struct CVmSvrMcuClientBandwidthReport {
    static constexpr uint16_t type = 123;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;

    static void fields(auto& m, auto&& io) { io(m.value1, m.value2, m.value3, m.value4); }
};

using CVmSvrMcuJoinConfRqst = TextAndValue<134>;

struct CVmSvrMcuJoinConfRspn {
    static constexpr uint16_t type = 135;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
    uint32_t value5 = 0;
    ResourceList resources{};

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.value1, m.value2, m.value3, m.value4, m.value5,
           counted<uint16_t>(m.resources));
    }
};

using CVmSvrMcuJoinRoomRqst = RoutedNotice<136>;

struct CVmSvrMcuJoinRoomRspn {
    static constexpr uint16_t type = 137;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    ResourceList resources{};

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.value1, m.value2, counted<uint16_t>(m.resources));
    }
};

using CVmSvrMcuJoinSessionRqst = RoutedNotice<138>;

struct CVmSvrMcuJoinSessionRspn {
    static constexpr uint16_t type = 139;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    ResourceList resources{};

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.value, counted<uint16_t>(m.resources));
    }
};

struct CVmSvrMcuRosterDuplicateNotify {
    static constexpr uint16_t type = 140;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 11;

    static void fields(auto& m, auto&& io) { io(m.srcId, m.channel, m.value); }
};

struct CVmSvrConfCloseNotifyConfirm {
    static constexpr uint16_t type = 141;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string confId{};
    uint32_t value = 0;

    static void fields(auto& m, auto&& io) { io(m.srcId, m.channel, m.confId, m.value); }
};

struct CVmSvrSendFirstCacheDataRqst {
    static constexpr uint16_t type = 1026;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;

    static void fields(auto& m, auto&& io) { io(m.value1, m.value2, m.value3); }
};

struct CVmSvrCacheDataQueryRspn {
    static constexpr uint16_t type = 1033;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;

    static void fields(auto& m, auto&& io) { io(m.value1, m.value2, m.value3, m.value4); }
};

using CVmSvrSessAudioDataPush = RoutedData<1210>;

struct CVmSvrSessRootUserAudioDataPush {
    static constexpr uint16_t type = 1211;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    CDataPackage data{};

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.value1, m.value2, tail(m.data));
    }
};

using CVmSvrSessVideoDataPush = RoutedData<1220>;
