#pragma once

#include <map>
#include <optional>
#include <string>

#include "kit/page/Canvas.h"
#include "kit/page/swf/Tags.h"

/// Writes the tags that slides are made of. All lengths are twips.
namespace slides {

/// Whole bytes start at the next byte boundary.
class BitWriter {
public:
    BitWriter& bits(uint32_t value, int count);
    /// How many bits the longest needs, less the bias, in a field of that size; then the numbers.
    BitWriter& sized(std::initializer_list<float> numbers, int fieldSize = 5, int bias = 0);
    BitWriter& bytes(std::string_view bytes);
    BitWriter& u8(unsigned value) { return bytes(std::string(1, char(value))); }
    BitWriter& u16(unsigned value) { return u8(value).u8(value >> 8); }
    BitWriter& u32(unsigned value) { return u16(value).u16(value >> 16); }
    BitWriter& colour(page::Colour c) { return u8(c.red).u8(c.green).u8(c.blue).u8(c.alpha); }
    BitWriter& rect(const page::Rect& rect);
    BitWriter& matrix(const page::Matrix& matrix);

    const std::string& written() const { return bytes_; }

private:
    std::string bytes_;
    int freeBits_ = 0;
};

struct PictureFill {
    int bitmapId;
    page::Matrix matrix;
};

struct Line {
    float width;
    page::Colour colour;
};

struct Shape {
    page::Path path;
    std::variant<std::monostate, page::Colour, page::Gradient, PictureFill> fill{};
    std::optional<Line> line{};
};

struct Glyph {
    int index; // in the font
    float advance;
};

struct Text {
    int fontId;
    float height;
    page::Colour colour;
    page::Point start; // on the base line
    std::vector<Glyph> glyphs;
};

struct Placement {
    int id;
    int depth;
    page::Matrix matrix{};
    std::string name{};
    int clipDepth = 0;
};

inline constexpr float glyphUnitsPerEm = 20480;

std::string deflated(std::string_view bytes);
std::string tag(page::Tag tag, const BitWriter& body);

std::string defineShape(int id, const Shape& shape);
std::string defineJpeg(int id, std::string_view jpeg);
std::string defineFont(int id, const std::map<char32_t, page::Path>& glyphs);
std::string defineText(int id, const Text& text);
std::string defineSprite(int id, std::string_view placements);
std::string place(const Placement& placement);

/// A whole file of one frame.
std::string movieFile(const page::Rect& frame, std::string_view tags, bool compressed = true);

} // namespace slides
