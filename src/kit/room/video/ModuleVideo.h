#pragma once

#include <set>

#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/video/CVideoEngine.h"
#include "kit/room/video/CVideoSourceMgr.h"

struct CVmAvModuleVideoParamForce;
struct UserInfo;

/// The videos of the room, each on a channel of its own: which there are, which I watch, which is
/// the main one, and that of my camera.
class ModuleVideo final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_VIDEO;

    explicit ModuleVideo(RoutineCore& routine) : ModuleBase(routine), engine_(*this, routine) {}

    /// The camera starts when the server has made my channel, which waits for the registration.
    bool OpenCamera();
    bool CloseCamera();
    void RequestKeyFrame(bool withParameterSets) { engine_.ForceKeyFrame(withParameterSets); }
    void SetLogo(const std::string& png);

    bool DisplayVideo(UserId user);
    bool UndisplayVideo(UserId user);
    void OnUserRecordArrived(const UserInfo& user);
    bool Active(UserId user, bool active);
    bool SetAutoSync(bool on);
    uint8_t SendVideoParam(UserId user, const VideoParam& param);
    bool GetVideoParam(UserId user, VideoParam& param) {
        return engine_.GetVideoParam(user, param);
    }

    // For the engine's adaptor.
    int SendVideoData(uint8_t type, std::string_view bytes);
    void WhenCameraStatus(uint16_t status);
    void SaveCaptureParam(int width, int height, int frameRate);

    void SetFeature(const ConferenceSettings& settings) override;
    void OnClassEnd() override { CloseCamera(); }
    void OnNewClass() override { reportedSync_.reset(); }
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    void OnChannelSubscribe(bool noSubscriber, uint32_t channel) override;

private:
    /// My request for a channel, until its answer. Resuming takes the one that the server has kept.
    enum class Request { None, Opening, Withdrawn, Resuming };

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void OnCommand(UserId sender, std::string_view bytes);
    void OnForcedParam(const CVmAvModuleVideoParamForce& forced);
    template <class Message>
    int SendCommand(const Message& message);

    void ShareLimits();
    void DoUpdateResource(const MeetingResourceUpdate& update);
    void WhenNewVideo(UserId user, uint32_t channel);
    void WhenLostVideo(UserId user, uint32_t channel);
    void WhenActiveChange(uint32_t channel, bool active);
    void WhenVideoSyncChanged();
    std::optional<UserInfo> RecordOf(UserId user) const;

    // VideoCamera.cpp
    bool StartCamera(uint32_t channel);
    void StopCamera();

    ConferenceSettings::Video feature_;
    std::string logo_;
    CVideoSourceMgr sources_;
    std::set<UserId> unannounced_;    // their videos came before their records
    std::set<UserId> pendingDisplay_; // their videos were displayed before their records came
    UserId activeUser_{};             // whose video is the main one
    std::optional<bool> reportedSync_;

    bool cameraAvailable_ = false;
    bool openAfterRegister_ = false;
    bool cameraInterrupted_ = false; // the camera ran when the session went
    Request request_ = Request::None;
    uint32_t myChannel_ = 0;
    bool starting_ = false; // inside the engine, which must not be stopped from there

    CVideoEngine engine_; // last: it calls the module until it is gone
};
