#include "kit/conference/messages/ConferenceMessages.h"

void CVmSvrJoinConfRqst::SetUser(MeetingUserInfo me) {
    constexpr size_t longestName = 1024;
    if (me.name.size() > longestName) {
        size_t end = longestName;
        while (end > 0 && (me.name[end] & 0xC0) == 0x80) --end; // not inside a character
        me.name.resize(end);
    }
    user = std::move(me);
}
