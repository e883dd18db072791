#include "kit/page/Effects.h"

#include <array>
#include <numeric>
#include <random>

namespace page {
namespace {

constexpr int dissolveSide = 32;

/// The cells of the grid in the order in which they dissolve; a group of 32 for each round.
const auto& dissolveTable() {
    static const auto table = [] {
        std::array<int, size_t{dissolveSide} * dissolveSide> cells{};
        std::iota(cells.begin(), cells.end(), 0);
        // Unlike std::shuffle, this gives the same order with every standard library.
        std::minstd_rand random;
        for (size_t i = cells.size() - 1; i > 0; --i)
            std::swap(cells[i], cells[random() % (i + 1)]);

        const auto beginGroup = [&](int group, std::initializer_list<int> first) {
            int at = group * dissolveSide;
            for (const int cell : first) std::swap(cells[at++], *std::ranges::find(cells, cell));
        };
        beginGroup(1, {123, 261, 293, 163, 507, 107, 226, 762});
        beginGroup(2, {850, 350, 993, 454, 498, 710, 920, 820});
        return cells;
    }();
    return table;
}

enum class Axis { across, down };

/// Collects shapes that are given in fractions of a box, from its top left corner.
class Pattern {
public:
    explicit Pattern(const Rect& box) : toBox_(Matrix::mapping({0, 0, 1, 1}, box)) {}

    Path take() { return std::move(path_); }

    Pattern& rect(float x0, float y0, float x1, float y1) {
        if (x0 < x1 && y0 < y1) path_.addRect(toBox_.map(Rect{x0, y0, x1, y1}));
        return *this;
    }

    /// From one place to another along the axis, and all the way along the other.
    Pattern& band(Axis axis, float from, float to) {
        return axis == Axis::down ? rect(0, from, 1, to) : rect(from, 0, to, 1);
    }

    Pattern& middleBand(Axis axis, float size) {
        return band(axis, (1 - size) / 2, (1 + size) / 2);
    }
    Pattern& edgeBands(Axis axis, float depth) {
        return band(axis, 0, depth).band(axis, 1 - depth, 1);
    }
    Pattern& insetBox(float inset) { return rect(inset, inset, 1 - inset, 1 - inset); }
    Pattern& border(float depth) {
        return edgeBands(Axis::down, depth).edgeBands(Axis::across, depth);
    }

    /// The same part of each of ten slats.
    Pattern& blinds(Axis axis, float from, float to) {
        for (int i = 0; i < 10; ++i) band(axis, (float(i) + from) / 10, (float(i) + to) / 10);
        return *this;
    }

    Pattern& randomBars(Axis axis, int count, float size) {
        for (int i = 0; i < count; ++i) {
            const float own = i % 7 == 0 || i % 10 == 0 ? 1.5f * size : size;
            band(axis, float(i) / float(count), std::min((float(i) + own) / float(count), 1.f));
        }
        return *this;
    }

    /// Twenty teeth that stand out from the two ends of the axis in turn.
    Pattern& comb(Axis axis, float length) {
        for (int i = 0; i < 20; ++i) {
            const float side = float(i) / 20, from = i % 2 == 0 ? 0 : 1 - length;
            if (axis == Axis::across) rect(from, side, from + length, side + 0.05f);
            else rect(side, from, side + 0.05f, from + length);
        }
        return *this;
    }

    /// The same part of each chosen cell of a square grid.
    Pattern& cells(int side, auto chosen, const Rect& part = {0, 0, 1, 1}) {
        for (int row = 0; row < side; ++row) {
            for (int column = 0; column < side; ++column) {
                if (chosen(row, column)) cell(side, row, column, part);
            }
        }
        return *this;
    }

    Pattern& strips(auto chosen) { return cells(16, chosen); }

    Pattern& dissolve(int rounds, auto chosen) {
        for (int i = dissolveSide; i < (rounds + 1) * dissolveSide; ++i) {
            const int row = dissolveTable()[i] / dissolveSide,
                      column = dissolveTable()[i] % dissolveSide;
            if (chosen(row, column)) cell(dissolveSide, row, column, {0, 0, 1, 1});
        }
        return *this;
    }

    /// A slice from the centre. Its ends are counted clockwise from the top middle, in eighths of
    /// a side: 32 lead all the way round.
    Pattern& slice(int from, int to) {
        path_.moveTo(toBox_.map(Point{0.5f, 0.5f}));
        for (int at = from; at <= to; ++at) path_.lineTo(toBox_.map(onBorder(at)));
        return *this;
    }

