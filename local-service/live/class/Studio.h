#pragma once

#include <atomic>

#include "kit/room/events/IAsEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "kit/sound/ISoundSystem.h"
#include "local-service/live/class/Lesson.h"

namespace local::live {

/// The teacher's devices: a microphone, a camera and a screen that give what the lesson holds for
/// the time they are told. There is no speaker, so nothing is decoded for her.
class Studio : public ISoundSystem, public IVideoEvent, public IAsEvent {
public:
    static constexpr int frameRate = 5;

    explicit Studio(const Lesson& lesson) : lesson_(lesson) {}

    /// Both times count from the start of the first round.
    void play(std::chrono::milliseconds from, std::chrono::milliseconds to);

private:
    std::vector<int16_t> voiceAt(std::chrono::milliseconds time,
                                 std::chrono::milliseconds length) const;
    void showFace(std::chrono::milliseconds time);

    std::vector<SoundDevice> GetOutputs() override { return {}; }
    std::vector<SoundDevice> GetInputs() override { return {{"lesson", "lesson"}}; }
    std::unique_ptr<ISoundStream> Play(const std::string&, size_t, Fill) override {
        return nullptr;
    }
    std::unique_ptr<ISoundStream> Record(const std::string& name, size_t block, Take take) override;

    int OnGetCaptureDeviceCount() override { return 1; }
    bool OnGetCaptureDevice(int index, std::string& name, std::string& id) override;
    bool OnStartCapture(IVideoDataSink* sink, const std::string& camera, int, int, int) override;
    bool OnStopCapture() override;

    bool OnAsCaptureFrame(std::string& picture, int& width, int& height) override;

    struct Microphone : ISoundStream {
        Microphone(Studio& studio, size_t block, Take take);
        ~Microphone() override { studio.microphone_ = nullptr; }

        Studio& studio;
        const std::chrono::milliseconds blockLength;
        const Take take;
    };

    const Lesson& lesson_;
    Microphone* microphone_ = nullptr;
    IVideoDataSink* camera_ = nullptr;
    std::atomic<size_t> screen_{0}; // the encoder's thread reads it
};

} // namespace local::live
