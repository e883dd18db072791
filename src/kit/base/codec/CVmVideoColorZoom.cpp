/*
 * Converts pictures between colour layouts and sizes with FFmpeg's scaler. Init looks up both
 * layouts, allocates the target and opens the scaler; without that, conversions fail. All of them
 * end in Scale, and ConvertFrame first lays its packed bytes out as planes. The results point into
 * target_, so the next conversion overwrites them and a new Init can free them.
 */
#include "kit/base/codec/CVmVideoColorZoom.h"

#include <algorithm>

#include "kit/base/codec/FFmpeg.h"
#include "kit/base/core/CLogWrapper.h"

namespace {

// The scaler works in blocks, which reach a little over the last row of either picture.
constexpr int slack = 1024;

// Source and target are listed apart because some layouts are taken in one direction only.
// AV_PIX_FMT_NONE marks the other, which Init refuses.
struct Format {
    int color;
    AVPixelFormat source, target;
};

constexpr Format formats[] = {
    {ColorFormat::Bgr24, AV_PIX_FMT_BGR24, AV_PIX_FMT_BGR24},
    {ColorFormat::Rgba, AV_PIX_FMT_RGBA, AV_PIX_FMT_RGBA},
    {ColorFormat::Bgra, AV_PIX_FMT_BGRA, AV_PIX_FMT_NONE},
    {ColorFormat::Rgb565, AV_PIX_FMT_NONE, AV_PIX_FMT_RGB565BE},
    {ColorFormat::Bgr555, AV_PIX_FMT_BGR555LE, AV_PIX_FMT_NONE},
    {ColorFormat::Yuyv, AV_PIX_FMT_YUYV422, AV_PIX_FMT_YUYV422},
    {ColorFormat::Uyvy, AV_PIX_FMT_UYVY422, AV_PIX_FMT_NONE},
    {ColorFormat::Yuv411, AV_PIX_FMT_YUV411P, AV_PIX_FMT_NONE},
    {ColorFormat::Yuv420, AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUV420P},
    {ColorFormat::Yuv420Too, AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUV420P},
    {ColorFormat::Nv21, AV_PIX_FMT_NV21, AV_PIX_FMT_NONE},
    {ColorFormat::Nv12, AV_PIX_FMT_NV12, AV_PIX_FMT_NV12},
    {ColorFormat::Rgb24, AV_PIX_FMT_RGB24, AV_PIX_FMT_RGB24},
};

Format formatOf(int color) {
    const auto* format = std::ranges::find(formats, color, &Format::color);
    return format == std::end(formats) ? Format{color, AV_PIX_FMT_NONE, AV_PIX_FMT_NONE} : *format;
}

} // namespace

void CVmVideoColorZoom::Free::operator()(AVFrame* frame) const { av().frame_free(&frame); }
void CVmVideoColorZoom::Free::operator()(SwsContext* context) const { sws().freeContext(context); }

int CVmVideoColorZoom::Init(const PictureFormat& source, const PictureFormat& target, bool flip) {
    if (!loadLibrary<AvUtil>() || !loadLibrary<SwScale>()) return RESULT_NOT_AVAILABLE;
    const AVPixelFormat from = formatOf(source.color).source;
    const AVPixelFormat to = formatOf(target.color).target;
    sourceFormat_ = from;
    sourceWidth_ = source.width;
    sourceHeight_ = source.height;
    flip_ = flip;
    // The old scaler goes before MakeTarget replaces the memory, so after a failed Init no scaler
    // is left that expects the former size.
    context_.reset();
    if (from != AV_PIX_FMT_NONE && to != AV_PIX_FMT_NONE && MakeTarget(target, to))
        context_.reset(sws().getContext(source.width, source.height, from, target.width,
                                        target.height, to, SWS_BICUBIC, nullptr, nullptr, nullptr));

    const int result = context_ ? RESULT_OK : RESULT_FAILURE;
    logInfo("CVmVideoColorZoom::Init m_wSrcWidth ", source.width, " m_wSrcHeight ", source.height,
            " m_wDstWidth ", target.width, " m_wDstHeight ", target.height, " src color ",
            source.color, " dst color ", target.color, " result ", result, " this=", this);
    return result;
}

