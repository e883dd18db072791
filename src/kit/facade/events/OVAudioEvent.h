#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IAudioEvent.h"

/// Passes on what happens with sound, and opens the speaker once the audio module is ready.
class OVAudioEvent final : public EventSink<IAudioEvent, &OVBroadcastManager::audioDelegate>,
                           public platform::Living {
public:
    using EventSink::EventSink;

    void OnAudioJoinConfirm(bool ready) override;
    void OnMicAvailable(bool available) override;
    void OnMicActivated() override;
    void OnMicInactivated() override;
    void OnMicLevel(int level) override;
    void OnMicVolume(int volume) override;
    void OnSpeakerAvailable(bool available) override;
    void OnSpeakerActivated() override;
    void OnSpeakerInactivated() override;
    void OnSpeakerLevel(int level) override;
    void OnUserSpeakerLevel(int level, UserId user) override;
    void OnSpeakerVolume(int volume) override;
};
