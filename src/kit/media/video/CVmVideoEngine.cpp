#include "kit/media/video/CVmVideoEngine.h"

namespace {

bool isWithinLimits(const VideoCaptureParam& param) {
    return param.Width > 0 && param.Width <= 1920 && param.Height > 0 && param.Height <= 1080 &&
           param.frameRate <= 60;
}

VideoCaptureParam withDefaultRate(VideoCaptureParam param) {
    if (param.frameRate == -1) param.frameRate = 25;
    return param;
}

} // namespace

int CVmVideoEngine::Init(IVideoEngineSink* sink, uint64_t ownUserId) {
    logInfo("CVmVideoEngine::Init() m_bInit=", IsInitialized(), " this=", this);
    if (!IsInitialized()) {
        if (!sink) return assertFailed("pSink", RESULT_INVALID_ARGUMENT);
        sink_ = sink;
        ownUserId_ = ownUserId;
        cameras_ = std::make_unique<CVmDeviceManager>(AV_DEVICE_TYPE_CAMERA,
                                                      static_cast<CVmDeviceManagerSink&>(*this),
                                                      sink->CreateVideoEnum());
        capture_ = std::make_unique<CVmVideoCaptureMgr>(
            [sink] { return sink->CreateVideoDeviceOperate(); });
        channels_ = std::make_unique<CVmVideoChannelMgr>();
        sendChannel_ =
            std::make_unique<CVmVideoSendChannel>(static_cast<IVmSendChannelSink&>(*this));
        sendChannel_->SetSrcId(sourceId_);
        ActivateDefaultCamera();
    }
    sink_->OnVideoCameraDeviceStatus(cameras_->DeviceCount() > 0 ? CAMERA_AVAILABLE : CAMERA_NONE);
    return RESULT_OK;
}

// The cameras stop first: their threads are inside the other parts.
int CVmVideoEngine::DeInit() {
    logInfo("CVmVideoEngine::DeInit() this=", this);
    capture_.reset();
    currentCamera_ = previewCamera_ = nullptr;
    ownRenderer_.SetRenderer(nullptr);
    sendChannel_.reset();
    channels_.reset();
    cameras_.reset();
    sink_ = nullptr;
    return RESULT_OK;
}

int CVmVideoEngine::SetSrcId(uint32_t sourceId) {
    sourceId_ = sourceId;
    if (sendChannel_) sendChannel_->SetSrcId(sourceId);
    return RESULT_OK;
}

int CVmVideoEngine::DestoryVideoEnum() {
    if (cameras_) cameras_->ReleaseEnumerator();
    return RESULT_OK;
}

void CVmVideoEngine::ActivateDefaultCamera() {
    std::string guid;
    sink_->QueryDefaultCamera(guid);
    if (CDevice* camera = cameras_->FindDevice(guid)) camera->Activate();
}

int CVmVideoEngine::StartCapture(const VideoCaptureParam& param) {
    logInfo("CVmVideoEngine::StartCapture() this=", this);
    if (!IsInitialized() || !isWithinLimits(param)) return RESULT_FAILURE;
    if (currentCamera_) StopCapture();
    if (!BeginCapture(param)) return RESULT_FAILURE;
    sink_->OnVideoCameraDeviceStatus(CAMERA_STARTED);
    return RESULT_OK;
}

int CVmVideoEngine::StopCapture() {
    logInfo("CVmVideoEngine::StopCapture() this=", this);
    if (!IsInitialized()) return RESULT_FAILURE;
    if (EndCapture()) sink_->OnVideoCameraDeviceStatus(CAMERA_STOPPED);
    return RESULT_OK;
}

bool CVmVideoEngine::BeginCapture(const VideoCaptureParam& param) {
    if (!isWithinLimits(param)) return false;
    captureParam_ = param;
    if (!cameras_->GetActiveDevice()) ActivateDefaultCamera();
    if (CDevice* active = cameras_->GetActiveDevice()) return TryCamera(active);

    for (CDevice* camera = nullptr; (camera = cameras_->NextAvailableDevice(camera));)
        if (TryCamera(camera)) return true;
    return false;
}

