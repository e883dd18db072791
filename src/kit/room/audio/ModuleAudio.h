#pragma once

#include "kit/room/audio/AudioEngine.h"
#include "kit/room/module/ModuleBase.h"

/// Speech in the class. A user is on one of three channels: he listens, he speaks, or he hears the
/// media file that is played to all, and for that while his microphone is closed.
class ModuleAudio final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_AUDIO;

    explicit ModuleAudio(RoutineCore& routine) : ModuleBase(routine), engine_(*this, routine) {}

    /// Before the registration, it is opened afterwards.
    bool MicOpen();
    bool MicClose();
    bool MuteMic(bool mute);
    bool MuteSpeaker(bool mute);
    bool IsMicMuted() const { return micMuted_; }
    bool IsSpeakerMuted() const { return speakerMuted_; }
    /// For the speaker, the volumes and music.
    AudioEngine& GetEngine() { return engine_; }

    void SetFeature(const ConferenceSettings& settings) override;
    void OnClassEnd() override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;

private:
    friend class AudioEngine;
    enum class Mode { Listen, Speak, LiveOnDemand };

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void SendAudioData(std::string_view packet); // on the capture thread
    void SwtichAudioChannel(Mode mode);

    void whenMicAvailable(bool available);
    void whenMicOpened();
    void whenMicClosed();
    void whenBeginLod();
    void whenEndLod();

    std::atomic<uint32_t> speakerChannel_{0};
    std::atomic<bool> micMuted_{false};
    bool speakerMuted_ = false;
    bool openPending_ = false;
    bool opening_ = false; // the engine has yet to say that it is open
    bool opened_ = false;
    bool lodActive_ = false;
    int codecType_ = 0;
    AudioEngine engine_;
};
