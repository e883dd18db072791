#include "kit/page/swf/Bitmaps.h"

#include <csetjmp>
#include <cstdio>

// <jpeglib.h> needs <cstdio> before it.
#include <jpeglib.h>
#include <zlib.h>

#include "kit/base/core/CSharedLibrary.h"

namespace page {
namespace {

struct Jpeg : CSharedLibrary {
    Jpeg() : CSharedLibrary("jpeg", JPEG_LIB_VERSION) {}

    decltype(jpeg_std_error)* const std_error = Find("jpeg_std_error");
    decltype(jpeg_CreateDecompress)* const CreateDecompress = Find("jpeg_CreateDecompress");
    decltype(jpeg_destroy_decompress)* const destroy_decompress = Find("jpeg_destroy_decompress");
    decltype(jpeg_mem_src)* const mem_src = Find("jpeg_mem_src");
    decltype(jpeg_read_header)* const read_header = Find("jpeg_read_header");
    decltype(jpeg_start_decompress)* const start_decompress = Find("jpeg_start_decompress");
    decltype(jpeg_read_scanlines)* const read_scanlines = Find("jpeg_read_scanlines");
};

const Jpeg* libjpeg() { return loadLibrary<Jpeg>(); }

// Each scan of a progressive picture is a pass over all of it. Encoders write about ten.
constexpr int maxScans = 50;

/// Files hold their colours premultiplied, but not all of them rightly.
uint32_t pixel(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
    return uint32_t{alpha} << 24 | std::min(red, alpha) << 16 | std::min(green, alpha) << 8 |
           std::min(blue, alpha);
}

/// libjpeg leaves by a long jump when it gives up, so decode holds nothing with a destructor.
class JpegDecoder {
public:
    JpegDecoder() {
        jpeg_.err = libjpeg()->std_error(&errors_);
        jpeg_.client_data = this;
        errors_.error_exit = giveUp;
        errors_.output_message = [](j_common_ptr) {};
        progress_.progress_monitor = [](j_common_ptr jpeg) {
            if (reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number > maxScans)
                giveUp(jpeg);
        };
    }
    ~JpegDecoder() { libjpeg()->destroy_decompress(&jpeg_); }

    bool decode(std::string_view bytes, Allowance& allowance, Bitmap& bitmap) {
        if (setjmp(exit_)) return false;
        libjpeg()->CreateDecompress(&jpeg_, JPEG_LIB_VERSION, sizeof jpeg_);
        jpeg_.progress = &progress_;
        libjpeg()->mem_src(&jpeg_, reinterpret_cast<const unsigned char*>(bytes.data()),
                           bytes.size());
        if (libjpeg()->read_header(&jpeg_, false) == JPEG_HEADER_TABLES_ONLY)
            libjpeg()->read_header(&jpeg_, true);

        const size_t width = jpeg_.image_width;
        if (!allowance.takePixels(width * jpeg_.image_height)) return false;
        bitmap.width = int(width);
        bitmap.height = int(jpeg_.image_height);
        bitmap.pixels.resize(width * jpeg_.image_height);

        jpeg_.out_color_space = JCS_EXT_BGRA;
        libjpeg()->start_decompress(&jpeg_);
        while (jpeg_.output_scanline < jpeg_.output_height) {
            auto* row = reinterpret_cast<JSAMPROW>(&bitmap.pixels[jpeg_.output_scanline * width]);
            libjpeg()->read_scanlines(&jpeg_, &row, 1);
        }
        return true;
    }

private:
    [[noreturn]] static void giveUp(j_common_ptr jpeg) {
        std::longjmp(static_cast<JpegDecoder*>(jpeg->client_data)->exit_, 1);
    }

    jpeg_decompress_struct jpeg_{};
    jpeg_error_mgr errors_{};
    jpeg_progress_mgr progress_{};
    std::jmp_buf exit_{};
};

} // namespace

std::string inflated(std::string_view stream, size_t limit) {
    z_stream zip{};
    zip.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(stream.data()));
    zip.avail_in = static_cast<uInt>(stream.size());
    std::string bytes;
    for (int state = inflateInit(&zip); state == Z_OK && zip.total_out < limit;) {
        bytes.resize(std::min<size_t>(limit, 2 * zip.total_out + 65536));
        zip.next_out = reinterpret_cast<Bytef*>(bytes.data()) + zip.total_out;
        zip.avail_out = static_cast<uInt>(bytes.size() - zip.total_out);
        state = inflate(&zip, Z_NO_FLUSH);
    }
    bytes.resize(zip.total_out);
    inflateEnd(&zip);
    return bytes;
}

Bitmap readJpeg(std::string_view bytes, Allowance& allowance) {
    // Writers of the format's early versions put an end and a start marker in front.
    if (bytes.starts_with("\xff\xd9\xff\xd8\xff\xd8")) bytes.remove_prefix(4);
    else if (bytes.starts_with("\xff\xd9")) bytes.remove_prefix(2);

    Bitmap bitmap;
    if (!libjpeg() || !JpegDecoder().decode(bytes, allowance, bitmap)) return {};
    return bitmap;
}

Bitmap readJpegWithAlpha(BitReader& in, Allowance& allowance) {
    Bitmap bitmap = readJpeg(in.bytes(in.u32()), allowance);
    const std::string alpha = inflated(in.rest(), bitmap.pixels.size());
    for (size_t i = 0; i < alpha.size(); ++i) {
        const uint32_t solid = bitmap.pixels[i];
        bitmap.pixels[i] = pixel(solid >> 16, solid >> 8, solid, alpha[i]);
    }
    bitmap.opaque = alpha.empty();
    return bitmap;
}

Bitmap readLossless(BitReader& in, bool withAlpha, Allowance& allowance) {
    enum { indexed = 3, fifteenBits = 4, fullColour = 5 };
    const unsigned format = in.u8();
    const size_t width = in.u16();
    const size_t height = in.u16();
    const size_t entrySize = withAlpha ? 4 : 3;
    const size_t paletteSize = format == indexed ? (in.u8() + 1) * entrySize : 0;
    if (format < indexed || format > fullColour || !allowance.takePixels(width * height)) return {};

    const size_t pixelSize = 1 << (format - indexed);
    const size_t rowSize = (width * pixelSize + 3) / 4 * 4;
    const std::string data = inflated(in.rest(), paletteSize + rowSize * height);
    if (width == 0 || data.size() < paletteSize + rowSize * height) return {};

    const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
    const auto pixelAt = [&](const uint8_t* p) -> uint32_t {
        if (format == fullColour) return pixel(p[1], p[2], p[3], withAlpha ? p[0] : 255);
        if (format == fifteenBits) {
            const auto channel = [&](int shift) {
                return ((p[0] << 8 | p[1]) >> shift & 31) * 255 / 31;
            };
            return pixel(channel(10), channel(5), channel(0), 255);
        }
        if (*p * entrySize >= paletteSize) return pixel(0, 0, 0, 255);
        const uint8_t* entry = bytes + *p * entrySize;
        return pixel(entry[0], entry[1], entry[2], withAlpha ? entry[3] : 255);
    };

    Bitmap bitmap{.width = int(width), .height = int(height), .opaque = !withAlpha};
    bitmap.pixels.reserve(width * height);
    for (size_t y = 0; y < height; ++y) {
        const uint8_t* row = bytes + paletteSize + y * rowSize;
        for (size_t x = 0; x < width; ++x) bitmap.pixels.push_back(pixelAt(row + x * pixelSize));
    }
    return bitmap;
}

} // namespace page
