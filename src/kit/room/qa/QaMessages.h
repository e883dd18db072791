#pragma once

#include "kit/conference/messages/ModuleMessage.h"
#include "kit/room/qa/CQaQuestion.h"

/// A question goes to the server, which numbers it and hands it to all.
struct pdu_qa_question {
    static constexpr uint16_t type = 0x0501;
    CQaQuestion question{}; // its answers don't travel
    NodeId sender{};

    static void fields(auto& m, auto&& io) {
        auto& q = m.question;
        io(q.serial, q.id, q.content, q.ownerId, m.sender, q.pushed, q.ownerName, q.time,
           q.published, q.m_bTaggedAudio, q.assigneeId, q.assigneeName);
        if (io.IsReading() && q.m_bTaggedAudio != 0) q.m_bTaggedAudio = QA_VOICE_TAGGED;
    }
};

template <uint16_t Type>
struct pdu_qa_reply {
    static constexpr uint16_t type = Type;
    pdu_qa_question asked{};
    CQaAnswer answer{};

    static void fields(auto& m, auto&& io) {
        auto& a = m.answer;
        io(m.asked, a.id, a.ownerId, a.ownerName, a.content, a.time);
    }
};
using pdu_qa_answer = pdu_qa_reply<0x0502>;
using pdu_qa_publish = pdu_qa_reply<0x0505>; // its answer may be empty

enum QaCommand : uint8_t {
    QA_CMD_UNPUBLISH = 1,
    QA_CMD_PUSH,
    QA_CMD_TAG_AUDIO, // the number is 1 to tag
    QA_CMD_ASSIGN,    // number and text are the assignee's id and name
    QA_CMD_HIGHLIGHT  // the number is 0 when a reply by voice starts, 1 when it ends
};

struct pdu_qa_command {
    static constexpr uint16_t type = 0x0503;
    QaCommand command{};
    uint32_t serial = 0;
    std::string id{};
    uint64_t m_numParam = 0;
    std::string text{};
};

struct pdu_qa_replying_text {
    static constexpr uint16_t type = 0x0507;
    uint32_t serial = 0;
    uint32_t duration = 0;
};

/// The messages that a history may hold. Notices (0x0504) and reports (0x0506) can't be read, so a
/// history ends at them.
using QaPdu =
    ModulePdu<pdu_qa_question, pdu_qa_answer, pdu_qa_publish, pdu_qa_command, pdu_qa_replying_text>;

/// The value is the highest serial number that the sender holds.
using pdu_qa_history_request = pdu_value<0x0509>;

struct pdu_qa_history {
    static constexpr uint16_t type = 0x0508;
    uint32_t length = 0; // unpacked
    std::string data{};  // messages one behind the other, packed by zlib

    static void fields(auto& m, auto&& io) { io(m.length, counted<uint32_t>(m.data)); }
};

using QaHistoryPdu = ModulePdu<pdu_qa_history>;
