// Decodes a 720p stream with FFmpeg's own loop and through the kit's decoder, by turns, and then
// converts its pictures. Prints the best time of a picture in each.

#include <chrono>
#include <cmath>
#include <cstdio>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/codec/CH264Decoder.h"
#include "support/kit/SampleStream.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace {

constexpr int width = 1280;
constexpr int height = 720;
constexpr int count = 200;
constexpr int rounds = 7;

/// A speaker who moves a little before a wall with some texture, seen by a noisy camera.
void paintSpeaker(AVFrame& frame, int number) {
    // Seeded by the number of the picture, so the noise differs from picture to picture but is the
    // same in every run.
    uint32_t noise = static_cast<uint32_t>(number) + 1;
    for (int plane = 0; plane < 3; ++plane) {
        // The two colour planes have half the width and height. Multiplying by scale brings their
        // samples back to picture coordinates: x = 100 there lies at 200 in the picture.
        const int scale = plane ? 2 : 1;
        const double x0 = width / 2 + 60 * std::sin(number * 0.1), y0 = height * 0.6;
        for (int y = 0; y < height / scale; ++y)
            for (int x = 0; x < width / scale; ++x) {
                // The speaker is an ellipse with half axes of 250 and 330 pixels, whose centre
                // swings 60 pixels to either side of x = 640.
                const double dx = (x * scale - x0) / 250, dy = (y * scale - y0) / 330;
                const bool speaker = dx * dx + dy * dy < 1;
                // Measured from the speaker's centre, the texture moves along with the speaker;
                // that of the wall stays in place.
                const double u = speaker ? x * scale - x0 : x * scale;
                const double texture = std::sin(u * 0.11) * std::sin(y * scale * 0.07);
                // Unsigned arithmetic wraps at 32 bits, which this generator relies on. Only the
                // upper 16 bits are used below, as a value from 0 to 17.
                noise = noise * 1664525 + 1013904223;
                // The sums fit a byte without clamping: brightness stays within 30 to 207, colour
                // within 88 to 185.
                frame.data[plane][y * frame.linesize[plane] + x] = static_cast<uint8_t>(
                    (plane ? 128 : 110) + (speaker ? 80 : 40) * texture / scale +
                    noise / 0x10000 % 18);
            }
    }
}

/// Milliseconds for one of `count` pictures.
template <class Work>
double timed(Work&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    // Divides by the constant, so the work has to handle all 200 pictures: 400 ms for it make 2
    // ms.
    return took.count() / count;
}

// Setting up and freeing the decoder belong to the measured time, as they do in decodeWithKit.
int decodeWithLibrary(const std::vector<std::vector<uint8_t>>& packets) {
    AVCodecContext* context = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264));
    // Has to be set before avcodec_open2, which starts the decoder with it.
    context->thread_count = 1;
    avcodec_open2(context, nullptr, nullptr);
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();
    int pictures = 0;
    for (const auto& bytes : packets) {
        packet->data = const_cast<uint8_t*>(bytes.data());
        // The packets carry their padding at the end. FFmpeg may read into it, but it must not
        // count as data.
        packet->size = static_cast<int>(bytes.size()) - AV_INPUT_BUFFER_PADDING_SIZE;
        // Nothing is drained after the last packet, so a picture still held back would be missing
        // from the count that main checks.
        avcodec_send_packet(context, packet);
        while (avcodec_receive_frame(context, frame) == 0) ++pictures;
    }
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&context);
    return pictures;
}

int decodeWithKit(const SampleStream& stream) {
    CH264Decoder decoder;
    std::ignore = decoder.Init(stream.record, ColorFormat::Yuv420);
    int pictures = 0;
    DecodedPicture picture;
    for (const auto& from : stream.pictures)
        pictures += decoder.DecodeFrame(from.units, from.keyFrame, picture) == RESULT_OK;
    return pictures;
}

void convert(const char* name, const std::vector<uint8_t>& picture, const PictureFormat& target) {
    CVmVideoColorZoomWrapper zoom;
    zoom.Init({width, height, ColorFormat::Yuv420}, target, false);
    // Higher than any real time, so the first round always replaces it.
    double best = 1e9;
    std::span<const uint8_t> converted;
    for (int round = 0; round < rounds; ++round)
        best = std::min(best, timed([&] {
                            for (int i = 0; i < count; ++i) zoom.ConvertFrame(picture, converted);
                        }));
    std::printf("  to %-24s %.3f ms\n", name, best);
}

} // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    // Without B-frames the pictures are decoded in the order they are shown. A key picture comes
    // at least every 180, so the 200 hold two or more.
    const SampleStream stream(width, height, count, "qp=31:bframes=0:keyint=180",
                              AV_PIX_FMT_YUV420P, paintSpeaker);
    std::vector<std::vector<uint8_t>> packets;
    size_t bytes = 0;
    for (const auto& picture : stream.pictures) {
        auto& packet = packets.emplace_back();
        // The library's context is opened without extradata, so the record has to come in the
        // stream, ahead of each key picture. The kit's decoder gets it through Init.
        if (picture.keyFrame) ConvertToStartCodes(stream.record, packet);
        ConvertToStartCodes(picture.units, packet);
        bytes += packet.size();
        // Comes after the size is added up, so the printed average leaves the padding out. The new
        // bytes are zero, as FFmpeg asks.
        packet.resize(packet.size() + AV_INPUT_BUFFER_PADDING_SIZE);
    }
    std::printf("%d x %d, %d pictures, %zu bytes each\n", width, height, count, bytes / count);

    double library = 1e9, kit = 1e9;
    for (int round = 0; round < rounds; ++round) {
        int pictures = 0;
        library = std::min(library, timed([&] { pictures += decodeWithLibrary(packets); }));
        kit = std::min(kit, timed([&] { pictures += decodeWithKit(stream); }));
        // Both decoders add to the same sum, so a full round makes 400. A decoder that drops
        // pictures would otherwise look fast.
        if (pictures != 2 * count) return std::puts("pictures are missing"), 1;
    }
    std::printf("  FFmpeg's own loop           %.3f ms\n", library);
    std::printf("  the kit's decoder           %.3f ms, %+.1f %%\n", kit,
                100 * (kit / library - 1));

    CH264Decoder decoder;
    std::ignore = decoder.Init(stream.record, ColorFormat::Yuv420);
    DecodedPicture picture;
    // A key picture needs no other before it, so a new decoder can start with it.
    std::ignore = decoder.DecodeFrame(stream.pictures[0].units, true, picture);
    const std::vector<uint8_t> planes(picture.bytes.begin(), picture.bytes.end());
    convert("RGBA", planes, {width, height, ColorFormat::Rgba});
    convert("RGB", planes, {width, height, ColorFormat::Rgb24});
    convert("RGB565", planes, {width, height, ColorFormat::Rgb565});
    // Keeps the colour format and halves both sides, so this one shows the cost of scaling alone.
    convert("640 x 360", planes, {640, 360, ColorFormat::Yuv420});
}