    /// Of sixteen triangles, those that are left while the spokes sweep clockwise.
    Pattern& wheel(int spokes, int left) {
        std::array<int, 16> order{};
        std::iota(order.begin(), order.end(), 0);
        std::ranges::stable_sort(order, std::greater(), [&](int i) { return i * spokes % 16; });
        for (int i = 0; i < left; ++i) slice(2 * order[i], 2 * order[i] + 2);
        return *this;
    }

private:
    static Point onBorder(int eighths) {
        const int fromCorner = (eighths + 4 + 32) % 32;
        const float along = float(fromCorner % 8) / 8;
        const Point sides[]{{along, 0}, {1, along}, {1 - along, 1}, {0, 1 - along}};
        return sides[fromCorner / 8];
    }

    void cell(int side, int row, int column, const Rect& part) {
        const auto x = float(column), y = float(row), n = float(side);
        rect((x + part.x0) / n, (y + part.y0) / n, (x + part.x1) / n, (y + part.y1) / n);
    }

    Matrix toBox_;
    Path path_{Path::Overlap::isFilled};
};

bool anyCell(int, int) { return true; }
bool sameParity(int row, int column) { return (row + column) % 2 == 0; }
bool otherParity(int row, int column) { return !sameParity(row, column); }

/// How far a transition is.
struct Moment {
    float p;
    float rest;
    float tick; // p in whole ticks
    int left;   // sixteenths of the rest
};

void addNothing(Pattern&, Moment) {}

using enum Axis;

} // namespace

struct Transition {
    std::string_view name;
    void (*addCover)(Pattern& cover, Moment at);
};

static constexpr Transition transitions[]{
    {"BlindsHorizontal",
     [](Pattern& c, Moment at) { c.blinds(down, at.tick / 2, 1 - at.tick / 2); }},
    {"BlindsVertical",
     [](Pattern& c, Moment at) { c.blinds(across, at.tick / 2, 1 - at.tick / 2); }},
    {"BoxIn", [](Pattern& c, Moment at) { c.insetBox(at.p / 2); }},
    {"BoxOut", [](Pattern& c, Moment at) { c.border(at.rest / 2); }},
    {"CheckerboardAcross",
     [](Pattern& c, Moment at) {
         c.cells(10, otherParity, {at.tick, 0, 1, 1});
     }},
    {"CheckerboardDown",
     [](Pattern& c, Moment at) {
         c.cells(10, otherParity, {0, at.tick, 1, 1});
     }},
    {"CombHorizontal", [](Pattern& c, Moment at) { c.comb(across, 1 - at.tick); }},
    {"CombVertical", [](Pattern& c, Moment at) { c.comb(down, 1 - at.tick); }},
    {"CoverDown", [](Pattern& c, Moment at) { c.band(down, at.p, 1); }},
    {"CoverLeft", [](Pattern& c, Moment at) { c.band(across, 0, at.rest); }},
    {"CoverLeftDown", [](Pattern& c, Moment at) { c.rect(0, at.p, at.rest, 1); }},
    {"CoverLeftUp", [](Pattern& c, Moment at) { c.rect(0, 0, at.rest, at.rest); }},
    {"CoverRight", [](Pattern& c, Moment at) { c.band(across, at.p, 1); }},
    {"CoverRightDown", [](Pattern& c, Moment at) { c.rect(at.p, at.p, 1, 1); }},
    {"CoverRightUp", [](Pattern& c, Moment at) { c.rect(at.p, 0, 1, at.rest); }},
    {"CoverUp", [](Pattern& c, Moment at) { c.band(down, 0, at.rest); }},
    {"Dissolve", [](Pattern& c, Moment at) { c.dissolve(at.left, anyCell); }},
    {"FadeIn", addNothing},
    {"FadeOut", addNothing},
    {"PlusOut", addNothing},
    {"RandomBarsHorizontal", [](Pattern& c, Moment at) { c.randomBars(down, 128, at.rest); }},
    {"RandomBarsVertical", [](Pattern& c, Moment at) { c.randomBars(across, 128, at.rest); }},
    {"SplitHorizontalIn", [](Pattern& c, Moment at) { c.middleBand(down, at.rest); }},
    {"SplitHorizontalOut", [](Pattern& c, Moment at) { c.middleBand(down, at.p); }},
    {"SplitVerticalIn", [](Pattern& c, Moment at) { c.middleBand(across, at.rest); }},
    {"SplitVerticalOut", [](Pattern& c, Moment at) { c.middleBand(across, at.p); }},
    {"StripsLeftDown",
     [](Pattern& c, Moment at) {
         c.strips([=](int row, int column) { return column - row < at.left - 12; });
     }},
    {"StripsLeftUp",
     [](Pattern& c, Moment at) {
         c.strips([=](int row, int column) { return column + row < at.left + 4; });
     }},
    {"StripsRightDown",
     [](Pattern& c, Moment at) {
         c.strips([=](int row, int column) { return column + row > 28 - at.left; });
     }},
    {"StripsRightUp",
     [](Pattern& c, Moment at) {
         c.strips([=](int row, int column) { return row - column < at.left - 12; });
     }},
    {"Wedge", [](Pattern& c, Moment at) { c.slice(16 - at.left, 16 + at.left); }},
    {"Wheel1Spoke", [](Pattern& c, Moment at) { c.wheel(1, at.left); }},
    {"Wheel2Spoke", [](Pattern& c, Moment at) { c.wheel(2, at.left); }},
    {"Wheel3Spoke", [](Pattern& c, Moment at) { c.wheel(3, at.left); }},
    {"Wheel4Spoke", [](Pattern& c, Moment at) { c.wheel(4, at.left); }},
    {"Wheel8Spoke", [](Pattern& c, Moment at) { c.wheel(8, at.left); }},
    {"WipeUp", addNothing},
    {"Randmon", addNothing}, // spelt as the converter spells it
};

struct Mask {
    std::string_view type;
    std::string_view direction; // empty for all others
    void (*addShown)(Pattern& shown, float p);
};

static constexpr Mask masks[]{
    {"Blinds", "Vertical", [](Pattern& shown, float p) { shown.blinds(across, 0, p); }},
    {"Blinds", "", [](Pattern& shown, float p) { shown.blinds(down, 0, p); }},
    {"Box", "In", [](Pattern& shown, float p) { shown.border(p / 2); }},
    {"Box", "", [](Pattern& shown, float p) { shown.insetBox(p / 2); }},
    {"Checkerboard", "",
     [](Pattern& shown, float p) {
         shown.cells(10, sameParity, {0, 0, 1, p});
     }},
    {"Strips", "",
     [](Pattern& shown, float p) {
         shown.strips([=](int row, int column) { return 16 - row - column < int(p * 16); });
     }},
    {"Split", "Out", [](Pattern& shown, float p) { shown.middleBand(down, p); }},
    {"Split", "", [](Pattern& shown, float p) { shown.edgeBands(down, p / 2); }},
    {"Dissolve", "", [](Pattern& shown, float p) { shown.dissolve(int(p * 16), sameParity); }},
    {"Wedge", "", [](Pattern& shown, float p) { shown.slice(-int(p * 16), int(p * 16)); }},
    {"Plus", "", [](Pattern& shown, float p) { shown.middleBand(across, p).middleBand(down, p); }},
    {"RandomBars", "", [](Pattern& shown, float p) { shown.randomBars(across, 48, p); }},
};

const Transition* transitionNamed(std::string_view name) {
    const auto* found = std::ranges::find(transitions, name, &Transition::name);
    return found == std::end(transitions) ? nullptr : found;
}

Path transitionCover(const Transition& transition, const Rect& frame, float progress, int tick) {
    Pattern cover(frame);
    const float rest = 1 - progress;
    transition.addCover(cover, {progress, rest, float(tick) / ticksPerStep, int(rest * 16)});
    return cover.take();
}

const Mask* maskOf(std::string_view type, std::string_view direction) {
    const auto* found = std::ranges::find_if(masks, [&](const Mask& mask) {
        return mask.type == type && (mask.direction.empty() || mask.direction == direction);
    });
    return found == std::end(masks) ? nullptr : found;
}

Path effectMask(const Mask& mask, const Rect& bounds, float progress) {
    if (bounds.isNothing()) return Path();
    Pattern shown(bounds);
    mask.addShown(shown, progress);
    return shown.take();
}

Point flyOffset(std::string_view direction, int pageWidth, int pageHeight, float progress) {
    // The straight names say where the clip flies to, the slanting ones where it comes from.
    constexpr std::pair<std::string_view, Point> starts[]{
        {"Left", {1, 0}},      {"Right", {-1, 0}},   {"Up", {0, 1}},        {"Down", {0, -1}},
        {"DownLeft", {-1, 1}}, {"UpLeft", {-1, -1}}, {"DownRight", {1, 1}}, {"UpRight", {1, -1}}};
    const float way = (1 - progress) * 8;
    for (const auto& [name, start] : starts) {
        if (name == direction)
            return {start.x * way * float(pageWidth), start.y * way * float(pageHeight)};
    }
    return {};
}

} // namespace page
