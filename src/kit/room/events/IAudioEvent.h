#pragma once

#include "kit/conference/messages/Ids.h"

/// Hears about microphone and speaker.
class IAudioEvent {
public:
    virtual ~IAudioEvent() = default;

    virtual void OnAudioJoinConfirm(bool /*ready*/) {}

    virtual void OnMicAvailable(bool /*available*/) {}
    virtual void OnMicActivated() {}
    virtual void OnMicInactivated() {}
    virtual void OnMicLevel(int /*level*/) {}
    virtual void OnMicVolume(int /*volume*/) {}

    virtual void OnSpeakerAvailable(bool /*available*/) {}
    virtual void OnSpeakerActivated() {}
    virtual void OnSpeakerInactivated() {}
    virtual void OnSpeakerLevel(int /*level*/) {} // of the mix
    virtual void OnUserSpeakerLevel(int /*level*/, UserId) {}
    virtual void OnSpeakerVolume(int /*volume*/) {}

    virtual void OnAudioEngineEvent(int /*event*/) {}
};
