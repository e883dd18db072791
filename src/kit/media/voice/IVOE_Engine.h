#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "kit/media/voice/IVoiceObject.h"
#include "kit/sound/ISoundSystem.h"

/// Called on the threads of the devices.
class IVOE_EngineSink {
public:
    virtual ~IVOE_EngineSink() = default;

    /// One packet of a send channel.
    virtual int SendData(int channel, std::span<const uint8_t> packet) = 0;
    /// For streams that are pulled: fill the front, answer how many samples, and don't call the
    /// engine from here.
    virtual size_t ReadInputData(std::span<int16_t> /*samples*/) { return 0; }
    virtual size_t ReadPlayData(std::span<int16_t> /*samples*/) { return 0; }
};

/// Speech between the devices and RTP packets. A "reader" channel reads the microphone and sends, a
/// "write" channel receives and plays. Driven on one thread, except that packets and pushed samples
/// may come from any. Operations answer 0 or -1.
class IVOE_Engine : public IVoiceObject {
public:
    static constexpr int allChannels = -1;

    /// Before anything is started.
    virtual void SetSink(IVOE_EngineSink* sink) = 0;
    virtual int SetSSRC(uint32_t source) = 0;

    // From 0 to 100.
    virtual int SetMicVolume(int volume) = 0;
    virtual int GetMicVolume() = 0;
    virtual int SetSpeakerVolume(int volume) = 0;
    virtual int GetSpeakerVolume() = 0;
    virtual int SetMicMute(bool mute) = 0;
    virtual bool GetMicMute() = 0;
    virtual int SetSpeakerMute(bool mute) = 0;
    virtual bool GetSpeakerMute() = 0;

    // Echo cancellation, gain control, noise suppression, voice activity.
    virtual int SetEcFlag(bool on) = 0;
    virtual bool GetEcFlag() = 0;
    virtual int SetAgcFlag(bool on) = 0;
    virtual bool GetAgcFlag() = 0;
    virtual int SetNsFlag(bool on) = 0;
    virtual bool GetNsFlag() = 0;
    virtual int SetVadFlag(bool on) = 0;
    virtual bool GetVadFlag() = 0;

    virtual int CreateWriteChann(int& channel) = 0;
    virtual int DeleteWriteChann(int channel) = 0;
    virtual int StartPlayout(int channel) = 0;
    virtual int StopPlayout(int channel) = 0;
    virtual int ReceivedRTPPacket(int channel, std::span<const uint8_t> packet) = 0;

    virtual int CreateReaderChann(int& channel, int payloadType, int channels, int rate) = 0;
    virtual int DeleteReaderChann(int channel) = 0;
    virtual int StartReader(int channel) = 0;
    virtual int PauseReader(int channel, bool pause) = 0;
    virtual int StopReader(int channel) = 0;

    // From 0 to 9.
    virtual int GetInputLevel() = 0;
    virtual int GetOutputLevel(int channel) = 0;

    // What became of the devices that were started.
    virtual ISoundStream::Device GetMicrophone() = 0;
    virtual ISoundStream::Device GetSpeaker() = 0;

    // What follows is without effect in an engine that doesn't have it.

    /// Index 0 is the default device. A guid that is found goes before the index.
    virtual int SetRecordDevice(int /*index*/, const std::string& /*guid*/) { return 0; }
    virtual int SetPlayoutDevice(int /*index*/, const std::string& /*guid*/) { return 0; }

    // For what one channel plays.
    virtual int SetRxNsFlag(int /*channel*/, bool /*on*/) { return 0; }
    virtual bool GetRxNsFlag(int /*channel*/) { return false; }
    virtual int SetRxAgcFlag(int /*channel*/, bool /*on*/) { return 0; }
    virtual bool GetRxAgcFlag(int /*channel*/) { return false; }

    /// Sound that is sent in place of the microphone's, or mixed with it.
    virtual int StartInputStream(int /*rate*/, int /*channels*/, bool /*mix*/, bool /*push*/) {
        return 0;
    }
    virtual int StopInputStream() { return 0; }
    /// Waits while four seconds are waiting already.
    virtual int PushInputData(std::span<const int16_t> /*samples*/) { return 0; }
    virtual int ScaleInputStream(float /*scale*/) { return 0; }

    /// Sound that is only played here: the WAV file, or without a name a stream.
    virtual int StartPlayStream(int /*rate*/, int /*channels*/, const std::string& /*file*/,
                                bool /*push*/) {
        return 0;
    }
    virtual int StopPlayStream() { return 0; }
    virtual int PushPlayData(std::span<const int16_t> /*samples*/) { return 0; }
    virtual int ScalePlayStream(float /*scale*/) { return 0; }
};
