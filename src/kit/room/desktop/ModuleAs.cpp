#include "kit/room/desktop/ModuleAs.h"

#include <algorithm>

#include "kit/base/core/Bytes.h"
#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/media/codec/h264_coderbase.h"
#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

const std::string asChannelName = "APPSHARE";

constexpr SendFlags commandFlags = SendFlags::ModuleData | SendFlags::Exempt;
constexpr SendFlags infoFlags = SendFlags::VideoFormat | SendFlags::Exempt;

constexpr UserId unknownSharer{UINT64_MAX};
constexpr uint32_t longestSide = 8192;
constexpr auto shortestPause = 10ms;
constexpr auto latecomersWay = 3s;

// What a peer sends faster than it can be decoded or shown is dropped.
constexpr uint32_t mostFramesWaiting = 256;
constexpr int mostPicturesWaiting = 4;

} // namespace

ModuleAs::ModuleAs(RoutineCore& routine) : ModuleBase(routine) {}

ModuleAs::~ModuleAs() = default;

bool ModuleAs::AsBegin(bool flag) {
    // Sent before anything changes here, so a failure leaves the state as it was.
    if (!SendCommand(flag ? AS_CMD_BEGIN_FLAGGED : AS_CMD_BEGIN)) return false;
    sharing_ = true;
    owner_ = routine_.Me().id;
    // A second call during my share keeps the encoder. Another EncodeNext would start a second
    // round of frames beside the first.
    if (!encoder_) {
        encoder_ = std::make_shared<ScreenEncoder>(routine_, frameRate_, reduce_);
        EncodeNext();
    }
    routine_.Sink<IAsEvent>()->OnAsBegin(owner_);
    return true;
}

// Ends my own share at once. Another's can only be asked to end: its owner gets AS_CMD_NOTIFY_END,
// and his HandleCommand calls AsEnd there.
bool ModuleAs::AsEnd() {
    if (encoder_) {
        logInfo("ModuleAs::AsEnd: owner is mine! this=", this);
        SendCommand(AS_CMD_END);
        EndShare();
        return true;
    }
    logInfo("ModuleAs::AsEnd: owner = ", owner_, " this=", this);
    if (owner_ != UserId{})
        SendToUser(owner_, commandFlags, *toBytes(pdu_as_command{AS_CMD_NOTIFY_END}));
    return true;
}

void ModuleAs::ForceKeyFrame() {
    if (encoder_) encoder_->ForceKeyFrame();
}

// A newcomer has yet to enter the session and its channel, so another key frame follows a little
// later. A whole class that comes at once shares the key frames, which are large.
void ModuleAs::OnUserJoin() {
    if (!encoder_) return;
    // Joins at 0, 1 and 2 seconds lead to key frames at 0, 3 and 6 seconds: the first join sends
    // one and starts the timer, the others only set the flag that makes it run once more.
    if (latecomerTimer_.IsScheduled()) {
        moreLatecomers_ = true;
        return;
    }
    ForceKeyFrame();
    latecomerTimer_.Schedule(this, latecomersWay, 1);
}

void ModuleAs::OnClassEnd() {
    if (encoder_) AsEnd();
}

// The encoder gets these values when it is made, so a change during my share counts from the next
// one.
void ModuleAs::SetFeature(const ConferenceSettings& settings) {
    frameRate_ = settings.as.maxFps;
    reduce_ = settings.as.autoScale;
}

void ModuleAs::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                 IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleAS::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    if (IsReady()) {
        // The channel is found by its name among the resources. When there is none yet it is
        // created, and OnUpdateResource joins it once it is listed.
        const uint32_t channel = GetAsChannel();
        if (channel != 0 && !JoinChannel(channel))
            logWarn("ModuleAs.OnRegisterConfirm: JoinAsChannel fail! this=", this);
        if (channel == 0 && !AddChannel(asChannelName))
            logWarn("ModuleAs.OnRegisterConfirm: CreateAsChannel fail! this=", this);
    }
    routine_.Sink<IAsEvent>()->OnAsJoinConfirm(IsReady());
}

void ModuleAs::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    // The share may end while I am away. One that goes on is announced again.
    if (sharing_) EndShare();
    lastHidden_ = framesReceived_;
}

void ModuleAs::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    ModuleBase::OnUpdateResource(updates);
    if (const uint32_t channel = GetAsChannel(); channel != 0) {
        const bool joined = JoinChannel(channel);
        logInfo("ModuleAs::OnUpdateResource: join m_AsChannel = ", channel,
                joined ? " OK" : " fail", " this=", this);
    }
}

