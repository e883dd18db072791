/*
 * Turns calls of the video module into calls of a media engine, which InitEngine creates on first
 * use, and passes the engine's callbacks on to the module, the routine or its sink. The engine is
 * given raw pointers: this object in Init, and a renderer for each shown user, which renderers_
 * owns. So a renderer must be unbound before it is freed. Frames come back through these
 * renderers, while data to be sent goes through OnSendVideoData to the module.
 */
#include "kit/room/video/CVideoEngine.h"

#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"

namespace {

constexpr const char* defaultCameraKey = "save.video.def.name";

// RenderFrame doesn't say whose picture it brings, so there is one renderer for each user, which
// adds the id.
class CVideoRender final : public IRenderer {
public:
    CVideoRender(RoutineCore& routine, UserId user) : routine_(routine), user_(user) {}

    int RenderFrame(const VideoRenderFormat& format, std::span<const uint8_t> data) override {
        routine_.OnRenderVideo(user_, format, data);
        return RESULT_OK;
    }

private:
    RoutineCore& routine_;
    const UserId user_;
};

// Has no camera of its own: the engine's capture calls go out to the routine, together with the
// engine's sink for the captured data. A refused start becomes -1.
class CVideoDeviceOperate4Mobile final : public VideoDeviceOperate {
public:
    explicit CVideoDeviceOperate4Mobile(RoutineCore& routine) : routine_(routine) {}

    int StartCapture(IVideoDataSink* sink, const std::string& guid, int width, int height,
                     int frameRate) override {
        return routine_.OnStartCapture(sink, guid, width, height, frameRate) ? 0 : -1;
    }
    int StopCapture() override { return routine_.OnStopCapture(); }

private:
    RoutineCore& routine_;
};

// Lists the cameras by asking the event sink anew at each call; nothing is cached here.
class CAvDeviceEnum4Mobile final : public IAvDeviceEnum {
public:
    explicit CAvDeviceEnum4Mobile(RoutineCore& routine) : routine_(routine) {}

    int GetDeviceCount() override {
        return routine_.Sink<IVideoEvent>()->OnGetCaptureDeviceCount();
    }
    bool GetDeviceName(int index, std::string& name, std::string& guid) override {
        return routine_.Sink<IVideoEvent>()->OnGetCaptureDevice(index, name, guid);
    }

private:
    RoutineCore& routine_;
};

} // namespace

CVideoEngine::~CVideoEngine() {
    logInfo("CVideoEngine::~CVideoEngine m_pVideoEngine=", engine_.get(), " this=", this);
    // Set before the teardown: a camera status that the engine reports while it stops is then
    // dropped and no longer reaches the module.
    destructing_ = true;
    // engine_ is a shared pointer, so the engine may outlive this object. Its bindings must go
    // before renderers_ frees what they point to.
    StopAllRenders();
    StopCapture();
    if (engine_) engine_->DestoryVideoEnum();
}

bool CVideoEngine::InitEngine(UserId me) {
    // The engine is made once and kept, so a later InitEngine, as after a new registration,
    // initialises the same one again.
    if (!engine_ && routine_.GetEngines().video) engine_ = routine_.GetEngines().video();
    if (!engine_) return false;
    StopAllRenders();
    // me_ starts as 0, so the first nonzero id also passes through DeInit before Init. With the
    // same id again, only Init is repeated.
    if (me != me_) {
        me_ = me;
        engine_->DeInit(); // it keeps the first user that it is told
    }
    return engine_->Init(this, toNumber(me)) == RESULT_OK;
}

void CVideoEngine::SetSrcId(NodeId source) {
    if (engine_) engine_->SetSrcId(toNumber(source));
}

void CVideoEngine::SetLogo(const std::string& png) {
    if (engine_) engine_->SetOption(AV_ENGINE_VIDEO_LOGO, &png);
}

void CVideoEngine::SetAutoAdjust(bool on) {
    if (engine_) engine_->SetOption(AV_ENGINE_VIDEO_AUTO_ADJUST, &on);
}

bool CVideoEngine::StartCapture(int width, int height, int frameRate, int algorithm) {
    logInfo("CVideoEngine::StartCapture, width = ", width, ", height = ", height,
            ", fps = ", frameRate, ", bitCount = 0, qp = ", algorithm, " this=", this);
    return engine_ && engine_->StartCapture({.Width = width,
                                             .Height = height,
                                             .qualityMode = algorithm == 1 ? 2 : 3,
                                             .frameRate = frameRate}) == RESULT_OK;
}

