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

constexpr SendFlags voice{2};

} // namespace

bool ModuleAudio::MicOpen() {
    if (!IsReady()) return openPending_ = true;
    if (opening_) return true;
    // The engine may report from inside the start, which ends the opening.
    opening_ = !opened_;
    if (engine_.StartMic()) return true;
    return opening_ = false;
}

bool ModuleAudio::MicClose() {
    opening_ = openPending_ = false;
    return engine_.StopMic();
}

bool ModuleAudio::MuteMic(bool mute) {
    if (!IsReady()) return false;
    micMuted_ = mute;
    engine_.MuteMic(mute);
    if (!lodActive_) SwtichAudioChannel(mute ? Mode::Listen : Mode::Speak);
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
    if (engine_.IsMicStarted() || openPending_) MicClose();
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
        speakerChannel_ = GetResources().FindChannel(speakerChannel);
        lodActive_ = false;
        SwtichAudioChannel(Mode::Listen);
        engine_.init(codecType_);
        logInfo("ModuleAudio::OnRegisterConfirm, meet id: ", GetMyNodeId(), " this=", this);
        engine_.SetSrcId(GetMyNodeId());

        if (GetResources().FindChannel(lodChannel) != 0) whenBeginLod();
        else if (std::exchange(openPending_, false)) MicOpen();
    }
    routine_.Sink<IAudioEvent>()->OnAudioJoinConfirm(IsReady());
}

void ModuleAudio::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    opening_ = false;
    if (engine_.IsMicStarted()) engine_.StopMic(); // nobody hears it any more
}

void ModuleAudio::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    ModuleBase::OnUpdateResource(updates);
    for (const auto& [action, resource] : updates) {
        if (resource.description != lodChannel) continue;
        if (action == UpdateAction::Add) whenBeginLod();
        if (action == UpdateAction::Remove) whenEndLod();
    }
}

// The source that a packet names is shown as who speaks, and has a decoder of its own.
void ModuleAudio::OnData(SendFlags flags, UserId sender, std::string_view bytes) {
    const CRTPPacket header(asBytes(bytes.substr(0, rtpHeaderSize)));
    const UserId speaker = FindUser(NodeId{header.GetSSRC()});
    if (speaker == UserId{} || routine_.GetUserTable().HasSay(sender, speaker))
        engine_.ReceiveData(flags, bytes);
}

void ModuleAudio::SendAudioData(std::string_view packet) {
    if (!micMuted_) SendData(speakerChannel_, voice, packet);
}

void ModuleAudio::SwtichAudioChannel(Mode mode) {
    const auto request = [this](UpdateAction action, std::string_view name) {
        const auto& all = GetResources().GetAll();
        const auto channel = std::ranges::find(all, name, &MeetingResource::description);
        if (channel != all.end()) UpdateResource({{action, *channel}});
    };
    const std::string_view wanted = mode == Mode::Listen  ? listenChannel
                                    : mode == Mode::Speak ? speakerChannel
                                                          : lodChannel;
    for (const std::string_view name : {lodChannel, listenChannel, speakerChannel})
        if (name != wanted) request(UpdateAction::LeaveChannel, name);
    request(UpdateAction::JoinChannel, wanted);
}

void ModuleAudio::whenMicAvailable(bool available) {
    if (!available) opening_ = false;
}

void ModuleAudio::whenMicOpened() {
    logInfo("Audio.ModuleAudio::whenMicOpened this=", this);
    opened_ = true;
    opening_ = false;
    SwtichAudioChannel(micMuted_ ? Mode::Listen : Mode::Speak);
}

void ModuleAudio::whenMicClosed() {
    logInfo("ModuleAudio::whenMicClosed this=", this);
    opening_ = false;
    if (IsReady()) SwtichAudioChannel(lodActive_ ? Mode::LiveOnDemand : Mode::Listen);
    if (std::exchange(opened_, false)) routine_.OnAudioDeviceClosed(true);
}

void ModuleAudio::whenBeginLod() {
    logInfo("Audio.ModuleAudio::whenBeginLod this=", this);
    lodActive_ = true;
    if (!engine_.IsMicStarted()) return SwtichAudioChannel(Mode::LiveOnDemand);
    openPending_ = true;
    engine_.StopMic();
}

void ModuleAudio::whenEndLod() {
    logInfo("Audio.ModuleAudio::whenEndLod this=", this);
    lodActive_ = false;
    // A microphone that doesn't start again must not leave its user on no channel at all.
    if (std::exchange(openPending_, false) && engine_.StartMic() && opened_) return;
    SwtichAudioChannel(opened_ ? Mode::Speak : Mode::Listen);
}
