#pragma once

#include <atomic>
#include <map>

#include "kit/media/voice/IVOE_Engine.h"
#include "kit/media/voice/core/CPlayChannel.h"
#include "kit/media/voice/core/CSendChannel.h"

/// Channels between the sound devices and RTP. A device is open for as long as a channel uses it.
class CVoiceEngineBase : public IVOE_Engine {
public:
    void SetSink(IVOE_EngineSink* sink) override { sink_ = sink; }
    int SetSSRC(uint32_t source) override;

    int SetMicVolume(int volume) override;
    int GetMicVolume() override { return micVolume_; }
    int SetSpeakerVolume(int volume) override;
    int GetSpeakerVolume() override { return speakerVolume_; }
    int SetMicMute(bool mute) override;
    bool GetMicMute() override { return micMuted_; }
    int SetSpeakerMute(bool mute) override;
    bool GetSpeakerMute() override { return speakerMuted_; }

    int SetEcFlag(bool on) override { return SetSwitch(&VoiceSwitches::echo, on); }
    bool GetEcFlag() override { return processor_.switches.echo; }
    int SetAgcFlag(bool on) override { return SetSwitch(&VoiceSwitches::gain, on); }
    bool GetAgcFlag() override { return processor_.switches.gain; }
    int SetNsFlag(bool on) override { return SetSwitch(&VoiceSwitches::noise, on); }
    bool GetNsFlag() override { return processor_.switches.noise; }
    /// Needs a send channel, which then leaves out the packets without speech.
    int SetVadFlag(bool on) override;
    bool GetVadFlag() override { return processor_.switches.activity; }

    int CreateWriteChann(int& channel) override;
    int DeleteWriteChann(int channel) override;
    int StartPlayout(int channel) override { return SetPlaying(channel, true); }
    int StopPlayout(int channel) override { return SetPlaying(channel, false); }
    int ReceivedRTPPacket(int channel, std::span<const uint8_t> packet) override;

    int CreateReaderChann(int& channel, int payloadType, int channels, int rate) override;
    int DeleteReaderChann(int channel) override;
    int StartReader(int channel) override { return SetSending(channel, true); }
    int PauseReader(int channel, bool pause) override { return SetSending(channel, !pause); }
    int StopReader(int channel) override { return SetSending(channel, false); }

    int GetInputLevel() override;
    int GetOutputLevel(int channel) override;

    ISoundStream::Device GetMicrophone() override { return stateOf(microphone_); }
    ISoundStream::Device GetSpeaker() override { return stateOf(speaker_); }
    int SetRecordDevice(int index, const std::string& guid) override;
    int SetPlayoutDevice(int index, const std::string& guid) override;

    int SetRxNsFlag(int channel, bool on) override;
    bool GetRxNsFlag(int channel) override { return GetRxSwitches(channel).noise; }
    int SetRxAgcFlag(int channel, bool on) override;
    bool GetRxAgcFlag(int channel) override { return GetRxSwitches(channel).gain; }

protected:
    /// The first channel that sounds is mixed in at full level, every further one with that gain.
    CVoiceEngineBase(ISoundSystem* sound, float furtherGain)
        : sound_(sound), furtherGain_(furtherGain) {}

    /// Null for what is no write channel.
    std::shared_ptr<CInStream> GetLocalStream(int channel);

    std::atomic<IVOE_EngineSink*> sink_{nullptr};
    CInStream input_;
    std::atomic<bool> inputReplacesMic_{false};

private:
    int SetSwitch(bool VoiceSwitches::*which, bool on);
    int SetRxSwitch(int channel, bool VoiceSwitches::*which, bool on);
    VoiceSwitches GetRxSwitches(int channel);
    int SetPlaying(int channel, bool playing);
    int SetSending(int channel, bool sending);
    bool OpenSpeaker();
    bool OpenMicrophone();
    void FillSpeaker(std::span<int16_t> block);
    void TakeMicrophone(std::span<const int16_t> block);

    ISoundSystem* const sound_; // null: the machine's
    const float furtherGain_;
    std::atomic<int> micVolume_{100};
    std::atomic<int> speakerVolume_{100};
    std::atomic<bool> micMuted_{false};
    std::atomic<bool> speakerMuted_{false};

    // Only the driving thread changes the maps and switches, and so reads them without the lock.
    std::mutex lock_;
    std::map<int, CPlayChannel> players_;
    std::map<int, CSendChannel> senders_;
    CVoiceProcessor processor_;
    CLevelMeter inputLevel_;
    CLevelMeter outputLevel_;

    int nextChannel_ = 0;
    uint32_t source_ = 0;
    std::string speakerName_;
    std::string microphoneName_;
    // Opened and closed without the lock, which their threads take.
    std::unique_ptr<ISoundStream> speaker_;
    std::unique_ptr<ISoundStream> microphone_;
};
