#pragma once

#include <QImage>

namespace platform {

/// The text of the QR code in a picture; null when there is none.
QString readQrCode(const QImage& picture);

} // namespace platform
