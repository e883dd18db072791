/*
 * Turns the room's audio callbacks into calls on the audio delegate, and has the speaker opened
 * once the audio module reports that it is ready. The callbacks keep no state here; apart from
 * that one they only translate and tell.
 */
#include "kit/facade/events/OVAudioEvent.h"

#include "kit/facade/FacadeLog.h"
#include "kit/facade/models/OVConverter.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"

using namespace OVConverter;
using Delegate = OVBroadcastAudioDelegate;

namespace {

// Below system version 8 a single activation isn't relied on: version 7 goes on, off and on again,
// while version 8 returns after the first call.
void openSpeaker(OVBroadcastManager& manager) {
    manager.activateSpeaker();
    if (platform::Device::current().systemVersionNumber() >= 8) return;
    facadeLog("系统版本低于8.0， 延时开关Speaker");
    manager.inactivateSpeaker();
    manager.activateSpeaker();
}

} // namespace

void OVAudioEvent::OnAudioJoinConfirm(bool ready) {
    // Queued before the delegate is told, because telling may delete this sink and "this" is
    // needed here. The task itself holds the manager, not the sink.
    if (ready) platform::later(this, [&manager = manager_] { openSpeaker(manager); });
    tell(&Delegate::didReceiveAudioModuleInitResult, ready);
}

void OVAudioEvent::OnMicAvailable(bool available) {
    tell(&Delegate::isMicrophoneAvailable, available);
}

void OVAudioEvent::OnMicActivated() { tell(&Delegate::broadcastManagerDidActivateMicrophone); }

void OVAudioEvent::OnMicInactivated() { tell(&Delegate::broadcastManagerDidInactivateMicrophone); }

void OVAudioEvent::OnMicLevel(int level) { tell(&Delegate::microphoneAudioWaveValue, level); }

void OVAudioEvent::OnMicVolume(int volume) { tell(&Delegate::didSetMicrophoneVolume, volume); }

void OVAudioEvent::OnSpeakerAvailable(bool available) {
    tell(&Delegate::isSpeakerAvailable, available);
}

void OVAudioEvent::OnSpeakerActivated() { tell(&Delegate::broadcastManagerDidActivateSpeaker); }

void OVAudioEvent::OnSpeakerInactivated() { tell(&Delegate::broadcastManagerDidInactivateSpeaker); }

void OVAudioEvent::OnSpeakerLevel(int level) { tell(&Delegate::speakerAudioWaveValue, level); }

void OVAudioEvent::OnUserSpeakerLevel(int level, UserId user) {
    // The level comes first and the user second, as in the callback; the id is already in the
    // facade's form when tell gets it.
    tell(&Delegate::speakerAudioWaveValueOfUser, level, userID(user));
}

void OVAudioEvent::OnSpeakerVolume(int volume) { tell(&Delegate::didSetSpeakerVolume, volume); }
