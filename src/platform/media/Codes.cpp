#include "platform/media/Codes.h"

#define ZX_USE_UTF8 // texts are std::string
#include <ZXing/ReadBarcode.h>

namespace platform {

QString readCode(const QImage& picture) {
    const auto gray = picture.convertToFormat(QImage::Format_Grayscale8);
    const auto code =
        ZXing::ReadBarcode({gray.constBits(), gray.width(), gray.height(), ZXing::ImageFormat::Lum,
                            int(gray.bytesPerLine())},
                           ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::QRCode));
    return code.isValid() ? QString::fromStdString(code.text()) : QString();
}

} // namespace platform
