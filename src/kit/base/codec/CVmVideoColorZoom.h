#pragma once

#include <memory>
#include <vector>

#include "kit/base/codec/IColorSpaceZoom.h"

struct AVFrame;
struct SwsContext;

/// Converts between any two layouts and sizes, with bicubic scaling.
class CVmVideoColorZoom : public IColorSpaceZoom {
public:
    int Init(const PictureFormat& source, const PictureFormat& target, bool flip) override;

    int ConvertPicture(const PicturePlanes& source, PicturePlanes& target) override;
    int ConvertPictureAlt(const PicturePlanes& source, PicturePlanes& target) override {
        return ConvertPicture(source, target);
    }
    int ConvertToBuffer(const PicturePlanes& source, std::span<const uint8_t>& target) override;
    int ConvertFrame(std::span<const uint8_t> source, std::span<const uint8_t>& target) override;

private:
    struct Free {
        void operator()(AVFrame* frame) const;
        void operator()(SwsContext* context) const;
    };
    using Frame = std::unique_ptr<AVFrame, Free>;

    bool MakeTarget(const PictureFormat& target, int format);
    int Scale(PicturePlanes source);
    void TurnUpsideDown(PicturePlanes& source) const;

    std::unique_ptr<SwsContext, Free> context_; // none until Init succeeded
    int sourceFormat_ = -1;
    int sourceWidth_ = 0;
    int sourceHeight_ = 0;
    bool flip_ = false;
    std::vector<uint8_t> staging_;
    Frame target_;  // without gaps between rows and planes
    Frame aligned_; // only when the scaler can't write to the target itself
};
