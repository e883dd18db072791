/*
 * Runs the video side of a call from four owned parts: the camera list, the capture, the channel
 * for the own picture and the channels for the others'. The engine is itself the sink for their
 * callbacks, and the private bases keep outsiders from calling it as one. Cameras, renderers and
 * sinks are held as plain pointers, so nothing here keeps them alive. sink_ also tells whether the
 * engine is initialized.
 */
#pragma once

#include "kit/media/IVideoEngine.h"
#include "kit/media/devices/CVmDeviceManager.h"
#include "kit/media/video/CVmVideoCaptureMgr.h"
#include "kit/media/video/CVmVideoChannelMgr.h"
#include "kit/media/video/CVmVideoSendChannel.h"

/// Joins the camera list, the capture, the send channel and the receive channels.
class CVmVideoEngine final : public IVideoEngine,
                             private CVmDeviceManagerSink,
                             private IVmSendChannelSink,
                             private IVideoDataSink {
public:
    /// Changes of the camera list are passed upstream, too.
    explicit CVmVideoEngine(CVmDeviceManagerSink* upstream = nullptr) : upstream_(upstream) {}
    // From a destructor the virtual call binds to this class's own DeInit, and it runs while all
    // members still exist.
    ~CVmVideoEngine() override { DeInit(); }

    int Init(IVideoEngineSink* sink, uint64_t ownUserId) override;
    int DeInit() override;
    int SetSrcId(uint32_t sourceId) override;
    int DestoryVideoEnum() override;

    int StartCapture(const VideoCaptureParam& param) override;
    int StopCapture() override;
    int PauseCapture(bool pause) override;
    int ForceKeyFrame(bool withParameterSets) override;

    int BindRender(uint64_t userId, IRenderer* renderer) override;
    int UnbindRender(uint64_t userId) override;
    int VideoData(uint32_t flags, uint64_t userId, const CDataPackage& package) override;

    int GetOption(int option, VideoCodecParamQuery* query) override;
    int SetOption(int option, const void* value) override;
    int ApplyChange(const VideoEngineSettings& settings) override;
    int GetSettings(VideoEngineSettings& settings) override;

    /// None before Init.
    CVmDeviceManager* GetCameras() const { return cameras_.get(); }
    /// Shows a camera without sending it.
    bool Preview(CDevice* camera, IVideoDataSink* sink);
    void StopPreview();

private:
    // There is no separate flag: the engine counts as initialized exactly while sink_ isn't null.
    bool IsInitialized() const { return sink_; }
    void ActivateDefaultCamera();
    bool BeginCapture(const VideoCaptureParam& param);
    bool TryCamera(CDevice* camera);
    bool EndCapture();
    int ApplyCodecParam(const VideoCodecParamQuery& query);

    void OnDeviceAddNotice(CDevice* device, int count) override;
    void OnDeviceRemoveNotice(CDevice* device, int count) override;
    int OnSendData(uint8_t type, CDataPackage& package) override;
    int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) override;

    // Fixed at construction and null by default, so it needs a check before each call.
    CVmDeviceManagerSink* const upstream_;
    IVideoEngineSink* sink_ = nullptr;
    uint64_t ownUserId_ = 0;
    uint32_t sourceId_ = 0;
    VideoCaptureParam captureParam_{.Width = 320, .Height = 240, .frameRate = 15};
    int cropMode_ = 0;

    CDevice* currentCamera_ = nullptr; // while capturing
    CDevice* previewCamera_ = nullptr;
    IVideoDataSink* previewSink_ = nullptr;
    CDecoratorRender ownRenderer_;

    // Members are destroyed in reverse order, capture_ first and cameras_ last. Keep it so: a
    // capture that still had the send channel as a frame sink is then gone before the channel is.
    std::unique_ptr<CVmDeviceManager> cameras_;
    std::unique_ptr<CVmVideoChannelMgr> channels_;
    std::unique_ptr<CVmVideoSendChannel> sendChannel_;
    std::unique_ptr<CVmVideoCaptureMgr> capture_;
};
