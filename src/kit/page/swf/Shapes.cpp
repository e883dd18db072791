/*
 * Reads shapes, fonts and texts into layers of paths and fills. ShapeReader walks through records,
 * each an edge or a change of styles, and gathers the edges under the styles in use; finishStyles
 * then makes a layer of each style that has edges. readFont runs the same reader over each glyph,
 * and readText scales and places those paths, so a font has to be defined before the text that
 * uses it. When the allowance is used up, reading stops and what was read so far is kept.
 */
#include "kit/page/swf/Shapes.h"

namespace page {
namespace {

/// Whole twips, so that the ends of edges meet exactly.
using Corner = std::pair<int64_t, int64_t>;

Point toPoint(Corner corner) { return {float(corner.first), float(corner.second)}; }

struct Edge {
    Corner from, control, to;
    bool curved;
};

void append(Path& path, const Edge& edge) {
    // A new outline starts only where the edge doesn't go on from the last one: (0,0) to (10,0),
    // then (10,0) to (10,10), make one moveTo and two lines.
    if (path.segments().empty() || path.segments().back().to != toPoint(edge.from)) {
        path.moveTo(toPoint(edge.from));
    }
    if (edge.curved) path.curveTo(toPoint(edge.control), toPoint(edge.to));
    else path.lineTo(toPoint(edge.to));
}

/// The edges of a fill come in any order; its outlines are found by following them.
std::shared_ptr<Path> joined(const std::vector<Edge>& edges) {
    // Edges wait under their start and are taken out when drawn, so none is drawn twice and the
    // walk ends. Given A to B, C to A and B to C, the walk from A draws all three as one closed
    // outline; the other two then find nothing left at their starts.
    std::multimap<Corner, const Edge*> byStart;
    for (const Edge& edge : edges) byStart.emplace(edge.from, &edge);

    auto path = std::make_shared<Path>();
    for (const Edge& first : edges) {
        for (Corner at = first.from;;) {
            // With no edge from this corner, lower_bound gives the next greater one, hence the
            // second test.
            const auto next = byStart.lower_bound(at);
            if (next == byStart.end() || next->first != at) break;
            append(*path, *next->second);
            at = next->second->to;
            byStart.erase(next);
        }
    }
    return path;
}

class ShapeReader {
public:
    ShapeReader(BitReader& in, int version, Dictionary& dictionary)
        : in_(in), version_(version), dictionary_(dictionary) {}

    std::vector<Layer> readLayers() {
        readStyles();
        readRecords();
        return std::move(layers_);
    }

    /// A glyph has no styles of its own: its edges name one fill.
    std::shared_ptr<const Path> readGlyph() {
        // One style without a fill collects the edges numbered 1. A glyph without edges gives
        // null, which readFont stores all the same, so that the glyphs after it keep their index.
        fills_.resize(1);
        readRecords();
        return layers_.empty() ? nullptr : layers_[0].path;
    }

private:
    struct Style {
        std::shared_ptr<const Fill> fill;
        std::optional<Stroke> stroke{};
        std::vector<Edge> edges{};
    };

    bool mayGoOn() {
        // Failing the reader ends the outer loops as well: a shape that runs out among its styles
        // reads no records either.
        if (!dictionary_.allowance.takeItems(1)) in_.fail();
        return !in_.failed();
    }

    Colour readColour() { return in_.colour(version_ >= 3); }

    unsigned readCount() {
        const unsigned count = in_.u8();
        return count == 0xff && version_ >= 2 ? in_.u16() : count;
    }

    void readStyles() {
        for (unsigned left = readCount(); left > 0 && mayGoOn(); --left) {
            fills_.push_back({std::make_shared<Fill>(readFill())});
        }
        for (unsigned left = readCount(); left > 0 && mayGoOn(); --left)
            lines_.push_back(readLine());
    }

    Fill readFill() {
        const unsigned type = in_.u8();
        if (type == 0) return readColour();
        if (type == 0x10 || type == 0x12 || type == 0x13) return readGradient(type);
        if (type < 0x40 || type > 0x43) in_.fail();
        // Braced initialisers run from left to right, so the id is read before the matrix. The low
        // bits switch repeating and smoothing off: 0x40 has both, 0x41 only smooths, 0x42 only
        // repeats, 0x43 has neither.
        return BitmapFill{.bitmap = dictionary_.bitmap(in_.u16()),
                          .matrix = in_.matrix(),
                          .repeats = (type & 1) == 0,
                          .smooth = (type & 2) == 0};
    }