void CVideoEngine::StopCapture() {
    if (engine_) engine_->StopCapture();
}

void CVideoEngine::ForceKeyFrame(bool withParameterSets) {
    if (engine_) engine_->ForceKeyFrame(withParameterSets);
}

bool CVideoEngine::StartRender(UserId user) {
    logInfo("CVideoEngine::StartRender, llUserID = ", user, " this=", this);
    if (!engine_) return false;
    // A second start for the same user binds the renderer that is already there. It is stored in
    // the map before the engine gets the raw pointer.
    std::unique_ptr<IRenderer>& renderer = renderers_[user];
    if (!renderer) renderer = std::make_unique<CVideoRender>(routine_, user);
    return engine_->BindRender(toNumber(user), renderer.get()) == RESULT_OK;
}

void CVideoEngine::StopRender(UserId user) {
    // extract takes the entry out of the map but keeps the renderer alive until UnbindRender has
    // returned. For a user without a renderer nothing happens. engine_ needs no check, since
    // StartRender adds renderers only when there is an engine.
    if (const auto renderer = renderers_.extract(user)) engine_->UnbindRender(toNumber(user));
}

// Each StopRender removes the first entry, which ends the loop. The id is passed by value, so it
// stays valid when its entry goes.
void CVideoEngine::StopAllRenders() {
    while (!renderers_.empty()) StopRender(renderers_.begin()->first);
}

// The view doesn't own its bytes, so the engine is handed a package with a copy.
void CVideoEngine::OnRecvVideoData(SendFlags flags, UserId user, std::string_view bytes) {
    if (kindOf(flags) == SendFlags::VideoFormat)
        logInfo("CVideoEngine::OnRecvVideoData, recv avg data packet this=", this);
    if (engine_)
        engine_->VideoData(static_cast<uint16_t>(flags), toNumber(user), CDataPackage::Copy(bytes));
}

// On failure param stays as the caller left it.
bool CVideoEngine::GetVideoParam(UserId user, VideoParam& param) {
    VideoCodecParamQuery query{.userId = toNumber(user)};
    if (!engine_ || engine_->GetOption(AV_ENGINE_VIDEO_CODEC_PARAM_QUERY, &query) != RESULT_OK)
        return false;
    param = {query.width, query.height, query.frameRate, query.sendLevel};
    return true;
}

// Reads the current values first and overwrites four of them, so whatever else the query holds
// goes back to the engine as it was read.
bool CVideoEngine::SetVideoParam(UserId user, const VideoParam& param) {
    VideoCodecParamQuery query{.userId = toNumber(user)};
    if (!engine_ || engine_->GetOption(AV_ENGINE_VIDEO_CODEC_PARAM_QUERY, &query) != RESULT_OK)
        return false;
    query.width = param.width;
    query.height = param.height;
    query.frameRate = param.frameRate;
    query.sendLevel = param.sendLevel;
    return engine_->SetOption(AV_ENGINE_VIDEO_CODEC_PARAM, &query) == RESULT_OK;
}

int CVideoEngine::OnSendVideoData(uint8_t type, CDataPackage& package) {
    return module_.SendVideoData(type, package.FlattenPackage());
}

void CVideoEngine::OnVideoCameraDeviceStatus(uint16_t status) {
    logInfo("CVideoEngine::OnVideoCameraDeviceStatus: wStatus=", status,
            ", m_bDestructing=", destructing_, " this=", this);
    if (!destructing_) module_.WhenCameraStatus(status);
}

void CVideoEngine::OnCaptureParamChanged(int width, int height, int frameRate) {
    module_.SaveCaptureParam(width, height, frameRate);
}

std::unique_ptr<IAvDeviceEnum> CVideoEngine::CreateVideoEnum() {
    return std::make_unique<CAvDeviceEnum4Mobile>(routine_);
}

std::unique_ptr<VideoDeviceOperate> CVideoEngine::CreateVideoDeviceOperate() {
    return std::make_unique<CVideoDeviceOperate4Mobile>(routine_);
}

// Saved under the same key that QueryDefaultCamera reads, so the two must change together.
void CVideoEngine::SaveDefaultCamera(const std::string& guid) {
    routine_.SettingSave(defaultCameraKey, guid);
}

void CVideoEngine::QueryDefaultCamera(std::string& guid) {
    routine_.SettingQuery(defaultCameraKey, guid);
}
