#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kit/media/IVideoEngine.h"
#include "kit/media/video/CColorSpaceZoomEx.h"

/// One camera in use. It brings the camera's pictures to planes of the size asked for and hands
/// them to its frame sinks, on the camera's thread; all else is for the main thread.
class CaptureSink final : public IVideoDataSink {
public:
    CaptureSink(std::string guid, std::unique_ptr<VideoDeviceOperate> operate, int cropMode)
        : guid_(std::move(guid)), operate_(std::move(operate)), cropMode_(cropMode) {}
    ~CaptureSink() override { StopCamera(); }

    /// Answers whether the camera has to be started again for it: a lower rate alone doesn't count.
    bool UpdateParam(const VideoCaptureParam& param);
    void SetCropMode(int mode);
    /// Stops it first when it runs.
    bool StartCamera();

    void AddExternalSink(IVideoDataSink* sink);
    /// Waits for a picture on its way there. Answers how many are left.
    size_t RemoveExternalSink(IVideoDataSink* sink);

    int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) override;

private:
    void StopCamera();
    VideoCaptureParam Target() const;
    std::span<const uint8_t> SwapColorPlanes(std::span<const uint8_t> data, size_t luma);

    const std::string guid_;
    const std::unique_ptr<VideoDeviceOperate> operate_;
    bool running_ = false;

    std::mutex lock_;
    VideoCaptureParam param_; // as the camera was last started
    int cropMode_;
    std::vector<IVideoDataSink*> sinks_;
    CColorSpaceZoomEx converter_;
    std::vector<uint8_t> swapped_;
};
