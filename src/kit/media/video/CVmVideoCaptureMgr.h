#pragma once

#include <functional>
#include <map>

#include "kit/media/devices/CDevice.h"
#include "kit/media/video/CaptureSink.h"

/// Runs each camera for as long as a frame sink wants its pictures. It lives on the main thread.
class CVmVideoCaptureMgr {
public:
    using MakeOperate = std::function<std::unique_ptr<VideoDeviceOperate>()>;

    explicit CVmVideoCaptureMgr(MakeOperate makeOperate) : makeOperate_(std::move(makeOperate)) {}

    bool StartCapture(const CDevice* camera, IVideoDataSink* sink, const VideoCaptureParam& param,
                      int cropMode);
    void Stop(const CDevice* camera, IVideoDataSink* sink);
    void SetCropMode(const CDevice* camera, int mode);

    /// Only kept: this platform has no step for it.
    void SetPreProcess(bool on) { preProcess_ = on; }
    bool GetPreProcess() const { return preProcess_; }

private:
    const MakeOperate makeOperate_;
    std::map<const CDevice*, std::unique_ptr<CaptureSink>> cameras_;
    bool preProcess_ = true;
};
