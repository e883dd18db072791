/*
 * Splits a voice engine in two: capture_ brings microphone samples to OnAudioData, which encodes
 * and sends them, while nearly all that concerns the speaker goes straight to playback_. Setters
 * for the microphone side just store their value and answer 0. Reader calls come from the owner
 * and samples from the capture thread, so the source and the input level, which both sides use,
 * are atomic.
 */
#pragma once

#include <array>
#include <atomic>

#include "kit/media/RtpHeader.h"
#include "kit/media/voice/IIOSAudioEngine.h"
#include "kit/media/voice/IVOE_Engine.h"
#include "kit/media/voice/core/CVoiceProcessor.h"
#include "kit/media/voice/core/VoiceCodec.h"

/// The voice engine of a class. It encodes the microphone itself, as it comes, into capture packets
/// (AudioPacket.h), and leaves playing to the shared engine. Its switches are only kept.
class CVmIOSVoiceEngine final : public IVOE_Engine, private IIOSAudioEngineSink {
public:
    /// With devices of its own it shares nothing.
    explicit CVmIOSVoiceEngine(ISoundSystem* sound = nullptr);

    void SetSink(IVOE_EngineSink* sink) override { sink_ = sink; }
    int SetSSRC(uint32_t source) override { return Keep(source_, source); }

    // The microphone has no adjustable volume here: each value is accepted, and 0 is reported.
    int SetMicVolume(int) override { return 0; }
    int GetMicVolume() override { return 0; }
    int SetSpeakerVolume(int volume) override { return playback_->SetSpeakerVolume(volume); }
    int GetSpeakerVolume() override { return playback_->GetSpeakerVolume(); }
    // Kept for GetMicMute, like the switches below; PauseReader and StopReader are what end the
    // sending.
    int SetMicMute(bool mute) override { return Keep(micMuted_, mute); }
    bool GetMicMute() override { return micMuted_; }
    int SetSpeakerMute(bool mute) override { return playback_->SetSpeakerMute(mute); }
    bool GetSpeakerMute() override { return playback_->GetSpeakerMute(); }

    int SetEcFlag(bool on) override { return Keep(switches_.echo, on); }
    bool GetEcFlag() override { return switches_.echo; }
    int SetAgcFlag(bool on) override { return Keep(switches_.gain, on); }
    bool GetAgcFlag() override { return switches_.gain; }
    int SetNsFlag(bool on) override { return Keep(switches_.noise, on); }
    bool GetNsFlag() override { return switches_.noise; }
    int SetVadFlag(bool on) override { return Keep(switches_.activity, on); }
    bool GetVadFlag() override { return switches_.activity; }

    // Play channels are numbered by playback_, so a number from here is good only for the calls
    // passed on to it.
    int CreateWriteChann(int& channel) override { return playback_->CreateWriteChann(channel); }
    int DeleteWriteChann(int channel) override { return playback_->DeleteWriteChann(channel); }
    int StartPlayout(int channel) override { return playback_->StartPlayout(channel); }
    int StopPlayout(int channel) override { return playback_->StopPlayout(channel); }
    int ReceivedRTPPacket(int channel, std::span<const uint8_t> packet) override {
        return playback_->ReceivedRTPPacket(channel, packet);
    }

    /// There is one reader channel, and it sends wideband Speex whatever is asked.
    int CreateReaderChann(int& channel, int, int, int) override {
        return Keep(channel, sendChannel);
    }
    // Nothing was allocated for the one channel, so there is nothing to free. Capture goes on
    // until StopReader.
    int DeleteReaderChann(int) override { return 0; }
    int StartReader(int channel) override;
    int PauseReader(int channel, bool pause) override;
    int StopReader(int channel) override;

    ISoundStream::Device GetMicrophone() override { return capture_->GetMicrophone(); }
    ISoundStream::Device GetSpeaker() override { return playback_->GetSpeaker(); }
    // The level of the samples that came last, or 0 from StartReader until the first ones.
    int GetInputLevel() override { return inputLevel_; }
    int GetOutputLevel(int channel) override { return playback_->GetOutputLevel(channel); }

private:
    static constexpr int sendChannel = 0;

    // The place is a template parameter, so one helper stores into plain members, atomics and the
    // caller's channel variable alike.
    static int Keep(auto& place, auto value) {
        place = value;
        return 0;
    }
    void OnAudioData(std::span<const int16_t> samples) override;
    void SendBlock();

    IVOE_EngineSink* sink_ = nullptr;
    VoiceSwitches switches_;
    bool micMuted_ = false;
    // Read anew for each packet, so a changed source shows from the next packet on.
    std::atomic<uint32_t> source_{0};
    std::atomic<int> inputLevel_{0};

    // The capture thread's own. Packets are numbered across restarts.
    CSpeexEncoder encoder_{SpeexBand::Wide, speexWideband.bitRate};
    std::array<int16_t, speexWideband.packetSamples> gathered_{};
    // How many samples at the front of gathered_ wait for their block to fill; between calls it is
    // below the block's size. StopReader clears it only after stopping the capture, whose thread
    // changes it.
    size_t fill_ = 0;
    // SendBlock fills in the source and advances the sequence and timestamp; the version and
    // payload type stay as set here.
    RtpHeader header_{.version = 3, .payloadType = speexWideband.payloadType};

    const std::shared_ptr<IVOE_Engine> playback_;
    // Declared last because it is given this object as its sink: the members that OnAudioData uses
    // are built before it and destroyed after it.
    const std::unique_ptr<IIOSAudioEngine> capture_;
};
