#pragma once

#include <memory>

#include "kit/base/codec/IColorSpaceZoom.h"

/// A converter for a stream whose format may change, which lets through what needs no conversion.
class CColorSpaceZoomEx {
public:
    int InitIfNeed(const PictureFormat& source, const PictureFormat& target, bool flip);
    int Convert(std::span<const uint8_t> source, std::span<const uint8_t>& target);

private:
    std::unique_ptr<IColorSpaceZoom> converter_;
    PictureFormat source_;
    PictureFormat target_;
    bool flip_ = false;
};
