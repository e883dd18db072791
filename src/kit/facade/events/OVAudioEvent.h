/*
 * Declares the sink for sound together with its whole behaviour: each callback goes through tell
 * to the audio delegate that is present at that moment. Only the join confirmation does more,
 * since it also queues the opening of the speaker. platform::Living is a base so that the sink can
 * be named as the owner of that queued task.
 */
#pragma once

#include "kit/facade/FacadeLog.h"
#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IAudioEvent.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"

/// Passes on what happens with sound, and opens the speaker once the audio module is ready.
class OVAudioEvent final : public EventSink<IAudioEvent, &OVBroadcastManager::audioDelegate>,
                           public platform::Living {
public:
    using EventSink::EventSink;

    void OnAudioJoinConfirm(bool ready) override {
        // Comes before tell, which may end the life of this sink. A join that isn't ready opens
        // nothing, yet the delegate hears of it in the same way.
        if (ready) platform::later(this, [&manager = manager_] { openSpeaker(manager); });
        tell(&Delegate::didReceiveAudioModuleInitResult, ready);
    }
    void OnMicAvailable(bool available) override {
        tell(&Delegate::isMicrophoneAvailable, available);
    }
    void OnMicActivated() override { tell(&Delegate::broadcastManagerDidActivateMicrophone); }
    void OnMicInactivated() override { tell(&Delegate::broadcastManagerDidInactivateMicrophone); }
    void OnMicLevel(int level) override { tell(&Delegate::microphoneAudioWaveValue, level); }
    void OnMicVolume(int volume) override { tell(&Delegate::didSetMicrophoneVolume, volume); }
    void OnSpeakerAvailable(bool available) override {
        tell(&Delegate::isSpeakerAvailable, available);
    }
    void OnSpeakerActivated() override { tell(&Delegate::broadcastManagerDidActivateSpeaker); }
    void OnSpeakerInactivated() override { tell(&Delegate::broadcastManagerDidInactivateSpeaker); }
    void OnSpeakerLevel(int level) override { tell(&Delegate::speakerAudioWaveValue, level); }
    void OnUserSpeakerLevel(int level, UserId user) override {
        // The raw UserId is passed because tell picks its conversion by the exact type; level is a
        // plain int and goes through unchanged.
        tell(&Delegate::speakerAudioWaveValueOfUser, level, user);
    }
    void OnSpeakerVolume(int volume) override { tell(&Delegate::didSetSpeakerVolume, volume); }

private:
    // Static and given the manager, so the queued task needs no member of the sink. On version 8
    // or later it ends after one activation; on 7 the speaker is switched on, off and on again.
    static void openSpeaker(OVBroadcastManager& manager) {
        manager.activateSpeaker();
        if (platform::Device::current().systemVersionNumber() >= 8) return;
        facadeLog("系统版本低于8.0， 延时开关Speaker");
        manager.inactivateSpeaker();
        manager.activateSpeaker();
    }
};