    Gradient readGradient(unsigned type) {
        Gradient gradient{.matrix = in_.matrix(), .stops{}, .radial = type != 0x10};
        const unsigned head = in_.u8();
        // The top two bits are the spread, with 3 folded to 0, and the low four count the stops:
        // 0x83 gives spread 2 and three stops.
        gradient.spread = Gradient::Spread((head >> 6) % 3);
        for (unsigned left = head & 0xf; left > 0; --left) {
            gradient.stops.push_back({float(in_.u8()) / 255, readColour()});
        }
        if (type == 0x13) gradient.focus = std::clamp(float(in_.s16()) / 256, -1.f, 1.f);
        return gradient;
    }

    Style readLine() {
        Stroke stroke{.width = float(in_.u16())};
        bool filled = false;
        if (version_ == 4) {
            // These fields fill 16 bits together, so what follows starts on a whole byte. The
            // miter limit is there only for a miter join.
            stroke.cap = Stroke::Cap(in_.bits(2) % 3);
            stroke.join = Stroke::Join(in_.bits(2) % 3);
            filled = in_.flag();
            in_.bits(11); // hints about scaling and closing, the cap at the end
            if (stroke.join == Stroke::Join::miter) stroke.miterLimit = float(in_.u16()) / 256;
        }
        return {std::make_shared<Fill>(filled ? readFill() : Fill(readColour())), stroke};
    }

    void readIndexSizes() {
        in_.align();
        fillBits_ = in_.bits(4);
        lineBits_ = in_.bits(4);
    }

    void readRecords() {
        readIndexSizes();
        while (mayGoOn()) {
            if (in_.flag()) {
                readEdge();
                continue;
            }
            const unsigned changes = in_.bits(5);
            if (changes == 0) break;
            readChanges(changes);
        }
        finishStyles();
    }

    void readChanges(unsigned changes) {
        enum { moves = 1, setsLeft = 2, setsRight = 4, setsLine = 8, hasNewStyles = 16 };
        if (changes & moves) {
            const unsigned size = in_.bits(5);
            at_.first = in_.signedBits(size);
            at_.second = in_.signedBits(size);
        }
        // The numbers below stand before the new styles in the file, so they are read with the old
        // widths but count in the new lists.
        if (changes & hasNewStyles) left_ = right_ = line_ = 0;
        if (changes & setsLeft) left_ = in_.bits(fillBits_);
        if (changes & setsRight) right_ = in_.bits(fillBits_);
        if (changes & setsLine) line_ = in_.bits(lineBits_);
        if (changes & hasNewStyles) {
            // Has to come first: the edges so far belong to the old styles, which become layers
            // and are cleared here, so that the new ones count from 1 again.
            finishStyles();
            readStyles();
            readIndexSizes();
        }
    }

    void readEdge() {
        const bool curved = !in_.flag();
        const unsigned size = in_.bits(4) + 2;
        // Moves the pen and returns where it is now, so a curve's end is counted from its control
        // point: steps of (10,0) and (0,10) from (0,0) give the control (10,0) and the end
        // (10,10).
        const auto step = [&](bool across, bool down) {
            if (across) at_.first += in_.signedBits(size);
            if (down) at_.second += in_.signedBits(size);
            return at_;
        };

        Edge edge{at_, at_, at_, curved};
        if (curved) edge.control = step(true, true);
        // Only a line has this bit, and the short circuit keeps it from being read for a curve. If
        // it is clear, one more bit picks the single axis the line runs along.
        if (curved || in_.flag()) {
            edge.to = step(true, true);
        } else {
            const bool vertical = in_.flag();
            edge.to = step(!vertical, vertical);
        }
        if (in_.failed()) return;

        // An edge bounds the fills on both its sides. Turned round for the left one, all edges of
        // a fill run the same way.
        add(fills_, left_, {edge.to, edge.control, edge.from, curved});
        add(fills_, right_, edge);
        add(lines_, line_, edge);
    }

    static void add(std::vector<Style>& styles, size_t number, const Edge& edge) {
        // 0 stands for no style, and a number beyond the list is ignored.
        if (number >= 1 && number <= styles.size()) styles[number - 1].edges.push_back(edge);
    }

