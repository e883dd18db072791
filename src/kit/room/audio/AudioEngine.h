/*
 * Calls from the audio module go down through the public methods to the engine in engine_, and
 * what the engine reports comes back through the private sink overrides. The status reports of
 * both devices run into one method, Follow, with a flag that tells them apart. Between calls the
 * object keeps the state last told of each device and a map from source ids to users.
 */
#pragma once

#include <map>
#include <memory>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/messages/Ids.h"
#include "kit/media/IAudioEngine.h"

class ModuleAudio;
class RoutineCore;

/// Stands between the audio module and the media engine, whose reports it turns into the routine's
/// events. Without an engine every operation fails.
class AudioEngine final : IAudioEngineSink, CTimerWrapperSink {
public:
    // The module passes itself in while its own constructor is still running. As its last member
    // this object is also destroyed first, while the module's other fields still exist.
    AudioEngine(ModuleAudio& module, RoutineCore& routine);
    ~AudioEngine() override;

    bool init(int codecType);
    bool SetSrcId(NodeId me);
    bool ReceiveData(SendFlags flags, std::string_view packet);

    bool StartMic();
    bool StopMic();
    bool IsMicOpen() const { return mic_ == Device::Open; }
    bool MuteMic(bool mute);
    bool SetMicVolume(uint16_t volume);
    uint16_t GetMicVolume();

    bool StartSpeaker();
    bool StopSpeaker();
    bool MuteSpeaker(bool mute);
    bool SetSpeakerVolume(uint16_t volume);
    uint16_t GetSpeakerVolume();

    bool PlayMusic(const std::string& first, const std::string& second);
    bool StopMusic();

private:
    // Kept by source id, because the engine's level reports name a source and not a user.
    struct Speaker {
        UserId user;
        CTimeValueWrapper lastLevel;
    };

    /// What was told last of the microphone or the speaker.
    enum class Device : uint8_t { Unknown, Missing, Closed, Open };

    void Follow(bool mic, uint16_t status);
    void Tell(bool mic, Device now);

    // The sink bases are private like these overrides, so just this class's own code can hand the
    // object out as a sink.
    void OnSendData(CDataPackage& package) override;
    void OnMicLevelIndication(uint16_t level) override;
    void OnSpeakerLevelIndication(uint32_t sourceId, uint16_t level) override;
    void OnSpeakerTotalLevelIndication(uint16_t level) override;
    void OnSpeakerVolumeNotify(uint16_t volume) override;
    void OnMicVolumeNotify(uint16_t volume) override;
    void OnSpeakerDeviceStatusNotify(uint16_t status) override { Follow(false, status); }
    void OnMicDeviceStatusNotify(uint16_t status) override { Follow(true, status); }
    void SaveDefaultMic(const std::string& guid) override;
    void QueryDefaultMic(std::string& guid) override;
    void SaveDefaultSpeaker(const std::string& guid) override;
    void QueryDefaultSpeaker(std::string& guid) override;
    void OnEngineEvent0() override;
    void OnEngineEvent1() override;
    void OnEngineEvent2() override;
    void OnTimer(CTimerWrapper*) override;

    ModuleAudio& module_;
    RoutineCore& routine_;
    std::shared_ptr<IAudioEngine> engine_;
    // Unknown at the start, so IsMicOpen is false until Open is set.
    Device mic_ = Device::Unknown;
    Device speaker_ = Device::Unknown;
    bool reporting_ = false;               // that a device is there, or missing
    std::map<uint32_t, Speaker> speakers_; // by source id
    CTimerWrapper silenceTimer_;
};
