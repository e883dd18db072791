/*
 * Turns an SVG drawing into the bytes of a SWF movie in one walk down the element tree. An element
 * becomes a definition under a fresh id, appended to one shared string, and a placement naming
 * that id, which goes back to the element around it. Children are defined before the tag of their
 * parent, so a definition stands ahead of what refers to it. Gradients get no tag; they are kept
 * by the text that refers to them and must come before the shapes that use them. Lengths turn into
 * twips where they are read.
 */
#include "local-service/slides/Drawing.h"

#include <fontconfig/fontconfig.h>

#include <cmath>
#include <numbers>
#include <sstream>

#include "kit/base/core/Xml.h"
#include "kit/base/files/WholeFile.h"
#include "kit/page/swf/Bitmaps.h"
#include "local-service/slides/SwfWriter.h"
#include "local-service/slides/Typeface.h"

using namespace page;
using xml::Element;

namespace slides {
namespace {

/// The element's own value, or that of the nearest around it.
std::string style(const Element* element, const char* name, const char* otherwise = "") {
    // The root's parent is the document, whose ToElement() is null, and that ends the climb.
    for (; element; element = element->Parent()->ToElement()) {
        if (const char* value = element->Attribute(name)) return value;
    }
    return otherwise;
}

float twips(const Element* element, const char* name) {
    return xml::number<float>(element, name) * twipsPerPixel;
}
Point pointAt(const Element* element, const char* x, const char* y) {
    return {twips(element, x), twips(element, y)};
}

Rect boxOf(const Element* element) {
    const auto [x, y] = pointAt(element, "x", "y");
    return {x, y, x + twips(element, "width"), y + twips(element, "height")};
}

Colour colourOf(const std::string& text, float opacity = 1) {
    // The text has to be # and six hex digits: "#1446b8" gives 0x1446b8, so red is 0x14, green
    // 0x46 and blue 0xb8. An empty text throws in substr.
    const unsigned long rgb = std::stoul(text.substr(1), nullptr, 16);
    // Opacity runs from 0 to 1; 0.5 becomes 127.5 and is rounded to 128.
    return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb),
            uint8_t(std::lround(opacity * 255))};
}

// Colour and opacity are looked up apart, so they may come from different ancestors.
Colour fillColourOf(const Element* element) {
    return colourOf(style(element, "fill", "#000000"),
                    std::stof(style(element, "fill-opacity", "1")));
}

Gradient gradientOf(const Element* element) {
    const Point from = pointAt(element, "x1", "y1"), to = pointAt(element, "x2", "y2");
    // The matrix lays the gradient's own x axis on the line: (-reach, 0) lands on from and (reach,
    // 0) on to. The second pair, (-y, x), is the first turned by a quarter, which keeps the bands
    // of colour at right angles to the line.
    const float x = (to.x - from.x) / 2 / Gradient::reach,
                y = (to.y - from.y) / 2 / Gradient::reach;
    Gradient gradient{{x, y, -y, x, (from.x + to.x) / 2, (from.y + to.y) / 2}, {}};
    for (const Element* stop : xml::children(element)) {
        // Offsets are fractions, since the writer multiplies them by 255. The opacity is read from
        // the stop alone, while the colour may be inherited.
        gradient.stops.push_back(
            {xml::number<float>(stop, "offset"),
             colourOf(style(stop, "stop-color"), xml::number(stop, "stop-opacity", 1.f))});
    }
    return gradient;
}

// Also draws circles: with a radius of half the side, inner shrinks to a point and the straight
// sides have no length.
Path roundedRect(const Rect& box, float radius) {
    Path path;
    if (radius == 0) {
        path.addRect(box);
        return path;
    }
    // Clockwise from the bottom right, each corner in two curves.
    const Rect inner{box.x0 + radius, box.y0 + radius, box.x1 - radius, box.y1 - radius};
    const Point centres[]{
        {inner.x1, inner.y1}, {inner.x0, inner.y1}, {inner.x0, inner.y0}, {inner.x1, inner.y0}};
    // Half of an eighth of a turn, 22.5 degrees. Each corner spans four of these steps.
    constexpr float sixteenth = std::numbers::pi_v<float> / 8;
    path.moveTo({box.x1, inner.y0});
    for (int corner = 0; corner < 4; ++corner) {
        // With y running down, angles grow clockwise. Corner 1 at step 2 is (4 + 2) * 22.5 = 135
        // degrees, the middle of the bottom left arc.
        const auto on = [&](int step, float distance) {
            const float angle = float(4 * corner + step) * sixteenth;
            return Point{centres[corner].x + distance * std::cos(angle),
                         centres[corner].y + distance * std::sin(angle)};
        };
        // Draws the side that leads to this corner. The last corner ends at 360 degrees, which is
        // where the path began, so it closes itself.
        path.lineTo(on(0, radius));
        // Steps 1 and 3 are control points and steps 2 and 4 ends on the arc. The tangents at the
        // two ends of a curve meet at radius / cos(22.5°), about 1.08 times the radius, so the
        // curves join without a kink.
        for (const int step : {1, 3})
            path.curveTo(on(step, radius / std::cos(sixteenth)), on(step + 1, radius));
    }
    return path;
}

