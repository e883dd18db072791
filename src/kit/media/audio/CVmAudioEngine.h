#pragma once

#include <atomic>
#include <deque>
#include <mutex>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/media/IAudioEngine.h"
#include "kit/media/audio/CReceiveSlots.h"
#include "kit/media/devices/CVmDeviceManager.h"
#include "kit/media/voice/IVOE_Engine.h"
#include "kit/media/voice/IVoiceDeviceMgr.h"

class CSpeakerTest;
class ISoundSystem;

/// The levels during a device test, from 0 to 90.
class CWaveLevelIndication {
public:
    virtual ~CWaveLevelIndication() = default;
    virtual void OnMicWave(uint16_t level) = 0;
    virtual void OnSpeakerWave(uint16_t level) = 0;
};

class CAudioTestDevEvent {
public:
    virtual ~CAudioTestDevEvent() = default;
    /// What the microphone test recorded has been played.
    virtual void OnTestEnd() = 0;
};

struct AudioSettings {
    bool agc = true;
    bool ns = true;
    bool ec = true;
    bool vad = false;
};

/// Stands between the room and the voice engine: turns packets into each other's form, chooses the
/// devices, reports levels, and runs the device tests (CVmAudioEngineDeviceTests.cpp).
class CVmAudioEngine final : public IAudioEngine,
                             private IVOE_EngineSink,
                             private CVmDeviceManagerSink,
                             private CTimerWrapperSink {
public:
    /// Without sound devices of its own it takes the machine's.
    explicit CVmAudioEngine(ISoundSystem* sound = nullptr, CVmDeviceManagerSink* upstream = nullptr,
                            CAudioTestDevEvent* testEvents = nullptr);
    ~CVmAudioEngine() override;

    int Init(IAudioEngineSink* sink, int codecType) override;
    void DeInit(const IAudioEngineSink* sink) override;
    void DeInit(); // whoever's it is
    int SetSrcId(uint32_t sourceId) override;

    int StartSpeaker() override;
    int StopSpeaker() override;
    int MuteSpeaker(bool mute) override;
    int StartMic() override;
    int StopMic() override;
    int MuteMic(bool mute) override;
    int ReceiveData(uint32_t flags, const CDataPackage& package) override;

    int SetSpeakerVolume(uint16_t volume) override;
    int SetMicVolume(uint16_t volume) override;
    int GetSpeakerVolume(uint16_t& volume) override;
    int GetMicVolume(uint16_t& volume) override;

    int SetAgcFlag(bool on) override;
    int GetAgcFlag(bool& on) override { return Ask(&IVOE_Engine::GetAgcFlag, on); }
    int SetVadFlag(bool on) override;
    int GetVadFlag(bool& on) override { return Ask(&IVOE_Engine::GetVadFlag, on); }
    int SetEcFlag(bool) override { return RESULT_OK; }
    int GetEcFlag(bool& on) override { return Ask(&IVOE_Engine::GetEcFlag, on); }
    int SetNsFlag(bool) override { return RESULT_OK; }
    int GetNsFlag(bool& on) override { return Ask(&IVOE_Engine::GetNsFlag, on); }

    int PlayMusic(const std::string&, const std::string&) override { return RESULT_OK; }
    int StopMusic() override { return RESULT_OK; }
    int SetMixer(bool on) override;
    int GetMixer(bool& on) override;

    /// Null for cameras and before Init.
    CVmDeviceManager* GetDevices(AvDeviceType type) const;
    void RefreshDevices();
    /// Takes the switches, and moves to the devices that were made active.
    int ApplyChange(const AudioSettings& settings);

    /// Reports the level until StopTestMic. The class hears the microphone only if it is started.
    bool TestMic(CDevice* microphone, CWaveLevelIndication* levels);
    bool StopTestMic();
    /// Records for that long and plays it back, while the class is neither heard nor sent to.
    bool TestMic(CDevice* microphone, CDevice* speaker, uint32_t durationMs,
                 CWaveLevelIndication* levels);
    void EndMicTest();
    /// Plays a file of raw samples over and over until StopTestSpeaker.
    bool TestSpeaker(CDevice* speaker, const std::string& path, CWaveLevelIndication* levels);
    bool StopTestSpeaker();

private:
    enum class Test { None, MicLevel, Recording, PlayingBack, Finishing, Speaker };

    /// The microphone's half of the engine, or the speaker's.
    struct Side {
        void (IAudioEngineSink::*const report)(uint16_t);
        void (IAudioEngineSink::*const saveDefault)(const std::string&);
        void (IAudioEngineSink::*const queryDefault)(std::string&);
        int (IVOE_Engine::*const setDevice)(int, const std::string&);
        ISoundStream::Device (IVOE_Engine::*const getState)();

        std::unique_ptr<CVmDeviceManager> devices{};
        std::atomic<bool> started = false; // the capture thread reads it
        CDevice* current = nullptr;
        CDevice* tested = nullptr;
        std::string saved{}; // the default that the sink has stored last
        CWaveLevelIndication* levels = nullptr;
    };

    bool CheckInitialized() const;
    int Ask(auto question, auto& answer) {
        answer = {};
        if (!CheckInitialized()) return RESULT_FAILURE;
        answer = (*voice_.*question)();
        return RESULT_OK;
    }

    Side& SideOf(const CDevice& device);
    void Report(const Side& side, uint16_t status);
    std::unique_ptr<CVmDeviceManager> ListDevices(AvDeviceType type);
    void ActivateDefault(Side& side);
    void SaveDefault(Side& side);
    bool UseActiveDevice(Side& side);
    bool Select(Side& side, const CDevice* device);
    int Opened(Side& side, bool success);
    void Follow(const Side& side);

    int SendData(int channel, std::span<const uint8_t> packet) override;
    void OnDeviceAddNotice(CDevice* device, int count) override;
    void OnDeviceRemoveNotice(CDevice* device, int count) override;
    void OnTimer(CTimerWrapper* timer) override;
    void ReportLevels();

    bool BeginMicTest(CDevice* microphone, CWaveLevelIndication* levels);
    bool BeginSpeakerTest(CDevice* speaker, CWaveLevelIndication* levels);
    bool IsLoopTestRunning() const;
    void StepLoopTest();
    bool PlayRecordedPacket();
    void FinishLoopTest();
    void LeaveMicTest();
    void LeaveSpeakerTest();

    ISoundSystem* const sound_;
    CVmDeviceManagerSink* const upstream_;
    CAudioTestDevEvent* const testEvents_;
    IAudioEngineSink* sink_ = nullptr;
    CVmIOSVoiceDeviceMgr deviceList_;
    Side mic_{&IAudioEngineSink::OnMicDeviceStatusNotify, &IAudioEngineSink::SaveDefaultMic,
              &IAudioEngineSink::QueryDefaultMic, &IVOE_Engine::SetRecordDevice,
              &IVOE_Engine::GetMicrophone};
    Side speaker_{&IAudioEngineSink::OnSpeakerDeviceStatusNotify,
                  &IAudioEngineSink::SaveDefaultSpeaker, &IAudioEngineSink::QueryDefaultSpeaker,
                  &IVOE_Engine::SetPlayoutDevice, &IVOE_Engine::GetSpeaker};
    bool speakerMuted_ = false;
    CTimerWrapper levelTimer_;

    // Shared with the capture thread.
    std::atomic<uint32_t> sourceId_{0};
    std::atomic<bool> micMuted_{false};
    std::atomic<Test> test_{Test::None};
    std::mutex recordedLock_;
    std::deque<AudioPacket> recorded_;
    CFrameCounter sent_;

    std::shared_ptr<IVOE_Engine> voice_; // from Init on; watched while the sink is called
    int sendChannel_ = -1;
    std::optional<CReceiveSlots> slots_;

    int testChannel_ = -1;
    CTimerWrapper testTimer_;
    CTimeValueWrapper recordingEnd_{};
    std::unique_ptr<CSpeakerTest> speakerTest_;
};
