/*
 * Encodes planar pictures with an x264 library whose functions are looked up by name at run time.
 * Init opens the encoder and turns its two header units into the record; Encode wraps a picture
 * without copying it and gathers the slices that come out. An encoder exists only after Init found
 * the library, so the other methods call x264() without testing it.
 */
#include "kit/media/codec/CFFcodec.h"

#include <cstdint>
// <x264.h> needs the integer types before it.
#include <x264.h>

#include <algorithm>
#include <utility>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/CSharedLibrary.h"
#include "kit/base/core/ResultCodes.h"

namespace {

// The header supplies just types and constants. Taking each pointer's type from the header's
// declaration keeps the calls in step with it.
struct X264 : CSharedLibrary {
    X264() : CSharedLibrary("x264", X264_BUILD) {}

    decltype(x264_param_default)* const param_default = Find("x264_param_default");
    decltype(x264_param_apply_profile)* const param_apply_profile =
        Find("x264_param_apply_profile");
    decltype(x264_picture_init)* const picture_init = Find("x264_picture_init");
    decltype(x264_encoder_headers)* const encoder_headers = Find("x264_encoder_headers");
    decltype(x264_encoder_encode)* const encoder_encode = Find("x264_encoder_encode");
    decltype(x264_encoder_close)* const encoder_close = Find("x264_encoder_close");
    // The library exports this one function with the build number in its name: for build 100 it
    // would be x264_encoder_open_100.
    decltype(x264_encoder_open)* const encoder_open =
        Find(("x264_encoder_open_" + std::to_string(X264_BUILD)).c_str());
};

const X264* x264() { return loadLibrary<X264>(); }

constexpr int shortestKeyInterval = 150;
constexpr int longestKeyInterval = 300;

x264_param_t settingsFor(const VideoCodecParam& param) {
    x264_param_t settings;
    // Fills the whole structure, so it has to come before the settings below.
    x264()->param_default(&settings);
    x264()->param_apply_profile(&settings, "baseline");
    settings.i_width = param.width;
    settings.i_height = param.height;
    // A maximum of 180 stays, 100 becomes 150, 500 becomes 300, and zero or less gives 300.
    settings.i_keyint_max =
        param.keyFrameMaximum > 0
            ? std::clamp(param.keyFrameMaximum, shortestKeyInterval, longestKeyInterval)
            : longestKeyInterval;
    settings.i_keyint_min = shortestKeyInterval;
    settings.i_fps_num = 20;
    settings.i_fps_den = 1;
    settings.i_csp = X264_CSP_I420;
    // Constant quantiser: the m_iQP of the parameters has no influence on it.
    settings.rc.i_rc_method = X264_RC_CQP;
    settings.rc.i_qp_constant = 31;
    settings.rc.i_lookahead = 0;
    settings.i_log_level = X264_LOG_NONE;
    settings.i_frame_reference = 1;
    settings.analyse.i_me_method = X264_ME_DIA;
    settings.analyse.i_me_range = 15;
    // Without B-frames the pictures leave in the order in which they came.
    settings.i_bframe = 0;
    settings.i_bframe_adaptive = X264_B_ADAPT_NONE;
    settings.i_threads = 1;
    // The parameter sets stay out of the frames, so a receiver needs the record from Init before
    // it can decode.
    settings.b_repeat_headers = 0;
    settings.b_annexb = 0; // every unit behind its length in four bytes, as it is sent
    return settings;
}

std::span<const uint8_t> bytesOf(const x264_nal_t& unit) {
    return {unit.p_payload, static_cast<size_t>(unit.i_payload)};
}

} // namespace

void CFFcodec::Close::operator()(x264_t* encoder) const { x264()->encoder_close(encoder); }

int CFFcodec::Init(const VideoCodecParam& param) {
    logInfo("CFFcodec::Init cx ", param.width, " cy ", param.height, " qp = ", param.m_iQP);
    if (!x264()) return RESULT_FAILURE;
    record_.clear();
    width_ = param.width;
    height_ = param.height;
    x264_param_t settings = settingsFor(param);
    encoder_.reset(x264()->encoder_open(&settings));

    x264_nal_t* units = nullptr;
    int count = 0;
    // The sequence parameter set comes first and the picture parameter set second; the record
    // needs both.
    if (!encoder_ || x264()->encoder_headers(encoder_.get(), &units, &count) < 0 || count < 2) {
        encoder_.reset();
        return RESULT_FAILURE;
    }
    // With b_annexb off each unit starts with a four-byte length, which the record builder is not
    // given.
    record_ = avcRecord(bytesOf(units[0]).subspan(4), bytesOf(units[1]).subspan(4));
    return RESULT_OK;
}

VideoFrameType CFFcodec::Encode(std::span<const uint8_t> picture, std::span<const uint8_t>& frame) {
    frame = {};
    const size_t luma = static_cast<size_t>(width_) * static_cast<size_t>(height_);
    // At 320 by 240 this asks for 76800 bytes of luma and two chroma planes of 19200, 115200 in
    // all. A picture that is too short returns before a pending key request is used up.
    if (!encoder_ || picture.size() < luma * 3 / 2) return FRAME_NONE;

    x264_picture_t input, output;
    x264()->picture_init(&input);
    input.i_type = std::exchange(forceKey_, false) ? X264_TYPE_IDR : X264_TYPE_AUTO;
    input.i_pts = pictures_++;
    auto* planes = const_cast<uint8_t*>(picture.data()); // only read
    // The planes follow each other without padding: at 320 by 240, U starts at 76800 and V at
    // 96000.
    input.img = {X264_CSP_I420,
                 3,
                 {width_, width_ / 2, width_ / 2},
                 {planes, planes + luma, planes + luma * 5 / 4}};

    x264_nal_t* units = nullptr;
    int count = 0;
    // Zero means that nothing has come out yet, a negative result that encoding failed. The caller
    // gets an empty frame for both.
    if (x264()->encoder_encode(encoder_.get(), &units, &count, &input, &output) <= 0)
        return FRAME_NONE;

    VideoFrameType type = FRAME_NONE;
    frame_.clear();
    for (const x264_nal_t& unit : std::span(units, static_cast<size_t>(count))) {
        if (unit.i_type != NAL_SLICE && unit.i_type != NAL_SLICE_IDR) continue;
        // Copied because the payload belongs to the encoder. The length in front of the unit is
        // kept; units other than slices are dropped.
        frame_.insert(frame_.end(), unit.p_payload, unit.p_payload + unit.i_payload);
        type = unit.i_type == NAL_SLICE_IDR ? FRAME_KEY : FRAME_DELTA;
    }
    frame = frame_;
    return type;
}
