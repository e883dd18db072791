/*
 * Tells the desktop share delegate when a share begins and ends, and renders the picture data in
 * between into images for it.
 */
#include "kit/facade/events/OVDesktopShareEvent.h"

#include "kit/facade/models/OVConverter.h"
#include "kit/facade/video/OVDesktopShareRender.h"

using namespace OVConverter;
using Delegate = OVBroadcastDesktopShareDelegate;

void OVDesktopShareEvent::OnAsJoinConfirm(bool ready) {
    tell(&Delegate::didReceiveDesktopShareModuleInitResult, ready);
}

void OVDesktopShareEvent::OnAsBegin(UserId sharer) {
    tell(&Delegate::didActivateDesktopShare, userID(sharer));
}

void OVDesktopShareEvent::OnAsData(std::span<const uint8_t> picture, int width, int height) {
    // Rendering is spared when nobody would see the frame.
    if (!delegate()) return;
    const QImage image = OVDesktopShareRender::renderDesktopShare(picture, width, height);
    // A null image means there is no frame to show; the delegate isn't told and simply keeps what
    // it had.
    if (!image.isNull()) tell(&Delegate::renderDesktopShareFrame, image);
}

void OVDesktopShareEvent::OnAsEnd() { tell(&Delegate::broadcastManagerDidInactivateDesktopShare); }
