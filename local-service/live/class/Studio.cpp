#include "local-service/live/class/Studio.h"

#include <algorithm>

#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/base/core/Bytes.h"

namespace local::live {
namespace {

using std::chrono::milliseconds;

constexpr int samplesInMillisecond = soundRate / 1000;
constexpr milliseconds framePause = milliseconds(1000) / Studio::frameRate;
constexpr milliseconds screenPause{2500};

/// The first multiple of the step that isn't before the time.
milliseconds nextBeat(milliseconds time, milliseconds step) {
    return (time + step - milliseconds(1)) / step * step;
}

} // namespace

void Studio::play(milliseconds from, milliseconds to) {
    if (microphone_) {
        const milliseconds step = microphone_->blockLength;
        for (milliseconds time = nextBeat(from, step); time < to; time += step)
            microphone_->take(voiceAt(time, step));
    }
    if (camera_ && nextBeat(from, framePause) < to) showFace(nextBeat(from, framePause));
    screen_ = std::min<size_t>(to % Lesson::partLength / screenPause,
                               lesson_.screens.pictures.size() - 1);
}

/// It may reach into the next round.
std::vector<int16_t> Studio::voiceAt(milliseconds time, milliseconds length) const {
    std::vector<int16_t> samples(length.count() * samplesInMillisecond);
    size_t next = time.count() * samplesInMillisecond;
    for (int16_t& sample : samples) sample = lesson_.voice[next++ % lesson_.voice.size()];
    return samples;
}

// The louder she is, the wider her mouth is open.
void Studio::showFace(milliseconds time) {
    constexpr int amplitudeStep = 5000;
    const Lesson::Film& faces = lesson_.faces;
    const int peak = std::ranges::max(voiceAt(time, milliseconds(40)));
    const size_t opening =
        std::min<size_t>(std::max(peak, 0) / amplitudeStep, faces.pictures.size() - 1);
    camera_->OnVideoData(
        {.Width = faces.width, .Height = faces.height, .colorFormat = ColorFormat::Yuv420},
        asBytes(faces.pictures[opening]));
}

Studio::Microphone::Microphone(Studio& studio, size_t block, Take take)
    : studio(studio), blockLength(block / samplesInMillisecond), take(std::move(take)) {
    studio.microphone_ = this;
}

std::unique_ptr<ISoundStream> Studio::Record(const std::string&, size_t block, Take take) {
    return std::make_unique<Microphone>(*this, block, std::move(take));
}

bool Studio::OnGetCaptureDevice(int, std::string& name, std::string& id) {
    name = id = "lesson";
    return true;
}

bool Studio::OnStartCapture(IVideoDataSink* sink, const std::string&, int, int, int) {
    camera_ = sink;
    return true;
}

bool Studio::OnStopCapture() {
    camera_ = nullptr;
    return true;
}

bool Studio::OnAsCaptureFrame(std::string& picture, int& width, int& height) {
    picture = lesson_.screens.pictures[screen_];
    width = lesson_.screens.width;
    height = lesson_.screens.height;
    return true;
}

} // namespace local::live
