#pragma once

#include "kit/page/Movie.h"

namespace page {

/// What a file may still make us keep, whatever it claims. Real pages stay far below.
class Allowance {
public:
    bool takeItems(size_t count) { return take(items_, count); } // edges, styles, glyphs, clips
    bool takePixels(size_t count) { return take(pixels_, count); }

private:
    static bool take(size_t& left, size_t count) {
        if (count > left) return false;
        left -= count;
        return true;
    }

    size_t items_ = 1'000'000;
    size_t pixels_ = 32'000'000;
};

struct Font {
    std::vector<std::shared_ptr<const Path>> glyphs;
    float unitsPerEm = 1024;
};

/// What a file has defined so far, by id.
struct Dictionary {
    std::map<int, std::shared_ptr<Character>> characters;
    std::map<int, Font> fonts;
    std::map<int, std::shared_ptr<Bitmap>> bitmaps;
    Allowance allowance;

    /// Empty until it is defined: FFmpeg's muxer, for one, writes the shape before its bitmap.
    const std::shared_ptr<Bitmap>& bitmap(int id) {
        auto& slot = bitmaps[id];
        if (!slot) slot = std::make_shared<Bitmap>();
        return slot;
    }
};

} // namespace page
