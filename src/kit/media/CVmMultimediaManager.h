#pragma once

#include "kit/media/audio/CVmAudioEngine.h"
#include "kit/media/video/CVmVideoEngine.h"

/// A page of device settings, called on the main thread.
class IMultimediaManagerSink {
public:
    virtual ~IMultimediaManagerSink() = default;
    virtual void OnDeviceAdd(CDevice* device, int count) = 0;
    virtual void OnDeviceRemove(CDevice* device, int count) = 0;
    virtual void OnMicWave(uint16_t level) = 0;
    virtual void OnSpeakerWave(uint16_t level) = 0;
    virtual void OnTestEnd() = 0;
};

/// Owns both engines for those who get them through MediaEngines.h, and offers what a page of
/// device settings needs. Without a sink all of that but the preview does nothing and answers false
/// or 0. Settings are kept until ApplyChange. For the main thread.
class CVmMultimediaManager final : private IVideoDataSink,
                                   private CAudioTestDevEvent,
                                   private CVmDeviceManagerSink,
                                   private CWaveLevelIndication {
public:
    /// Made on first use, deleted when the last engine is released.
    static CVmMultimediaManager& Instance();

    /// Null ends the tests.
    void SetSink(IMultimediaManagerSink* sink);
    /// Reports every camera, microphone and speaker as added.
    bool RefreshDevices();
    bool ApplyChange();

    bool SetMicVolume(uint16_t volume);
    bool SetSpeakerVolume(uint16_t volume);
    bool SetAgcFlag(bool on) { return Set(audioSettings_.agc, on); }
    bool SetNsFlag(bool on) { return Set(audioSettings_.ns, on); }
    bool SetEcFlag(bool on) { return Set(audioSettings_.ec, on); }
    bool SetVadFlag(bool on) { return Set(audioSettings_.vad, on); }
    bool GetAgcFlag() const { return sink_ && audioSettings_.agc; }
    bool GetNsFlag() const { return sink_ && audioSettings_.ns; }
    bool GetEcFlag() const { return sink_ && audioSettings_.ec; }
    bool GetVadFlag() const { return sink_ && audioSettings_.vad; }

    bool SetCaptureSize(int width, int height, int frameRate);
    bool SetSendLevel(int level) { return Set(videoSettings_.sendLevel, level); }
    bool SetPreProcess(int on) { return Set(videoSettings_.preProcess, on); }
    bool SetCropMode(int mode) { return Set(videoSettings_.cropMode, mode); }
    bool GetCaptureSize(int& width, int& height, int& frameRate) const;
    bool GetSendLevel(int& level) const { return Set(level, videoSettings_.sendLevel); }
    bool GetPreProcess(int& on) const { return Set(on, videoSettings_.preProcess); }
    bool GetCropMode(int& mode) const { return Set(mode, videoSettings_.cropMode); }

    bool TestMicAndSpeaker(CDevice* microphone, CDevice* speaker, uint32_t durationMs);
    bool EndLoopTest();
    bool TestMic(CDevice* microphone) { return sink_ && audio_.TestMic(microphone, this); }
    bool StopTestMic() { return sink_ && audio_.StopTestMic(); }
    bool TestSpeaker(CDevice* speaker, const std::string& path);
    bool StopTestSpeaker() { return sink_ && audio_.StopTestSpeaker(); }

    bool StartPreview(CDevice* camera, IRenderer* renderer);
    void StopPreview();

private:
    friend IAudioEngine* GetAudioEngine();
    friend IVideoEngine* GetVideoEngine();
    friend void ReleaseAudioEngine();
    friend void ReleaseVideoEngine();

    CVmMultimediaManager() = default;
    void Release();

    bool Set(auto& place, auto value) const {
        if (sink_) place = value;
        return sink_;
    }
    void ReportDevices(const CVmDeviceManager* devices);

    int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) override;
    void OnTestEnd() override;
    void OnDeviceAddNotice(CDevice* device, int count) override;
    void OnDeviceRemoveNotice(CDevice* device, int count) override;
    void OnMicWave(uint16_t level) override;
    void OnSpeakerWave(uint16_t level) override;

    IMultimediaManagerSink* sink_ = nullptr;
    AudioSettings audioSettings_;
    VideoEngineSettings videoSettings_; // the engine's, when a sink comes
    CDecoratorRender preview_;
    int audioUsers_ = 0;
    int videoUsers_ = 0;
    CVmAudioEngine audio_{nullptr, this, this};
    CVmVideoEngine video_{this};
};
