/*
 * Reads a QR code with ZXing, which is loaded when first needed; without the library the answer is
 * a null string, as for a picture without a code.
 */
#include "platform/media/QrCode.h"

#define ZX_USE_UTF8 // texts are std::string
#include <ZXing/ReadBarcode.h>

#include "kit/base/core/CSharedLibrary.h"

namespace platform {
namespace {

/// ZXing::ReadBarcode and ZXing::Result::utf8. All else that we use is in its headers.
struct Reader : CSharedLibrary {
    Reader() : CSharedLibrary("ZXing", 2) {}

    ZXing::Result (*const read)(const ZXing::ImageView&, const ZXing::DecodeHints&) =
        Find("_ZN5ZXing11ReadBarcodeERKNS_9ImageViewERKNS_11DecodeHintsE");
    // A member function, called here as a plain one that takes its object as the first argument.
    std::string (*const textOf)(const ZXing::Result*) = Find("_ZNK5ZXing6Result4utf8B5cxx11Ev");
};

} // namespace

QString readQrCode(const QImage& picture) {
    const auto* reader = loadLibrary<Reader>();
    if (!reader) return {};
    const auto gray = picture.convertToFormat(QImage::Format_Grayscale8);
    // Qt pads rows to multiples of 4 bytes, so the row length is passed along: 101 gray pixels
    // take 104 bytes.
    const auto code = reader->read({gray.constBits(), gray.width(), gray.height(),
                                    ZXing::ImageFormat::Lum, int(gray.bytesPerLine())},
                                   ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::QRCode));
    return code.isValid() ? QString::fromStdString(reader->textOf(&code)) : QString();
}

} // namespace platform
