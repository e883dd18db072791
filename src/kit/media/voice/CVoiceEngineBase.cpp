#include "kit/media/voice/CVoiceEngineBase.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace {

using Block = std::array<int16_t, voiceBlock>;

template <class Channel>
Channel* find(std::map<int, Channel>& channels, int id) {
    const auto found = channels.find(id);
    return found == channels.end() ? nullptr : &found->second;
}

std::optional<std::string> chooseDevice(const std::vector<SoundDevice>& devices, int index,
                                        const std::string& guid) {
    if (std::ranges::count(devices, guid, &SoundDevice::id) > 0) return guid;
    if (index > std::ssize(devices)) return {};
    return index > 0 ? devices[index - 1].id : "";
}

float gainOf(int volume, bool muted) { return muted ? 0 : static_cast<float>(volume) / 100; }

} // namespace

int CVoiceEngineBase::SetSSRC(uint32_t source) {
    std::scoped_lock lock(lock_);
    source_ = source;
    for (auto& [id, sender] : senders_) sender.SetSSRC(source);
    return 0;
}

int CVoiceEngineBase::SetMicVolume(int volume) {
    micVolume_ = std::clamp(volume, 0, 100);
    return 0;
}

int CVoiceEngineBase::SetSpeakerVolume(int volume) {
    speakerVolume_ = std::clamp(volume, 0, 100);
    return 0;
}

int CVoiceEngineBase::SetMicMute(bool mute) {
    micMuted_ = mute;
    return 0;
}

int CVoiceEngineBase::SetSpeakerMute(bool mute) {
    speakerMuted_ = mute;
    return 0;
}

int CVoiceEngineBase::SetVadFlag(bool on) {
    return senders_.empty() ? -1 : SetSwitch(&VoiceSwitches::activity, on);
}

int CVoiceEngineBase::SetSwitch(bool VoiceSwitches::*which, bool on) {
    std::scoped_lock lock(lock_);
    processor_.switches.*which = on;
    return 0;
}

int CVoiceEngineBase::SetRxNsFlag(int channel, bool on) {
    return SetRxSwitch(channel, &VoiceSwitches::noise, on);
}

int CVoiceEngineBase::SetRxAgcFlag(int channel, bool on) {
    return SetRxSwitch(channel, &VoiceSwitches::gain, on);
}

int CVoiceEngineBase::SetRxSwitch(int channel, bool VoiceSwitches::*which, bool on) {
    std::scoped_lock lock(lock_);
    CPlayChannel* player = find(players_, channel);
    if (!player) return -1;
    player->processor.switches.*which = on;
    return 0;
}

VoiceSwitches CVoiceEngineBase::GetRxSwitches(int channel) {
    const CPlayChannel* player = find(players_, channel);
    return player ? player->processor.switches : VoiceSwitches{};
}

int CVoiceEngineBase::CreateWriteChann(int& channel) {
    std::scoped_lock lock(lock_);
    channel = nextChannel_++;
    players_.try_emplace(channel);
    return 0;
}

int CVoiceEngineBase::DeleteWriteChann(int channel) {
    if (StopPlayout(channel) != 0) return -1;
    GetLocalStream(channel)->Stop();
    std::scoped_lock lock(lock_);
    players_.erase(channel);
    return 0;
}

int CVoiceEngineBase::SetPlaying(int channel, bool playing) {
    CPlayChannel* player = find(players_, channel);
    if (!player || (playing && !speaker_ && !OpenSpeaker())) return -1;
    {
        std::scoped_lock lock(lock_);
        player->SetPlaying(playing);
    }
    if (std::ranges::any_of(players_, [](auto& one) { return one.second.IsPlaying(); })) return 0;
    speaker_.reset();
    outputLevel_ = {};
    return 0;
}

int CVoiceEngineBase::ReceivedRTPPacket(int channel, std::span<const uint8_t> packet) {
    std::scoped_lock lock(lock_);
    CPlayChannel* player = find(players_, channel);
    return player && player->Receive(packet) ? 0 : -1;
}

std::shared_ptr<CInStream> CVoiceEngineBase::GetLocalStream(int channel) {
    std::scoped_lock lock(lock_);
    const CPlayChannel* player = find(players_, channel);
    return player ? player->local : nullptr;
}