bool CVmVideoEngine::TryCamera(CDevice* camera) {
    const VideoCaptureParam param = withDefaultRate(captureParam_);
    if (!capture_->StartCapture(camera, this, param, cropMode_)) return false;
    currentCamera_ = camera;
    camera->Activate();
    sendChannel_->StartSend(param.frameRate);
    logInfo("CVmVideoEngine::StartCapture() success this=", this);
    sink_->SaveDefaultCamera(camera->GetGuid());
    return true;
}

bool CVmVideoEngine::EndCapture() {
    if (!currentCamera_) return false;
    capture_->Stop(std::exchange(currentCamera_, nullptr), this);
    sendChannel_->StopSend();
    return true;
}

int CVmVideoEngine::PauseCapture(bool pause) {
    logInfo("CVmVideoEngine::PauseCapture(", pause, ")");
    return IsInitialized() ? RESULT_OK : RESULT_FAILURE;
}

int CVmVideoEngine::ForceKeyFrame(bool withParameterSets) {
    if (!IsInitialized()) return RESULT_FAILURE;
    sendChannel_->ForceKeyFrame(withParameterSets);
    return RESULT_OK;
}

int CVmVideoEngine::BindRender(uint64_t userId, IRenderer* renderer) {
    logInfo("CVmVideoEngine::BindRender (lluseid, m_llUserId)(", userId, ",", ownUserId_,
            ") pRenderer ", renderer);
    if (!IsInitialized()) return RESULT_FAILURE;
    if (userId == ownUserId_) ownRenderer_.SetRenderer(renderer);
    else channels_->BindRender(userId, renderer);
    return RESULT_OK;
}

int CVmVideoEngine::UnbindRender(uint64_t userId) {
    logInfo("CVmVideoEngine::UnbindRender (lluseid, m_llUserId)(", userId, ",", ownUserId_, ")");
    if (!IsInitialized()) return RESULT_FAILURE;
    if (userId == ownUserId_) ownRenderer_.SetRenderer(nullptr);
    else channels_->UnbindRender(userId);
    return RESULT_OK;
}

int CVmVideoEngine::VideoData(uint32_t flags, uint64_t userId, const CDataPackage& package) {
    if (!IsInitialized()) return RESULT_FAILURE;
    channels_->VideoData(static_cast<uint8_t>(flags), userId, package);
    return RESULT_OK;
}

int CVmVideoEngine::GetOption(int option, VideoCodecParamQuery* query) {
    if (!IsInitialized()) return RESULT_FAILURE;
    if (option != AV_ENGINE_VIDEO_CODEC_PARAM_QUERY) return RESULT_OK;
    if (!query) return RESULT_INVALID_ARGUMENT;

    if (query->userId == ownUserId_) {
        *query = {.userId = ownUserId_,
                  .width = captureParam_.Width,
                  .height = captureParam_.Height,
                  .frameRate = captureParam_.frameRate,
                  .sendLevel = sendChannel_->GetSendLevel(),
                  .preProcess = capture_->GetPreProcess(),
                  .cropOrNarrow = cropMode_};
    } else if (const auto info = channels_->GetVideoInfo(query->userId)) {
        query->width = info->format.width;
        query->height = info->format.height;
        query->frameRate = info->frameRate;
        query->sendLevel = info->sendLevel;
        query->cropOrNarrow = info->format.aspectRatio <= 1.4f;
    } else {
        query->width = query->height = 0;
    }
    return RESULT_OK;
}

int CVmVideoEngine::SetOption(int option, const void* value) {
    if (!IsInitialized()) return RESULT_FAILURE;
    if (option < AV_ENGINE_VIDEO_AUTO_ADJUST || option > AV_ENGINE_VIDEO_SEND_LEVEL)
        return RESULT_OK;
    if (!value) return RESULT_INVALID_ARGUMENT;

    if (option == AV_ENGINE_VIDEO_CODEC_PARAM)
        return ApplyCodecParam(*static_cast<const VideoCodecParamQuery*>(value));
    if (option == AV_ENGINE_VIDEO_SEND_LEVEL)
        sendChannel_->SetSendLevel(*static_cast<const int*>(value));
    else logInfo("CVmVideoEngine::SetOption, m_bAudotAdjust ", *static_cast<const bool*>(value));
    return RESULT_OK;
}

