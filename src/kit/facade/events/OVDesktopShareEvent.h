#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IAsEvent.h"

/// This client shows the desktops of others, and never its own.
class OVDesktopShareEvent final
    : public EventSink<IAsEvent, &OVBroadcastManager::desktopShareDelegate> {
public:
    using EventSink::EventSink;

    void OnAsJoinConfirm(bool ready) override;
    void OnAsBegin(UserId sharer) override;
    void OnAsData(std::span<const uint8_t> picture, int width, int height) override;
    void OnAsEnd() override;
};
