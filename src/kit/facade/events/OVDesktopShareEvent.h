/*
 * Forwards the desktop share callbacks to their delegate, and turns raw picture data into a QImage
 * before it is passed on.
 */
#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/facade/video/OVDesktopShareRender.h"
#include "kit/room/events/IAsEvent.h"

/// This client shows the desktops of others, and never its own.
class OVDesktopShareEvent final
    : public EventSink<IAsEvent, &OVBroadcastManager::desktopShareDelegate> {
public:
    using EventSink::EventSink;

    void OnAsJoinConfirm(bool ready) override {
        tell(&Delegate::didReceiveDesktopShareModuleInitResult, ready);
    }
    void OnAsBegin(UserId sharer) override { tell(&Delegate::didActivateDesktopShare, sharer); }
    void OnAsData(std::span<const uint8_t> picture, int width, int height) override {
        // Asked before the rendering, whose result would otherwise be thrown away; tell asks once
        // more when the image is there.
        if (!delegate()) return;
        const QImage image = OVDesktopShareRender::renderDesktopShare(picture, width, height);
        // Only frames that could be rendered go out, so the delegate needn't expect a null image.
        if (!image.isNull()) tell(&Delegate::renderDesktopShareFrame, image);
    }
    void OnAsEnd() override { tell(&Delegate::broadcastManagerDidInactivateDesktopShare); }
};