int CVoiceEngineBase::CreateReaderChann(int& channel, int payloadType, int channels, int rate) {
    const VoiceCodec* codec = findVoiceCodec(payloadType);
    if (!codec || codec->channels != channels || codec->rate != rate) return -1;
    std::scoped_lock lock(lock_);
    channel = nextChannel_++;
    senders_.try_emplace(channel, *codec).first->second.SetSSRC(source_);
    return 0;
}

int CVoiceEngineBase::DeleteReaderChann(int channel) {
    if (StopReader(channel) != 0) return -1;
    std::scoped_lock lock(lock_);
    senders_.erase(channel);
    return 0;
}

int CVoiceEngineBase::SetSending(int channel, bool sending) {
    CSendChannel* sender = find(senders_, channel);
    if (!sender || (sending && !microphone_ && !OpenMicrophone())) return -1;
    {
        std::scoped_lock lock(lock_);
        sender->sending = sending;
    }
    if (std::ranges::any_of(senders_, [](auto& one) { return one.second.sending; })) return 0;
    microphone_.reset();
    inputLevel_ = {};
    return 0;
}

int CVoiceEngineBase::GetInputLevel() {
    std::scoped_lock lock(lock_);
    return inputLevel_.Get();
}

int CVoiceEngineBase::GetOutputLevel(int channel) {
    std::scoped_lock lock(lock_);
    if (channel == allChannels) return outputLevel_.Get();
    const CPlayChannel* player = find(players_, channel);
    return player ? player->GetLevel() : 0;
}

int CVoiceEngineBase::SetRecordDevice(int index, const std::string& guid) {
    const auto name = chooseDevice(ISoundSystem::Or(sound_).GetInputs(), index, guid);
    if (!name) return -1;
    microphoneName_ = *name;
    return !microphone_ || OpenMicrophone() ? 0 : -1;
}

int CVoiceEngineBase::SetPlayoutDevice(int index, const std::string& guid) {
    const auto name = chooseDevice(ISoundSystem::Or(sound_).GetOutputs(), index, guid);
    if (!name) return -1;
    speakerName_ = *name;
    return !speaker_ || OpenSpeaker() ? 0 : -1;
}

bool CVoiceEngineBase::OpenSpeaker() {
    speaker_.reset();
    speaker_ = ISoundSystem::Or(sound_).Play(speakerName_, voiceBlock,
                                             [this](auto block) { FillSpeaker(block); });
    return speaker_ != nullptr;
}

bool CVoiceEngineBase::OpenMicrophone() {
    microphone_.reset();
    microphone_ = ISoundSystem::Or(sound_).Record(microphoneName_, voiceBlock,
                                                  [this](auto block) { TakeMicrophone(block); });
    return microphone_ != nullptr;
}

void CVoiceEngineBase::FillSpeaker(std::span<int16_t> block) {
    std::ranges::fill(block, 0);
    std::scoped_lock lock(lock_);
    float gain = 1;
    for (auto& [id, player] : players_)
        if (Block own; player.IsPlaying() && player.Pull(own))
            mixInto(block, own, std::exchange(gain, furtherGain_));
    outputLevel_.Add(block);
    scale(block, gainOf(speakerVolume_, speakerMuted_));
    if (std::ranges::any_of(senders_, [](auto& one) { return one.second.sending; }))
        processor_.AnalyzePlayed(block);
}

void CVoiceEngineBase::TakeMicrophone(std::span<const int16_t> samples) {
    Block block{};
    mixInto(block, samples, gainOf(micVolume_, micMuted_));

    std::vector<std::pair<int, std::vector<uint8_t>>> packets;
    {
        std::scoped_lock lock(lock_);
        bool speech = processor_.Process(block);
        const Block microphone = block;
        input_.MixInto(block, inputReplacesMic_);
        speech = speech || block != microphone;
        inputLevel_.Add(block);
        for (auto& [id, sender] : senders_) {
            if (!sender.sending) continue;
            for (auto& packet : sender.Add(block, speech))
                packets.emplace_back(id, std::move(packet));
        }
    }
    if (IVOE_EngineSink* sink = sink_)
        for (const auto& [id, packet] : packets) sink->SendData(id, packet);
}
