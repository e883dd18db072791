#include "kit/room/audio/AudioEngine.h"

#include "kit/room/audio/ModuleAudio.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

constexpr int codecHeAac = 106;
const std::string defaultMicKey = "save.audio.def.mic";
const std::string defaultSpeakerKey = "save.audo.def.speaker"; // so it stands in stored settings

} // namespace

AudioEngine::AudioEngine(ModuleAudio& module, RoutineCore& routine)
    : module_(module), routine_(routine) {
    if (routine.GetEngines().audio) engine_ = routine.GetEngines().audio();
}

AudioEngine::~AudioEngine() {
    // The next routine may share the engine by now, and keep it alive.
    if (engine_) engine_->DeInit(this);
}

bool AudioEngine::init(int codecType) {
    silenceTimer_.Schedule(this, 3s);
    mic_ = speaker_ = {};
    if (codecType == codecHeAac) {
        logError("AudioEngine::init, Android, MAC and IOS NOT SUPPORT HE-AAC!!! this=", this);
        return false;
    }
    return engine_ && engine_->Init(this, 0) == RESULT_OK;
}

bool AudioEngine::SetSrcId(NodeId me) {
    return engine_ && engine_->SetSrcId(toNumber(me)) == RESULT_OK;
}

bool AudioEngine::ReceiveData(SendFlags flags, std::string_view packet) {
    const CDataPackage package = CDataPackage::View(packet.data(), packet.size());
    return engine_ && engine_->ReceiveData(static_cast<uint32_t>(flags), package) == RESULT_OK;
}

bool AudioEngine::StartMic() {
    micStarted_ = true; // who hears that it is open may stop it at once
    if (engine_ && engine_->StartMic() == RESULT_OK) return true;
    return micStarted_ = false;
}

bool AudioEngine::StopMic() {
    micStarted_ = false;
    return engine_ && engine_->StopMic() == RESULT_OK;
}

bool AudioEngine::MuteMic(bool mute) { return engine_ && engine_->MuteMic(mute) == RESULT_OK; }

bool AudioEngine::SetMicVolume(uint16_t volume) {
    return engine_ && engine_->SetMicVolume(volume) == RESULT_OK;
}

uint16_t AudioEngine::GetMicVolume() {
    uint16_t volume = 0;
    return engine_ && engine_->GetMicVolume(volume) == RESULT_OK ? volume : 0;
}

bool AudioEngine::StartSpeaker() { return engine_ && engine_->StartSpeaker() == RESULT_OK; }

bool AudioEngine::StopSpeaker() { return engine_ && engine_->StopSpeaker() == RESULT_OK; }

bool AudioEngine::MuteSpeaker(bool mute) {
    return engine_ && engine_->MuteSpeaker(mute) == RESULT_OK;
}

bool AudioEngine::SetSpeakerVolume(uint16_t volume) {
    return engine_ && engine_->SetSpeakerVolume(volume) == RESULT_OK;
}

uint16_t AudioEngine::GetSpeakerVolume() {
    uint16_t volume = 0;
    return engine_ && engine_->GetSpeakerVolume(volume) == RESULT_OK ? volume : 0;
}

bool AudioEngine::PlayMusic(const std::string& first, const std::string& second) {
    return engine_ && engine_->PlayMusic(first, second) == RESULT_OK;
}

bool AudioEngine::StopMusic() { return engine_ && engine_->StopMusic() == RESULT_OK; }

void AudioEngine::OnSendData(CDataPackage& package) {
    module_.SendAudioData(package.FlattenPackage());
}

void AudioEngine::OnMicLevelIndication(uint16_t level) {
    routine_.OnAudioLevel(true, module_.IsMicMuted() ? 0 : level);
}

void AudioEngine::OnSpeakerLevelIndication(uint32_t sourceId, uint16_t level) {
    const auto [entry, isNew] = speakers_.try_emplace(sourceId);
    Speaker& speaker = entry->second;
    if (isNew) {
        const UserId user = module_.FindUser(NodeId{sourceId});
        logInfo("AudioEngine::OnSpeakerLevelIndication, new user, src id: ", sourceId,
                ", guid:", user, " this=", this);
        speaker.user = user == UserId{} ? LOD_USER : user;
    }
    speaker.lastLevel = steadyNow();
    routine_.OnAudioLevel(false, level, speaker.user);
}

