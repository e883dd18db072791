/*
 * Adapts the codec to 24-bit pictures stored bottom-up, BGR going in and RGB coming out. The
 * constructor fixes the coded size, and Encode brings each picture to it by cropping odd sides and
 * then, for wide pictures if asked, scaling down. On the decoding side the size comes from the
 * parameter sets first and then from each decoded picture.
 */
#include "kit/media/codec/h264_coderbase.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/media/codec/CVmVideoCodec.h"

namespace {

// Up to 1024 the width is kept whole, from 1025 to 1439 it is cut to 80 percent, and from 1440 on
// to 75.
int percentKeptOf(int width) {
    if (width <= 1024) return 100;
    return width < 1440 ? 80 : 75;
}

int reduced(int length, int percent) {
    // Rounds down to a multiple of 32: at 75 percent 1920 gives 1440, while 1080 gives 810 and
    // then 800. The product is taken in 64 bits so that it cannot overflow.
    return static_cast<int>(int64_t{length} * percent / 100 / 32 * 32);
}

} // namespace

h264_coderbase::h264_coderbase(VideoCodecKind kind, int frameRate, int width, int height,
                               bool reduce)
    : param_{.width = width,
             .height = height,
             .keyFrameMaximum = 180,
             .m_iInColorFormat = ColorFormat::Bgr24,
             .m_iOuColorFormat = ColorFormat::Rgb24,
             .m_iQP = VideoCodecParam::bottomUp},
      codec_(CreateVideoCodec(kind)) {
    logInfo("h264_coderbase::h264_coderbase: m_pEncoder=", codec_.get(), ",fps=", frameRate,
            ",w=", width, ",h=", height);
    bool ready = true;
    if (const int percent = percentKeptOf(width); reduce && percent < 100) {
        param_.width = reduced(width, percent);
        param_.height = reduced(height, percent);
        scaler_ = CVmVideoColorZoomWrapper::Create();
        // The false leaves the rows bottom-up; the codec's own converter is told about their order
        // through m_iQP.
        ready =
            scaler_->Init({width, height, ColorFormat::Bgr24},
                          {param_.width, param_.height, ColorFormat::Bgr24}, false) == RESULT_OK;
    }
    if (codec_->Init(param_) != RESULT_OK || !ready)
        logError("h264_coderbase::h264_coderbase: not ready this=", this);
}

h264_coderbase::~h264_coderbase() = default;

H264_ENCODER::H264_ENCODER(int frameRate, int width, int height, bool reduce)
    : h264_coderbase(VideoCodecKind::Encoder, frameRate, width & ~1, height & ~1, reduce),
      width_(width),
      height_(height) {}

// The rows come from the bottom up.
std::span<const uint8_t> H264_ENCODER::WithEvenSides(std::span<const uint8_t> picture) {
    const size_t row = size_t{3} * static_cast<size_t>(width_);
    const size_t rows = static_cast<size_t>(height_);
    if ((width_ % 2 == 0 && height_ % 2 == 0) || picture.size() < row * rows) return picture;
    cropped_.clear();
    // Rows are taken as packed. A 5 by 3 picture has rows of 15 bytes: the copy starts at 15,
    // which drops the bottom row, and keeps 12 bytes of each of the other two, giving 4 by 2.
    for (size_t at = rows % 2 * row; at < row * rows; at += row) {
        const auto kept = picture.subspan(at, row - size_t{3} * (width_ % 2));
        cropped_.insert(cropped_.end(), kept.begin(), kept.end());
    }
    return cropped_;
}

bool H264_ENCODER::Encode(std::span<const uint8_t>& frame, std::span<const uint8_t> picture,
                          bool& isKey) {
    picture = WithEvenSides(picture);
    // If scaling fails, frame and isKey keep the values the caller had in them.
    if (scaler_ && scaler_->ConvertFrame(picture, picture) != RESULT_OK) return false;
    const VideoFrameType type = codec_->EncodeFrame(picture, frame);
    isKey = type == FRAME_KEY;
    // False is no proof of an error, since the first picture has no frame to give yet.
    return type != FRAME_NONE;
}

bool H264_ENCODER::GetParamSets(std::span<const uint8_t>& record) {
    record = codec_->GetAvgData();
    return !record.empty();
}

bool H264_ENCODER::ForceKeyFrame() {
    codec_->ForceKey();
    return true;
}

bool H264_DECODER::SetParamSets(std::span<const uint8_t> record) {
    const int result = codec_->SetAvgData(record);
    // Copied even on failure; if the decoder did not start, the codec still holds its former size.
    codec_->GetVideoSize(param_.width, param_.height);
    return result == RESULT_OK;
}

bool H264_DECODER::Decode(std::span<const uint8_t>& picture, std::span<const uint8_t> frame,
                          bool isKey) {
    DecodedPicture decoded;
    if (codec_->DecodeFrame(frame, isKey, decoded) != RESULT_OK) return false;
    // The parameter sets name whole macroblocks; the picture is stretched to them only in width.
    picture = decoded.bytes;
    param_.height = decoded.height;
    // The width follows from the byte count at three bytes a pixel: 921600 bytes and 480 rows give
    // 640. This needs a height above zero, and the result can differ from the size SetParamSets
    // stored.
    param_.width = static_cast<int>(picture.size() / 3 / static_cast<size_t>(decoded.height));
    return true;
}

bool H264_DECODER::GetVideoSize(int& width, int& height) {
    width = param_.width;
    height = param_.height;
    return true;
}
