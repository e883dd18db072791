/*
 * Turns JPEG and zlib-packed bitmaps into premultiplied 32-bit pixels, made smaller where the
 * Allowance asks for it. A JPEG goes through JpegDecoder, which first reads the size; the
 * Allowance then answers the reduction, and only after that are pixels set aside and decoded.
 * Lossless bitmaps and the alpha of a JPEG come row by row from Inflating into assemble, which
 * does the reducing itself. The sizeOf functions read no more than the headers.
 */
#include "kit/page/swf/Bitmaps.h"

#include <csetjmp>
#include <cstdio>

// <jpeglib.h> needs <cstdio> before it.
#include <jpeglib.h>
#include <zlib.h>

#include "kit/base/core/CSharedLibrary.h"

namespace page {
namespace {

// The functions are looked up at run time. The header's declarations serve only to give each
// pointer its type.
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

// May answer null. JpegDecoder doesn't check for that, so test it before making one.
const Jpeg* libjpeg() { return loadLibrary<Jpeg>(); }

// Each scan of a progressive picture is a pass over all of it. Encoders write about ten.
constexpr int maxScans = 50;
/// Until its last scan the whole of such a picture is kept: 6 bytes for each pixel, or fewer.
constexpr long maxScansSize = 400 << 20;

/// Files hold their colours premultiplied, but not all of them rightly.
uint32_t pixel(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
    // A premultiplied colour can't exceed its alpha: red 200 with alpha 128 is cut to 128. The
    // result is laid out as 0xAARRGGBB.
    return uint32_t{alpha} << 24 | std::min(red, alpha) << 16 | std::min(green, alpha) << 8 |
           std::min(blue, alpha);
}

/// libjpeg leaves by a long jump when it gives up, so open and decode hold nothing with a
/// destructor.
class JpegDecoder {
public:
    JpegDecoder() {
        // std_error fills in the defaults, among them an error_exit that ends the process, so the
        // handlers are replaced after it.
        jpeg_.err = libjpeg()->std_error(&errors_);
        jpeg_.client_data = this;
        errors_.error_exit = giveUp;
        errors_.output_message = [](j_common_ptr) {};
        progress_.progress_monitor = [](j_common_ptr jpeg) {
            if (reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number > maxScans)
                giveUp(jpeg);
        };
    }
    // Valid even if open gave up early: jpeg_ starts as zeros, and libjpeg skips a struct without
    // a memory manager.
    ~JpegDecoder() { libjpeg()->destroy_decompress(&jpeg_); }

    /// Reads the size.
    bool open(std::string_view bytes, Bitmap& bitmap) {
        // Answers 0 at first and 1 after giveUp. A jump buffer holds only while the function that
        // set it runs, so decode sets it again.
        if (setjmp(exit_)) return false;
        libjpeg()->CreateDecompress(&jpeg_, JPEG_LIB_VERSION, sizeof jpeg_);
        // CreateDecompress clears the struct except for err and client_data, and makes mem, so
        // these two settings can't come earlier.
        jpeg_.mem->max_memory_to_use = maxScansSize;
        jpeg_.progress = &progress_;
        libjpeg()->mem_src(&jpeg_, reinterpret_cast<const unsigned char*>(bytes.data()),
                           bytes.size());
        // After a stream with only tables, the second call reads the picture itself and still has
        // those tables.
        if (libjpeg()->read_header(&jpeg_, false) == JPEG_HEADER_TABLES_ONLY)
            libjpeg()->read_header(&jpeg_, true);
        bitmap.width = int(jpeg_.image_width);
        bitmap.height = int(jpeg_.image_height);
        return true;
    }

