/*
 * Decodes H.264 one picture per call through FFmpeg and hands it out as planar 4:2:0 or converted
 * to another colour layout. Init comes first: it opens the decoder and stores the parameter sets
 * behind start codes. Feed puts those in front of a key frame, decodes into frame_ and adjusts the
 * output size. GetPicture then reads frame_ and that size, so it relies on the Feed just before
 * it. The bytes handed out can lie in frame_, in planes_ or in the converter.
 */
#include "kit/base/codec/CH264Decoder.h"

#include <algorithm>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/codec/FFmpeg.h"
#include "kit/base/codec/SPSParser.h"
#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

namespace {

// Video of limited range has black at a luma of 16, and a chroma of 128 means no colour. Chroma
// filled with 0 would look green.
constexpr uint8_t blackLuma = 16;
constexpr uint8_t blackChroma = 128;
constexpr int largestPicture = 139'264 * 16 * 16; // pixels, by the highest level of the standard

/// Copies a plane into a larger one and fills up what is left of it. Gives the end of the copy.
uint8_t* copyPlane(const uint8_t* from, int pitch, int width, int height, uint8_t* to, int toWidth,
                   int toHeight, uint8_t fill) {
    // Both calls return the end of what they wrote, so `to` moves on without gaps while `from`
    // skips the padding of the source rows. The target must not be smaller than the source;
    // FollowSize ensures that by taking maxima.
    for (int row = 0; row < height; ++row, from += pitch)
        to = std::fill_n(std::copy_n(from, width, to), toWidth - width, fill);
    return std::fill_n(to, ptrdiff_t{toWidth} * (toHeight - height), fill);
}

bool isPlanar(const AVFrame& frame) {
    return frame.format == AV_PIX_FMT_YUV420P || frame.format == AV_PIX_FMT_YUVJ420P;
}

/// Gives the library memory in which the planes follow each other without gaps, so that the picture
/// can be handed out without a copy. The library needs aligned rows, which only some widths allow.
int getGaplessBuffer(AVCodecContext* context, AVFrame* frame, int flags) {
    const int width = frame->width, height = frame->height;
    // At a multiple of 128 the chroma rows, half as long, are still multiples of 64 bytes: 1280
    // gives 640. A width of 864 goes to the library's own allocator.
    if (!isPlanar(*frame) || width % 128 != 0)
        return avcodec().default_get_buffer2(context, frame, flags);

    // Motion compensation reads one line too much.
    frame->buf[0] = av().buffer_alloc(planarSize(width, height + 2));
    if (!frame->buf[0]) return AVERROR(ENOMEM);
    // The alignment of 1 packs the planes. They belong to buf[0], which is freed with the last
    // reference to it.
    av().image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, AV_PIX_FMT_YUV420P,
                           width, height, 1);
    frame->extended_data = frame->data;
    return 0;
}

bool isGapless(const AVFrame& frame) {
    const ptrdiff_t luma = ptrdiff_t{frame.width} * frame.height;
    return frame.linesize[0] == frame.width && frame.data[1] - frame.data[0] == luma &&
           frame.data[2] - frame.data[1] == luma / 4;
}

} // namespace

void CH264Decoder::Free::operator()(AVCodecContext* context) const {
    avcodec().free_context(&context);
}
void CH264Decoder::Free::operator()(AVFrame* frame) const { av().frame_free(&frame); }
void CH264Decoder::Free::operator()(AVPacket* packet) const { avcodec().packet_free(&packet); }

CH264Decoder::CH264Decoder() = default;
CH264Decoder::~CH264Decoder() { logInfo("CH264Decoder::~CH264Decoder() Left"); }

