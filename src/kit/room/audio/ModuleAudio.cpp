/*
 * Decides when the microphone captures and which audio channel the user is on. Both follow from
 * who opened the microphone, whether it is muted and whether the resources hold the channel of the
 * media file. Registration sets up the engine and then lets FollowFilm bring the two in line;
 * later changes to the film's channel run it again.
 */
#include "kit/room/audio/ModuleAudio.h"

#include <algorithm>

#include "kit/base/codec/CRTPPacket.h"
#include "kit/base/core/Bytes.h"
#include "kit/media/RtpHeader.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

constexpr std::string_view listenChannel = "VOIP_LISTEN";
constexpr std::string_view speakerChannel = "VOIP_SPEAKER";
constexpr std::string_view lodChannel = "A_LIVE_ON_DEMAND";

} // namespace

// The order of Opener matters: if others open a microphone that is already mine, the maximum stays
// Me, and it survives a lost connection. Before registration or during a film this returns true
// without starting anything, as FollowFilm starts the microphone later from micOpener_.
bool ModuleAudio::MicOpen(Opener opener) {
    micOpener_ = std::max(micOpener_, opener); // first, as a sink may close it at once
    return !IsReady() || IsFilmOn() || engine_.StartMic();
}

bool ModuleAudio::MicClose() {
    micOpener_ = Opener::Nobody;
    return engine_.StopMic();
}

bool ModuleAudio::MuteMic(bool mute) {
    if (!IsReady()) return false;
    micMuted_ = mute;
    engine_.MuteMic(mute);
    // With true passed in, micMuted_ alone decides: unmuting leads to the speaker channel, muting
    // to the listening one.
    if (!IsFilmOn()) SwtichAudioChannel(true); // even before the microphone is open
    return true;
}

bool ModuleAudio::MuteSpeaker(bool mute) {
    speakerMuted_ = mute;
    engine_.MuteSpeaker(mute);
    return true;
}

void ModuleAudio::SetFeature(const ConferenceSettings& settings) {
    codecType_ = settings.audio.codec;
}

void ModuleAudio::OnClassEnd() {
    if (micOpener_ != Opener::Nobody) MicClose();
}

void ModuleAudio::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                    IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleAudio::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    if (IsReady()) {
        for (const MeetingResource& resource : resources)
            logInfo("ModuleAudio::OnRegisterConfirm, res id: ", resource.value,
                    ", desc: ", resource.description, " this=", this);
        // Set before FollowFilm can start the microphone, because SendAudioData reads it on the
        // capture thread to address its packets.
        speakerChannel_ = GetResources().FindChannel(speakerChannel);
        engine_.init(codecType_);
        engine_.MuteSpeaker(speakerMuted_); // an engine forgets what it is told before
        logInfo("ModuleAudio::OnRegisterConfirm, meet id: ", GetMyNodeId(), " this=", this);
        engine_.SetSrcId(GetMyNodeId());
        FollowFilm();
    }
    routine_.Sink<IAudioEvent>()->OnAudioJoinConfirm(IsReady());
}

void ModuleAudio::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    // MicClose also clears the opener, so this microphone stays closed after the next
    // registration. For my own just the device stops, and FollowFilm starts it again from the
    // opener that is kept.
    if (micOpener_ == Opener::Others) MicClose();
    if (micOpener_ == Opener::Me) engine_.StopMic(); // nobody hears it until I am back
}

void ModuleAudio::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    ModuleBase::OnUpdateResource(updates);
    for (const auto& [action, resource] : updates)
        if (resource.description == lodChannel && action != UpdateAction::Modify) FollowFilm();
}

// A packet names its speaker, who is then shown and gets a decoder. So not everybody may send one
// in another's name.
void ModuleAudio::OnData(SendFlags flags, UserId sender, std::string_view bytes) {
    // The SSRC is the speaker's node id, the same number that OnRegisterConfirm gives the engine
    // as its source id.
    const CRTPPacket header(asBytes(bytes.substr(0, rtpHeaderSize)));
    const UserId speaker = FindUser(NodeId{header.GetSSRC()});
    if (speaker == UserId{} || routine_.GetUserTable().HasSay(sender, speaker))
        engine_.ReceiveData(flags, bytes);
}

void ModuleAudio::SendAudioData(std::string_view packet) {
    if (!micMuted_) SendData(speakerChannel_, SendFlags::Voice, packet);
}

bool ModuleAudio::IsFilmOn() const { return GetResources().FindChannel(lodChannel) != 0; }

// A film stops the device but leaves micOpener_, which is how the microphone comes back
// afterwards. The channel is chosen last, from IsMicOpen, so a user whose microphone did not open
// stays a listener.
void ModuleAudio::FollowFilm() {
    if (IsFilmOn()) engine_.StopMic();
    else if (micOpener_ != Opener::Nobody) engine_.StartMic();
    SwtichAudioChannel(engine_.IsMicOpen());
}

void ModuleAudio::SwtichAudioChannel(bool speaks) {
    const std::string_view wanted = speaks && !micMuted_ ? speakerChannel
                                    : IsFilmOn()         ? lodChannel
                                                         : listenChannel;
    // A name that no resource carries is skipped without a request.
    const auto request = [this](UpdateAction action, std::string_view name) {
        const auto& all = GetResources().GetAll();
        const auto channel = std::ranges::find(all, name, &MeetingResource::description);
        if (channel != all.end()) UpdateResource({{action, *channel}});
    };
    // The other two are left before the wanted one is joined, so that the user is not on two
    // channels at once.
    for (const std::string_view name : {lodChannel, listenChannel, speakerChannel})
        if (name != wanted) request(UpdateAction::LeaveChannel, name);
    request(UpdateAction::JoinChannel, wanted);
}
