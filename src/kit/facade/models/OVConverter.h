#pragma once

#include <string_view>

#include "kit/facade-base/OVDocument.h"
#include "kit/facade/OVBroadcastDelegates.h"
#include "kit/room/events/IRoomEvent.h"

struct CQaQuestion;
struct CVoteAnwser;
struct CVoteGroup;
struct CVoteQuestion;
struct CVoteResultItem;
struct KtAnnoBase;
struct KtDocument;
struct KtPage;

/// Where the routine's records and the facade's models meet. Each result is a copy.
namespace OVConverter {

QString text(std::string_view bytes); // absent when they aren't UTF-8
inline qint64 userID(UserId user) { return static_cast<qint64>(user); }
inline UserId userId(qint64 userID) { return static_cast<UserId>(userID); }

OVUserInfo convertFromUserInfo(const UserInfo& user);
OVUserRole convertFromRoleType(uint32_t roleBits);
OVBroadcastJoinResult convertFromJoinResult(int result);
OVBroadcastStatus convertFromSTATE(STATE state);
STATE convertFromOVBroadcastStatus(OVBroadcastStatus status);

// Without annotations.
std::shared_ptr<OVDocument> convertFromKtDoc(const KtDocument& document);
std::shared_ptr<OVDocPage> convertFromPage(const KtPage& page);
// The result has the class that belongs to the annotation's kind; null where that has none.
std::shared_ptr<OVAnnoBase> convertFromAnno(const KtAnnoBase& anno);
std::shared_ptr<KtAnnoBase> convertFromOVAnno(const OVAnnoBase& anno);

OVQuestion convertFromQuestion(const CQaQuestion& question);

OVInvestigation convertFromVoteGroup(const CVoteGroup& group);
OVInvestigationQuestion convertFromVoteQuestion(const CVoteQuestion& question);
OVInvestigationOption convertFromVoteAnswer(const CVoteAnwser& option);
OVInvestigationMyAnswer convertFromVoteResultItem(const CVoteResultItem& answer);

CVoteGroup convertFromInvestigation(const OVInvestigation& investigation);
CVoteQuestion convertFromInvestigationQuestion(const OVInvestigationQuestion& question);
CVoteAnwser convertFromInvestigationOption(const OVInvestigationOption& option);
CVoteResultItem convertFromInvestigationMyAnswer(const OVInvestigationMyAnswer& answer);

/// A list of the wanted kind with every item converted.
template <class List>
List each(const auto& items, auto convert) {
    List converted;
    converted.reserve(items.size());
    for (const auto& item : items) converted.push_back(convert(item));
    return converted;
}

} // namespace OVConverter
