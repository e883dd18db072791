/*
 * Declares the small messages that signal broadcasting, recording, the main video, key frames and
 * forced video parameters. None has a fields function, so the members in their order are all that
 * describes a layout. AvModuleFamily gathers them under a header with an 8-bit type.
 */
#pragma once

#include "kit/base/core/WireFamily.h"

// The commands of a video session.

struct CVmAvModulePduEmpty {
    // There is no content; the type alone is the message.
    static constexpr uint8_t type = 6;
};

struct CVmAvModulePduMp3DataNotify {
    static constexpr uint8_t type = 7;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    CDataPackage data{};
};

struct CVmAvModulePduAvBroadNotify {
    static constexpr uint8_t type = 8;
    bool broadcasting = false;
};

struct CVmAvModulePduAvRecordNotify {
    static constexpr uint8_t type = 9;
    bool recording = false;
};

/// Whether the video on the channel is the main one.
template <uint8_t Type>
struct VideoActive {
    // The number is a template parameter, so that one layout yields distinct types for 10, 14 and
    // 15, which the family can list side by side.
    static constexpr uint8_t type = Type;
    uint32_t channelId = 0;
    bool active = false;
    uint8_t value = 0;
};
using CVmAvModuleAvActiveNotify = VideoActive<10>;
using CVmAvModuleAvActiveNotify_appsvr = VideoActive<14>;
using CVmAvModuleAvActiveNotify_rqst = VideoActive<15>; // sent twice, with the values 1 and 0

struct CVmAvModuleChannLostorAdd {
    static constexpr uint8_t type = 11;
    uint32_t channelId = 0;
    uint8_t flag = 0;
};

struct CVmAvModuleForceKeyFrame {
    static constexpr uint8_t type = 12;
    uint32_t channelId = 0;
    uint8_t value = 0;
};

struct CVmAvModuleVideoParamForce {
    static constexpr uint8_t type = 13;
    uint32_t channelId = 0;
    uint16_t width = 0;
    uint16_t height = 0;
    // For example, 0x0203 holds 3 in the low byte and 2 above it.
    uint32_t packed = 0; // two more parameters of the codec: one in the low byte, one above it
};

struct CVmAvModulePduNoAudio {
    static constexpr uint8_t type = 17;
};

struct AvModuleFamily {
    using Header = WireHeader<uint8_t, 5>;
    using Members =
        WireMembers<CVmAvModulePduEmpty, CVmAvModulePduMp3DataNotify, CVmAvModulePduAvBroadNotify,
                    CVmAvModulePduAvRecordNotify, CVmAvModuleAvActiveNotify,
                    CVmAvModuleChannLostorAdd, CVmAvModuleForceKeyFrame, CVmAvModuleVideoParamForce,
                    CVmAvModuleAvActiveNotify_appsvr, CVmAvModuleAvActiveNotify_rqst,
                    CVmAvModulePduNoAudio>;
    // The failure code is set here for the family as a whole; no message above declares its own.
    static constexpr WireRules rules{.factory = "CVmAvModulePduBase::DecodePdu",
                                     .failure = RESULT_NOT_FOUND};
};

extern template class WirePdu<AvModuleFamily>;
using CVmAvModulePduBase = WirePdu<AvModuleFamily>;