// Reads one letter and then the numbers it needs, all as absolute positions parted by white space.
// The letter must be repeated for each new set of numbers, as whatever follows a complete command
// is taken for the next one.
Path pathOf(const std::string& commands) {
    std::istringstream in(commands);
    const auto length = [&] {
        float pixels = 0;
        if (!(in >> pixels)) throw std::runtime_error("a number is missing in " + commands);
        return pixels * twipsPerPixel;
    };
    // Braces fix the order of evaluation, so x is read before y.
    const auto point = [&] { return Point{length(), length()}; };

    Path path;
    Point start, at;
    // After each command, at moves to the end of the latest segment; H and V take from it the
    // coordinate they don't name.
    for (char command = 0; in >> command; at = path.segments().back().to) {
        switch (command) {
            case 'M':
                path.moveTo(start = point());
                break;
            case 'L':
                path.lineTo(point());
                break;
            case 'H':
                path.lineTo({length(), at.y});
                break;
            case 'V':
                path.lineTo({at.x, length()});
                break;
            case 'Z':
                // "M 10 10 H 30 V 20 Z" ends with a line from 30 20 back to 10 10.
                path.lineTo(start);
                break;
            case 'Q': {
                // Read on its own line because the order in which a call's arguments are evaluated
                // isn't fixed.
                const Point control = point();
                path.curveTo(control, point());
                break;
            }
            default:
                throw std::runtime_error("unknown command in " + commands);
        }
    }
    return path;
}

Path outlineOf(const Element* element) {
    const std::string name = element->Value();
    if (name == "rect") return roundedRect(boxOf(element), twips(element, "rx"));
    if (name == "path") return pathOf(xml::attribute(element, "d"));
    if (name != "circle") throw std::runtime_error("unknown element " + name);
    const auto [x, y] = pointAt(element, "cx", "cy");
    const float radius = twips(element, "r");
    return roundedRect({x - radius, y - radius, x + radius, y + radius}, radius);
}

Matrix translationOf(const Element* element) {
    const std::string transform = xml::attribute(element, "transform");
    Point by;
    // From "translate(12 30)" the stream gets "12 30)". Without a bracket, npos + 1 wraps round to
    // 0 and the whole text is read; with no text, by keeps its initial value.
    std::istringstream(transform.substr(transform.find('(') + 1)) >> by.x >> by.y;
    return {.tx = by.x * twipsPerPixel, .ty = by.y * twipsPerPixel};
}

std::u32string codesOf(std::string_view text) {
    std::u32string codes;
    while (!text.empty()) {
        FcChar32 code = 0;
        // The number of bytes that the letter takes up, which is what must be cut off before the
        // next one is decoded.
        const int size =
            FcUtf8ToUcs4(reinterpret_cast<const FcChar8*>(text.data()), &code, int(text.size()));
        if (size <= 0) throw std::runtime_error("a text isn't UTF-8");
        codes += code;
        text.remove_prefix(size);
    }
    return codes;
}

// Holds what all levels of the drawing share: the definitions so far, the last id, the gradients
// and the open fonts. They only grow, so one object serves for one page.
class PageMaker {
public:
    explicit PageMaker(std::filesystem::path folder) : folder_(std::move(folder)) {}

    std::string make(const Element* root) {
        // Has to run before the tags are joined, because it is what fills definitions_.
        const std::string placements = placeChildren(root);
        const std::string white = tag(Tag::setBackgroundColor, BitWriter().bytes("\xff\xff\xff"));
        return movieFile(boxOf(root), white + definitions_ + placements);
    }

private:
    /// Letters in a row that come from one typeface.
    struct Run {
        // Points into typefaces_, a std::map, whose entries stay where they are when others are
        // added.
        const Typeface* face;
        std::u32string codes;
    };

    std::string placeChildren(const Element* parent) {
        std::string placements;
        // Counted afresh for each parent, as a sprite has depths of its own. Later children get
        // greater depths and so cover earlier ones.
        int depth = 0;
        for (const Element* child : xml::children(parent)) {
            const std::string name = xml::attribute(child, "id");
            if (child->Value() == std::string_view("linearGradient")) {
                // The key for the id "sky" is "url(#sky)", just as a fill attribute spells it.
                gradients_["url(#" + name + ")"] = gradientOf(child);
                continue;
            }
            placements += place({defineElement(child), ++depth, translationOf(child), name});
        }
        return placements;
    }

