#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IVoteEvent.h"

class OVInvestigationEvent final
    : public EventSink<IVoteEvent, &OVBroadcastManager::investigationDelegate> {
public:
    using EventSink::EventSink;

    void OnVoteJoinConfirm(bool ready) override;
    void OnVoteAdd(const CVoteGroup& vote, UserId) override;
    void OnVoteRemove(const CVoteGroup& vote, UserId) override;
    void OnVotePublish(const CVoteGroup& vote, UserId) override;
    void OnVotePublishResult(const CVoteGroup& vote, UserId) override;
    void OnVoteSubmit(const CVoteGroup& vote, UserId) override;
    void OnVoteDeadline(const CVoteGroup& vote, UserId) override;
    void OnVotePostUrl(const std::string& url, UserId) override;
    void OnCardPublish(CardType type, const std::vector<CardItem>& items, int) override;
    void OnCardResultPublish(CardType type, uint32_t submitted,
                             const std::vector<CardItemResult>& results) override;
    void OnCardSubmit(UserId user, const std::vector<int>& chosen) override;
    void OnCardEnd() override;
};