void AudioEngine::OnSpeakerTotalLevelIndication(uint16_t level) {
    routine_.OnAudioLevel(false, level);
}

void AudioEngine::OnSpeakerVolumeNotify(uint16_t volume) { routine_.OnAudioVolume(false, volume); }

void AudioEngine::OnMicVolumeNotify(uint16_t volume) { routine_.OnAudioVolume(true, volume); }

void AudioEngine::ReportAvailable(bool mic, bool available) {
    (mic ? mic_ : speaker_).available = available;
    routine_.OnAudioDeviceAvailable(mic, available);
}

// Here and below: a device that was busy is there after all when it opens. A sink that hears of it
// may close it at once.
void AudioEngine::OnSpeakerDeviceStatusNotify(uint16_t status) {
    logInfo("AudioEngine::OnSpeakerDeviceStatusNotify, status=", status, " this=", this);
    if (std::exchange(speaker_.status, status) == status) return;
    switch (status) {
        case AUDIO_DEVICE_PRESENT:
        case AUDIO_DEVICE_NONE:
            return ReportAvailable(false, status == AUDIO_DEVICE_PRESENT);
        case AUDIO_DEVICE_OPENED:
            if (!speaker_.available) ReportAvailable(false, true);
            if (speaker_.status == status) routine_.OnAudioDeviceOpened(false);
            return;
        case AUDIO_DEVICE_CLOSED:
            return routine_.OnAudioDeviceClosed(false);
        default:
            return;
    }
}

// The module comes first: the sink may close or open the microphone when it hears of it.
void AudioEngine::OnMicDeviceStatusNotify(uint16_t status) {
    logInfo("AudioEngine::OnMicDeviceStatusNotify, status=", status, " this=", this);
    if (std::exchange(mic_.status, status) == status) return;
    switch (status) {
        case AUDIO_DEVICE_PRESENT:
        case AUDIO_DEVICE_NONE:
            module_.whenMicAvailable(status == AUDIO_DEVICE_PRESENT);
            return ReportAvailable(true, status == AUDIO_DEVICE_PRESENT);
        case AUDIO_DEVICE_OPENED:
            module_.whenMicOpened();
            if (!mic_.available) ReportAvailable(true, true);
            if (mic_.status == status) routine_.OnAudioDeviceOpened(true);
            return;
        case AUDIO_DEVICE_CLOSED:
            return module_.whenMicClosed();
        default:
            return;
    }
}

void AudioEngine::SaveDefaultMic(const std::string& guid) {
    routine_.SettingSave(defaultMicKey, guid);
}

void AudioEngine::QueryDefaultMic(std::string& guid) { routine_.SettingQuery(defaultMicKey, guid); }

void AudioEngine::SaveDefaultSpeaker(const std::string& guid) {
    routine_.SettingSave(defaultSpeakerKey, guid);
}

void AudioEngine::QueryDefaultSpeaker(std::string& guid) {
    routine_.SettingQuery(defaultSpeakerKey, guid);
}

void AudioEngine::OnEngineEvent0() { routine_.Sink<IAudioEvent>()->OnAudioEngineEvent(0); }

void AudioEngine::OnEngineEvent1() { routine_.Sink<IAudioEvent>()->OnAudioEngineEvent(1); }

void AudioEngine::OnEngineEvent2() { routine_.Sink<IAudioEvent>()->OnAudioEngineEvent(2); }

void AudioEngine::OnTimer(CTimerWrapper*) {
    std::vector<UserId> silent;
    std::erase_if(speakers_, [&](const auto& entry) {
        if (steadyNow() - entry.second.lastLevel < 4s) return false;
        silent.push_back(entry.second.user);
        return true;
    });
    for (const UserId user : silent) routine_.OnAudioLevel(false, 0, user);
}
