#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "kit/base/core/ResultCodes.h"

/// The kit's numbers for the layouts of raw pictures.
namespace ColorFormat {
enum : int {
    Bgr24 = 0,
    Rgba = 1,
    Bgra = 2,   // to convert from
    Rgb565 = 3, // to convert to
    Bgr555 = 4, // to convert from
    Yuyv = 6,
    Uyvy = 10,      // to convert from
    Yuv411 = 11,    // to convert from
    Yuv420 = 12,    // planes Y, U, V
    Yuv420Too = 16, // planes Y, U, V; from a camera Y, V, U
    Nv21 = 21,      // to convert from
    Nv12 = 22,
    Rgb24 = 23
};
}

struct PictureFormat {
    int width = 0;
    int height = 0;
    int color = ColorFormat::Yuv420;

    bool operator==(const PictureFormat&) const = default;
};

/// The bytes of planes Y, U, V with half the colour in both directions.
inline size_t planarSize(int width, int height) {
    return static_cast<size_t>(width) * static_cast<size_t>(height) * 3 / 2;
}

/// A raw picture in memory: its planes, and the bytes from one row to the next in each of them.
/// They are negative for a picture that is stored bottom-up.
struct PicturePlanes {
    std::array<const uint8_t*, 4> data{};
    std::array<int, 4> pitch{};
};

/// Turns raw pictures into another layout and size. What it hands out belongs to the converter and
/// is valid until its next call. One thread uses it.
class IColorSpaceZoom {
public:
    virtual ~IColorSpaceZoom() = default;

    /// With `flip` the picture is turned upside down.
    [[gnu::warn_unused_result]] virtual int Init(const PictureFormat& source,
                                                 const PictureFormat& target, bool flip) = 0;

    [[gnu::warn_unused_result]] virtual int ConvertPicture(const PicturePlanes& source,
                                                           PicturePlanes& target) = 0;
    /// ConvertPicture, but refused by a converter that can't scale.
    [[gnu::warn_unused_result]] virtual int ConvertPictureAlt(const PicturePlanes&,
                                                              PicturePlanes&) {
        return RESULT_FAILURE;
    }
    [[gnu::warn_unused_result]] virtual int ConvertToBuffer(const PicturePlanes& source,
                                                            std::span<const uint8_t>& target) = 0;
    /// The source is one picture without gaps between its rows and planes.
    [[gnu::warn_unused_result]] virtual int ConvertFrame(std::span<const uint8_t> source,
                                                         std::span<const uint8_t>& target) = 0;
};
