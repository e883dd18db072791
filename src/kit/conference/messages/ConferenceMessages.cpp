/*
 * Puts the joining user into the request, with an overlong name shortened.
 */
#include "kit/conference/messages/ConferenceMessages.h"

#include "kit/base/core/TextUtil.h"

void CVmSvrJoinConfRqst::SetUser(MeetingUserInfo me) {
    constexpr size_t longestName = 1024;
    // Only the size of the cut text is used; the name is shortened in place.
    me.name.resize(cutUtf8(me.name, longestName).size());
    user = std::move(me);
}