int CVmVideoEngine::ApplyCodecParam(const VideoCodecParamQuery& query) {
    if (query.userId != ownUserId_) return -1;
    return ApplyChange(
        {.capture = {.Width = query.width, .Height = query.height, .frameRate = query.frameRate},
         .sendLevel = query.sendLevel,
         .preProcess = capture_->GetPreProcess(),
         .cropMode = query.cropOrNarrow});
}

int CVmVideoEngine::ApplyChange(const VideoEngineSettings& settings) {
    logInfo("CVmVideoEngine::ApplyChange this=", this);
    if (!IsInitialized()) return RESULT_FAILURE;
    sendChannel_->SetSendLevel(settings.sendLevel);
    capture_->SetPreProcess(settings.preProcess != 0);
    const bool cropChanged = std::exchange(cropMode_, settings.cropMode) != settings.cropMode;
    if (cropChanged) capture_->SetCropMode(currentCamera_, cropMode_);

    const VideoCaptureParam& wanted = settings.capture;
    if (!currentCamera_) {
        captureParam_.Width = wanted.Width;
        captureParam_.Height = wanted.Height;
        captureParam_.frameRate = wanted.frameRate;
    } else if (!currentCamera_->IsActive() || wanted.Width != captureParam_.Width ||
               wanted.Height != captureParam_.Height ||
               wanted.frameRate != captureParam_.frameRate) {
        EndCapture();
        if (!BeginCapture(wanted)) sink_->OnVideoCameraDeviceStatus(CAMERA_STOPPED);
    } else if (cropChanged) {
        sendChannel_->StopSend();
        sendChannel_->StartSend(withDefaultRate(wanted).frameRate);
    }
    sink_->OnCaptureParamChanged(wanted.Width, wanted.Height, wanted.frameRate);
    return RESULT_OK;
}

int CVmVideoEngine::GetSettings(VideoEngineSettings& settings) {
    settings = {.capture = captureParam_,
                .sendLevel = sendChannel_ ? sendChannel_->GetSendLevel() : 0,
                .preProcess = !capture_ || capture_->GetPreProcess(),
                .cropMode = cropMode_};
    return RESULT_OK;
}

bool CVmVideoEngine::Preview(CDevice* camera, IVideoDataSink* sink) {
    if (!camera || !IsInitialized()) return false;
    logInfo("CVmVideoEngine::Preview ", camera->GetGuid());
    StopPreview();
    if (!capture_->StartCapture(camera, sink, withDefaultRate(captureParam_), cropMode_)) {
        logError("CVmVideoEngine::Preview failed");
        return false;
    }
    previewCamera_ = camera;
    previewSink_ = sink;
    return true;
}

void CVmVideoEngine::StopPreview() {
    if (previewCamera_) capture_->Stop(std::exchange(previewCamera_, nullptr), previewSink_);
}

void CVmVideoEngine::OnDeviceAddNotice(CDevice* device, int count) {
    if (upstream_) upstream_->OnDeviceAddNotice(device, count);
    sink_->OnVideoCameraDeviceStatus(CAMERA_AVAILABLE);
}

void CVmVideoEngine::OnDeviceRemoveNotice(CDevice* device, int count) {
    if (device == previewCamera_) StopPreview();
    if (device == currentCamera_) {
        EndCapture();
        for (int index = cameras_->DeviceCount() - 1; index >= 0; --index)
            if (TryCamera(cameras_->GetDeviceAt(index))) break;
    }
    if (upstream_) upstream_->OnDeviceRemoveNotice(device, count);
    sink_->OnVideoCameraDeviceStatus(count < 1 ? CAMERA_NONE : CAMERA_AVAILABLE);
}

int CVmVideoEngine::OnSendData(uint8_t type, CDataPackage& package) {
    return sink_->OnSendVideoData(type, package);
}

int CVmVideoEngine::OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) {
    ownRenderer_.RenderFrame(VideoRenderFormat::Of(format), data);
    return sendChannel_->OnVideoData(format, data);
}