int CH264Decoder::Init(std::span<const uint8_t> record, int color, bool flip) {
    if (record.empty()) {
        logError("CH264Decoder::Init, invalid avg data pAvgData= ",
                 static_cast<const void*>(record.data()), " this=", this);
        return RESULT_FAILURE;
    }

    if (!loadLibrary<AvUtil>() || !loadLibrary<AvCodec>()) return RESULT_NOT_AVAILABLE;
    const AVCodec* codec = avcodec().find_decoder(AV_CODEC_ID_H264);
    context_.reset(avcodec().alloc_context3(codec));
    // A picture is wanted with the call that brings its data, not some calls later.
    context_->thread_count = 1;
    context_->thread_type = 0;
    context_->flags |= AV_CODEC_FLAG_LOW_DELAY;
    context_->max_pixels = largestPicture;
    context_->get_buffer2 = getGaplessBuffer;
    if (avcodec().open2(context_.get(), codec, nullptr) < 0) {
        logError("CH264Decoder::Init, avcodec_open2 m_pCodecContext ",
                 static_cast<const void*>(context_.get()), " this=", this);
        // Without a context Feed answers RESULT_NOT_AVAILABLE instead of using a decoder that
        // never opened.
        context_.reset();
        return RESULT_OUT_OF_MEMORY;
    }
    frame_.reset(av().frame_alloc());
    packet_.reset(avcodec().packet_alloc());
    color_ = color;
    flip_ = flip;
    SetAvcData(record);
    logInfo("CH264Decoder::Init return m_wVideoWidth = ", videoWidth_, " m_wVideoHeight ",
            videoHeight_);
    return RESULT_OK;
}

void CH264Decoder::SetAvcData(std::span<const uint8_t> record) {
    // A subspan past the end is undefined, so the count is cut to what is there, and a short
    // record ends up as empty units.
    const auto skip = [&](size_t count) {
        record = record.subspan(std::min(count, record.size()));
    };
    // If the sequence set has 10 bytes, its length is at 6, the set at 8 to 17, the next count at
    // 18, the next length at 19 and the picture set at 21.
    skip(6); // version, profile, level, length size, count of sequence parameter sets
    const auto sequenceSet = takeUnit(record, 2);
    skip(1); // count of picture parameter sets
    const auto pictureSet = takeUnit(record, 2);

    sequenceHeader_.clear();
    if (!sequenceSet.empty()) appendWithStartCode(sequenceHeader_, sequenceSet);
    if (!pictureSet.empty()) appendWithStartCode(sequenceHeader_, pictureSet);

    // A decoded picture can't match zeros, so the next FollowSize sets up the converter even if
    // the stream keeps its size.
    videoWidth_ = videoHeight_ = lastWidth_ = lastHeight_ = 0;
    SPSParser reader(sequenceSet);
    ParseH264Sps(reader, videoWidth_, videoHeight_);
    logInfo("CH264Decoder::SetAvcData m_dwAvcLen=", sequenceHeader_.size());
}

int CH264Decoder::GetVideoSize(int& width, int& height) const {
    width = videoWidth_;
    height = videoHeight_;
    if (videoWidth_ == 0 && sequenceHeader_.empty()) {
        logError("CH264Decoder::GetVideoSize() ERROR");
        return RESULT_NOT_AVAILABLE;
    }
    logInfo("CH264Decoder::GetVideoSize(", width, ",", height, ");");
    return RESULT_OK;
}

int CH264Decoder::DecodeFrame(std::span<const uint8_t> units, bool keyFrame,
                              DecodedPicture& picture) {
    picture = {};
    const int result = Feed(units, keyFrame);
    return result == RESULT_OK ? GetPicture(picture) : result;
}

int CH264Decoder::Feed(std::span<const uint8_t> units, bool keyFrame) {
    if (!context_) return assertFailed("m_pCodecContext", RESULT_NOT_AVAILABLE);

    input_.clear();
    // The sets go before the picture that refers to them, so that decoding can start or resume at
    // a key frame.
    if (keyFrame) input_ = sequenceHeader_;
    ConvertToStartCodes(units, input_);
    if (!Decode(keyFrame ? 2 : 1)) {
        logError("CVmVideoCodec::CH264Decoder, dwInlen ", units.size(), " Is Key ", keyFrame,
                 " Error to decode frame!");
        return RESULT_FAILURE;
    }
    FollowSize();
    return RESULT_OK;
}

