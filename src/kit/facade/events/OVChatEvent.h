#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IChatEvent.h"

class OVChatEvent final : public EventSink<IChatEvent, &OVBroadcastManager::chatDelegate> {
public:
    using EventSink::EventSink;

    void OnChatJoinConfirm(bool ready) override;
    void OnChatPrivate(const UserInfo& sender, const std::string& plain,
                       const std::string& rich) override;
    void OnChatPanelist(const UserInfo& sender, const std::string& plain,
                        const std::string& rich) override;
    void OnChatPublic(const UserInfo& sender, const std::string& plain,
                      const std::string& rich) override;
    void OnChatKept(const UserInfo& sender, const std::string& plain,
                    const std::string& rich) override;
    void OnChatEnabled(bool enabled) override;
};
