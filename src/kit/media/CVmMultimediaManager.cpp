/*
 * Hands out two engines with a count of users for each, and serves a settings page through the
 * same engines. An engine is shut down when its last user releases it, and the manager is deleted
 * when neither has users. Settings from the page gather in two structures until ApplyChange passes
 * them to the engines. Test results, levels and device notices come back through the private
 * callbacks and go on to the sink, while camera pictures go to the preview's renderer.
 */
#include "kit/media/CVmMultimediaManager.h"

#include "kit/media/MediaEngines.h"

namespace {
CVmMultimediaManager* manager = nullptr;
}

IAudioEngine* GetAudioEngine() {
    // Instance() makes the manager when there is none, so the pointer used in the next line is
    // set.
    ++CVmMultimediaManager::Instance().audioUsers_;
    return &manager->audio_;
}

IVideoEngine* GetVideoEngine() {
    ++CVmMultimediaManager::Instance().videoUsers_;
    return &manager->video_;
}

void ReleaseAudioEngine() {
    if (!manager) return;
    // The first test keeps a surplus release from taking the count below zero. An engine with no
    // users left still exists while the other one is in use.
    if (manager->audioUsers_ > 0 && --manager->audioUsers_ == 0) manager->audio_.DeInit();
    manager->Release();
}

void ReleaseVideoEngine() {
    if (!manager) return;
    if (manager->videoUsers_ > 0 && --manager->videoUsers_ == 0) manager->video_.DeInit();
    manager->Release();
}

// Engines made here belong to the caller and stand outside the manager's counts.
std::unique_ptr<IAudioEngine> CreateAudioEngine(ISoundSystem& sound) {
    return std::make_unique<CVmAudioEngine>(&sound);
}

std::unique_ptr<IVideoEngine> CreateVideoEngine() { return std::make_unique<CVmVideoEngine>(); }

CVmMultimediaManager& CVmMultimediaManager::Instance() {
    if (!manager) manager = new CVmMultimediaManager;
    return *manager;
}

void CVmMultimediaManager::Release() {
    // Pointers from both Get functions end here. The global pointer is cleared before the
    // destructor runs, so nothing called from it finds a half-destroyed manager there.
    if (audioUsers_ == 0 && videoUsers_ == 0) delete std::exchange(manager, nullptr);
}

void CVmMultimediaManager::SetSink(IMultimediaManagerSink* sink) {
    // Only the pointer is kept, so a page must set null before it goes.
    sink_ = sink;
    if (!sink) {
        // Called on the engine directly, because the manager's own StopTestMic() does nothing once
        // the sink is null.
        audio_.StopTestMic();
        audio_.StopTestSpeaker();
    }
    video_.GetSettings(videoSettings_);
}

bool CVmMultimediaManager::RefreshDevices() {
    if (!sink_) return false;
    ReportDevices(video_.GetCameras());
    audio_.RefreshDevices();
    ReportDevices(audio_.GetDevices(AV_DEVICE_TYPE_MICROPHONE));
    ReportDevices(audio_.GetDevices(AV_DEVICE_TYPE_SPEAKER));
    // Reads the engine's video settings anew, over values that were set but not yet applied.
    video_.GetSettings(videoSettings_);
    return true;
}

void CVmMultimediaManager::ReportDevices(const CVmDeviceManager* devices) {
    // Each call passes the full number of devices, not the place in the list: three cameras give
    // three notices with a count of 3. A null manager gives none.
    for (int index = 0; devices && index < devices->DeviceCount(); ++index)
        OnDeviceAddNotice(devices->GetDeviceAt(index), devices->DeviceCount());
}

bool CVmMultimediaManager::ApplyChange() {
    if (!sink_) return false;
    video_.ApplyChange(videoSettings_);
    audio_.ApplyChange(audioSettings_);
    return true;
}

bool CVmMultimediaManager::SetMicVolume(uint16_t volume) {
    return sink_ && audio_.SetMicVolume(volume) == RESULT_OK;
}

bool CVmMultimediaManager::SetSpeakerVolume(uint16_t volume) {
    return sink_ && audio_.SetSpeakerVolume(volume) == RESULT_OK;
}

bool CVmMultimediaManager::SetCaptureSize(int width, int height, int frameRate) {
    VideoCaptureParam& capture = videoSettings_.capture;
    // Without a sink the first Set answers false and the chain stops with nothing changed; with
    // one, all three values are stored.
    return Set(capture.Width, width) && Set(capture.Height, height) &&
           Set(capture.frameRate, frameRate);
}

bool CVmMultimediaManager::GetCaptureSize(int& width, int& height, int& frameRate) const {
    const VideoCaptureParam& capture = videoSettings_.capture;
    // Without a sink the caller's variables keep what they held.
    return Set(width, capture.Width) && Set(height, capture.Height) &&
           Set(frameRate, capture.frameRate);
}

bool CVmMultimediaManager::TestMicAndSpeaker(CDevice* microphone, CDevice* speaker,
                                             uint32_t durationMs) {
    return sink_ && audio_.TestMic(microphone, speaker, durationMs, this);
}

bool CVmMultimediaManager::EndLoopTest() {
    if (sink_) audio_.EndMicTest();
    // Tells only that there is a sink, not that a test was running.
    return sink_;
}

bool CVmMultimediaManager::TestSpeaker(CDevice* speaker, const std::string& path) {
    return sink_ && audio_.TestSpeaker(speaker, path, this);
}

bool CVmMultimediaManager::StartPreview(CDevice* camera, IRenderer* renderer) {
    // Needs no sink. A null renderer is refused before the camera is touched, and when the camera
    // fails the earlier renderer stays.
    if (!renderer || !video_.Preview(camera, this)) return false;
    preview_.SetRenderer(renderer);
    return true;
}

void CVmMultimediaManager::StopPreview() {
    // The source of the pictures stops before their renderer is taken away.
    video_.StopPreview();
    preview_.SetRenderer(nullptr);
}

int CVmMultimediaManager::OnVideoData(const VideoCaptureParam& format,
                                      std::span<const uint8_t> data) {
    return preview_.RenderFrame(VideoRenderFormat::Of(format), data);
}

void CVmMultimediaManager::OnTestEnd() {
    if (sink_) sink_->OnTestEnd();
}

void CVmMultimediaManager::OnDeviceAddNotice(CDevice* device, int count) {
    // Serves both the engines' own notices and ReportDevices(). Notices that come without a sink
    // are lost, so a new page calls RefreshDevices() to learn what is there.
    if (sink_) sink_->OnDeviceAdd(device, count);
}

void CVmMultimediaManager::OnDeviceRemoveNotice(CDevice* device, int count) {
    if (sink_) sink_->OnDeviceRemove(device, count);
}

void CVmMultimediaManager::OnMicWave(uint16_t level) {
    if (sink_) sink_->OnMicWave(level);
}

void CVmMultimediaManager::OnSpeakerWave(uint16_t level) {
    if (sink_) sink_->OnSpeakerWave(level);
}
