#include "kit/facade/video/OVDesktopShareRender.h"

#include <QPainter>

#include "platform/core/Files.h"

QImage OVDesktopShareRender::renderDesktopShare(std::span<const uint8_t> rgb, int width,
                                                int height) {
    const auto row = qsizetype(width) * 3;
    if (width < 1 || height < 1 || std::ssize(rgb) / row < height) return {};
    // The one copy is also the conversion into what the screen takes.
    return QImage(rgb.data(), width, height, row, QImage::Format_RGB888)
        .convertToFormat(QImage::Format_RGB32);
}

void OVFFScale::rgbChangePng(std::span<const uint8_t> rgb, int width, int height,
                             QPainter* painter) {
    const QImage image = OVDesktopShareRender::renderDesktopShare(rgb, width, height);
    if (image.isNull()) return;
    image.save(platform::documentsFolder() + "/as.png", "JPEG", 10);
    if (painter) painter->drawImage(0, 0, image);
}
