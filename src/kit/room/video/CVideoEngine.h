#pragma once

#include <map>
#include <memory>

#include "kit/conference/messages/Ids.h"
#include "kit/media/IVideoEngine.h"

class ModuleVideo;
class RoutineCore;
struct VideoParam;

/// The joint between the video module, the media engine, and the sink that has the camera and the
/// screen. Before InitEngine its operations fail, or do nothing.
class CVideoEngine final : IVideoEngineSink {
public:
    CVideoEngine(ModuleVideo& module, RoutineCore& routine) : module_(module), routine_(routine) {}
    ~CVideoEngine() override;

    /// Also ends all rendering.
    bool InitEngine(UserId me);
    void SetSrcId(NodeId source);
    void SetLogo(const std::string& png);
    void SetAutoAdjust(bool on);

    bool StartCapture(int width, int height, int frameRate, int algorithm);
    void StopCapture();
    void ForceKeyFrame(bool withParameterSets);

    bool StartRender(UserId user);
    void StopRender(UserId user);
    void OnRecvVideoData(SendFlags flags, UserId user, std::string_view bytes);

    bool GetVideoParam(UserId user, VideoParam& param);
    bool SetVideoParam(UserId user, const VideoParam& param); // of my own video only

private:
    int OnSendVideoData(uint8_t type, CDataPackage& package) override;
    void OnVideoCameraDeviceStatus(uint16_t status) override;
    void OnCaptureParamChanged(int width, int height, int frameRate) override;
    std::unique_ptr<IAvDeviceEnum> CreateVideoEnum() override;
    std::unique_ptr<VideoDeviceOperate> CreateVideoDeviceOperate() override;
    void SaveDefaultCamera(const std::string& guid) override;
    void QueryDefaultCamera(std::string& guid) override;

    void StopAllRenders();

    ModuleVideo& module_;
    RoutineCore& routine_;
    UserId me_{};
    bool destructing_ = false;
    std::map<UserId, std::unique_ptr<IRenderer>> renderers_;
    std::shared_ptr<IVideoEngine> engine_;
};
