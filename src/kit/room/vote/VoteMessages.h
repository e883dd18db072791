#pragma once

#include "kit/conference/messages/ModuleMessage.h"

/// A vote that runs on a page of another service.
struct pdu_vote_posturl {
    static constexpr uint16_t type = 0x0701;
    std::string url{};
};

enum VoteCommand : uint8_t {
    VOTE_CMD_NEW = 1,
    VOTE_CMD_DEL,
    VOTE_CMD_PUSHWEB, // publishes the vote
    VOTE_CMD_FEEDBACK,
    VOTE_CMD_FINISH,
    VOTE_CMD_PUSHRESULT,
    CARD_CMD_PUBLISH = 17,
    CARD_CMD_PUBLISHRESULT,
    CARD_CMD_SUBMIT,
    CARD_CMD_FINISH
};

struct pdu_vote_command {
    static constexpr uint16_t type = 0x0702;
    VoteCommand command{};
    std::string id{}; // of the group, or of the card's command
    UserId owner{};   // who sends it
    std::string xml{};
};

using VotePdu = ModulePdu<pdu_vote_posturl, pdu_vote_command>;
