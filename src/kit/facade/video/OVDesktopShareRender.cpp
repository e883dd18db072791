/*
 * Turns packed RGB rows into an image and, for checking, saves and paints that same image; missing
 * bytes yield a null image, which is neither saved nor painted.
 */
#include "kit/facade/video/OVDesktopShareRender.h"

#include <QPainter>

#include "kit/facade-base/RgbPicture.h"
#include "platform/core/Files.h"

QImage OVDesktopShareRender::renderDesktopShare(std::span<const uint8_t> rgb, int width,
                                                int height) {
    return rgbPicture(rgb, {width, height});
}

void OVFFScale::rgbChangePng(std::span<const uint8_t> rgb, int width, int height,
                             QPainter* painter) {
    const QImage image = OVDesktopShareRender::renderDesktopShare(rgb, width, height);
    if (image.isNull()) return;
    // The format argument overrides the suffix, from which Qt would otherwise choose PNG.
    image.save(platform::documentsFolder() + "/as.png", "JPEG", 10);
    if (painter) painter->drawImage(0, 0, image);
}
