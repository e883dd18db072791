#pragma once

#include <memory>
#include <string>

#include "kit/media/VideoRecords.h"
#include "kit/media/devices/IAvDeviceEnum.h"

class CDataPackage;

/// Starts and stops the platform's camera.
class VideoDeviceOperate {
public:
    virtual ~VideoDeviceOperate() = default;
    /// 0 when the camera runs. Its pictures may have any size and colour format.
    virtual int StartCapture(IVideoDataSink* sink, const std::string& guid, int width, int height,
                             int frameRate) = 0;
    /// When this returns, the sink is not being called and never will be: it is deleted next.
    virtual int StopCapture() = 0;
};

enum CameraStatus : uint16_t {
    CAMERA_AVAILABLE = 0,
    CAMERA_NONE = 1,
    CAMERA_STARTED = 2,
    CAMERA_STOPPED = 3 // also: it didn't come back with new settings
};

/// The user of the video engine, called on the main thread only.
class IVideoEngineSink {
public:
    virtual ~IVideoEngineSink() = default;

    /// A VideoPacketType and its bytes. Anything but 0 has the same packet offered again later.
    virtual int OnSendVideoData(uint8_t type, CDataPackage& package) = 0;
    virtual void OnVideoCameraDeviceStatus(uint16_t status) = 0;
    /// The size in force after ApplyChange.
    virtual void OnCaptureParamChanged(int width, int height, int frameRate) = 0;

    virtual std::unique_ptr<IAvDeviceEnum> CreateVideoEnum() = 0;
    virtual std::unique_ptr<VideoDeviceOperate> CreateVideoDeviceOperate() = 0;

    virtual void SaveDefaultCamera(const std::string& guid) = 0;
    virtual void QueryDefaultCamera(std::string& guid) = 0;
};

/// For GetOption and SetOption, with what the value points to.
enum VideoEngineOption : int {
    AV_ENGINE_VIDEO_CODEC_PARAM_QUERY = 0, // get: VideoCodecParamQuery
    AV_ENGINE_VIDEO_AUTO_ADJUST = 2,       // set: bool
    AV_ENGINE_VIDEO_CODEC_PARAM = 3,       // set: VideoCodecParamQuery of the own user, else -1
    AV_ENGINE_VIDEO_SEND_LEVEL = 4,        // set: int
    AV_ENGINE_VIDEO_LOGO = 6               // set: ignored
};

/// Camera pictures in and out of a class, driven on the main thread. Operations answer RESULT_OK,
/// or RESULT_FAILURE before Init.
class IVideoEngine {
public:
    virtual ~IVideoEngine() = default;

    /// Reports whether there is a camera. A second call does only that.
    virtual int Init(IVideoEngineSink* sink, uint64_t ownUserId) = 0;
    virtual int DeInit() = 0;
    virtual int SetSrcId(uint32_t sourceId) = 0; // works before Init
    virtual int DestoryVideoEnum() = 0;

    /// Up to 1920 x 1080 and 60 pictures a second. Fails when no camera starts.
    virtual int StartCapture(const VideoCaptureParam& param) = 0;
    virtual int StopCapture() = 0;
    virtual int PauseCapture(bool pause) = 0; // without effect
    virtual int ForceKeyFrame(bool withParameterSets) = 0;

    /// The own user's renderer is replaced by a second one; another user keeps the first.
    virtual int BindRender(uint64_t userId, IRenderer* renderer) = 0;
    /// The renderer may be deleted when this returns.
    virtual int UnbindRender(uint64_t userId) = 0;
    /// A received packet; the low byte of the flags is its type. Dropped without a renderer.
    virtual int VideoData(uint32_t flags, uint64_t userId, const CDataPackage& package) = 0;

    virtual int GetOption(int option, VideoCodecParamQuery* query) = 0;
    virtual int SetOption(int option, const void* value) = 0;
    virtual int ApplyChange(const VideoEngineSettings& settings) = 0;
    virtual int GetSettings(VideoEngineSettings& settings) = 0; // works before Init
};
