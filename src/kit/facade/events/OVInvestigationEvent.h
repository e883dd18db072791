/*
 * Brings the room's vote and card callbacks to the investigation delegate. For votes, tell does
 * the conversion of the group; for cards, the lists are built in the callbacks and the type is
 * checked by isKnown before anything is told.
 */
#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IVoteEvent.h"

/* Keeps no vote or card between callbacks: a delegate that needs to compare a result with its
   publication has to remember the latter. */
class OVInvestigationEvent final
    : public EventSink<IVoteEvent, &OVBroadcastManager::investigationDelegate> {
public:
    using EventSink::EventSink;

    void OnVoteJoinConfirm(bool ready) override {
        tell(&Delegate::didReceiveInvestigationModuleInitResult, ready);
    }
    void OnVoteAdd(const CVoteGroup& vote, UserId) override {
        /* The unnamed user is left out on purpose of the delegate's signature; the group is
           converted by its type inside tell. */
        tell(&Delegate::didAddNewInvestigation, vote);
    }
    void OnVoteRemove(const CVoteGroup& vote, UserId) override {
        tell(&Delegate::didRemoveInvestigation, vote);
    }
    void OnVotePublish(const CVoteGroup& vote, UserId) override {
        tell(&Delegate::didPublishInvestigation, vote);
    }
    void OnVotePublishResult(const CVoteGroup& vote, UserId) override {
        tell(&Delegate::didPublishInvestigationResult, vote);
    }
    void OnVoteSubmit(const CVoteGroup& vote, UserId) override {
        tell(&Delegate::didSubmitInvestigation, vote);
    }
    void OnVoteDeadline(const CVoteGroup& vote, UserId) override {
        tell(&Delegate::didTerminateInvestigation, vote);
    }
    void OnVotePostUrl(const std::string& url, UserId) override {
        tell(&Delegate::didPostInvestigationURL, url);
    }
    void OnCardPublish(CardType type, const std::vector<CardItem>& items, int) override {
        QMap<QString, QString> texts;
        /* Items are filed under their id written as text, 3 becoming "3", and an item with an id
           already used replaces the earlier one. */
        for (const auto& item : items)
            texts[QString::number(int(item.id))] = OVConverter::text(item.text);
        if (isKnown(type)) tell(&Delegate::didOnCardPublish, texts, OVCardType(type));
    }
    void OnCardResultPublish(CardType type, uint32_t submitted,
                             const std::vector<CardItemResult>& results) override {
        QList<OVCardAnswerInfo> infos;
        /* The binding goes by position, so it depends on count being declared before correct in
           CardItemResult. Results of 4 right and 2 wrong answers become {4, true} and {2, false},
           in the order received. */
        for (const auto& [count, correct] : results) infos.append({int(count), correct});
        if (isKnown(type))
            tell(&Delegate::didOnCardResultPublish, infos, OVCardType(type), submitted);
    }
    void OnCardSubmit(UserId user, const std::vector<int>& chosen) override {
        tell(&Delegate::didOnCardSubmit, QList<int>(chosen.begin(), chosen.end()), user);
    }
    void OnCardEnd() override { tell(&Delegate::broadcastManager_didOnCardEnd); }

private:
    /* Guards both card publications; a type added to CardType stays unheard until it is admitted
       here. */
    static bool isKnown(CardType type) { return type == CARD_SINGLE || type == CARD_MULTI; }
};
