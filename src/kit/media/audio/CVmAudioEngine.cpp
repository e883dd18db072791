/*
 * Carries a class's speech between the voice engine, the device lists and one sink. Microphone
 * packets enter in SendData on the capture thread and go to the sink as kit packets; received ones
 * go through ReceiveData into the receive slots. Microphone and speaker are two Side records that
 * hold member pointers to their own calls, so that opening, saving and reporting are written once
 * for both. Init builds all this and DeInit takes it down in a fixed order. The sink may call back
 * into the engine, which is why several steps set their state before they call out.
 */
#include "kit/media/audio/CVmAudioEngine.h"

#include "kit/base/codec/CRTPPacket.h"
#include "kit/base/core/CDataPackage.h"
#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/media/audio/CAudioDeviceEnum.h"
#include "kit/media/audio/CSpeakerTest.h"
#include "kit/media/voice/CVmIOSVoiceEngine.h"

namespace {

int resultOf(int voiceResult) { return voiceResult == 0 ? RESULT_OK : RESULT_FAILURE; }

// Stretches a level of 0 to 9 to the sink's 0 to 90: 7 becomes 70.
uint16_t reported(int level) { return static_cast<uint16_t>(level * 10); }

} // namespace

CVmAudioEngine::CVmAudioEngine(ISoundSystem* sound, CVmDeviceManagerSink* upstream,
                               CAudioTestDevEvent* testEvents)
    : sound_(sound), upstream_(upstream), testEvents_(testEvents) {}

CVmAudioEngine::~CVmAudioEngine() {
    logInfo("CVmAudioEngine::~CVmAudioEngine() this=", this);
    DeInit();
}

int CVmAudioEngine::Init(IAudioEngineSink* sink, int codecType) {
    logInfo("CVmAudioEngine::Init() m_initialized=", bool(voice_), ",acp=", codecType);
    if (!sink) return assertFailed("pSink", RESULT_INVALID_ARGUMENT);
    // The same sink again skips the setup and only gets the two reports below. A different one
    // takes the engine over, after everything of the former has been closed.
    if (sink != sink_) {
        DeInit();
        sink_ = sink;
        voice_ = std::make_shared<CVmIOSVoiceEngine>(sound_);
        voice_->SetSink(this);
        // The id may have been set before there was a voice engine; SetSrcId only stored it then.
        voice_->SetSSRC(sourceId_);
        voice_->SetAgcFlag(true);
        voice_->CreateReaderChann(sendChannel_, speexWideband.payloadType, 1, soundRate);
        sent_.Start("webrtc_send channel " + std::to_string(sendChannel_), 60s);
        slots_.emplace(*voice_);
        voice_->CreateWriteChann(testChannel_);
        mic_.devices = ListDevices(AV_DEVICE_TYPE_MICROPHONE);
        speaker_.devices = ListDevices(AV_DEVICE_TYPE_SPEAKER);
        for (Side* side : {&mic_, &speaker_}) ActivateDefault(*side);
        levelTimer_.Schedule(this, 200ms);
        logInfo("CVmAudioEngine::Init() success");
    }
    for (const Side* side : {&mic_, &speaker_})
        Report(*side, side->devices->DeviceCount() > 0 ? AUDIO_DEVICE_PRESENT : AUDIO_DEVICE_NONE);
    return RESULT_OK;
}

// A former user that leaves late can't close the engine under its successor.
void CVmAudioEngine::DeInit(const IAudioEngineSink* sink) {
    if (sink == sink_) DeInit();
}

// The order matters. The timers go first, so no tick meets half of the state. The reader stops
// before the sink is cleared, because SendData uses the sink on the capture thread. The speaker
// test goes before the channel it feeds, and the slots before the voice engine, as their
// destructor still deletes channels there. The source id is kept for the next Init.
void CVmAudioEngine::DeInit() {
    if (!voice_) return;
    levelTimer_.Cancel();
    testTimer_.Cancel();
    voice_->StopReader(sendChannel_);
    speakerTest_.reset();
    voice_->DeleteWriteChann(testChannel_);
    slots_.reset();
    // ReportLevels recognises by this that the engine was closed during one of its calls.
    voice_.reset();

    for (Side* side : {&mic_, &speaker_}) {
        side->started = false;
        side->current = side->tested = nullptr;
        side->levels = nullptr;
        side->saved.clear();
        side->devices.reset();
    }
    micMuted_ = speakerMuted_ = false;
    test_ = Test::None;
    recorded_.clear();
    sink_ = nullptr;
}

bool CVmAudioEngine::CheckInitialized() const {
    if (!voice_) logError("CVmAudioEngine engine did not init");
    return voice_ != nullptr;
}

