#pragma once

#include <QImage>
#include <span>

/// Makes an image of packed rows of R, G, B bytes. It has its own pixels, as the screen takes them,
/// and is null when bytes are missing.
inline QImage rgbPicture(std::span<const uint8_t> rgb, const QSize& size) {
    const qsizetype row = qsizetype(size.width()) * 3;
    if (size.isEmpty() || std::ssize(rgb) / row < size.height()) return {};
    return QImage(rgb.data(), size.width(), size.height(), row, QImage::Format_RGB888)
        .convertToFormat(QImage::Format_RGB32);
}
