#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "kit/room/doc/KtDocument.h"

namespace local::live {

/// What the sample class consists of: the script of the sample records (replay/lesson.txt), and the
/// media that the build has made of it.
struct Lesson {
    /// A line of the script.
    struct Cue {
        std::chrono::milliseconds time;
        uint32_t part; // up to the number of slides, the slide that is shown
        std::string verb;
        std::string rest;
    };

    /// Raw pictures of one size.
    struct Film {
        int width;
        int height;
        std::vector<std::string> pictures;
    };

    static constexpr std::chrono::milliseconds partLength = std::chrono::seconds(20);
    static Lesson load();

    std::chrono::milliseconds length() const { return cues.back().part * partLength; }

    std::vector<Cue> cues; // by time
    std::vector<KtPage> slides;
    std::vector<std::string> classmates; // who writes in the chat
    std::vector<int16_t> voice;
    Film faces;   // YUV 4:2:0, from the mouth shut to wide open
    Film screens; // BGR from the bottom up, each with one more line of the calculation
};

} // namespace local::live
