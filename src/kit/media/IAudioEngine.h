#pragma once

#include <cstdint>
#include <string>

class CDataPackage;

/// What the audio engine reports about microphone and speaker.
enum AudioDeviceStatus : uint16_t {
    AUDIO_DEVICE_PRESENT = 0,
    AUDIO_DEVICE_NONE = 1, // also: it can't be opened
    AUDIO_DEVICE_OPENED = 2,
    AUDIO_DEVICE_CLOSED = 3,
    AUDIO_DEVICE_REMOVED = 4 // the one in use
};

/// The user of the audio engine. All but OnSendData is called on the main thread.
class IAudioEngineSink {
public:
    virtual ~IAudioEngineSink() = default;

    /// 60 ms of speech, ON THE CAPTURE THREAD, which StopMic waits for. The package may be moved.
    virtual void OnSendData(CDataPackage& package) = 0;

    // Five times a second, from 0 to 90.
    virtual void OnMicLevelIndication(uint16_t level) = 0;
    virtual void OnSpeakerLevelIndication(uint32_t sourceId, uint16_t level) = 0;
    virtual void OnSpeakerTotalLevelIndication(uint16_t level) = 0;

    // An AudioDeviceStatus, also from inside Init and the starts and stops. What is started is
    // reported five times a second, changed or not.
    virtual void OnSpeakerDeviceStatusNotify(uint16_t status) = 0;
    virtual void OnMicDeviceStatusNotify(uint16_t status) = 0;

    virtual void SaveDefaultMic(const std::string& guid) = 0;
    virtual void QueryDefaultMic(std::string& guid) = 0;
    virtual void SaveDefaultSpeaker(const std::string& guid) = 0;
    virtual void QueryDefaultSpeaker(std::string& guid) = 0;

    // The engine of this platform has none of these to report.
    virtual void OnSpeakerVolumeNotify(uint16_t /*volume*/) {}
    virtual void OnMicVolumeNotify(uint16_t /*volume*/) {}
    virtual void OnEngineEvent0() {}
    virtual void OnEngineEvent1() {}
    virtual void OnEngineEvent2() {}
};

/// Speech in and out of a class, driven on the main thread. Operations answer RESULT_OK, or
/// RESULT_FAILURE before Init and when a device refuses.
class IAudioEngine {
public:
    virtual ~IAudioEngine() = default;

    /// Opens no device, so it succeeds without a sound card. Reports both devices, each time.
    virtual int Init(IAudioEngineSink* sink, int codecType) = 0;
    /// Closes the devices and never calls the sink again. Ignores a sink that isn't the engine's.
    virtual void DeInit(const IAudioEngineSink* sink) = 0;
    /// Marks what is sent; packets that come back with it aren't played. Works before Init.
    virtual int SetSrcId(uint32_t sourceId) = 0;

    virtual int StartSpeaker() = 0;
    virtual int StopSpeaker() = 0;
    virtual int MuteSpeaker(bool mute) = 0;
    virtual int StartMic() = 0;
    virtual int StopMic() = 0;
    virtual int MuteMic(bool mute) = 0;

    /// One packet of a speaker. -1 when it is no such thing, or five others are speaking.
    virtual int ReceiveData(uint32_t flags, const CDataPackage& package) = 0;

    // From 0 to 100. The microphone's is the system's business and reads as 0.
    virtual int SetSpeakerVolume(uint16_t volume) = 0;
    virtual int SetMicVolume(uint16_t volume) = 0;
    virtual int GetSpeakerVolume(uint16_t& volume) = 0;
    virtual int GetMicVolume(uint16_t& volume) = 0;

    // Gain control, voice activity, echo cancellation, noise suppression. The last two stay off.
    virtual int SetAgcFlag(bool on) = 0;
    virtual int GetAgcFlag(bool& on) = 0;
    virtual int SetVadFlag(bool on) = 0;
    virtual int GetVadFlag(bool& on) = 0;
    virtual int SetEcFlag(bool on) = 0;
    virtual int GetEcFlag(bool& on) = 0;
    virtual int SetNsFlag(bool on) = 0;
    virtual int GetNsFlag(bool& on) = 0;

    // Without effect on this platform.
    virtual int PlayMusic(const std::string& first, const std::string& second) = 0;
    virtual int StopMusic() = 0;
    virtual int SetMixer(bool on) = 0;
    virtual int GetMixer(bool& on) = 0;
};