int CVmAudioEngine::SetSrcId(uint32_t sourceId) {
    logInfo("CVmAudioEngine::SetSrcId ", sourceId);
    sourceId_ = sourceId;
    if (voice_) voice_->SetSSRC(sourceId);
    return RESULT_OK;
}

int CVmAudioEngine::StartSpeaker() {
    logInfo("CVmAudioEngine::StartSpeaker()");
    if (!CheckInitialized()) return RESULT_FAILURE;
    const auto start = steadyNow();
    // The device is chosen first, so that playout opens on it; without one, playout isn't tried.
    const bool opened = UseActiveDevice(speaker_) && slots_->StartPlayout();
    if (!opened) logError("CVmAudioEngine do not has a spk device");
    logInfo("Profiling: open speaker cost time: t1=", (steadyNow() - start) / 1ms);
    return Opened(speaker_, opened);
}

int CVmAudioEngine::StopSpeaker() {
    if (!CheckInitialized()) return RESULT_FAILURE;
    speaker_.started = false;
    // Forgetting the device makes the next start select it anew.
    speaker_.current = nullptr;
    slots_->StopPlayout();
    Report(speaker_, AUDIO_DEVICE_CLOSED);
    return RESULT_OK;
}

// Playout goes on; ReceiveData drops the packets while this is set.
int CVmAudioEngine::MuteSpeaker(bool mute) {
    if (!CheckInitialized()) return RESULT_FAILURE;
    speakerMuted_ = mute;
    return RESULT_OK;
}

int CVmAudioEngine::StartMic() {
    logInfo("CVmAudioEngine::StartMic m_iReaderChannId=", sendChannel_);
    if (!CheckInitialized()) return RESULT_FAILURE;
    // The capture thread may deliver before StartReader returns, and SendData passes on only what
    // comes while this is set. Opened takes it back if the start fails.
    mic_.started = true; // or the first words would be lost
    const bool opened = UseActiveDevice(mic_) && voice_->StartReader(sendChannel_) == 0;
    if (!opened) logError("CVmAudioEngine did not has a mic device");
    return Opened(mic_, opened);
}

int CVmAudioEngine::StopMic() {
    if (!CheckInitialized()) return RESULT_FAILURE;
    mic_.started = false;
    // A running microphone test still needs the reader, so then only the sending ends. If the
    // reader refuses to stop, the device stays the current one and no closing is reported.
    if (!mic_.tested && voice_->StopReader(sendChannel_) != 0) return RESULT_FAILURE;
    mic_.current = nullptr;
    Report(mic_, AUDIO_DEVICE_CLOSED);
    return RESULT_OK;
}

// The device stays open; SendData throws its packets away.
int CVmAudioEngine::MuteMic(bool mute) {
    if (!CheckInitialized()) return RESULT_FAILURE;
    micMuted_ = mute;
    return RESULT_OK;
}

// Ends both starts. The sink may stop the device again while it saves the default, so Follow looks
// at the started flag once more before it reports.
int CVmAudioEngine::Opened(Side& side, bool success) {
    side.started = success;
    if (success) SaveDefault(side);
    if (success) Follow(side);
    else Report(side, AUDIO_DEVICE_NONE);
    return success ? RESULT_OK : RESULT_FAILURE;
}

// A device may open only after its start, be unplugged and come back.
void CVmAudioEngine::Follow(const Side& side) {
    const ISoundStream::Device now = (*voice_.*side.getState)();
    // While the device is still being sought there is nothing to tell; the level timer asks again
    // 200 ms later.
    if (!side.started || now == ISoundStream::Device::Sought) return;
    Report(side, now == ISoundStream::Device::Open ? AUDIO_DEVICE_OPENED : AUDIO_DEVICE_NONE);
}

// Runs on the capture thread. Answers the packet's size, or 0 for one that was dropped.
int CVmAudioEngine::SendData(int, std::span<const uint8_t> packet) {
    // Read once, so that both decisions below rest on the same value even if the main thread moves
    // the test on in between.
    const Test test = test_;
    if (micMuted_ || test > Test::Recording) return 0;
    if (packet.size() < shortestAudioPacket) {
        logError("webrtc send speex len ", packet.size(), "less then 25");
        return 0;
    }

    // A recording goes into memory instead of to the class. DeInit can empty it without the lock,
    // having stopped the reader before.
    if (test == Test::Recording) {
        std::scoped_lock lock(recordedLock_);
        recorded_.push_back(plainPacketOf(packet));
    } else if (mic_.started) {
        const AudioPacket kit = kitPacketOf(packet, sourceId_, voice_->GetInputLevel(),
                                            CRelativeTimeStamp::Instance().GetTimeStamp());
        CDataPackage package = CDataPackage::Copy(kit.data(), kit.size());
        sink_->OnSendData(package);
    }
    sent_.Count();
    return static_cast<int>(packet.size());
}

