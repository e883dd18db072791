/*
 * Turns camera pictures into packets and offers them to a sink, across three threads. OnVideoData
 * overwrites the one pending picture and wakes the task, whose thread takes it, fits the encoder
 * to its size and queues the result; the timer then shows the front packet to the sink and removes
 * it once accepted. lock_ guards the task, the pending picture, the queue and offered_. The
 * encoder and work_ are used without it, so other threads may touch them only while no task
 * exists.
 */
#include "kit/media/video/CVmVideoSendChannel.h"

#include <algorithm>

#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/base/core/WireMessage.h"
#include "kit/media/RtpHeader.h"
#include "kit/media/codec/CVmVideoCodec.h"
#include "kit/media/video/VideoPacket.h"

namespace {

constexpr int highestFrameRate = 30;
constexpr size_t fullQueue = 3;
constexpr auto longestStall = 5s;
constexpr auto longestKeyGap = 10s;

} // namespace

CVmVideoSendChannel::CVmVideoSendChannel(IVmSendChannelSink& sink) : sink_(sink) {
    logInfo("CVmVideoSendChannel construction this=", this);
}

CVmVideoSendChannel::~CVmVideoSendChannel() {
    StopSend();
    logInfo("CVmVideoSendChannel destruction this=", this);
}

void CVmVideoSendChannel::StartSend(int frameRate) {
    logInfo("CVmVideoSendChannel::StartSend fps (", frameRate, ")");
    // A rate of 60 is kept as 30 and one of -5 as 0. It travels in the parameter sets, so a change
    // made while sending goes out with the next sets.
    frameRate_ = std::clamp(frameRate, 0, highestFrameRate);
    if (run_) return;

    run_ = std::make_shared<char>();
    // Set before the task exists. Otherwise the time since the last run would count as a stall in
    // the first pass.
    lastRun_ = steadyNow();
    forceKey_ = false;
    sent_.Start("CVmVideoSendChannel stat send", 60s);
    encoded_.Start("CVmVideoSendChannel stat encode", 60s);
    timer_.Schedule(this, 50ms);

    std::scoped_lock lock(lock_);
    // StopSend leaves the flag alone, so a picture from the last run could still be marked here.
    hasPending_ = false;
    task_ = std::make_unique<CVMLnxThreadTaskImpl>(static_cast<CVmAVThreadSink&>(*this), 0);
}

void CVmVideoSendChannel::StopSend() {
    logInfo("CVmVideoSendChannel::StopSend this=", this);
    run_.reset();
    timer_.Cancel();
    // Once the task is moved out, OnVideoData drops what comes. It is destroyed without the lock
    // because the encode thread takes lock_ too, and waiting for that thread while holding it
    // could deadlock.
    std::unique_lock lock(lock_);
    auto task = std::move(task_);
    lock.unlock();
    task.reset();
    // The encode thread uses the encoder without a lock, so this waits until the task is gone.
    // With no encoder left, the next run builds one and sends the parameter sets anew.
    codec_.reset();
    queue_.clear();
}

void CVmVideoSendChannel::ForceKeyFrame(bool withParameterSets) {
    logInfo("CVmVideoSendChannel::ForceKeyFrame(", withParameterSets, ")");
    // Cleared before the key frame is asked for, because sets go out only with a key frame. In the
    // other order the encode thread could make that frame in between and still find the sets
    // marked as sent.
    if (withParameterSets) setsSent_ = false;
    forceKey_ = true;
}

int CVmVideoSendChannel::OnVideoData(const VideoCaptureParam& format,
                                     std::span<const uint8_t> data) {
    std::scoped_lock lock(lock_);
    if (!task_) return RESULT_OK;
    pending_.format = format;
    pending_.bytes.assign(data.begin(), data.end());
    hasPending_ = true;
    task_->Wake();
    return RESULT_OK;
}

bool CVmVideoSendChannel::OnThreadRun(int, CTimeValueWrapper& wait) {
    if (TakeFrame(wait) && PrepareCodec()) EncodeBlock_t();
    return true;
}

bool CVmVideoSendChannel::TakeFrame(CTimeValueWrapper& wait) {
    std::scoped_lock lock(lock_);
    // The picture stays pending, where a newer one may replace it, and the task looks again after
    // 30 ms. Returning before lastRun_ changes lets this time count as a stall: after 6 s of a
    // full queue, the first pass with room drops the old packets.
    if (queue_.size() >= fullQueue) {
        wait = 30ms;
        return false;
    }
    wait = CVMLnxThreadTaskImpl::idleWait;
    const auto now = steadyNow();
    if (now - std::exchange(lastRun_, now) > longestStall) DropStalePackets();
    if (!std::exchange(hasPending_, false)) return false;
    // Trades the buffers instead of copying, so encoding needs no lock and the camera can fill
    // pending_ meanwhile.
    std::swap(work_, pending_);
    return true;
}