    /// Into the bitmap's pixels, which are there.
    bool decode(Bitmap& bitmap) {
        if (setjmp(exit_)) return false;
        // libjpeg rounds the scaled size up: 1001 pixels with a reduction of 4 become 251.
        jpeg_.scale_num = 1;
        jpeg_.scale_denom = bitmap.reduction;
        // In little-endian memory these bytes are the 0xAARRGGBB of pixel, so rows go straight
        // into the bitmap.
        jpeg_.out_color_space = JCS_EXT_BGRA;
        libjpeg()->start_decompress(&jpeg_);
        while (jpeg_.output_scanline < jpeg_.output_height) {
            auto* row = reinterpret_cast<JSAMPROW>(
                &bitmap.pixels[size_t{jpeg_.output_scanline} * jpeg_.output_width]);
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

/// A zlib stream, up to where it is damaged.
class Inflating {
public:
    // The stream isn't copied and has to outlive this object. zlib only reads from next_in, which
    // makes the const_cast valid.
    explicit Inflating(std::string_view stream) {
        zip_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(stream.data()));
        zip_.avail_in = static_cast<uInt>(stream.size());
        state_ = inflateInit(&zip_);
    }
    ~Inflating() { inflateEnd(&zip_); }
    Inflating(const Inflating&) = delete;
    Inflating& operator=(const Inflating&) = delete;

    /// Answers how many bytes there still were.
    size_t read(char* to, size_t count) {
        zip_.next_out = reinterpret_cast<Bytef*>(to);
        zip_.avail_out = static_cast<uInt>(count);
        // After the end or an error the state is no longer Z_OK, and further reads answer 0. Bytes
        // made before the damage still count.
        if (state_ == Z_OK) state_ = inflate(&zip_, Z_NO_FLUSH);
        return count - zip_.avail_out;
    }

private:
    z_stream zip_{};
    int state_;
};

/// Makes the pixels from the rows in the file: readRow fills one, and answers whether it was there.
/// A pixel that stands for several is their mean.
bool assemble(Bitmap& bitmap, auto readRow) {
    const size_t width = bitmap.width, columns = bitmap.columns(), reduction = bitmap.reduction;
    bitmap.pixels.resize(columns * bitmap.rows());
    std::vector<uint32_t> row(width);
    std::vector<std::array<uint32_t, 5>> sums(columns); // of each channel, and the count
    for (size_t y = 0; y < size_t(bitmap.height); ++y) {
        // All rows of one block point at the same row of the result. Without reduction the file's
        // row is written there directly.
        uint32_t* made = &bitmap.pixels[y / reduction * columns];
        if (!readRow(reduction == 1 ? made : row.data())) return false;
        if (reduction == 1) continue;
        for (size_t x = 0; x < width; ++x) {
            auto& sum = sums[x / reduction];
            for (int channel = 0; channel < 4; ++channel)
                sum[channel] += row[x] >> 8 * channel & 0xff;
            ++sum[4];
        }
        // A block ends after its last row or that of the picture. With width 10 and reduction 4,
        // the third column takes 2 pixels from each row, hence a count for each column. Width and
        // height must not be 0, which takePicture ensures.
        if ((y + 1) % reduction != 0 && y + 1 != size_t(bitmap.height)) continue;
        for (auto& sum : sums) {
            uint32_t pixel = 0;
            for (int channel = 0; channel < 4; ++channel)
                pixel |= sum[channel] / sum[4] << 8 * channel;
            *made++ = pixel;
            sum = {};
        }
    }
    return true;
}

/// Writers of the format's early versions put an end and a start marker in front.
std::string_view withoutOldHeader(std::string_view jpeg) {
    // With both markers 4 bytes go, so that the picture begins with its own FF D8; after an end
    // marker alone 2 go.
    if (jpeg.starts_with("\xff\xd9\xff\xd8\xff\xd8")) return jpeg.substr(4);
    return jpeg.substr(jpeg.starts_with("\xff\xd9") ? 2 : 0);
}

} // namespace

std::string inflated(std::string_view stream, size_t limit) {
    Inflating source(stream);
    std::string bytes;
    size_t size = 0;
    do {
        // Room grows from 65536 to 196608 bytes and so on up to the limit, as the unpacked size
        // isn't known. A read that doesn't fill it ends the loop.
        bytes.resize(std::min(limit, 2 * size + 65536));
        size += source.read(bytes.data() + size, bytes.size() - size);
    } while (size == bytes.size() && size < limit);
    bytes.resize(size);
    return bytes;
}

size_t sizeOfJpeg(std::string_view bytes) {
    Bitmap bitmap;
    if (!libjpeg() || !JpegDecoder().open(withoutOldHeader(bytes), bitmap)) return 0;
    return size_t(bitmap.width) * size_t(bitmap.height);
}

// The reader is a copy, so the caller's position stays where it was.
size_t sizeOfJpegWithAlpha(BitReader in) { return sizeOfJpeg(in.bytes(in.u32())); }

size_t sizeOfLossless(BitReader in) {
    in.u8(); // format
    const size_t width = in.u16();
    return width * in.u16();
}

Bitmap readJpeg(std::string_view bytes, Allowance& allowance) {
    if (!libjpeg()) return {};
    JpegDecoder decoder;
    Bitmap bitmap;
    if (!decoder.open(withoutOldHeader(bytes), bitmap)) return {};
    // Asked before any pixels are set aside, since the size comes from the file and can be huge.
    bitmap.reduction = allowance.takePicture(bitmap.width, bitmap.height);
    if (bitmap.reduction == 0) return {};
    bitmap.pixels.resize(size_t(bitmap.columns()) * bitmap.rows());
    if (!decoder.decode(bitmap)) return {};
    return bitmap;
}

Bitmap readJpegWithAlpha(BitReader& in, Allowance& allowance) {
    Bitmap bitmap = readJpeg(in.bytes(in.u32()), allowance);
    const std::string_view stream = in.rest();
    if (bitmap.pixels.empty() || stream.empty()) return bitmap;

    Inflating source(stream);
    // The same reduction as the JPEG's, so that one index finds a pixel and its alpha in both.
    Bitmap alpha{bitmap.width, bitmap.height, bitmap.reduction};
    assemble(alpha, [&, bytes = std::string(bitmap.width, '\0')](uint32_t* row) mutable {
        const size_t count = source.read(bytes.data(), bytes.size());
        // Where the alpha stream ends early, the rest of the picture is opaque.
        std::fill(bytes.begin() + count, bytes.end(), '\xff');
        for (const char value : bytes) *row++ = uint8_t(value);
        return true;
    });
    for (size_t i = 0; i < alpha.pixels.size(); ++i) {
        const uint32_t solid = bitmap.pixels[i];
        // Each shifted value is cut to its low byte, which leaves one channel. pixel then limits
        // it to the new alpha.
        bitmap.pixels[i] = pixel(solid >> 16, solid >> 8, solid, alpha.pixels[i]);
    }
    bitmap.opaque = false;
    return bitmap;
}

Bitmap readLossless(BitReader& in, bool withAlpha, Allowance& allowance) {
    enum { indexed = 3, fifteenBits = 4, fullColour = 5 };
    const unsigned format = in.u8();
    const size_t width = in.u16();
    const size_t height = in.u16();
    const size_t entrySize = withAlpha ? 4 : 3;
    // The file holds the number of entries less one, so 255 means 256. Other formats don't have
    // this byte.
    std::string palette(format == indexed ? (in.u8() + 1) * entrySize : 0, '\0');
    if (format < indexed || format > fullColour) return {};
    Bitmap bitmap{.width = int(width), .height = int(height), .opaque = !withAlpha};
    bitmap.reduction = allowance.takePicture(width, height);
    if (bitmap.reduction == 0) return {};

    const auto pixelAt = [&](const uint8_t* p) -> uint32_t {
        if (format == fullColour) return pixel(p[1], p[2], p[3], withAlpha ? p[0] : 255);
        if (format == fifteenBits) {
            const auto channel = [&](int shift) {
                // Stretches 5 bits to 8: 31 becomes 255 and 16 becomes 131.
                return ((p[0] << 8 | p[1]) >> shift & 31) * 255 / 31;
            };
            return pixel(channel(10), channel(5), channel(0), 255);
        }
        // An index behind the palette gives opaque black: with 3 entries of 3 bytes, index 3 would
        // start at byte 9 of 9.
        if (*p * entrySize >= palette.size()) return pixel(0, 0, 0, 255);
        const auto* entry = reinterpret_cast<const uint8_t*>(&palette[*p * entrySize]);
        return pixel(entry[0], entry[1], entry[2], withAlpha ? entry[3] : 255);
    };

    Inflating source(in.rest());
    // The palette stands in front of the rows in the same stream, so it has to be read first.
    source.read(palette.data(), palette.size());
    const size_t pixelSize = 1 << (format - indexed);
    // Rows are padded to 4 bytes: 5 indexed pixels take 8. A pixel takes 1, 2 or 4 bytes by its
    // format.
    std::string bytes((width * pixelSize + 3) / 4 * 4, '\0');
    const bool isWhole = assemble(bitmap, [&](uint32_t* row) {
        if (source.read(bytes.data(), bytes.size()) < bytes.size()) return false;
        const auto* p = reinterpret_cast<const uint8_t*>(bytes.data());
        for (size_t x = 0; x < width; ++x, p += pixelSize) *row++ = pixelAt(p);
        return true;
    });
    // Unlike missing alpha, a missing row discards the whole bitmap.
    if (!isWhole) return {};
    return bitmap;
}

} // namespace page
