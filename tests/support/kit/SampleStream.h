#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

extern "C" {
#include <libavutil/pixfmt.h>
}

struct AVFrame;

/// Paints one picture of a stream.
using Painter = std::function<void(AVFrame& frame, int number)>;

/// The left half dark (brightness 50), the right half bright (200), and every picture a little
/// brighter than the one before.
void paintHalves(AVFrame& frame, int number);

/// A stream as a class sends it: a record of the parameter sets, then pictures, each as units
/// behind their length.
struct SampleStream {
    struct Picture {
        std::vector<uint8_t> units;
        bool keyFrame;
    };

    SampleStream(int width, int height, int count, const std::string& options = "",
                 AVPixelFormat format = AV_PIX_FMT_YUV420P, const Painter& paint = paintHalves);

    std::vector<uint8_t> sequenceSet;
    std::vector<uint8_t> pictureSet;
    std::vector<uint8_t> record;
    std::vector<Picture> pictures;
};
