#pragma once

#include <string>
#include <vector>

#include "kit/conference/messages/Ids.h"

struct CQaAnswer {
    std::string id{};
    std::string content{};
    std::string ownerName{};
    UserId ownerId{};
    uint32_t time = 0; // seconds since 1970
};

enum QaVoiceBits : uint8_t {
    QA_VOICE_TAGGED = 0x1, // it is to be answered by voice
    QA_VOICE_REPLIED = 0x2,
    QA_VOICE_REPLYING = 0x4
};

struct CQaQuestion {
    std::string id{};
    std::string content{};
    std::string ownerName{};
    UserId ownerId{};
    uint32_t serial = 0xFFFFFFFF; // until the server has numbered it
    uint32_t time = 0;            // seconds since 1970
    bool published = false;
    bool pushed = false; // to the panelists
    UserId assigneeId{};
    std::string assigneeName{};
    std::vector<CQaAnswer> answers{};
    uint8_t m_bTaggedAudio = 0; // QaVoiceBits
};