    // Gives what the next id and returns it. Nested definitions were made while the argument was
    // evaluated, so they have lower ids and lastId_ is still the one written here.
    int define(auto write, const auto& what) {
        definitions_ += write(++lastId_, what);
        return lastId_;
    }

    int defineElement(const Element* element) {
        const std::string name = element->Value();
        if (name == "g") return define(defineSprite, placeChildren(element));
        // A text may need several fonts and so several text tags; the sprite makes them one thing
        // to place.
        if (name == "text") return define(defineSprite, placeText(element));
        return define(defineShape, name == "image" ? pictureOf(element) : shapeOf(element));
    }

    Shape shapeOf(const Element* element) const {
        Shape shape{outlineOf(element)};
        const std::string fill = style(element, "fill"), stroke = style(element, "stroke", "none");
        // Throws when the gradient hasn't been read yet. With no fill attribute at all, fill is
        // empty here and the branch below paints black.
        if (fill.starts_with("url")) shape.fill = gradients_.at(fill);
        else if (fill != "none") shape.fill = fillColourOf(element);
        if (stroke != "none") {
            shape.line = Line{std::stof(style(element, "stroke-width", "1")) * twipsPerPixel,
                              colourOf(stroke)};
        }
        return shape;
    }

    Shape pictureOf(const Element* element) {
        const std::string jpeg = readWholeFile(folder_ / xml::attribute(element, "href")).value();
        Allowance allowance;
        // Decoded just for its width and height; the tag gets the bytes of the file as they are.
        const Bitmap bitmap = readJpeg(jpeg, allowance);
        const Rect pixels{0, 0, float(bitmap.width), float(bitmap.height)}, box = boxOf(element);
        return {roundedRect(box, 0),
                PictureFill{define(defineJpeg, jpeg), Matrix::mapping(pixels, box)}};
    }

    /// The first of the element's families that has the letter.
    const Typeface& typefaceFor(const Element* element, char32_t code) {
        const bool bold = style(element, "font-weight") == "bold";
        std::istringstream families(style(element, "font-family"));
        for (std::string family; std::getline(families >> std::ws, family, ',');) {
            // Opens a font on its first use and finds it again later. A family that isn't
            // installed throws in the constructor, so the search doesn't go on to the next family.
            const Typeface& face =
                typefaces_.try_emplace({family, bold}, family, bold).first->second;
            if (face.has(code)) return face;
        }
        throw std::runtime_error("no font has all letters of " + xml::text(element));
    }

    std::string placeText(const Element* element) {
        const float height = std::stof(style(element, "font-size")) * twipsPerPixel;
        // Splits the letters into runs and measures them all first, since the anchor needs the
        // full width before anything can be placed.
        std::vector<Run> runs;
        float width = 0;
        for (const char32_t code : codesOf(xml::text(element))) {
            const Typeface& face = typefaceFor(element, code);
            if (runs.empty() || runs.back().face != &face) runs.push_back({&face, {}});
            runs.back().codes += code;
            width += face.advance(code) * height / glyphUnitsPerEm;
        }

        Point pen = pointAt(element, "x", "y");
        const std::string anchor = style(element, "text-anchor");
        // A text 600 wide moves 300 to the left for "middle", 600 for "end" and not at all
        // otherwise.
        pen.x -= anchor == "middle" ? width / 2 : anchor == "end" ? width : 0;

        std::string placements;
        int depth = 0;
        for (const auto& [face, codes] : runs) {
            // Sorted and without duplicates, in the order in which defineFont numbers its glyphs.
            // "abba" has the outlines a and b, so its glyph indices are 0 1 1 0.
            std::map<char32_t, Path> outlines;
            for (const char32_t code : codes) outlines.emplace(code, face->outline(code));
            // Takes the pen as it stands at the start of the run. The loop below moves it on, so
            // the next run starts where this one ends.
            Text text{define(defineFont, outlines), height, fillColourOf(element), pen, {}};
            for (const char32_t code : codes) {
                const auto index = std::distance(outlines.begin(), outlines.find(code));
                text.glyphs.push_back({int(index), face->advance(code) * height / glyphUnitsPerEm});
                pen.x += text.glyphs.back().advance;
            }
            placements += place({define(defineText, text), ++depth});
        }
        return placements;
    }

    std::filesystem::path folder_;
    std::map<std::string, Gradient> gradients_; // by the text that refers to them
    std::map<std::pair<std::string, bool>, Typeface> typefaces_;
    std::string definitions_;
    int lastId_ = 0;
};

} // namespace

std::string pageFromDrawing(const std::filesystem::path& drawing) {
    const auto root = xml::parse(readWholeFile(drawing).value_or(""));
    if (!root) throw std::runtime_error("no drawing");
    // References to images are resolved against the drawing's own folder.
    return PageMaker(drawing.parent_path()).make(root.get());
}

} // namespace slides
