#include "kit/replay/player/VideoPipeline.h"

#include <atomic>
#include <mutex>

#include "kit/base/thread/CThreadManager.h"

struct VideoPipeline::Decoding {
    explicit Decoding(int outputType) : decoder(outputType) {}

    struct Frame {
        std::string bytes;
        bool key;
        uint32_t timestamp;
        bool show;
        unsigned group;
        unsigned showing;
    };

    // On the video thread.
    void Decode(const Frame& frame) {
        if (frame.group != group) return;
        if (decoder.DecodeFrame(asBytes(frame.bytes), frame.key) != RESULT_OK) return;
        if (!Wants(frame)) return;
        const Bytes picture = decoder.GetPicture();
        if (picture.empty()) return;

        const std::scoped_lock guard(lock);
        if (frame.showing != showing) return;
        slot.timestamp = frame.timestamp;
        slot.size = decoder.GetSize();
        slot.bytes.assign(picture.begin(), picture.end());
        ready = true;
    }

    bool Wants(const Frame& frame) {
        const std::scoped_lock guard(lock);
        if (frame.showing != showing) return false;
        return decoder.GetSize() != (ready ? slot.size : takenSize) || (frame.show && !ready);
    }

    CVmxH264Decoder decoder;
    std::atomic<unsigned> group{0}; // counts key frames: only the newest one's frames are decoded

    std::mutex lock;
    unsigned showing = 0; // counts seeks; written by the main thread only
    Picture slot;
    bool ready = false;
    PictureSize takenSize;
};

VideoPipeline::~VideoPipeline() {
    Reset();
    if (thread_) thread_->Destory(RESULT_OK);
}

void VideoPipeline::Reset() {
    if (const auto old = std::exchange(decoding_, nullptr)) ++old->group;
}

void VideoPipeline::DropPictures() {
    if (!decoding_) return;
    const std::scoped_lock guard(decoding_->lock);
    ++decoding_->showing;
    decoding_->ready = false;
}

void VideoPipeline::ForgetSize() {
    if (!decoding_) return;
    const std::scoped_lock guard(decoding_->lock);
    decoding_->takenSize = {};
}

void VideoPipeline::Configure(std::string configuration) {
    if (!thread_ && CThreadManager::Instance()->CreateTaskThread(thread_, false) != RESULT_OK)
        return logError("VideoPipeline::Configure, no m_video_thread");
    if (!decoding_) decoding_ = std::make_shared<Decoding>(outputType_);
    thread_->GetMsgQueue()->Post([decoding = decoding_, bytes = std::move(configuration)] {
        decoding->decoder.SetAVG(asBytes(bytes));
    });
}

void VideoPipeline::Decode(std::string bytes, bool keyFrame, uint32_t timestamp, bool show) {
    if (!decoding_) return;
    if (keyFrame) ++decoding_->group;
    Decoding::Frame frame{std::move(bytes), keyFrame,          timestamp, show,
                          decoding_->group, decoding_->showing};
    thread_->GetMsgQueue()->Post(
        [decoding = decoding_, frame = std::move(frame)] { decoding->Decode(frame); });
}

bool VideoPipeline::Take(Picture& picture) {
    if (!decoding_) return false;
    const std::scoped_lock guard(decoding_->lock);
    if (!std::exchange(decoding_->ready, false)) return false;
    std::swap(picture, decoding_->slot);
    picture.sizeChanged = std::exchange(decoding_->takenSize, picture.size) != picture.size;
    return true;
}
