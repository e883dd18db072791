#include "kit/page/Effects.h"

#include <array>
#include <numeric>
#include <random>

namespace page {
namespace {

constexpr std::string_view transitionNames[]{
    "BlindsHorizontal",
    "BlindsVertical",
    "BoxIn",
    "BoxOut",
    "CheckerboardAcross",
    "CheckerboardDown",
    "CombHorizontal",
    "CombVertical",
    "CoverDown",
    "CoverLeft",
    "CoverLeftDown",
    "CoverLeftUp",
    "CoverRight",
    "CoverRightDown",
    "CoverRightUp",
    "CoverUp",
    "Dissolve",
    "FadeIn",
    "FadeOut",
    "PlusOut",
    "RandomBarsHorizontal",
    "RandomBarsVertical",
    "SplitHorizontalIn",
    "SplitHorizontalOut",
    "SplitVerticalIn",
    "SplitVerticalOut",
    "StripsLeftDown",
    "StripsLeftUp",
    "StripsRightDown",
    "StripsRightUp",
    "Wedge",
    "Wheel1Spoke",
    "Wheel2Spoke",
    "Wheel3Spoke",
    "Wheel4Spoke",
    "Wheel8Spoke",
    "WipeUp",
    "Randmon", // spelt as the converter spells it
};
static_assert(std::size(transitionNames) == size_t(Transition::random));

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

Pattern& addCover(Pattern& cover, Transition transition, float p, float ticked) {
    using enum Transition;
    using enum Axis;
    const float rest = 1 - p;
    const int left = int(rest * 16);
    switch (transition) {
        case blindsHorizontal:
            return cover.blinds(down, ticked / 2, 1 - ticked / 2);
        case blindsVertical:
            return cover.blinds(across, ticked / 2, 1 - ticked / 2);
        case boxIn:
            return cover.insetBox(p / 2);
        case boxOut:
            return cover.border(rest / 2);
        case checkerboardAcross:
            return cover.cells(10, otherParity, {ticked, 0, 1, 1});
        case checkerboardDown:
            return cover.cells(10, otherParity, {0, ticked, 1, 1});
        case combHorizontal:
            return cover.comb(across, 1 - ticked);
        case combVertical:
            return cover.comb(down, 1 - ticked);
        case coverDown:
            return cover.band(down, p, 1);
        case coverUp:
            return cover.band(down, 0, rest);
        case coverLeft:
            return cover.band(across, 0, rest);
        case coverRight:
            return cover.band(across, p, 1);
        case coverLeftDown:
            return cover.rect(0, p, rest, 1);
        case coverLeftUp:
            return cover.rect(0, 0, rest, rest);
        case coverRightDown:
            return cover.rect(p, p, 1, 1);
        case coverRightUp:
            return cover.rect(p, 0, 1, rest);
        case dissolve:
            return cover.dissolve(left, anyCell);
        case randomBarsHorizontal:
            return cover.randomBars(down, 128, rest);
        case randomBarsVertical:
            return cover.randomBars(across, 128, rest);
        case splitHorizontalIn:
            return cover.middleBand(down, rest);
        case splitHorizontalOut:
            return cover.middleBand(down, p);
        case splitVerticalIn:
            return cover.middleBand(across, rest);
        case splitVerticalOut:
            return cover.middleBand(across, p);
        case stripsLeftDown:
            return cover.cells(16, [=](int r, int c) { return c - r < left - 12; });
        case stripsLeftUp:
            return cover.cells(16, [=](int r, int c) { return c + r < left + 4; });
        case stripsRightDown:
            return cover.cells(16, [=](int r, int c) { return c + r > 28 - left; });
        case stripsRightUp:
            return cover.cells(16, [=](int r, int c) { return r - c < left - 12; });
        case wedge:
            return cover.slice(16 - left, 16 + left);
        case wheel1Spoke:
            return cover.wheel(1, left);
        case wheel2Spoke:
            return cover.wheel(2, left);
        case wheel3Spoke:
            return cover.wheel(3, left);
        case wheel4Spoke:
            return cover.wheel(4, left);
        case wheel8Spoke:
            return cover.wheel(8, left);
        default:
            return cover;
    }
}

Pattern& addMask(Pattern& shown, Mask mask, float p) {
    using enum Mask;
    using enum Axis;
    const int done = int(p * 16);
    switch (mask) {
        case blindsHorizontal:
            return shown.blinds(down, 0, p);
        case blindsVertical:
            return shown.blinds(across, 0, p);
        case boxIn:
            return shown.border(p / 2);
        case boxOut:
            return shown.insetBox(p / 2);
        case checkerboard:
            return shown.cells(10, sameParity, {0, 0, 1, p});
        case strips:
            return shown.cells(16, [=](int r, int c) { return 32 - r - c < done + 16; });
        case splitIn:
            return shown.edgeBands(down, p / 2);
        case splitOut:
            return shown.middleBand(down, p);
        case dissolve:
            return shown.dissolve(done, sameParity);
        case wedge:
            return shown.slice(-done, done);
        case plus:
            return shown.middleBand(across, p).middleBand(down, p);
        case randomBars:
            return shown.randomBars(across, 48, p);
    }
    return shown;
}

} // namespace

Transition transitionNamed(std::string_view name) {
    const auto* found = std::ranges::find(transitionNames, name);
    if (found == std::end(transitionNames)) return Transition::none;
    return Transition(found - transitionNames + 1);
}

Path transitionCover(Transition transition, const Rect& frame, float progress, int tick) {
    Pattern cover(frame);
    return addCover(cover, transition, progress, float(tick) / ticksPerStep).take();
}

std::optional<Mask> maskOf(std::string_view type, std::string_view direction) {
    if (type == "Blinds")
        return direction == "Vertical" ? Mask::blindsVertical : Mask::blindsHorizontal;
    if (type == "Box") return direction == "In" ? Mask::boxIn : Mask::boxOut;
    if (type == "Checkerboard") return Mask::checkerboard;
    if (type == "Strips") return Mask::strips;
    if (type == "Split") return direction == "Out" ? Mask::splitOut : Mask::splitIn;
    if (type == "Dissolve") return Mask::dissolve;
    if (type == "Wedge") return Mask::wedge;
    if (type == "Plus") return Mask::plus;
    if (type == "RandomBars") return Mask::randomBars;
    return std::nullopt;
}

Path effectMask(Mask mask, const Rect& bounds, float progress) {
    if (bounds.isNothing()) return Path();
    Pattern shown(bounds);
    return addMask(shown, mask, progress).take();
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