// Muting and tests other than the speaker's drop a packet before it can take a slot, so its
// speaker isn't reported with a level either.
int CVmAudioEngine::ReceiveData(uint32_t, const CDataPackage& package) {
    if (!CheckInitialized()) return RESULT_FAILURE;
    if (speakerMuted_ || (test_ != Test::None && test_ != Test::Speaker)) return RESULT_OK;

    AudioPacket packet(package.GetPackageLength());
    // What follows relies on these 20 bytes: levelOf reads up to byte 15, the legacy splitter
    // subtracts 16 from the size and plainPacketOf cuts off 20.
    if (packet.size() < kitAudioHeaderSize ||
        package.Peek(packet.data(), packet.size()) != RESULT_OK)
        return -1;
    const uint32_t source = CRTPPacket(packet.data(), rtpHeaderSize).GetSSRC();
    // The own speech coming back counts as handled, not as an error.
    return source == sourceId_ ? RESULT_OK : slots_->Receive(packet, source);
}

int CVmAudioEngine::SetSpeakerVolume(uint16_t volume) {
    return CheckInitialized() ? resultOf(voice_->SetSpeakerVolume(volume)) : RESULT_FAILURE;
}

int CVmAudioEngine::SetMicVolume(uint16_t volume) {
    return CheckInitialized() ? resultOf(voice_->SetMicVolume(volume)) : RESULT_FAILURE;
}

int CVmAudioEngine::GetSpeakerVolume(uint16_t& volume) {
    return Ask(&IVOE_Engine::GetSpeakerVolume, volume);
}

int CVmAudioEngine::GetMicVolume(uint16_t& volume) {
    return Ask(&IVOE_Engine::GetMicVolume, volume);
}

int CVmAudioEngine::SetAgcFlag(bool on) {
    logInfo("CVmAudioEngine::SetAgcFlag(", on, ")");
    return CheckInitialized() ? resultOf(voice_->SetAgcFlag(on)) : RESULT_FAILURE;
}

int CVmAudioEngine::SetVadFlag(bool on) {
    logInfo("CVmAudioEngine::SetVadFlag(", on, ")");
    return CheckInitialized() ? resultOf(voice_->SetVadFlag(on)) : RESULT_FAILURE;
}

// Changes nothing and so succeeds before Init too; GetMixer goes on answering false.
int CVmAudioEngine::SetMixer(bool on) {
    logInfo("CVmAudioEngine::SetMixer(", on, ")");
    return RESULT_OK;
}

int CVmAudioEngine::GetMixer(bool& on) {
    on = false;
    return RESULT_OK;
}

// Null for other types and outside Init and DeInit. The engine keeps ownership, so the pointer is
// void after DeInit.
CVmDeviceManager* CVmAudioEngine::GetDevices(AvDeviceType type) const {
    if (type == AV_DEVICE_TYPE_MICROPHONE) return mic_.devices.get();
    return type == AV_DEVICE_TYPE_SPEAKER ? speaker_.devices.get() : nullptr;
}

// May be called before Init, when there are no lists yet.
void CVmAudioEngine::RefreshDevices() {
    logInfo("CVmAudioEngine::RefreshDevices");
    for (const Side* side : {&speaker_, &mic_})
        if (side->devices) side->devices->RefreshDevices();
}

int CVmAudioEngine::ApplyChange(const AudioSettings& settings) {
    logInfo("CVmAudioEngine::ApplyChange");
    if (!CheckInitialized()) return RESULT_FAILURE;
    voice_->SetAgcFlag(settings.agc);
    voice_->SetVadFlag(settings.vad);
    for (Side* side : {&mic_, &speaker_}) {
        // A side is switched only if the active device isn't the one in use, so applying unchanged
        // settings doesn't interrupt the sound.
        CDevice* active = side->devices->GetActiveDevice();
        if (side->devices->DeviceCount() <= 1) Report(*side, AUDIO_DEVICE_NONE); // none to choose
        else if (active && active != side->current && UseActiveDevice(*side)) SaveDefault(*side);
    }
    logInfo("CVmAudioEngine::ApplyChange End");
    return RESULT_OK;
}

CVmAudioEngine::Side& CVmAudioEngine::SideOf(const CDevice& device) {
    return device.GetType() == AV_DEVICE_TYPE_SPEAKER ? speaker_ : mic_;
}

void CVmAudioEngine::Report(const Side& side, uint16_t status) { (sink_->*side.report)(status); }

std::unique_ptr<CVmDeviceManager> CVmAudioEngine::ListDevices(AvDeviceType type) {
    return std::make_unique<CVmDeviceManager>(
        type, static_cast<CVmDeviceManagerSink&>(*this),
        std::make_unique<CAudioDeviceEnum>(type, deviceList_));
}

