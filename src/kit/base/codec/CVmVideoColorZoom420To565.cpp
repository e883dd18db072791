/*
 * Turns planar 4:2:0 pictures into 16-bit pixels with 5, 6 and 5 bits for red, green and blue, at
 * the size of the source. Tables computed at compile time replace multiplying and clamping for
 * each pixel. Init allocates pixels_, and if it fails that stays empty and the conversions refuse.
 * The other conversions end in ConvertToBuffer, whose result lies in pixels_ until the next one.
 */
#include "kit/base/codec/CVmVideoColorZoom420To565.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"

namespace {

// These are 5,400,000 pixels: 2560 by 1440 fits, 3840 by 2160 doesn't.
constexpr int64_t largestPicture = 27'000'000 / 5; // pixels

/// What the two colour differences add to red, green and blue.
struct ColorTables {
    int16_t blueOfCb[256], greenOfCb[256], greenOfCr[256], redOfCr[256];

    constexpr ColorTables() : blueOfCb(), greenOfCb(), greenOfCr(), redOfCr() {
        for (int i = 0; i < 256; ++i) {
            const int c = i - 128;
            // Blue has the widest range, from -226 to 225. With a luma of 0 to 255 the sums run
            // from -226 to 480, which the 768 entries of PixelTables cover once 256 is added.
            blueOfCb[i] = static_cast<int16_t>(c * 1.772);
            greenOfCb[i] = static_cast<int16_t>(c * 0.34414);
            greenOfCr[i] = static_cast<int16_t>(c * 0.71414);
            redOfCr[i] = static_cast<int16_t>(c * 1.402);
        }
    }
};

/// The bits of a pixel for a brightness from -256 to 511.
struct PixelTables {
    uint16_t red[768], green[768], blue[768];

    constexpr PixelTables() : red(), green(), blue() {
        for (int i = 0; i < 768; ++i) {
            // Sums outside 0 to 255 are clamped here, so the lookup needs no check. 255 gives
            // 0xF800, 0x07E0 and 0x001F, which share no bits.
            const int value = std::clamp(i - 256, 0, 255);
            red[i] = static_cast<uint16_t>(value >> 3 << 11);
            green[i] = static_cast<uint16_t>(value >> 2 << 5);
            blue[i] = static_cast<uint16_t>(value >> 3);
        }
    }
};

constexpr ColorTables colors;
constexpr PixelTables pixels;

/// The pixels of one colour, by their brightness.
struct Shades {
    // Each pointer is moved by its colour's offset, so luma alone is the index. For cb 128 and cr
    // 255 the offsets are 178, -90 and 0; a luma of 100 then gives 255, 10 and 100, which make
    // 0xF84C.
    Shades(uint8_t cb, uint8_t cr)
        : red(&pixels.red[256 + colors.redOfCr[cr]]),
          green(&pixels.green[256 - colors.greenOfCb[cb] - colors.greenOfCr[cr]]),
          blue(&pixels.blue[256 + colors.blueOfCb[cb]]) {}

    uint16_t operator[](int luma) const { return red[luma] | green[luma] | blue[luma]; }

    const uint16_t *red, *green, *blue;
};

} // namespace

int CVmVideoColorZoom420To565::Init(const PictureFormat& source, const PictureFormat&, bool) {
    width_ = source.width;
    height_ = source.height;
    logInfo("CVmVideoColorZoom420To565::Init width=", width_, " height=", height_, " this=", this);

    // The product is taken in 64 bits, since two large sides would overflow an int before the
    // check.
    const int64_t size = int64_t{width_} * height_;
    pixels_.clear();
    if (width_ <= 0 || height_ <= 0 || size > largestPicture) return RESULT_FAILURE;
    pixels_.resize(static_cast<size_t>(size));
    return RESULT_OK;
}

int CVmVideoColorZoom420To565::ConvertPicture(const PicturePlanes& source, PicturePlanes& target) {
    std::span<const uint8_t> buffer;
    const int result = ConvertToBuffer(source, buffer);
    if (result == RESULT_OK) target = {{buffer.data()}, {2 * width_}};
    return result;
}

int CVmVideoColorZoom420To565::ConvertToBuffer(const PicturePlanes& source,
                                               std::span<const uint8_t>& target) {
    if (pixels_.empty()) return RESULT_FAILURE;
    for (int y = 0; y < height_; ++y) {
        const uint8_t* luma = source.data[0] + ptrdiff_t{y} * source.pitch[0];
        // Two rows share one row of chroma: rows 0 and 1 read row 0, rows 2 and 3 read row 1.
        const uint8_t* cb = source.data[1] + ptrdiff_t{y / 2} * source.pitch[1];
        const uint8_t* cr = source.data[2] + ptrdiff_t{y / 2} * source.pitch[2];
        uint16_t* out = &pixels_[static_cast<size_t>(y) * static_cast<size_t>(width_)];
        for (int pair = width_ / 2; pair > 0; --pair, luma += 2, out += 2) {
            const Shades shades(*cb++, *cr++);
            const int left = luma[0], right = luma[1];
            out[0] = shades[left];
            out[1] = shades[right];
        }
        // In an odd width the last pixel has a chroma sample to itself, and cb and cr already
        // point at it. A width of 5 makes two pairs and this pixel.
        if (width_ % 2) *out = Shades(*cb, *cr)[*luma];
    }
    target = {reinterpret_cast<const uint8_t*>(pixels_.data()), 2 * pixels_.size()};
    return RESULT_OK;
}

int CVmVideoColorZoom420To565::ConvertFrame(std::span<const uint8_t> source,
                                            std::span<const uint8_t>& target) {
    if (pixels_.empty()) return RESULT_FAILURE;
    // Chroma sides are rounded up. A picture of 5 by 3 has 15 bytes of luma and twice 3 * 2 of
    // chroma, so it needs 27.
    const int pairs = (width_ + 1) / 2;
    const size_t luma = pixels_.size();
    const size_t chroma = static_cast<size_t>(pairs) * static_cast<size_t>((height_ + 1) / 2);
    if (source.size() < luma + 2 * chroma) return RESULT_FAILURE;
    const uint8_t* bytes = source.data();
    return ConvertToBuffer({{bytes, bytes + luma, bytes + luma + chroma}, {width_, pairs, pairs}},
                           target);
}
