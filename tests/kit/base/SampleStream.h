#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

extern "C" {
#include <libavutil/pixfmt.h>
}

/// A stream as a class sends it: a record of the parameter sets, then pictures, each as units
/// behind their length. The left half of a picture is dark (brightness 50), the right half bright
/// (200), and every picture is a little brighter than the one before.
struct SampleStream {
    struct Picture {
        std::vector<uint8_t> units;
        bool keyFrame;
    };

    SampleStream(int width, int height, int count, const std::string& options = "",
                 AVPixelFormat format = AV_PIX_FMT_YUV420P);

    std::vector<uint8_t> sequenceSet;
    std::vector<uint8_t> pictureSet;
    std::vector<uint8_t> record;
    std::vector<Picture> pictures;
};

std::vector<uint8_t> avcRecord(std::span<const uint8_t> sequenceSet,
                               std::span<const uint8_t> pictureSet);
