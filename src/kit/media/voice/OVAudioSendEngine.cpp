#include "kit/media/voice/IIOSAudioEngine.h"

namespace {

constexpr size_t bufferSamples = 1024;

class OVAudioSendEngine final : public IIOSAudioEngine {
public:
    OVAudioSendEngine(IIOSAudioEngineSink& sink, ISoundSystem* sound)
        : audioDataSender_(sink), sound_(sound) {}

    bool StartCapture() override {
        if (queue_) return true;
        queue_ = ISoundSystem::Or(sound_).Record(
            "", bufferSamples, [this](auto samples) { audioDataSender_.OnAudioData(samples); });
        return queue_ != nullptr;
    }
    // Closed for a pause, too: the system shows the user an open microphone as one that listens.
    void PauseCapture() override { queue_.reset(); }
    void StopCapture() override { queue_.reset(); }
    ISoundStream::Device GetMicrophone() const override { return stateOf(queue_); }

private:
    IIOSAudioEngineSink& audioDataSender_;
    ISoundSystem* const sound_;
    std::unique_ptr<ISoundStream> queue_;
};

} // namespace

std::unique_ptr<IIOSAudioEngine> CreateIOSAudioEngine(IIOSAudioEngineSink& sink,
                                                      ISoundSystem* sound) {
    return std::make_unique<OVAudioSendEngine>(sink, sound);
}
