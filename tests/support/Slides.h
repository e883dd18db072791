#pragma once

#include "kit/base/files/WholeFile.h"
#include "local-service/slides/SwfWriter.h"

// Small pages for tests, measured in pixels.

inline constexpr page::Colour red{255, 0, 0}, blue{0, 0, 255};

inline page::Rect inTwips(float x0, float y0, float x1, float y1) {
    return page::Matrix{.a = page::twipsPerPixel, .d = page::twipsPerPixel}.map({x0, y0, x1, y1});
}

inline page::Path box(float x0, float y0, float x1, float y1) {
    page::Path path;
    path.addRect(inTwips(x0, y0, x1, y1));
    return path;
}

/// 100 by 100.
inline std::string pageOf(const std::string& tags, bool compressed = true) {
    return slides::movieFile(inTwips(0, 0, 100, 100), tags, compressed);
}

inline std::string sampleSlide(const std::string& name) {
    return readWholeFile(SAMPLE_SLIDES "/" + name).value();
}
