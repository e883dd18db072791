/*
 * Forwards the converter interface to an inner object that Init makes. Before Init there is none,
 * and the conversions answer RESULT_FAILURE.
 */
#pragma once

#include <memory>

#include "kit/base/codec/IColorSpaceZoom.h"

/// The converter that everybody uses: picks the one that suits the formats.
class CVmVideoColorZoomWrapper : public IColorSpaceZoom {
public:
    static std::unique_ptr<IColorSpaceZoom> Create() {
        return std::make_unique<CVmVideoColorZoomWrapper>();
    }

    int Init(const PictureFormat& source, const PictureFormat& target, bool flip) override;

    int ConvertPicture(const PicturePlanes& source, PicturePlanes& target) override {
        return converter_ ? converter_->ConvertPicture(source, target) : RESULT_FAILURE;
    }
    // Has to be forwarded as well: the inherited version refuses, even when the inner converter
    // can scale.
    int ConvertPictureAlt(const PicturePlanes& source, PicturePlanes& target) override {
        return converter_ ? converter_->ConvertPictureAlt(source, target) : RESULT_FAILURE;
    }
    int ConvertToBuffer(const PicturePlanes& source, std::span<const uint8_t>& target) override {
        return converter_ ? converter_->ConvertToBuffer(source, target) : RESULT_FAILURE;
    }
    int ConvertFrame(std::span<const uint8_t> source, std::span<const uint8_t>& target) override {
        return converter_ ? converter_->ConvertFrame(source, target) : RESULT_FAILURE;
    }

private:
    // A further Init replaces it, which ends the life of the buffers the former converter handed
    // out.
    std::unique_ptr<IColorSpaceZoom> converter_;
};