int CH264Decoder::GetPicture(DecodedPicture& picture) {
    if (GivesPlanes()) {
        picture = {Planes(), frame_->width, frame_->height, videoWidth_};
        return RESULT_OK;
    }
    const auto& data = frame_->data;
    const auto& pitch = frame_->linesize;
    const int result = converter_.ConvertToBuffer(
        {{data[0], data[1], data[2]}, {pitch[0], pitch[1], pitch[2]}}, picture.bytes);
    if (result != RESULT_OK) return result;
    picture.width = frame_->width;
    picture.height = frame_->height;
    picture.stride = pitch[0];
    return RESULT_OK;
}

/// Fills frame_. A key frame that doesn't give its picture at once does so when sent again.
bool CH264Decoder::Decode(int tries) {
    const size_t size = input_.size();
    // The library may read a little past the data. The added bytes are zeros and aren't counted in
    // the packet's size. The packet only borrows input_, which must stay unchanged until the loop
    // ends.
    input_.resize(size + AV_INPUT_BUFFER_PADDING_SIZE);
    packet_->data = input_.data();
    packet_->size = static_cast<int>(size);
    // A failed send and a missing picture each use up one try. A picture in another layout ends
    // the loop at once, without a second try.
    for (; tries > 0; --tries) {
        if (avcodec().send_packet(context_.get(), packet_.get()) < 0) continue;
        if (avcodec().receive_frame(context_.get(), frame_.get()) < 0) continue;
        return isPlanar(*frame_);
    }
    return false;
}

/// Planes have whole macroblocks, as the parameter sets announced it; other pictures only in width.
void CH264Decoder::FollowSize() {
    // A picture of 854 by 480 is coded 864 wide, so both kinds of output are 864 by 480. One of
    // 1920 by 1080 is coded with 1088 rows: planes get 1088, converted pictures 1080.
    const int width = std::max(context_->coded_width, frame_->width);
    const int height = std::max(GivesPlanes() ? context_->coded_height : 0, frame_->height);
    // The visible size counts too, because it is the converter's source size and can change while
    // the coded size stays the same.
    if (width == videoWidth_ && height == videoHeight_ && frame_->width == lastWidth_ &&
        frame_->height == lastHeight_)
        return;
    videoWidth_ = width;
    videoHeight_ = height;
    lastWidth_ = frame_->width;
    lastHeight_ = frame_->height;
    logInfo("CH264Decoder::DecodeFrame width=", lastWidth_, ", height=", lastHeight_);
    if (!GivesPlanes()) ReInitCovert();
}

void CH264Decoder::ReInitCovert() {
    converter_.Init({lastWidth_, lastHeight_, ColorFormat::Yuv420},
                    {videoWidth_, videoHeight_, color_}, flip_);
}

bool CH264Decoder::GivesPlanes() const {
    return color_ == ColorFormat::Yuv420 || color_ == ColorFormat::Yuv420Too;
}

std::span<const uint8_t> CH264Decoder::Planes() {
    const int width = frame_->width, height = frame_->height;
    // At 1280 by 720 nothing needs filling, and the answer can point straight into frame_. At 1920
    // by 1080 the planes are copied and 8 rows of luma added.
    const bool whole = width == videoWidth_ && height == videoHeight_;
    if (whole && isGapless(*frame_)) return {frame_->data[0], planarSize(width, height)};

    planes_.resize(planarSize(videoWidth_, videoHeight_));
    uint8_t* to = copyPlane(frame_->data[0], frame_->linesize[0], width, height, planes_.data(),
                            videoWidth_, videoHeight_, blackLuma);
    // Each copy ends where the next plane begins. The halves are exact, since H.264 crops 4:2:0
    // pictures in steps of two.
    for (int plane : {1, 2})
        to = copyPlane(frame_->data[plane], frame_->linesize[plane], width / 2, height / 2, to,
                       videoWidth_ / 2, videoHeight_ / 2, blackChroma);
    return planes_;
}
