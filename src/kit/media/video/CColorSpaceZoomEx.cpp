#include "kit/media/video/CColorSpaceZoomEx.h"

#include "kit/base/codec/CVmVideoColorZoomWrapper.h"

int CColorSpaceZoomEx::InitIfNeed(const PictureFormat& source, const PictureFormat& target,
                                  bool flip) {
    if (converter_ && source == source_ && target == target_ && flip == flip_) return RESULT_OK;
    source_ = source;
    target_ = target;
    flip_ = flip;
    converter_ = CVmVideoColorZoomWrapper::Create();
    return source == target ? RESULT_OK : converter_->Init(source, target, flip);
}

int CColorSpaceZoomEx::Convert(std::span<const uint8_t> source, std::span<const uint8_t>& target) {
    if (!converter_) return RESULT_FAILURE;
    if (source_ != target_) return converter_->ConvertFrame(source, target);
    target = source;
    return RESULT_OK;
}