void ModuleAs::OnChannelSubscribe(bool noSubscriber, uint32_t) {
    // A new subscriber can't decode frames that build on ones he never got.
    if (!noSubscriber) ForceKeyFrame();
}

uint32_t ModuleAs::GetAsChannel() const { return GetResources().FindChannel(asChannelName); }

bool ModuleAs::SendCommand(AsCommand command) {
    return SendToAll(pdu_as_command{command}, false, commandFlags);
}

void ModuleAs::EndShare() {
    StopEncoding();
    sharing_ = false;
    owner_ = {};
    // Frames may still be in the decoder's queue. If 40 have arrived, the pictures up to number 40
    // are dropped and 41 is the first that can be shown.
    lastHidden_ = framesReceived_;
    routine_.Sink<IAsEvent>()->OnAsEnd();
}

void ModuleAs::EncodeNext() {
    // The task holds its own reference, so the encoder outlives a StopEncoding during the work.
    // The comparison then drops a frame whose share has ended or been replaced.
    encodeThread_.Post([this, encoder = encoder_] {
        PostToMain([this, encoder, frame = encoder->EncodeNext()]() mutable {
            if (encoder == encoder_) OnEncoded(std::move(frame));
        });
    });
}

// Without a frame the timer runs after 500 ms, and OnTimer, finding nothing in waiting_, encodes
// again.
void ModuleAs::OnEncoded(std::optional<ScreenEncoder::Frame> frame) {
    waiting_ = std::move(frame);
    CTimeValueWrapper pause = 500ms;
    // Keeps the frame's interval from the last sending: with 100 ms between frames and 60 ms gone,
    // the pause is 40 ms. A frame that is overdue still waits 10 ms.
    if (waiting_)
        pause = std::max<CTimeValueWrapper>(lastSent_ + waiting_->interval - steadyNow(),
                                            shortestPause);
    sendTimer_.Schedule(this, pause, 1);
}

void ModuleAs::SendWaiting() {
    // These are references into waiting_, so an info that has been sent stays reset when the frame
    // has to be tried again. The info goes first because the receiver makes its decoder from it.
    auto& [info, data, interval] = *waiting_;
    if (info && SendOnAsChannel(toBytes(*info), infoFlags)) info.reset();
    data.timeStamp = CRelativeTimeStamp::Instance().GetTimeStamp();
    // The same frame is tried again after the pause. Nothing is encoded meanwhile, so the frames
    // that build on each other go out without a gap.
    if (info ||
        !SendOnAsChannel(toBytes(data), data.key ? SendFlags::KeyFrame : SendFlags::Frame)) {
        sendTimer_.Schedule(this, shortestPause, 1);
        return;
    }

    // Zero means that nothing has been sent in this share yet, so the first frame doesn't count as
    // late.
    if (lastSent_ != 0s && steadyNow() - lastSent_ > 100s) {
        logWarn("AsEncodeMsg::OnTimer: SendAsData ok, lastTime > 100s, NextForcekey this=", this);
        ForceKeyFrame();
    }
    lastSent_ = steadyNow();
    waiting_.reset();
    if (encoder_) EncodeNext();
}

// False also for a message that couldn't be written and while the channel is unknown, so
// SendWaiting simply tries again in these cases.
bool ModuleAs::SendOnAsChannel(const std::optional<std::string>& bytes, SendFlags flags) {
    const uint32_t channel = GetAsChannel();
    return bytes && channel != 0 && SendData(channel, flags, *bytes) == RESULT_OK;
}

// A frame may stay in waiting_. It does no harm: the timer is next set by OnEncoded, which
// overwrites it first.
void ModuleAs::StopEncoding() {
    encoder_.reset();
    sendTimer_.Cancel();
    lastSent_ = {};
}

void ModuleAs::OnTimer(CTimerWrapper* timer) {
    // This timer isn't cancelled when a share ends; ForceKeyFrame does nothing without an encoder.
    if (timer == &latecomerTimer_) {
        ForceKeyFrame();
        if (std::exchange(moreLatecomers_, false)) timer->Schedule(this, latecomersWay, 1);
        return;
    }
    if (!encoder_) return;
    if (waiting_) SendWaiting();
    else EncodeNext();
}

void ModuleAs::OnData(SendFlags, UserId sender, std::string_view bytes) {
    decodeModulePdu<AsPdu>(bytes).Dispatch(
        [&](const pdu_as_command& message) { HandleCommand(message.command, sender); },
        [&](const pdu_as_info& info) {
            if (HasSay(sender)) HandleInfo(info);
        },
        [&](const pdu_as_data& data) {
            if (HasSay(sender)) HandleFrame(data);
        });
}

