#pragma once

#include <span>

#include "kit/page/Movie.h"

namespace page {

/// What a file may still make us do and keep, whatever it claims. Real pages stay far below.
class Allowance {
public:
    bool takeItems(size_t count) { return take(items_, count); } // edges, styles, glyphs, clips

    /// Has pictures of these sizes, in pixels, share what may be kept: large ones are made smaller
    /// than in the file until all have room.
    void share(std::span<const size_t> pictures);
    /// How many times narrower and lower a picture is to be kept; 0 when there is no room for it.
    int takePicture(size_t width, size_t height);

private:
    static bool take(size_t& left, size_t count) {
        if (count > left) return false;
        left -= count;
        return true;
    }

    size_t items_ = 1'000'000;
    size_t readPixels_ = 250'000'000;
    size_t keptPixels_ = 32'000'000;
    size_t largestPicture_ = keptPixels_;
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
