/*
 * Moves pictures in two directions. Decoded frames are copied on the calling thread, put into a
 * mailbox with one place per user, and fetched by a call queued for the main thread. The mailbox
 * is shared with the queued calls, so they can run after the renderer is gone. In the other
 * direction, a camera's three planes are packed into two and handed straight to a sink, on the
 * thread that brings the picture.
 */
#include "kit/facade/video/OVVideoRender.h"

#include <map>
#include <mutex>

#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/media/VideoRecords.h"
#include "platform/core/Callback.h"
#include "platform/core/Clock.h"

namespace {

OVVideoFrame copyOf(QSize size, std::span<const uint8_t> planes) {
    OVVideoFrame frame;
    frame.size = size;
    frame.fullRange = true;
    const auto luma = qsizetype(size.width()) * size.height();
    // For 640x480 the luma takes 307200 bytes and both chroma planes together 153600, so fewer
    // than 460800 give an empty frame.
    if (size.isEmpty() || std::ssize(planes) < luma + luma / 2) return {};
    const auto chroma = qsizetype(frame.chromaSize().width()) * frame.chromaSize().height();
    const auto* bytes = reinterpret_cast<const char*>(planes.data());
    frame.luma = {bytes, luma};
    frame.chromaB = {bytes + luma, chroma};
    // The second chroma plane starts a quarter of the luma size after the first: at 384000 for
    // 640x480.
    frame.chromaR = {bytes + luma + luma / 4, chroma};
    return frame;
}

} // namespace

struct OVVideoRender::Mailbox {
    /// False when an older frame of the user waited: the call that was to fetch it fetches this
    /// one.
    bool put(qint64 userID, OVVideoFrame frame) {
        const std::lock_guard lock(mutex);
        // True only for a new entry, so there is one queued call for each waiting entry.
        return frames.insert_or_assign(userID, std::move(frame)).second;
    }

    OVVideoFrame take(qint64 userID) {
        const std::lock_guard lock(mutex);
        // Relies on the entry being there: put() has a call queued only when it adds one, and only
        // that call takes it out.
        return std::move(frames.extract(userID).mapped());
    }

    Receiver receiver; // on the main thread only
    std::mutex mutex;
    std::map<qint64, OVVideoFrame> frames;
};

OVVideoRender::OVVideoRender(Receiver receiver) : mailbox_(std::make_shared<Mailbox>()) {
    mailbox_->receiver = std::move(receiver);
}

// Calls still queued hold the mailbox, but no longer find the receiver in it.
OVVideoRender::~OVVideoRender() { mailbox_->receiver = {}; }

void OVVideoRender::renderVideo(qint64 userID, QSize size, std::span<const uint8_t> planes) {
    OVVideoFrame frame = copyOf(size, planes);
    if (!frame.isWhole() || !mailbox_->put(userID, std::move(frame))) return;
    // The frame is taken out even when the receiver is gone, because take() is an argument of the
    // call.
    platform::later(
        [mailbox = mailbox_, userID] { call(mailbox->receiver, userID, mailbox->take(userID)); });
}

std::function<void(const platform::PlanarPicture&)> OVVideoRender::captureOutput(
    IVideoDataSink& sink) {
    // The sink is held by reference and has to outlive the returned function. The buffer belongs
    // to the function and is overwritten by the next picture, so a sink that wants to keep the
    // bytes must copy them.
    return [&sink,
            packed = std::vector<uint8_t>()](const platform::PlanarPicture& picture) mutable {
        packed.resize(picture.luma.size() + 2 * picture.chromaB.size());
        auto next = std::ranges::copy(picture.luma, packed.begin()).out;
        for (qsizetype i = 0; i < picture.chromaB.size(); ++i) {
            *next++ = picture.chromaB[i];
            *next++ = picture.chromaR[i];
        }
        sink.OnVideoData({picture.size.width(), picture.size.height(), ColorFormat::Nv12}, packed);
    };
}
