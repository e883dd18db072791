#pragma once

#include <string>

#include "kit/room/users/UserInfo.h"

/// Hears the chat. The plain text of a message comes inside "<span>" and "</span>".
class IChatEvent {
public:
    virtual ~IChatEvent() = default;

    virtual void OnChatJoinConfirm(bool /*ready*/) {}
    virtual void OnChatPrivate(const UserInfo& /*sender*/, const std::string& /*text*/,
                               const std::string& /*richText*/) {}
    virtual void OnChatPanelist(const UserInfo& /*sender*/, const std::string& /*text*/,
                                const std::string& /*richText*/) {}
    virtual void OnChatPublic(const UserInfo& /*sender*/, const std::string& /*text*/,
                              const std::string& /*richText*/) {}
    /// A public message from before I came. The server may tell it again at each join.
    virtual void OnChatKept(const UserInfo& sender, const std::string& text,
                            const std::string& richText) {
        OnChatPublic(sender, text, richText);
    }
    virtual void OnChatEnabled(bool /*enabled*/) {}
    virtual void OnChatSetFeature(const std::string& /*icons*/) {}
};