    void finishStyles() {
        for (const Style& style : fills_) {
            if (!style.edges.empty()) layers_.push_back({joined(style.edges), style.fill});
        }
        // Strokes go behind the fills in layers_. Their edges keep the order in which they were
        // read, as a line needs no closed outline.
        for (const Style& style : lines_) {
            if (style.edges.empty()) continue;
            auto path = std::make_shared<Path>();
            for (const Edge& edge : style.edges) append(*path, edge);
            layers_.push_back({path, style.fill, style.stroke});
        }
        fills_.clear();
        lines_.clear();
    }

    BitReader& in_;
    int version_;
    Dictionary& dictionary_;
    std::vector<Style> fills_, lines_;
    std::vector<Layer> layers_;
    unsigned fillBits_ = 0, lineBits_ = 0;
    size_t left_ = 0, right_ = 0, line_ = 0; // the styles in use, counted from 1
    Corner at_;
};

} // namespace

Character readShape(BitReader& in, int version, Dictionary& dictionary) {
    Character shape;
    shape.bounds = in.rect();
    if (version == 4) {
        in.rect(); // the bounds without lines
        in.u8();
    }
    shape.layers = ShapeReader(in, version, dictionary).readLayers();
    return shape;
}

Font readFont(BitReader& in, int version, Dictionary& dictionary) {
    Font font{.glyphs{}, .unitsPerEm = version == 3 ? 1024 * twipsPerPixel : 1024};
    bool wideOffsets = false;
    size_t count = 0;
    if (version >= 2) {
        wideOffsets = in.u8() & 0x08;
        in.u8();           // language
        in.bytes(in.u8()); // name
        count = in.u16();
    }
    const std::string_view table = in.rest();
    // An offset takes two bytes here, so a first offset of 20 means 10 glyphs.
    if (version == 1) count = BitReader(table).u16() / 2; // the first glyph follows the offsets

    BitReader offsets(table);
    while (font.glyphs.size() < count) {
        const size_t offset = wideOffsets ? offsets.u32() : offsets.u16();
        // An offset equal to the size gives an empty view, but a larger one would make substr
        // throw.
        if (offsets.failed() || offset > table.size() || !dictionary.allowance.takeItems(1)) break;
        BitReader glyph(table.substr(offset));
        font.glyphs.push_back(ShapeReader(glyph, 1, dictionary).readGlyph());
    }
    return font;
}

Character readText(BitReader& in, int version, Dictionary& dictionary) {
    enum { setsX = 1, setsY = 2, setsColour = 4, setsFont = 8 };
    Character text;
    text.bounds = in.rect();
    const Matrix matrix = in.matrix();
    const unsigned glyphBits = in.u8();
    const unsigned advanceBits = in.u8();
    if (glyphBits > 32 || advanceBits > 32) return text;

    // These carry over from record to record, so one that sets only a position keeps font, height
    // and fill.
    const Font* font = nullptr;
    auto fill = std::make_shared<const Fill>();
    float height = 0;
    Point pen;
    while (const unsigned changes = in.u8()) {
        // An unknown id makes an empty font, in which no index is found. The pointer stays valid,
        // as std::map doesn't move its entries.
        if (changes & setsFont) font = &dictionary.fonts[in.u16()];
        if (changes & setsColour) fill = std::make_shared<Fill>(in.colour(version == 2));
        if (changes & setsX) pen.x = in.s16();
        if (changes & setsY) pen.y = in.s16();
        if (changes & setsFont) height = in.u16();

        for (unsigned left = in.u8(); left > 0; --left) {
            const size_t index = in.bits(glyphBits);
            const auto advance = float(in.signedBits(advanceBits));
            if (in.failed() || !dictionary.allowance.takeItems(1)) return text;
            if (font && index < font->glyphs.size() && font->glyphs[index]) {
                // A height of 512 over 1024 units gives 0.5. A glyph that is missing adds no
                // layer, yet the pen advances below.
                const float scale = height / font->unitsPerEm;
                text.layers.push_back(
                    {.path = font->glyphs[index],
                     .fill = fill,
                     .matrix = matrix * Matrix{scale, 0, 0, scale, pen.x, pen.y}});
            }
            pen.x += advance;
        }
    }
    return text;
}

} // namespace page