void CVmVideoSendChannel::DropStalePackets() {
    // Runs with lock_ held by TakeFrame. Sets that were still queued go out again with the key
    // frame asked for below, which is needed since later delta frames build on the dropped ones.
    if (std::ranges::count(queue_, VIDEO_PARAMETER_SETS, &Packet::type) > 0) setsSent_ = false;
    queue_.clear();
    // The sink may be looking at the old front right now. This keeps OnTimer from removing a newer
    // packet in its place.
    offered_ = false;
    forceKey_ = true;
}

bool CVmVideoSendChannel::PrepareCodec() {
    const VideoCaptureParam& format = work_.format;
    if (codec_ && format.Width == codecWidth_ && format.Height == codecHeight_) return true;

    // The sets carry the size and the encoder's record, so a new encoder makes the old ones
    // useless.
    setsSent_ = false;
    codecWidth_ = format.Width;
    codecHeight_ = format.Height;
    lastKey_ = steadyNow(); // a new encoder begins with a key frame
    codec_ = CreateVideoCodec(VideoCodecKind::Encoder);
    return codec_->Init({.width = format.Width,
                         .height = format.Height,
                         .m_iInColorFormat = format.colorFormat,
                         .m_iQP = format.qualityMode}) == RESULT_OK;
}

void CVmVideoSendChannel::EncodeBlock_t() {
    const auto now = steadyNow();
    // The exchange uses up the request, so it forces one key frame. lastKey_ moves at once, so
    // that a picture for which the encoder gives FRAME_NONE doesn't make the next one ask again.
    if (forceKey_.exchange(false) || now - lastKey_ > longestKeyGap) {
        lastKey_ = now;
        codec_->ForceKey();
    }

    std::span<const uint8_t> frame;
    const VideoFrameType type = codec_->EncodeFrame(work_.bytes, frame);
    if (type == FRAME_NONE) return;
    if (type == FRAME_KEY) {
        // Queued ahead of the key frame, so a receiver has the sets before the first frame that
        // needs them.
        if (!setsSent_.exchange(true)) SendParameterSets();
        lastKey_ = now;
        logInfo("CVmVideoSendChannel::SendVideoData, Key Frame dwrtptimestamp ", now / 1ms);
    }
    encoded_.Count();
    SendVideoData(type == FRAME_KEY ? VIDEO_KEY_FRAME : VIDEO_DELTA_FRAME, frame);
}

void CVmVideoSendChannel::SendParameterSets() {
    logInfo("CVmVideoSendChannel::EncodeBlock_t send avg frame ");
    const auto record = codec_->GetAvgData();
    VideoParameterSets sets{.width = static_cast<uint16_t>(codecWidth_),
                            .height = static_cast<uint16_t>(codecHeight_),
                            .record = {record.begin(), record.end()}};
    sets.SetRateAndLevel(frameRate_, sendLevel_);
    if (CDataPackage package; encodeMessage(sets, package) == RESULT_OK)
        Enqueue(VIDEO_PARAMETER_SETS, std::move(package));
}

void CVmVideoSendChannel::SendVideoData(uint8_t type, std::span<const uint8_t> frame) {
    uint8_t header[rtpHeaderSize];
    // A whole frame gets one header, so the sequence counts frames; after 65535 it goes on with 0.
    RtpHeader{.payloadType = videoPayloadType,
              .sequence = sequence_++,
              .timestamp = CRelativeTimeStamp::Instance().GetTimeStamp(),
              .source = sourceId_}
        .WriteTo(header);
    CDataPackage package = CDataPackage::Copy(header, sizeof header);
    package.Append(CDataPackage::Copy(frame.data(), frame.size()));
    Enqueue(type, std::move(package));
}

void CVmVideoSendChannel::Enqueue(uint8_t type, CDataPackage package) {
    std::scoped_lock lock(lock_);
    queue_.push_back({type, std::move(package)});
}

// A packet keeps its place while it is offered, so that the encoder sees a full queue as full.
void CVmVideoSendChannel::OnTimer(CTimerWrapper*) {
    // Held weakly to notice a StopSend made inside the sink call. A restart there makes a new
    // token, so this one has still expired.
    const std::weak_ptr<void> run = run_;
    while (std::optional<Packet> offer = Offer()) {
        // Called without lock_, so the encode thread can go on queueing and the sink may call
        // StopSend.
        const int result = sink_.OnSendData(offer->type, offer->package);
        if (run.expired() || result != RESULT_OK) return;
        sent_.Count();
        std::scoped_lock lock(lock_);
        if (offered_) queue_.pop_front();
    }
}

std::optional<CVmVideoSendChannel::Packet> CVmVideoSendChannel::Offer() {
    std::scoped_lock lock(lock_);
    offered_ = !queue_.empty();
    if (!offered_) return {};
    // The sink may change the package it is given, so it gets a duplicate and the queued one stays
    // whole for another try.
    return Packet{queue_.front().type, queue_.front().package.DuplicatePackage()};
}