// The first device stands in until the sink has answered, which may start it from inside the call.
void CVmAudioEngine::ActivateDefault(Side& side) {
    CDevice* first = side.devices->GetDeviceAt(0);
    // A device that is already active stays, so repeating this before each start doesn't override
    // a choice.
    if (side.devices->GetActiveDevice() || !first) return;
    first->Activate();
    std::string guid;
    (sink_->*side.queryDefault)(guid);
    // A guid that no device has any more leaves the first one active.
    if (CDevice* stored = side.devices->FindDevice(guid)) stored->Activate();
}

// Tells only what is new: the sink may start the device once more from inside the call.
void CVmAudioEngine::SaveDefault(Side& side) {
    const std::string guid = side.current->GetGuid();
    // The new guid is stored before the sink hears of it, so a nested start finds it equal and the
    // calls end there. Because guid is a copy, it stays valid if the sink stops the device
    // meanwhile.
    if (std::exchange(side.saved, guid) != guid) (sink_->*side.saveDefault)(guid);
}

bool CVmAudioEngine::UseActiveDevice(Side& side) {
    ActivateDefault(side);
    CDevice* active = side.devices->GetActiveDevice();
    // Without any device both are null, and the answer is false.
    if (active == side.current) return active;
    side.current = active;
    return Select(side, active);
}

// A device that is open moves over by itself.
bool CVmAudioEngine::Select(Side& side, const CDevice* device) {
    const int index = side.devices->IndexOfDevice(device);
    // Negative when the device isn't in the list.
    if (index < 0) return false;
    logInfo(&side == &mic_ ? "CVmAudioEngine::SetCurrMicphone" : "CVmAudioEngine::SetCurrSpeaker",
            " device ", index, "guid ", device->GetGuid());
    return (*voice_.*side.setDevice)(index, device->GetGuid()) == 0;
}

// A new device is announced but not switched to; that takes a start or ApplyChange.
void CVmAudioEngine::OnDeviceAddNotice(CDevice* device, int count) {
    logInfo("CVmAudioEngine::OnDeviceAddNotice Count=", count);
    if (upstream_) upstream_->OnDeviceAddNotice(device, count);
    Report(SideOf(*device), AUDIO_DEVICE_PRESENT);
}

void CVmAudioEngine::OnDeviceRemoveNotice(CDevice* device, int count) {
    logInfo("CVmAudioEngine::OnDeviceRemoveNotice Count=", count);
    Side& side = SideOf(*device);
    // Cleared before the report, so a start from inside the call selects a device anew. One
    // removal can bring the sink two statuses: first that the device in use is gone, then, with a
    // count of 1 or less, that there is none.
    if (device == side.current) {
        side.current = nullptr;
        Report(side, AUDIO_DEVICE_REMOVED);
    }
    if (device == side.tested) {
        // The loop test is ended as a whole, whichever side lost its device; otherwise only the
        // test of this side stops.
        if (IsLoopTestRunning()) FinishLoopTest();
        else if (&side == &mic_) StopTestMic();
        else StopTestSpeaker();
    }
    if (upstream_) upstream_->OnDeviceRemoveNotice(device, count);
    if (count <= 1) Report(side, AUDIO_DEVICE_NONE);
}

// Both timers end up here; whatever isn't the test's is the level timer.
void CVmAudioEngine::OnTimer(CTimerWrapper* timer) {
    if (timer == &testTimer_) StepLoopTest();
    else ReportLevels();
}

// Each report may be the one on which the user leaves the class.
void CVmAudioEngine::ReportLevels() {
    // Expires when DeInit drops the voice engine, and stays so even if the sink calls Init again
    // at once, where a look at voice_ would find the new engine. It is never locked, as that would
    // keep the old one alive.
    const std::weak_ptr alive = voice_;
    for (Side* side : {&mic_, &speaker_})
        if (!alive.expired()) Follow(*side);
    if (alive.expired()) return;
    // All levels are fetched before the first of the calls below, any of which may close the
    // engine.
    const uint16_t in = reported(voice_->GetInputLevel());
    const uint16_t out = reported(voice_->GetOutputLevel(IVOE_Engine::allChannels));
    // Counts the slots down, so it must run exactly once a tick. The result is a copy that
    // outlives the slots.
    const auto speakers = slots_->TakeLevels();

    // A test shows its level too, even while nothing is sent to the class.
    if (mic_.tested || mic_.started) sink_->OnMicLevelIndication(in);
    if (!alive.expired() && mic_.levels) mic_.levels->OnMicWave(in);
    if (!alive.expired() && speaker_.levels) speaker_.levels->OnSpeakerWave(out);
    if (!alive.expired()) sink_->OnSpeakerTotalLevelIndication(out);
    for (const auto& [source, level] : speakers)
        if (!alive.expired()) sink_->OnSpeakerLevelIndication(source, reported(level));
}
