/*
 * Builds the binary tags of a SWF movie on a writer that fills each byte from its highest bit
 * down. A define function collects a body and hands it to tag(), which puts type and length in
 * front; movieFile() wraps the joined tags in the header and the closing tags. Ids, depths and the
 * order of tags are up to the caller, and nothing here checks them. Coordinates leave as whole
 * twips.
 */
#include "local-service/slides/SwfWriter.h"

#include <zlib.h>

#include <bit>
#include <cmath>

using namespace page;

namespace slides {
namespace {

// DefineFont3 needs version 8 or later.
constexpr unsigned version = 8;

Point rounded(Point p) { return {std::round(p.x), std::round(p.y)}; }

// The bits for the largest number and a sign: 5 takes three bits and so gives 4. The least is 2
// because edge records store the size less 2.
int bitsFor(std::initializer_list<float> numbers) {
    int size = 2;
    for (const float number : numbers) {
        size = std::max(size, int(std::bit_width(unsigned(std::abs(std::lround(number))))) + 1);
    }
    return size;
}

/// There is one fill style at most, and one line style.
void writeEdges(BitWriter& out, const Path& path, bool filled, bool stroked) {
    // One bit each for the index of a fill and of a line style: 0 is none, 1 the only one.
    out.u8(0x11);
    Point at;
    for (const Path::Segment& segment : path.segments()) {
        // Points are rounded before they are subtracted, so that rounding errors don't add up
        // along the path.
        const Point control = rounded(segment.control), to = rounded(segment.to);
        if (segment.verb == Path::Verb::move) {
            // The flags announce a line style, a fill style and a move, but the record itself
            // holds the move first, then the fill and then the line. A move is measured from the
            // shape's origin, unlike the edges below.
            out.bits(0b001011, 6).sized({to.x, to.y}).bits(filled, 1).bits(stroked, 1);
        } else if (segment.verb == Path::Verb::curve) {
            // The control point is relative to the last point, the end to the control point.
            out.bits(0b10, 2).sized(
                {control.x - at.x, control.y - at.y, to.x - control.x, to.y - control.y}, 4, 2);
        } else {
            const int size = bitsFor({to.x - at.x, to.y - at.y});
            // The single bit says that both x and y follow. It stands between the size and the
            // numbers, which is why sized() can't write this record.
            out.bits(0b11, 2).bits(size - 2, 4).bits(1, 1);
            out.bits(std::lround(to.x - at.x), size).bits(std::lround(to.y - at.y), size);
        }
        at = to;
    }
    // A change of style that changes nothing ends the shape.
    out.bits(0, 6);
}

void writeFill(BitWriter& out, std::monostate) { out.u8(0); }
// The first byte is the number of fill styles, the second the kind of this one.
void writeFill(BitWriter& out, Colour colour) { out.u8(1).u8(0).colour(colour); }
void writeFill(BitWriter& out, const PictureFill& fill) {
    out.u8(1).u8(0x41).u16(fill.bitmapId).matrix(fill.matrix);
}

void writeFill(BitWriter& out, const Gradient& gradient) {
    out.u8(1).u8(gradient.radial ? 0x12 : 0x10).matrix(gradient.matrix).u8(gradient.stops.size());
    for (const auto& [position, colour] : gradient.stops)
        out.u8(std::lround(position * 255)).colour(colour);
}

std::string endOfFrames() { return tag(Tag::showFrame, {}) + tag(Tag::end, {}); }

} // namespace

// Writes the lowest count bits of value, highest first; freeBits_ tells how many are left in the
// last byte. 0b101 in three bits on an empty writer makes the byte 0xa0 with five free. Negative
// numbers keep their two's complement form.
BitWriter& BitWriter::bits(uint32_t value, int count) {
    while (count-- > 0) {
        if (freeBits_ == 0) {
            bytes_ += '\0';
            freeBits_ = 8;
        }
        bytes_.back() = char(bytes_.back() | (value >> count & 1) << --freeBits_);
    }
    return *this;
}

// {4, -4} needs four bits each, so 00100, 0100 and 1100 are written.
BitWriter& BitWriter::sized(std::initializer_list<float> numbers, int fieldSize, int bias) {
    const int size = bitsFor(numbers);
    bits(size - bias, fieldSize);
    for (const float number : numbers) bits(std::lround(number), size);
    return *this;
}

BitWriter& BitWriter::bytes(std::string_view bytes) {
    bytes_ += bytes;
    // The rest of a byte begun by bits() stays zero. That makes bytes("") a way to go to the next
    // boundary.
    freeBits_ = 0;
    return *this;
}

BitWriter& BitWriter::rect(const Rect& rect) {
    return bytes("").sized({rect.x0, rect.x1, rect.y0, rect.y1});
}

// Scale and skew are 16.16 fixed point, so 1 becomes 65536 and takes 18 bits with its sign. The
// pairs go out as a and d, b and c, then the shift in twips.
BitWriter& BitWriter::matrix(const Matrix& m) {
    constexpr float one = 65536;
    bytes("").bits(1, 1).sized({m.a * one, m.d * one});
    return bits(1, 1).sized({m.b * one, m.c * one}).sized({m.tx, m.ty});
}

std::string deflated(std::string_view bytes) {
    // Room for the worst case; compress() then sets size to the length really used.
    uLongf size = compressBound(bytes.size());
    std::string stream(size, '\0');
    compress(reinterpret_cast<Bytef*>(stream.data()), &size,
             reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
    stream.resize(size);
    return stream;
}

std::string tag(Tag tag, const BitWriter& body) {
    const size_t size = body.written().size();
    BitWriter out;
    // The type sits above six bits of length. A body of 62 bytes fits there, while from 63 on the
    // field is 0x3f and the length follows in 32 bits.
    out.u16(unsigned(tag) << 6 | std::min<size_t>(size, 0x3f));
    if (size >= 0x3f) out.u32(size);
    return out.written() + body.written();
}

std::string defineShape(int id, const Shape& shape) {
    const Rect& box = shape.path.bounds();
    // A line lies half on either side of the path, so the bounds grow by half its width.
    const float margin = shape.line ? shape.line->width / 2 : 0;
    BitWriter out;
    out.u16(id).rect({box.x0 - margin, box.y0 - margin, box.x1 + margin, box.y1 + margin});
    std::visit([&](const auto& fill) { writeFill(out, fill); }, shape.fill);
    out.u8(shape.line.has_value());
    if (shape.line) out.u16(std::lround(shape.line->width)).colour(shape.line->colour);
    writeEdges(out, shape.path, !std::holds_alternative<std::monostate>(shape.fill),
               shape.line.has_value());
    return tag(Tag::defineShape3, out);
}

std::string defineJpeg(int id, std::string_view jpeg) {
    return tag(Tag::defineBitsJpeg2, BitWriter().u16(id).bytes(jpeg));
}

std::string defineFont(int id, const std::map<char32_t, Path>& glyphs) {
    constexpr unsigned wideOffsetsAndCodes = 0x0c;
    // Offsets count from the start of their own table, which has one entry for each glyph and one
    // for the codes. With two glyphs the first outline is at 12.
    const size_t offsetsSize = 4 * (glyphs.size() + 1);
    BitWriter out, outlines, codes;
    out.u16(id).u8(wideOffsetsAndCodes).u8(0).u8(0).u16(glyphs.size());
    for (const auto& [code, path] : glyphs) {
        out.u32(offsetsSize + outlines.written().size());
        // Starts on a whole byte, so the size taken above is exactly where this outline begins.
        writeEdges(outlines, path, true, false);
        // Codes have 16 bits here, so larger ones are cut to 0xfffd. Texts choose glyphs by index
        // and don't depend on it.
        codes.u16(std::min<char32_t>(code, 0xfffd));
    }
    out.u32(offsetsSize + outlines.written().size());
    return tag(Tag::defineFont3, out.bytes(outlines.written()).bytes(codes.written()));
}

std::string defineText(int id, const Text& text) {
    constexpr unsigned setsAll = 0x8f;
    const Point start = text.start;
    // A generous guess at the letters' extent: at a height of 300 and a base line at 1000 it goes
    // from 700 to 1075.
    Rect bounds{start.x, start.y - text.height, start.x, start.y + text.height / 4};
    for (const Glyph& glyph : text.glyphs) bounds.x1 += glyph.advance;

    BitWriter out;
    // The matrix carries the start, so both offsets below are 0. The two 16s are the bits of each
    // index and advance.
    out.u16(id).rect(bounds).matrix({.tx = start.x, .ty = start.y}).u8(16).u8(16);
    out.u8(setsAll)
        .u16(text.fontId)
        .colour(text.colour)
        .u16(0)
        .u16(0)
        .u16(std::lround(text.height));
    out.u8(text.glyphs.size());
    for (const auto& [index, advance] : text.glyphs)
        out.bits(index, 16).bits(std::lround(advance), 16);
    return tag(Tag::defineText2, out.u8(0));
}

std::string defineSprite(int id, std::string_view placements) {
    return tag(Tag::defineSprite,
               BitWriter().u16(id).u16(1).bytes(placements).bytes(endOfFrames()));
}

std::string place(const Placement& placement) {
    const bool named = !placement.name.empty(), clips = placement.clipDepth > 0;
    BitWriter out;
    // The low bits say that an id and a matrix follow; bit 5 adds the name and bit 6 the clip
    // depth, in that order after the matrix.
    out.u8(0x06 | named << 5 | clips << 6)
        .u16(placement.depth)
        .u16(placement.id)
        .matrix(placement.matrix);
    if (named) out.bytes(placement.name).u8(0);
    if (clips) out.u16(placement.clipDepth);
    return tag(Tag::placeObject2, out);
}

std::string movieFile(const Rect& frame, std::string_view tags, bool compressed) {
    const std::string body =
        BitWriter().rect(frame).u16(12 << 8).u16(1).bytes(tags).bytes(endOfFrames()).written();
    BitWriter out;
    // The length is that of the file before compression, with these 8 bytes, which are never
    // compressed themselves.
    out.bytes(compressed ? "CWS" : "FWS").u8(version).u32(8 + body.size());
    return out.bytes(compressed ? deflated(body) : body).written();
}

} // namespace slides
