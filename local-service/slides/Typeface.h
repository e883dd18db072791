#pragma once

#include <string>

#include "kit/page/Geometry.h"

struct FT_LibraryRec_;
struct FT_FaceRec_;

namespace slides {

/// An installed font. Its measures are in glyphUnitsPerEm, with y running down.
class Typeface {
public:
    Typeface(const std::string& family, bool bold); // throws when there is none
    ~Typeface();
    Typeface(const Typeface&) = delete;
    Typeface& operator=(const Typeface&) = delete;

    bool has(char32_t code) const;
    float advance(char32_t code) const;
    page::Path outline(char32_t code) const;

private:
    FT_LibraryRec_* library_ = nullptr;
    FT_FaceRec_* face_ = nullptr;
};

} // namespace slides
