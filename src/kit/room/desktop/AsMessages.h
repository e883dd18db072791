#pragma once

#include "kit/conference/messages/ModuleMessage.h"

/// What a decoder needs before the first frame, and again when the screen's size changes.
struct pdu_as_info {
    static constexpr uint16_t type = 0x0901;
    std::string paramSets{}; // an avcC record
    uint32_t width = 0;
    uint32_t height = 0;
    uint8_t frameRate = 0;
    uint8_t bitCount = 24;
};

struct pdu_as_data {
    static constexpr uint16_t type = 0x0902;
    bool key = false;
    uint32_t timeStamp = 0;
    std::string frame{}; // units behind four bytes of length

    static void fields(auto& m, auto&& io) { io(m.key, m.timeStamp, tail(m.frame)); }
};

enum AsCommand : uint8_t {
    AS_CMD_BEGIN = 1,
    AS_CMD_END,
    AS_CMD_NOTIFY_END, // asks the sharer to stop
    AS_CMD_BEGIN_FLAGGED
};

struct pdu_as_command {
    static constexpr uint16_t type = 0x0903;
    AsCommand command{};
    std::string text{};
};

using AsPdu = ModulePdu<pdu_as_info, pdu_as_data, pdu_as_command>;
