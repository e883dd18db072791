#pragma once

#include <vector>

#include "kit/base/codec/IColorSpaceZoom.h"

/// Turns planes Y, U, V into little-endian RGB565 of the same size, by tables. Never flips.
class CVmVideoColorZoom420To565 : public IColorSpaceZoom {
public:
    int Init(const PictureFormat& source, const PictureFormat& target, bool flip) override;

    int ConvertPicture(const PicturePlanes& source, PicturePlanes& target) override;
    int ConvertToBuffer(const PicturePlanes& source, std::span<const uint8_t>& target) override;
    int ConvertFrame(std::span<const uint8_t> source, std::span<const uint8_t>& target) override;

private:
    int width_ = 0;
    int height_ = 0;
    std::vector<uint16_t> pixels_;
};
