#pragma once

#include "kit/base/core/WireFamily.h"

// The commands of a video session.

struct CVmAvModulePduEmpty {
    static constexpr uint8_t type = 6;

    static void fields(auto&, auto&&) {}
};

struct CVmAvModulePduMp3DataNotify {
    static constexpr uint8_t type = 7;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    CDataPackage data{};

    static void fields(auto& m, auto&& io) { io(m.value1, m.value2, tail(m.data)); }
};

struct CVmAvModulePduAvBroadNotify {
    static constexpr uint8_t type = 8;
    bool broadcasting = false;

    static void fields(auto& m, auto&& io) { io(m.broadcasting); }
};

struct CVmAvModulePduAvRecordNotify {
    static constexpr uint8_t type = 9;
    bool recording = false;

    static void fields(auto& m, auto&& io) { io(m.recording); }
};

struct CVmAvModuleAvActiveNotify {
    static constexpr uint8_t type = 10;
    uint32_t channelId = 0;
    bool active = false;
    uint8_t value = 0;

    static void fields(auto& m, auto&& io) { io(m.channelId, m.active, m.value); }
};

struct CVmAvModuleChannLostorAdd {
    static constexpr uint8_t type = 11;
    uint32_t channelId = 0;
    uint8_t flag = 0;

    static void fields(auto& m, auto&& io) { io(m.channelId, m.flag); }
};

struct CVmAvModuleForceKeyFrame {
    static constexpr uint8_t type = 12;
    uint32_t channelId = 0;
    uint8_t value = 0;

    static void fields(auto& m, auto&& io) { io(m.channelId, m.value); }
};

struct CVmAvModuleVideoParamForce {
    static constexpr uint8_t type = 13;
    uint32_t channelId = 0;
    uint16_t width = 0;
    uint16_t height = 0;
    uint32_t packed = 0; // two more parameters of the codec: one in the low byte, one above it

    static void fields(auto& m, auto&& io) { io(m.channelId, m.width, m.height, m.packed); }
};

struct CVmAvModuleAvActiveNotify_appsvr {
    static constexpr uint8_t type = 14;
    uint32_t channelId = 0;
    bool active = false;
    uint8_t value = 0;

    static void fields(auto& m, auto&& io) { io(m.channelId, m.active, m.value); }
};

struct CVmAvModuleAvActiveNotify_rqst {
    static constexpr uint8_t type = 15;
    uint32_t channelId = 0;
    bool active = false;
    uint8_t value = 0; // it is sent twice, with 1 and then with 0

    static void fields(auto& m, auto&& io) { io(m.channelId, m.active, m.value); }
};

struct CVmAvModulePduNoAudio {
    static constexpr uint8_t type = 17;

    static void fields(auto&, auto&&) {}
};

struct AvModuleFamily {
    using Header = WireHeader<uint8_t, 5>;
    using Members =
        WireMembers<CVmAvModulePduEmpty, CVmAvModulePduMp3DataNotify, CVmAvModulePduAvBroadNotify,
                    CVmAvModulePduAvRecordNotify, CVmAvModuleAvActiveNotify,
                    CVmAvModuleChannLostorAdd, CVmAvModuleForceKeyFrame, CVmAvModuleVideoParamForce,
                    CVmAvModuleAvActiveNotify_appsvr, CVmAvModuleAvActiveNotify_rqst,
                    CVmAvModulePduNoAudio>;
    static constexpr WireRules rules{.factory = "CVmAvModulePduBase::DecodePdu",
                                     .failure = RESULT_NOT_FOUND};
};

extern template class WirePdu<AvModuleFamily>;
using CVmAvModulePduBase = WirePdu<AvModuleFamily>;