bool CVmVideoColorZoom::MakeTarget(const PictureFormat& target, int format) {
    const auto pixels = static_cast<AVPixelFormat>(format);
    // The alignment of 1 gives the size without padding: 854 by 480 in three bytes per pixel is
    // 2562 * 480 = 1,229,760. Sizes the library rejects come back negative.
    const int size = av().image_get_buffer_size(pixels, target.width, target.height, 1);
    if (size <= 0) return false;

    target_.reset(av().frame_alloc());
    target_->format = format;
    target_->width = target.width;
    target_->height = target.height;
    target_->buf[0] = av().buffer_allocz(static_cast<size_t>(size) + slack);
    if (!target_->buf[0]) return false;
    av().image_fill_arrays(target_->data, target_->linesize, target_->buf[0]->data, pixels,
                           target.width, target.height, 1);

    // With rows that aren't aligned the scaler leaves out the last pixels of some layouts and
    // crashes with others.
    aligned_.reset();
    // Rows of 2562 bytes leave a remainder of 2, so the scaler writes to aligned_ and Scale copies
    // from there. Rows of 1280 with chroma rows of 640 pass. Packed layouts have 0 as their second
    // pitch, which passes too.
    if (target_->linesize[0] % 32 == 0 && target_->linesize[1] % 32 == 0) return true;
    aligned_.reset(av().frame_alloc());
    aligned_->format = format;
    aligned_->width = target.width;
    aligned_->height = target.height;
    return av().frame_get_buffer(aligned_.get(), 0) == 0;
}

int CVmVideoColorZoom::ConvertPicture(const PicturePlanes& source, PicturePlanes& target) {
    const int result = Scale(source);
    if (result == RESULT_OK) {
        std::copy_n(target_->data, 4, target.data.begin());
        std::copy_n(target_->linesize, 4, target.pitch.begin());
    }
    return result;
}

int CVmVideoColorZoom::ConvertToBuffer(const PicturePlanes& source,
                                       std::span<const uint8_t>& target) {
    const int result = Scale(source);
    // The buffer was allocated with the slack, which isn't part of the picture and is taken off
    // again.
    if (result == RESULT_OK) target = {target_->buf[0]->data, target_->buf[0]->size - slack};
    return result;
}

int CVmVideoColorZoom::ConvertFrame(std::span<const uint8_t> source,
                                    std::span<const uint8_t>& target) {
    if (!context_) return RESULT_FAILURE;
    const auto format = static_cast<AVPixelFormat>(sourceFormat_);
    const int size = av().image_get_buffer_size(format, sourceWidth_, sourceHeight_, 1);
    if (size <= 0 || source.size() < static_cast<size_t>(size)) return RESULT_FAILURE;

    // The caller's bytes may end with the last row, where the scaler would read on. The copy has
    // the slack behind it.
    staging_.resize(static_cast<size_t>(size) + slack);
    std::copy_n(source.begin(), size, staging_.begin());
    uint8_t* data[4];
    PicturePlanes planes;
    av().image_fill_arrays(data, planes.pitch.data(), staging_.data(), format, sourceWidth_,
                           sourceHeight_, 1);
    std::ranges::copy(data, planes.data.begin());
    return ConvertToBuffer(planes, target);
}

// The planes come by value, so that turning them leaves the caller's pointers and pitches as they
// were.
int CVmVideoColorZoom::Scale(PicturePlanes source) {
    if (!context_) return assertFailed("m_pSwscale", RESULT_FAILURE);
    if (flip_) TurnUpsideDown(source);
    AVFrame& target = aligned_ ? *aligned_ : *target_;
    // The scaler returns the number of rows it wrote, so 0 counts as a failure as well.
    if (sws().scale(context_.get(), source.data.data(), source.pitch.data(), 0, sourceHeight_,
                    target.data, target.linesize) <= 0)
        return RESULT_FAILURE;
    // The copy goes row by row between different pitches and needs the same format and size in
    // both frames, as MakeTarget sets them.
    if (aligned_) av().frame_copy(target_.get(), aligned_.get());
    return RESULT_OK;
}

// Points each plane at its last row and makes the pitch negative, so the scaler reads from bottom
// to top without a copy. With 480 rows of 1280 bytes the start moves by 479 * 1280 = 613,120.
// Chroma planes of 4:2:0 have half the rows, rounded up: 241 for 481. The first null pointer ends
// the planes.
void CVmVideoColorZoom::TurnUpsideDown(PicturePlanes& source) const {
    const auto* layout = av().pix_fmt_desc_get(static_cast<AVPixelFormat>(sourceFormat_));
    for (size_t plane = 0; plane < source.data.size() && source.data[plane]; ++plane) {
        const int shift = plane == 0 ? 0 : layout->log2_chroma_h;
        const int rows = AV_CEIL_RSHIFT(sourceHeight_, shift);
        source.data[plane] += ptrdiff_t{rows - 1} * source.pitch[plane];
        source.pitch[plane] = -source.pitch[plane];
    }
}