/// Whether the sender may act on the shared desktop. Not only its owner may: some teachers go on
/// with theirs after an assistant has announced his own, which never comes.
bool ModuleAs::HasSay(UserId sender) const {
    const UserMgr& users = routine_.GetUserTable();
    return !users.FindUser(owner_) || users.HasSay(sender, owner_);
}

void ModuleAs::HandleCommand(AsCommand command, UserId sender) {
    const bool isMine = sender == routine_.Me().id; // or the server's answer to me
    switch (command) {
        case AS_CMD_BEGIN:
        case AS_CMD_BEGIN_FLAGGED:
            logInfo("ModuleAs::recieveAsCmd: AS_CMD_BEGIN, AsOwner = ", sender,
                    ", myID = ", routine_.Me().id, " this=", this);
            // A shared desktop takes the place of the teacher's video: not everybody may begin one.
            if ((isMine && encoder_) || !routine_.GetUserTable().HasSay(sender)) return;
            StopEncoding(); // two screens on one channel would ruin each other's pictures
            sharing_ = true;
            // The owner stays empty for a begin under my id that this encoder didn't make, and for
            // a sender who isn't in the user table. The sink then gets unknownSharer.
            owner_ = isMine || !routine_.GetUser(sender) ? UserId{} : sender;
            return routine_.Sink<IAsEvent>()->OnAsBegin(owner_ == UserId{} ? unknownSharer
                                                                           : owner_);
        case AS_CMD_NOTIFY_END:
            logInfo("ModuleAs::recieveAsCmd: AS_CMD_NOTIFY_END this=", this);
            if (encoder_ && HasSay(sender)) AsEnd();
            return;
        case AS_CMD_END:
            logInfo("ModuleAs::recieveAsCmd: AS_CMD_END this=", this);
            if (HasSay(sender)) EndShare();
            return;
    }
}

void ModuleAs::HandleInfo(const pdu_as_info& info) {
    logInfo("ModuleAs::recieveAsCmd: PDU_TYPE_AS_INFO, fps=", info.frameRate, ",w=", info.width,
            ",h=", info.height, " this=", this);
    // Checked before a decoder of that size is made.
    if (info.width > longestSide || info.height > longestSide) return;
    // Twice the limit for frames, so an info still gets into a queue that already turns frames
    // away. Without it the frames after it would meet the wrong decoder.
    if (decodeThread_.GetPendingCount() >= 2 * mostFramesWaiting) return;
    // The first frame after an info is decoded but not shown: after 40 frames, 41 is hidden and 42
    // is the first to appear.
    lastHidden_ = framesReceived_ + 1;
    // decoder_ and hadKeyFrame_ are used in tasks of this thread, not on the main thread.
    decodeThread_.Post([this, info] {
        decoder_ = std::make_unique<H264_DECODER>(info.frameRate, info.width, info.height);
        hadKeyFrame_ = false;
        if (!decoder_->SetParamSets(asBytes(info.paramSets)))
            logWarn("AsDecodeMsg:[decode] avc, failed! this=", this);
    });
}

void ModuleAs::HandleFrame(const pdu_as_data& data) {
    if (decodeThread_.GetPendingCount() >= mostFramesWaiting) return;
    // The number is given here on arrival, not when the task runs, so it can be compared with
    // lastHidden_. A frame dropped above gets none.
    decodeThread_.Post([this, data, number = ++framesReceived_] { Decode(data, number); });
}

void ModuleAs::Decode(const pdu_as_data& data, uint64_t number) {
    if (!decoder_) return logWarn("AsDecodeMsg Error: _Decoder==0 this=", this);
    // Who joins during a share first gets frames that build on others.
    hadKeyFrame_ = hadKeyFrame_ || data.key;
    if (!hadKeyFrame_) return;
    std::span<const uint8_t> picture;
    int width = 0;
    int height = 0;
    if (!decoder_->Decode(picture, asBytes(data.frame), data.key) ||
        !decoder_->GetVideoSize(width, height))
        return logWarn("AsDecodeMsg: decode, failed! sn=", number, " this=", this);
    // Only the showing is skipped. The frame had to be decoded all the same, since later ones
    // build on it.
    if (picturesWaiting_ >= mostPicturesWaiting) return;

    ++picturesWaiting_;
    // The picture is only a view of memory it doesn't own, so the main thread gets a copy.
    PostToMain([this, copy = std::vector(picture.begin(), picture.end()), width, height, number] {
        --picturesWaiting_;
        // Tested on the main thread, where lastHidden_ changes, so a share that ended while the
        // picture was on its way shows nothing more.
        if (number > lastHidden_) routine_.Sink<IAsEvent>()->OnAsData(copy, width, height);
    });
}
