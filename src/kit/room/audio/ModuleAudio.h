#pragma once

#include "kit/room/audio/AudioEngine.h"
#include "kit/room/module/ModuleBase.h"

/// Speech in the class. A user is on one of three channels: he listens, he speaks, or, with his
/// microphone closed, he hears the media file that is played to all.
class ModuleAudio final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_AUDIO;

    explicit ModuleAudio(RoutineCore& routine) : ModuleBase(routine), engine_(*this, routine) {}

    /// Who has the microphone opened.
    enum class Opener : uint8_t { Nobody, Others, Me };

    /// The microphone is open from this call or the registration on, until it is closed. A missing
    /// one opens once it is there, and each film pauses it. One that others have opened closes when
    /// the connection is lost: they may want it closed by the time that I am back.
    bool MicOpen(Opener opener = Opener::Me);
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

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void SendAudioData(std::string_view packet); // on the capture thread
    bool IsFilmOn() const;
    void FollowFilm();
    void SwtichAudioChannel(bool speaks);

    std::atomic<uint32_t> speakerChannel_{0};
    std::atomic<bool> micMuted_{false};
    bool speakerMuted_ = false;
    Opener micOpener_ = Opener::Nobody;
    int codecType_ = 0;
    AudioEngine engine_;
};
