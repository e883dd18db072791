// The processor time of 640 x 480 through the video engine, beside its codec objects alone: bare
// x264 with the same settings, and the decoder that decode-pictures holds against bare FFmpeg.

#include <ctime>
#include <functional>
#include <thread>

#include "kit/base/thread/CThreadManager.h"
#include "kit/media/codec/CVmVideoCodec.h"
#include "support/media/Viewer.h"

namespace {

constexpr int width = 640, height = 480, count = 200;

std::vector<uint8_t> pictureAt(int number) {
    // One byte of brightness per pixel, then two colour planes of a quarter each: 307200 + 153600
    // bytes. 128 is neutral, so the picture is grey.
    std::vector<uint8_t> picture(width * height * 3 / 2, 128);
    // A pattern that moves with the number, under a fine texture. At x 100, y 50 of picture 0:
    // 5000 / 97 % 160 = 51, plus 86 % 32 = 22, gives 73. The most is 159 + 31 = 190, which fits a
    // byte.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture[y * width + x] = (x + 2 * number) * (y + number) / 97 % 160 + (x ^ y) % 32;
    return picture;
}

double processorMs(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

/// For each picture, at a camera's pace: a codec that rests in between finds its caches cold.
double measure(const std::function<void(int)>& step) {
    // This clock adds up all threads of the process, so work that the engine hands to others
    // counts too, while the sleep costs next to nothing.
    const double start = processorMs(CLOCK_PROCESS_CPUTIME_ID);
    for (int number = 0; number < count; ++number) {
        const auto next = std::chrono::steady_clock::now() + 25ms;
        step(number);
        std::this_thread::sleep_until(next);
    }
    return (processorMs(CLOCK_PROCESS_CPUTIME_ID) - start) / count;
}

void report(const char* what, double engine, double bare) {
    std::printf("%s: %.2f ms a picture, bare %.2f ms: %.2f times (goal 1.1)\n", what, engine, bare,
                engine / bare);
}

} // namespace

int main() {
    CThreadWrapper* mainThread = CThreadManager::Instance()->GetMainThread();
    std::vector<std::vector<uint8_t>> pictures, frames;
    for (int number = 0; number < count; ++number) pictures.push_back(pictureAt(number));
    {
        CFFcodec encoder;
        encoder.Init({.width = width, .height = height});
        const double bareEncode = measure([&](int number) {
            // The encoder hands out a view, so the bytes are copied for the decoder's turn. A
            // picture without a frame leaves the list shorter than count.
            if (std::span<const uint8_t> frame; encoder.Encode(pictures[number], frame))
                frames.emplace_back(frame.begin(), frame.end());
        });
        Viewer teacher(1);
        teacher.engine.StartCapture({.Width = width, .Height = height, .frameRate = 25});
        const double encode = measure([&](int number) {
            teacher.camera->OnVideoData({width, height, ColorFormat::Yuv420}, pictures[number]);
            mainThread->OnHeartBeat();
        });
        teacher.engine.StopCapture();
        // measure() divides by all 200 pictures, but the engine may send fewer. With 190 sent,
        // 2.00 ms becomes 2.00 * 200 / 190 = 2.11 ms a picture.
        const auto sent = static_cast<double>(teacher.sent.size());
        report("encode", encode * count / sent, bareEncode);

        CH264Decoder decoder;
        if (decoder.Init(encoder.GetAvgData(), ColorFormat::Yuv420) != RESULT_OK) return 1;
        // Turns beyond the last frame only sleep. The flag is true for the first frame alone.
        const double bareDecode = measure([&](size_t number) {
            if (DecodedPicture picture; number < frames.size())
                std::ignore = decoder.DecodeFrame(frames[number], number == 0, picture);
        });
        Viewer student(2);
        student.engine.BindRender(1, nullptr);
        const double decode = measure([&](size_t number) {
            // Plays what the teacher's engine sent, not the bare encoder's frames.
            if (number < teacher.sent.size()) student.receive(1, teacher.sent[number]);
        });
        report("decode", decode * count / sent, bareDecode);
    }
    // The block above has ended, so engines and codecs are destroyed before the threads are shut
    // down.
    CThreadManager::Shutdown();
}
