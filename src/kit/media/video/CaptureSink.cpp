/*
 * Passes one camera's pictures to its sinks, converted to planar YUV of the size asked for.
 * UpdateParam tells whether a restart is due, StartCamera opens the device with the stored values,
 * and OnVideoData then checks, converts and hands on each picture. lock_ stays held while the
 * sinks are called, so a sink must not add or remove sinks from its OnVideoData.
 */
#include "kit/media/video/CaptureSink.h"

#include <algorithm>
#include <utility>

bool CaptureSink::UpdateParam(const VideoCaptureParam& param) {
    std::scoped_lock lock(lock_);
    // With 15 frames stored, a request for 10 changes nothing and one for 25 is stored and
    // answered with true.
    const bool changed = param.Width != param_.Width || param.Height != param_.Height ||
                         param.frameRate > param_.frameRate ||
                         param.qualityMode != param_.qualityMode;
    if (changed) param_ = param;
    return changed;
}

void CaptureSink::SetCropMode(int mode) {
    std::scoped_lock lock(lock_);
    cropMode_ = mode;
}

bool CaptureSink::StartCamera() {
    StopCamera();
    // Without operate_ running_ stays false, so StopCamera never reaches the null pointer. The
    // lock isn't taken, or a picture that came before StartCapture returned would have to wait for
    // it.
    running_ = operate_ && operate_->StartCapture(this, guid_, param_.Width, param_.Height,
                                                  param_.frameRate) == 0;
    return running_;
}

void CaptureSink::StopCamera() {
    if (std::exchange(running_, false)) operate_->StopCapture();
}

void CaptureSink::AddExternalSink(IVideoDataSink* sink) {
    std::scoped_lock lock(lock_);
    if (std::ranges::count(sinks_, sink) == 0) sinks_.push_back(sink);
}

size_t CaptureSink::RemoveExternalSink(IVideoDataSink* sink) {
    std::scoped_lock lock(lock_);
    std::erase(sinks_, sink);
    return sinks_.size();
}

int CaptureSink::OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) {
    // The height may be negative; -240 counts as 240 rows.
    PictureFormat source{format.Width, std::abs(format.Height), format.colorFormat};
    // No colour format has fewer bytes.
    if (source.width <= 0 || source.height <= 0 ||
        data.size() < planarSize(source.width, source.height))
        return RESULT_FAILURE;

    std::scoped_lock lock(lock_);
    if (source.color == ColorFormat::Yuv420Too) {
        data = SwapColorPlanes(data, static_cast<size_t>(source.width) * source.height);
        source.color = ColorFormat::Yuv420;
    }
    const VideoCaptureParam target = Target();
    const bool bottomUp = source.color == ColorFormat::Bgr24 || source.color == ColorFormat::Rgba;
    if (converter_.InitIfNeed(source, {target.Width, target.Height}, bottomUp) != RESULT_OK ||
        converter_.Convert(data, data) != RESULT_OK)
        return RESULT_FAILURE;

    for (IVideoDataSink* sink : sinks_) sink->OnVideoData(target, data);
    return RESULT_OK;
}

VideoCaptureParam CaptureSink::Target() const {
    VideoCaptureParam target = param_;
    target.colorFormat = ColorFormat::Yuv420;
    target.bitCount = 16;
    // Makes the height 16:9 and rounds it up to a multiple of 16: a width of 640 gives 360 and
    // then 368.
    if (cropMode_ == 1) target.Height = (target.Width * 9 / 16 + 15) / 16 * 16;
    return target;
}

// From a camera this format has V before U.
std::span<const uint8_t> CaptureSink::SwapColorPlanes(std::span<const uint8_t> data, size_t luma) {
    swapped_.assign(data.begin(), data.end());
    // For 320x240 the luma takes 76800 bytes, and the two planes of 19200 behind it change places.
    uint8_t* first = swapped_.data() + luma;
    std::swap_ranges(first, first + luma / 4, first + luma / 4);
    return swapped_;
}
