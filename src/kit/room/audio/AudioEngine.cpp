/*
 * Stands between the audio module with its routine and the engine that does the sound. Requests go
 * down and answer false when there is no engine or it doesn't return RESULT_OK; packets go up to
 * the module, levels and volumes to the routine. Device statuses pass through Follow and Tell,
 * which keep the last known state of microphone and speaker and report only changes. Speakers are
 * remembered by source id until the timer finds them silent.
 */
#include "kit/room/audio/AudioEngine.h"

#include "kit/room/audio/ModuleAudio.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

constexpr int codecHeAac = 106;
const std::string defaultMicKey = "save.audio.def.mic";
const std::string defaultSpeakerKey = "save.audo.def.speaker"; // stored settings have this spelling

} // namespace

AudioEngine::AudioEngine(ModuleAudio& module, RoutineCore& routine)
    : module_(module), routine_(routine) {
    // Without a source for engines engine_ stays null, and every request below fails quietly
    // instead of crashing.
    if (routine.GetEngines().audio) engine_ = routine.GetEngines().audio();
}

AudioEngine::~AudioEngine() {
    // The next routine may share the engine by now, and keep it alive.
    if (engine_) engine_->DeInit(this);
}

bool AudioEngine::init(int codecType) {
    silenceTimer_.Schedule(this, 3s);
    // From Unknown, the first change of state counts as news in Tell, even when the device is only
    // closed.
    mic_ = speaker_ = Device::Unknown;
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

// Tell ignores a state that hasn't changed, so a second Missing would go unheard. Going back to
// Unknown makes it news again. While reporting_ is set the state stays Missing, or a sink that
// answers the report with another StartMic could bring on the same report without end.
bool AudioEngine::StartMic() {
    // A missing microphone is reported again, but not to who asks for it from inside the report.
    if (mic_ == Device::Missing && !reporting_) mic_ = Device::Unknown;
    return engine_ && engine_->StartMic() == RESULT_OK;
}

bool AudioEngine::StopMic() { return engine_ && engine_->StopMic() == RESULT_OK; }

bool AudioEngine::MuteMic(bool mute) { return engine_ && engine_->MuteMic(mute) == RESULT_OK; }

bool AudioEngine::SetMicVolume(uint16_t volume) {
    return engine_ && engine_->SetMicVolume(volume) == RESULT_OK;
}

uint16_t AudioEngine::GetMicVolume() {
    uint16_t volume = 0;
    // A failed query also gives 0, so the caller can't tell it from a volume of 0.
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
    // The engine may still measure sound while the microphone is muted; listeners then see 0.
    routine_.OnAudioLevel(true, module_.IsMicMuted() ? 0 : level);
}

void AudioEngine::OnSpeakerLevelIndication(uint32_t sourceId, uint16_t level) {
    // The user is looked up once, when the source id is new, and kept with the entry. A source
    // without a known user counts as LOD_USER. Once OnTimer has dropped the entry, the next level
    // looks the user up afresh.
    const auto [entry, isNew] = speakers_.try_emplace(sourceId);
    Speaker& speaker = entry->second;
    if (isNew) {
        const UserId user = module_.FindUser(NodeId{sourceId});
        logInfo("AudioEngine::OnSpeakerLevelIndication, new user, src id: ", sourceId,
                ", guid:", user, " this=", this);
        speaker.user = user == UserId{} ? LOD_USER : user;
    }
    // Any indication renews the time, even one with level 0.
    speaker.lastLevel = steadyNow();
    routine_.OnAudioLevel(false, level, speaker.user);
}

void AudioEngine::OnSpeakerTotalLevelIndication(uint16_t level) {
    routine_.OnAudioLevel(false, level);
}

void AudioEngine::OnSpeakerVolumeNotify(uint16_t volume) { routine_.OnAudioVolume(false, volume); }

void AudioEngine::OnMicVolumeNotify(uint16_t volume) { routine_.OnAudioVolume(true, volume); }

void AudioEngine::Follow(bool mic, uint16_t status) {
    const Device told = mic ? mic_ : speaker_;
    switch (status) {
        case AUDIO_DEVICE_PRESENT:
            // std::max and std::min compare the values of Device, so their order is part of this
            // logic. With Closed below Open, a present device that is already open stays Open, and
            // a closed status brings an open one down to Closed.
            return Tell(mic, std::max(told, Device::Closed));
        case AUDIO_DEVICE_NONE:
            return Tell(mic, Device::Missing);
        case AUDIO_DEVICE_OPENED:
            return Tell(mic, Device::Open);
        default: // closed, or the one in use was removed
            return Tell(mic, std::min(told, Device::Closed));
    }
}

// A sink may change the device from inside a call. The calls that were to follow are then left out.
void AudioEngine::Tell(bool mic, Device now) {
    Device& told = mic ? mic_ : speaker_;
    // The new state is stored before any sink is called, so that a nested call starts from it. As
    // told refers to the member, the later checks of told against now notice when such a call has
    // changed it.
    const Device before = std::exchange(told, now);
    if (before == now) return;
    logInfo("AudioEngine::Tell, mic=", mic, ", device=", static_cast<int>(now), " this=", this);
    if (mic) module_.SwtichAudioChannel(IsMicOpen());
    if (before == Device::Open) routine_.OnAudioDeviceClosed(mic);
    const bool isMissing = now == Device::Missing;
    // Availability is news on the first status or when the device appears or goes missing. Unknown
    // to Open reports available, then opened; Open to Missing reports closed, then not available;
    // Closed to Open reports just opened.
    const bool isNews = before == Device::Unknown || isMissing != (before == Device::Missing);
    if (told == now && isNews) {
        // The former value is put back rather than false, so a report nested in another doesn't
        // clear the flag of the outer one.
        const bool wasReporting = std::exchange(reporting_, true);
        routine_.OnAudioDeviceAvailable(mic, !isMissing);
        reporting_ = wasReporting;
    }
    if (told == now && now == Device::Open) routine_.OnAudioDeviceOpened(mic);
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
    // Users are gathered first and told after the erasing, because a sink called from inside
    // erase_if could change speakers_ under it. With a last level at 1 s, a tick at 3 s keeps the
    // speaker and one at 6 s drops it, with a closing level of 0.
    std::vector<UserId> silent;
    std::erase_if(speakers_, [&](const auto& entry) {
        if (steadyNow() - entry.second.lastLevel < 4s) return false;
        silent.push_back(entry.second.user);
        return true;
    });
    for (const UserId user : silent) routine_.OnAudioLevel(false, 0, user);
}
