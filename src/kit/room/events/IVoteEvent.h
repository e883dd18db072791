#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kit/conference/messages/Ids.h"

struct CVoteGroup;

enum CardType : int { CARD_SINGLE = 1, CARD_MULTI = 2 };

/// An option of an answer card.
struct CardItem {
    uint32_t id = 0;
    std::string text;

    bool operator==(const CardItem&) const = default;
};

struct CardItemResult {
    uint32_t count = 0; // who chose it
    bool correct = false;

    bool operator==(const CardItemResult&) const = default;
};

/// Hears about votes and answer cards. The user is the one whose message caused the event.
class IVoteEvent {
public:
    virtual ~IVoteEvent() = default;

    virtual void OnVoteJoinConfirm(bool /*ready*/) {}
    virtual void OnVoteAdd(const CVoteGroup&, UserId) {}
    virtual void OnVoteRemove(const CVoteGroup&, UserId) {}
    virtual void OnVotePublish(const CVoteGroup&, UserId) {}
    virtual void OnVotePublishResult(const CVoteGroup&, UserId) {}
    virtual void OnVoteSubmit(const CVoteGroup&, UserId) {}
    virtual void OnVoteDeadline(const CVoteGroup&, UserId) {}
    virtual void OnVotePostUrl(const std::string& /*url*/, UserId) {}

    virtual void OnCardPublish(CardType, const std::vector<CardItem>&, int /*timeout*/) {}
    virtual void OnCardResultPublish(CardType, uint32_t /*submitted*/,
                                     const std::vector<CardItemResult>&) {}
    virtual void OnCardSubmit(UserId, const std::vector<int>& /*chosen*/) {}
    virtual void OnCardEnd() {}
};
