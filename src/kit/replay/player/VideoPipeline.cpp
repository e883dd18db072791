/*
 * Passes video from the main thread to a decoding thread by messages, and pictures back through
 * one slot under a lock. Two counters make old work void without emptying the queue: group rises
 * with each key frame and on Reset, showing rises with each DropPictures. The messages share
 * ownership of the Decoding, so it outlives a Reset until the last of them has run.
 */
#include "kit/replay/player/VideoPipeline.h"

#include <atomic>
#include <mutex>

#include "kit/base/thread/CThreadManager.h"

struct VideoPipeline::Decoding : std::enable_shared_from_this<Decoding> {
    Decoding(int outputType, const std::function<void()>& onPicture)
        : decoder(outputType), onPicture(onPicture) {}

    struct Frame {
        std::string bytes;
        bool key;
        bool show;
        unsigned group;
        unsigned showing;
    };

    // On the video thread.
    void Decode(const Frame& frame) {
        // A new showing means that the main thread has dropped the pictures so far, so one still
        // owed from before is owed no longer.
        if (std::exchange(lastShowing, frame.showing) != frame.showing) owesPicture = false;
        owesPicture |= frame.show;
        // The debt is noted before this return. If a frame to be shown is skipped because its
        // group is 3 and the newest is 4, the next frame decoded from group 4 gives a picture even
        // when its own show is false.
        if (frame.group != group) return;
        // An empty frame skips decoding but can still fetch the picture that the decoder has.
        if (!frame.bytes.empty() &&
            decoder.DecodeFrame(asBytes(frame.bytes), frame.key) != RESULT_OK)
            return;
        if (!owesPicture) return;
        const Bytes picture = decoder.GetPicture();
        if (!picture.empty()) Keep(picture, frame.showing);
    }

    void Keep(Bytes picture, unsigned ofShowing) {
        const std::scoped_lock guard(lock);
        // Compared under the lock, because DropPictures may have run while this frame was being
        // decoded.
        if (ofShowing != showing) return;
        owesPicture = false;
        slot.size = decoder.GetSize();
        slot.bytes.assign(picture.begin(), picture.end());
        // While a picture waits, a newer one replaces it in the slot without a second message.
        if (std::exchange(ready, true)) return;
        mainThread->GetMsgQueue()->Post([self = shared_from_this()] {
            // Both this message and Reset run on the main thread, so ended needs no lock.
            if (!self->ended) self->onPicture();
        });
    }

    CVmxH264Decoder decoder;
    std::atomic<unsigned> group{0}; // counts key frames: only the newest one's frames are decoded
    unsigned lastShowing = 0;
    bool owesPicture = false; // one that was to be shown may have been passed over

    const CSmartPointerT<CThreadWrapper> mainThread = CThreadManager::Instance()->GetMainThread();
    const std::function<void()> onPicture; // for the main thread only, as what follows
    bool ended = false;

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
    const auto old = std::exchange(decoding_, nullptr);
    if (!old) return;
    ++old->group;
    old->ended = true;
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
    if (!decoding_) decoding_ = std::make_shared<Decoding>(outputType_, onPicture_);
    // The configuration takes the same queue as the frames and has no group, so a later key frame
    // doesn't make it void.
    thread_->GetMsgQueue()->Post([decoding = decoding_, bytes = std::move(configuration)] {
        decoding->decoder.SetAVG(asBytes(bytes));
    });
}

void VideoPipeline::Decode(std::string bytes, bool keyFrame, bool show) {
    if (!decoding_) return;
    // Counted before the frame is built, so that the key frame itself belongs to the new group and
    // the queued ones before it don't.
    if (keyFrame) ++decoding_->group;
    Decoding::Frame frame{std::move(bytes), keyFrame, show, decoding_->group, decoding_->showing};
    thread_->GetMsgQueue()->Post(
        [decoding = decoding_, frame = std::move(frame)] { decoding->Decode(frame); });
}

bool VideoPipeline::Take(Picture& picture) {
    if (!decoding_) return false;
    const std::scoped_lock guard(decoding_->lock);
    if (!std::exchange(decoding_->ready, false)) return false;
    // The caller's old buffer goes into the slot, where Keep fills it again.
    std::swap(picture, decoding_->slot);
    picture.sizeChanged = std::exchange(decoding_->takenSize, picture.size) != picture.size;
    return true;
}
