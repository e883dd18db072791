#include "kit/room/desktop/ModuleAs.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"

int RoutineCore::SettingQuery(const std::string& key, std::string& value) {
    logInfo("KtRoutineImpl::SettingQuery: key=", key, ", val=", value, " this=", this);
    return Sink<IRoomEvent>()->OnSettingQueryString(key, value);
}

int RoutineCore::SettingQueryNumber(const std::string& key, uint32_t& value) {
    return Sink<IRoomEvent>()->OnSettingQueryNumber(key, value);
}

int RoutineCore::SettingSave(const std::string& key, const std::string& value) {
    return Sink<IRoomEvent>()->OnSettingSaveString(key, value);
}

int RoutineCore::SettingSaveNumber(const std::string& key, int value) {
    return Sink<IRoomEvent>()->OnSettingSaveNumber(key, value);
}

// A broadcast or a recording can begin with a key frame only.
void RoutineCore::RequestKeyFrames() {
    GetModule<ModuleVideo>().RequestKeyFrame(true);
    AsForceKeyFrame();
}

void RoutineCore::OnRoomStatus(STATE state) {
    if (state == STATE_RUNNING) RequestKeyFrames();
    Sink<IRoomEvent>()->OnRoomStatus(state);
}

void RoutineCore::OnRoomRecordStatus(STATE state) {
    if (state == STATE_RUNNING) RequestKeyFrames();
    Sink<IRoomEvent>()->OnRoomRecordStatus(state);
}

void RoutineCore::OnRoomData(const std::string& key, int64_t value) {
    logInfo("KtRoutineImpl::OnRoomData, key = ", key, ", val = ", value, " this=", this);
    Sink<IRoomEvent>()->OnRoomData(key, value);
}

void RoutineCore::OnUserJoin(const UserInfo& user) {
    Sink<IRoomEvent>()->OnUserJoin(user);
    GetModule<ModuleVideo>().OnUserRecordArrived(user);
    GetModule<ModuleAs>().OnUserJoin();
}

void RoutineCore::Lottery(int type, const std::string& winners) {
    logInfo("KtRoutineImpl::Lottery: type=", type, ", userlist=", winners, " this=", this);
    Sink<IRoomEvent>()->OnLottery(type, winners);
}

void RoutineCore::OnAudioDeviceAvailable(bool mic, bool available) {
    logInfo("KtRoutineImpl::OnAudioDeviceAvailable: mic=", mic, ", ok=", available, " this=", this);
    if (!mic) return Sink<IAudioEvent>()->OnSpeakerAvailable(available);
    room_->ChangeMyStatus(STATUS_HAS_MIC, available);
    Sink<IAudioEvent>()->OnMicAvailable(available);
}

void RoutineCore::OnAudioDeviceOpened(bool mic) {
    if (!mic) return Sink<IAudioEvent>()->OnSpeakerActivated();
    room_->ChangeMyStatus(STATUS_MIC_OPEN, true);
    Sink<IAudioEvent>()->OnMicActivated();
}

void RoutineCore::OnAudioDeviceClosed(bool mic) {
    if (!mic) return Sink<IAudioEvent>()->OnSpeakerInactivated();
    room_->ChangeMyStatus(STATUS_MIC_OPEN, false);
    Sink<IAudioEvent>()->OnMicInactivated();
}

void RoutineCore::OnAudioVolume(bool mic, int volume) {
    if (mic) return Sink<IAudioEvent>()->OnMicVolume(volume);
    Sink<IAudioEvent>()->OnSpeakerVolume(volume);
}

void RoutineCore::OnAudioLevel(bool mic, int level, UserId user) {
    if (mic) return Sink<IAudioEvent>()->OnMicLevel(level);
    if (user == UserId{}) return Sink<IAudioEvent>()->OnSpeakerLevel(level);
    Sink<IAudioEvent>()->OnUserSpeakerLevel(level, user);
}

void RoutineCore::OnCameraAvailable(bool available) {
    room_->ChangeMyStatus(STATUS_HAS_CAMERA, available);
    Sink<IVideoEvent>()->OnCameraAvailable(available);
}

void RoutineCore::OnCameraActivated() {
    room_->ChangeMyStatus(STATUS_CAMERA_OPEN, true);
    Sink<IVideoEvent>()->OnCameraActivated();
}

void RoutineCore::OnCameraInactivated() {
    room_->ChangeMyStatus(STATUS_CAMERA_OPEN, false);
    Sink<IVideoEvent>()->OnCameraInactivated();
}

bool RoutineCore::OnStartCapture(IVideoDataSink* sink, const std::string& camera, int width,
                                 int height, int frameRate) {
    capturing_ = true; // already for a release from inside the call
    capturing_ &= Sink<IVideoEvent>()->OnStartCapture(sink, camera, width, height, frameRate);
    return capturing_;
}

bool RoutineCore::OnStopCapture() {
    capturing_ = false;
    return Sink<IVideoEvent>()->OnStopCapture();
}

// Asks for a key frame, so that the recording can be played from every turn of a page.
void RoutineCore::OnDocGotoPage(uint32_t docId, uint32_t pageId, int step) {
    Sink<IDocEvent>()->OnDocGotoPage(docId, pageId, step);
    GetModule<ModuleVideo>().RequestKeyFrame(false);
}

void RoutineCore::OnRenderVideo(UserId user, const VideoRenderFormat& format,
                                std::span<const uint8_t> picture) {
    sinks_.CallLocked<IVideoEvent>([&](auto& sink) { sink.OnRenderVideo(user, format, picture); });
}

bool RoutineCore::OnAsCaptureFrame(std::string& picture, int& width, int& height) {
    return sinks_.CallLocked<IAsEvent>(
        [&](auto& sink) { return sink.OnAsCaptureFrame(picture, width, height); });
}

int RoutineCore::OnAsGetFrameRate() {
    return sinks_.CallLocked<IAsEvent>([](auto& sink) { return sink.OnAsGetFrameRate(); });
}
