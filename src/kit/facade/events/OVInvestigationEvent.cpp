/*
 * Passes votes and answer cards on to the investigation delegate. Votes arrive as whole groups and
 * are converted as such, while cards are put together here from their items. The user behind a
 * vote event isn't passed on; only a card's submission names its user.
 */
#include "kit/facade/events/OVInvestigationEvent.h"

#include "kit/facade/models/OVConverter.h"

using namespace OVConverter;
using Delegate = OVBroadcastInvestigationDelegate;

namespace {

// Card events of another type never reach the delegate, which thus gets only these two values of
// OVCardType.
bool isKnown(CardType type) { return type == CARD_SINGLE || type == CARD_MULTI; }

} // namespace

void OVInvestigationEvent::OnVoteJoinConfirm(bool ready) {
    tell(&Delegate::didReceiveInvestigationModuleInitResult, ready);
}

void OVInvestigationEvent::OnVoteAdd(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didAddNewInvestigation, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVoteRemove(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didRemoveInvestigation, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVotePublish(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didPublishInvestigation, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVotePublishResult(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didPublishInvestigationResult, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVoteSubmit(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didSubmitInvestigation, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVoteDeadline(const CVoteGroup& vote, UserId) {
    tell(&Delegate::didTerminateInvestigation, convertFromVoteGroup(vote));
}

void OVInvestigationEvent::OnVotePostUrl(const std::string& url, UserId) {
    tell(&Delegate::didPostInvestigationURL, text(url));
}

void OVInvestigationEvent::OnCardPublish(CardType type, const std::vector<CardItem>& items, int) {
    QMap<QString, QString> texts;
    // If an id occurs twice, the later text wins. The keys are strings and QMap sorts them as
    // such, so "10" comes before "2".
    for (const auto& item : items) texts[QString::number(int(item.id))] = text(item.text);
    if (isKnown(type)) tell(&Delegate::didOnCardPublish, texts, OVCardType(type));
}

void OVInvestigationEvent::OnCardResultPublish(CardType type, uint32_t submitted,
                                               const std::vector<CardItemResult>& results) {
    // The results carry no item id into the model, so their order is kept: the first info belongs
    // to the first result.
    const auto infos = each<QList<OVCardAnswerInfo>>(results, [](const CardItemResult& item) {
        return OVCardAnswerInfo{int(item.count), item.correct};
    });
    // The cast carries the number over, so both enumerations must agree on the values of the two
    // known types.
    if (isKnown(type)) tell(&Delegate::didOnCardResultPublish, infos, OVCardType(type), submitted);
}

void OVInvestigationEvent::OnCardSubmit(UserId user, const std::vector<int>& chosen) {
    // The chosen numbers go first and the user second, the other way round than they come in.
    tell(&Delegate::didOnCardSubmit, QList<int>(chosen.begin(), chosen.end()), userID(user));
}

void OVInvestigationEvent::OnCardEnd() { tell(&Delegate::broadcastManager_didOnCardEnd); }
