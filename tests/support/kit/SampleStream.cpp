/*
 * Encodes painted pictures with libx264 and keeps the result in memory. The constructor opens the
 * encoder, splits its global header into the two parameter sets, builds the record from them, and
 * then sends one reused frame through the encoder, painted anew for each picture. The vectors own
 * copies of all bytes, so nothing of FFmpeg outlives the constructor.
 */
#include "support/kit/SampleStream.h"

#include <memory>

#include "kit/base/codec/AvcFormat.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
}

void paintHalves(AVFrame& frame, int number) {
    const auto* layout = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame.format));
    for (int plane = 0; plane < 3; ++plane) {
        // Colour planes may be smaller than the brightness plane, and their size rounds up: at
        // width 5 and a shift of 1 they are 3 wide.
        const int width = AV_CEIL_RSHIFT(frame.width, plane ? layout->log2_chroma_w : 0);
        const int height = AV_CEIL_RSHIFT(frame.height, plane ? layout->log2_chroma_h : 0);
        for (int y = 0; y < height; ++y) {
            uint8_t* row = frame.data[plane] + y * frame.linesize[plane];
            std::fill_n(row, width / 2, plane ? 128 : 50 + number);
            // 128 in both colour planes means no colour. The brightness fits a byte up to number
            // 55, where 200 + 55 = 255.
            std::fill(row + width / 2, row + width, plane ? 128 : 200 + number);
        }
    }
}

SampleStream::SampleStream(int width, int height, int count, const std::string& options,
                           AVPixelFormat format, const Painter& paint) {
    const AVCodec* codec = avcodec_find_encoder_by_name("libx264");
    AVCodecContext* context = avcodec_alloc_context3(codec);
    context->width = width;
    context->height = height;
    context->pix_fmt = format;
    context->time_base = {1, 20};
    // Puts the parameter sets into extradata, where they are read below.
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    av_opt_set(context->priv_data, "preset", "veryfast", 0);
    av_opt_set(context->priv_data, "tune", "zerolatency", 0);
    // With annexb=0 each unit stands behind its length instead of a start code.
    av_opt_set(context->priv_data, "x264-params", ("annexb=0:threads=1:" + options).c_str(), 0);
    avcodec_open2(context, codec, nullptr);

    std::span<const uint8_t> sets(context->extradata, static_cast<size_t>(context->extradata_size));
    const auto sequence = takeUnit(sets, 4);
    const auto picture = takeUnit(sets, 4);
    sequenceSet.assign(sequence.begin(), sequence.end());
    pictureSet.assign(picture.begin(), picture.end());
    record = avcRecord(sequenceSet, pictureSet);

    AVFrame* frame = av_frame_alloc();
    frame->width = width;
    frame->height = height;
    frame->format = format;
    av_frame_get_buffer(frame, 0);
    AVPacket* packet = av_packet_alloc();
    // One round more than there are pictures: for a count of 3, rounds 0 to 2 send frames and
    // round 3 sends null, which makes the encoder give out what it still holds.
    for (int i = 0; i <= count; ++i) {
        if (i < count) {
            // The encoder may still refer to the buffer of the picture before, which painting in
            // place would change.
            av_frame_make_writable(frame);
            paint(*frame, i);
            frame->pts = i;
        }
        avcodec_send_frame(context, i < count ? frame : nullptr);
        while (avcodec_receive_packet(context, packet) == 0) {
            pictures.push_back({{packet->data, packet->data + packet->size},
                                (packet->flags & AV_PKT_FLAG_KEY) != 0});
            av_packet_unref(packet);
        }
    }
    av_packet_free(&packet);
    av_frame_free(&frame);
    avcodec_free_context(&context);
}
