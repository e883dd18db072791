#pragma once

#include <QImage>
#include <span>

class QPainter;

// A shared desktop comes as packed rows of R, G, B bytes.

namespace OVDesktopShareRender {
/// An image with its own pixels; a null one when bytes are missing.
QImage renderDesktopShare(std::span<const uint8_t> rgb, int width, int height);
} // namespace OVDesktopShareRender

namespace OVFFScale {
/// For a look at what came: writes it as a coarse JPEG to "as.png" in the documents folder, and
/// draws it when there is a painter.
void rgbChangePng(std::span<const uint8_t> rgb, int width, int height, QPainter* painter = nullptr);
} // namespace OVFFScale
