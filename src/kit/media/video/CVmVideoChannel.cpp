#include "kit/media/video/CVmVideoChannel.h"

#include "kit/base/codec/CRTPPacket.h"
#include "kit/base/core/WireMessage.h"
#include "kit/media/codec/CVmVideoCodec.h"
#include "kit/media/video/VideoPacket.h"

namespace {

constexpr size_t backlog = 10;       // more are dropped for a key frame
constexpr size_t longestQueue = 300; // and more than these in any case

CRTPPacket viewOf(std::vector<uint8_t>& bytes) {
    return {bytes.data(), static_cast<int>(bytes.size())};
}

} // namespace

CVmVideoChannel::CVmVideoChannel(uint64_t userId, IRenderer* renderer) : userId_(userId) {
    renderer_.SetRenderer(renderer);
    counter_.Start("video_channel " + std::to_string(userId), 10s);
}

CVmVideoChannel::~CVmVideoChannel() { logInfo("CVmVideoChannel::~CVmVideoChannel() this=", this); }

void CVmVideoChannel::PushPacket(uint8_t type, const CDataPackage& package) {
    Packet packet{type, {}};
    package.VisitUnread([&](std::string_view piece) {
        packet.bytes.insert(packet.bytes.end(), piece.begin(), piece.end());
    });
    const bool isFrame = type != VIDEO_PARAMETER_SETS;
    if (isFrame && viewOf(packet.bytes).GetPayloadLength() <= 0) return;
    counter_.Count();

    std::scoped_lock lock(lock_);
    MakeRoomFor(type);
    if (isFrame) newestTimestamp_ = viewOf(packet.bytes).GetTimestamp();
    else keyFrames_ = 0;
    queue_.push_back(std::move(packet));
}

// Of the parameter sets only the last matter once the frames between them are gone.
void CVmVideoChannel::MakeRoomFor(uint8_t type) {
    const bool startsAnew = type == VIDEO_KEY_FRAME || type == VIDEO_PARAMETER_SETS;
    if (queue_.size() <= (startsAnew ? backlog : longestQueue)) return;
    std::erase_if(queue_, [](const Packet& old) { return old.type != VIDEO_PARAMETER_SETS; });
    while (queue_.size() > 1) queue_.pop_front();
}

VideoChannelInfo CVmVideoChannel::GetInfo() const {
    std::scoped_lock lock(lock_);
    return info_;
}

bool CVmVideoChannel::OnDecode() {
    Turn turn = Turn::Show;
    if (std::optional<Packet> packet = TakePacket(turn)) {
        if (packet->type == VIDEO_PARAMETER_SETS) StartDecoder(*packet);
        else
            DecodeFrame(viewOf(packet->bytes), packet->type == VIDEO_KEY_FRAME, turn == Turn::Show);
    }
    std::scoped_lock lock(lock_);
    return !queue_.empty();
}

std::optional<CVmVideoChannel::Packet> CVmVideoChannel::TakePacket(Turn& turn) {
    std::scoped_lock lock(lock_);
    if (queue_.empty()) return {};

    if (Packet& first = queue_.front(); first.type != VIDEO_PARAMETER_SETS) {
        const CRTPPacket frame = viewOf(first.bytes);
        const bool isKey = first.type == VIDEO_KEY_FRAME;
        const auto expected = static_cast<uint16_t>(lastSequence_ + 1);
        if (!isKey && frame.GetSequence() != expected) {
            logError("video recv CVmVideoChannel::OnDecode() user ", userId_, " expect ", expected,
                     " but recv ", frame.GetSequence());
            queue_.pop_front();
            return {};
        }
        turn = CheckPlayTime(isKey, frame.GetTimestamp());
        if (turn == Turn::Early) return {};
        lastSequence_ = frame.GetSequence();
        playedTimestamp_ = frame.GetTimestamp();
        playedAt_ = steadyNow();
    }
    Packet packet = std::move(queue_.front());
    queue_.pop_front();
    return packet;
}

CVmVideoChannel::Turn CVmVideoChannel::CheckPlayTime(bool isKey, uint32_t timestamp) {
    if (isKey) ++keyFrames_;
    if (isKey || playedTimestamp_ == 0 || playedAt_ == 0s) return Turn::Show;

    const uint64_t elapsed = (steadyNow() - playedAt_) / 1ms;
    const uint64_t step = timestamp - playedTimestamp_;
    // Whoever joins late gets everything since the last key frame at once: no need to see it race.
    if (keyFrames_ < 2) return elapsed < 10 || step > 5 * elapsed ? Turn::DecodeOnly : Turn::Show;

    // A little faster than it was sent, so that a delay is made up for.
    const uint64_t tenths = queue_.size() > 4 ? 7 : 8;
    const bool paced = newestTimestamp_ - timestamp <= 500 && step <= 300;
    return paced && elapsed * 10 < step * tenths ? Turn::Early : Turn::Show;
}

void CVmVideoChannel::StartDecoder(const Packet& packet) {
    logInfo("video recv CVmVideoChannel::OnDecode() user ", userId_, "recv  avg");
    VideoParameterSets sets;
    auto package = CDataPackage::View(packet.bytes.data(), packet.bytes.size());
    if (decodeMessage(sets, package) != RESULT_OK) return;

    auto decoder = CreateVideoCodec(VideoCodecKind::Decoder);
    const int result = decoder->Init(
        {.width = sets.width, .height = sets.height, .m_iOuColorFormat = ColorFormat::Yuv420});
    if (result != RESULT_OK)
        return logError("CVmVideoChannel::OnDecode() m_pVideoCodec->Init(codec_param() rv ",
                        result);
    const std::vector<uint8_t> record(sets.record.begin(), sets.record.end());
    if (!record.empty() && decoder->SetAvgData(record) != RESULT_OK) return;
    decoder_ = std::move(decoder);

    std::scoped_lock lock(lock_);
    info_.sendLevel = sets.GetSendLevel();
    info_.frameRate = sets.GetFrameRate();
    info_.format.colorFormat = ColorFormat::Yuv420;
    info_.format.aspectRatio = static_cast<float>(sets.width) / static_cast<float>(sets.height);
    decoder_->GetVideoSize(info_.format.width, info_.format.height);
}

void CVmVideoChannel::DecodeFrame(const CRTPPacket& packet, bool isKey, bool show) {
    const std::span frame(packet.GetPayload(), static_cast<size_t>(packet.GetPayloadLength()));
    DecodedPicture picture;
    if (!decoder_ || decoder_->DecodeFrame(frame, isKey, picture) != RESULT_OK || !show) return;

    // A frame may bring parameter sets of its own, for another size.
    const VideoRenderFormat format = GetInfo().format;
    const size_t needed = planarSize(format.width, format.height);
    if (needed > 0 && picture.bytes.size() >= needed) renderer_.RenderFrame(format, picture.bytes);
}
