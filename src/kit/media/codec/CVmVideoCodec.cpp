/*
 * Joins the two directions of H.264 behind one class, chosen by kind_. An encoder is ready after
 * Init and sends its pictures through a colour converter unless they are already planes. A decoder
 * only stores its parameters in Init; SetAvgData must create the real one before DecodeFrame can
 * succeed. The size in param_ is the one given to Init until a record replaces it.
 */
#include "kit/media/codec/CVmVideoCodec.h"

#include "kit/base/core/CLogWrapper.h"

int CVmVideoCodec::Init(const VideoCodecParam& param) {
    logInfo("CVmVideoCodec::Init cx ", param.width, " cy ", param.height,
            " m_codec_param.m_iQP = ", param.m_iQP, " codec_param.m_iOuColorFormat ",
            param.m_iOuColorFormat, ",codec_param.m_iInColorFormat", param.m_iInColorFormat);
    param_ = param;
    if (param.width <= 0 || param.height <= 0)
        return assertFailed("iSize > 0", RESULT_INVALID_ARGUMENT);
    if (kind_ == VideoCodecKind::Decoder) return RESULT_OK;

    // Otherwise a second Init with planar input would still send pictures through the old
    // converter.
    converter_.reset();
    // Init goes on after this failure, so its result does not show it; GetAvgData stays empty when
    // the encoder could not be opened.
    if (encoder_.Init(param) != RESULT_OK) logError("CVmVideoCodec::Init, no encoder this=", this);
    const int color = param.m_iInColorFormat;
    if (color == ColorFormat::Yuv420 || color == ColorFormat::Yuv420Too) return RESULT_OK;

    converter_ = CVmVideoColorZoomWrapper::Create();
    return converter_->Init({param.width, param.height, color}, {param.width, param.height},
                            param.m_iQP == VideoCodecParam::bottomUp);
}

void CVmVideoCodec::GetVideoSize(int& width, int& height) const {
    width = param_.width;
    height = param_.height;
}

int CVmVideoCodec::GetDefaultBitrate() const {
    // The first entry at least as wide as the picture wins, so the widths must stay in rising
    // order. A width of 1024 passes 720 and takes 1000 from the 1280 entry; above 1920 the answer
    // is 0.
    static constexpr std::pair<int, int> upToWidth[] = {{176, 70},    {320, 170},  {352, 200},
                                                        {480, 300},   {640, 450},  {720, 600},
                                                        {1280, 1000}, {1920, 1500}};
    for (const auto& [width, bitrate] : upToWidth)
        if (param_.width <= width) return bitrate;
    return 0;
}

void CVmVideoCodec::ForceKey() {
    logInfo("CVmVideoCodec::ForceKey m_pffcodec=", &encoder_);
    encoder_.ForceKey();
}

VideoFrameType CVmVideoCodec::EncodeFrame(std::span<const uint8_t> picture,
                                          std::span<const uint8_t>& frame) {
    frame = {};
    // The same span is input and output, so afterwards it names the converted picture. When
    // conversion fails the encoder is not called, and a pending key request waits for the next
    // picture.
    if (converter_ && converter_->ConvertFrame(picture, picture) != RESULT_OK) return FRAME_NONE;
    return encoder_.Encode(picture, frame);
}

int CVmVideoCodec::SetAvgData(std::span<const uint8_t> record) {
    // A fresh decoder keeps no reference pictures from the stream before.
    decoder_ = CH264Decoder::Create();
    int result = decoder_->Init(record, param_.m_iOuColorFormat);
    if (result == RESULT_OK) result = decoder_->GetVideoSize(param_.width, param_.height);
    logInfo("CVmVideoCodec::SetAvgData m_szParamSet ", record.size(),
            " m_pH264Decoder=", decoder_.get(), " rv=", result);
    return result;
}

int CVmVideoCodec::DecodeFrame(std::span<const uint8_t> frame, bool isKey,
                               DecodedPicture& picture) {
    if (frame.empty()) return RESULT_FAILURE;
    // Without an earlier SetAvgData there is no decoder, and each frame fails here.
    const int result = decoder_ ? decoder_->DecodeFrame(frame, isKey, picture) : RESULT_FAILURE;
    if (result != RESULT_OK) logError("CVmVideoCodec::DecodeFrame DECODE error. this=", this);
    return result;
}
