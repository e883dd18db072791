/*
 * Finds where two fills meet along straight sides and builds strips by which the earlier one goes
 * on under the later. Everything is first drawn on this canvas, which numbers the fills and
 * collects their long sides; then find is called once, and under gives the strips by those
 * numbers. find pairs sides that lie close together, and join decides on each pair. Sides are kept
 * in the page's twips with their fill on the right, so those of two neighbours run opposite ways.
 */
#include "kit/page/Seams.h"

#include <cmath>

namespace page {
namespace {

// In twips. Files round the places of neighbours, and lay some over each other.
constexpr float mostApart = 3;
constexpr float mostOverlap = 20;

// Tables and banded backgrounds have far fewer. What is beyond keeps its seams.
constexpr size_t maxSides = 20'000;
// Counted over both passes of find together.
constexpr size_t maxPairs = 200'000;

Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator*(float factor, Point p) { return {factor * p.x, factor * p.y}; }
float dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
float cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }
float length(Point p) { return std::hypot(p.x, p.y); }

bool isOpaque(const Fill& fill, const ColourTransform& colours) {
    const auto isSolid = [&](Colour colour) { return colours.map(colour).alpha == 255; };
    if (const auto* colour = std::get_if<Colour>(&fill)) return isSolid(*colour);
    if (const auto* gradient = std::get_if<Gradient>(&fill))
        return std::ranges::all_of(gradient->stops, isSolid, &Gradient::Stop::colour);
    const Bitmap& bitmap = *std::get<BitmapFill>(fill).bitmap;
    return bitmap.opaque && !bitmap.pixels.empty() && isSolid({});
}

} // namespace

const Path* Seams::under(size_t fill) const {
    const auto found = under_.find(fill);
    return found == under_.end() ? nullptr : &found->second;
}

void Seams::fillPath(const PlacedPath& placed, const Fill& fill, const ColourTransform& colours) {
    // Recorded before the return below, so that fills without a usable side are numbered too and
    // the count stays in step with the order of drawing.
    fills_.push_back({placed.matrix, isOpaque(fill, colours), clips_.back()});
    if (placed.path->longestLine() * placed.matrix.scale() < shortest_) return;

    std::vector<std::vector<Corner>> outlines;
    float area = 0; // above 0 when they run clockwise
    for (const auto& [verb, control, to] : placed.path->segments()) {
        if (verb == Path::Verb::move || outlines.empty()) outlines.emplace_back();
        std::vector<Corner>& outline = outlines.back();
        outline.push_back({placed.matrix.map(to), verb == Path::Verb::curve});
        const Point start = outline.front().at;
        if (outline.size() > 2)
            area += cross(std::prev(outline.end(), 2)->at - start, outline.back().at - start);
    }
    for (std::vector<Corner>& outline : outlines) addSides(std::move(outline), area < 0);
}

void Seams::addSides(std::vector<Corner> outline, bool fillsLeft) {
    // The closing point repeats the first. Left in, it would make a side without length; the first
    // corner takes over whether the way to it is curved.
    if (outline.size() > 1 && outline.back().at == outline.front().at) {
        outline.front().isCurved = outline.back().isCurved;
        outline.pop_back();
    }
    const auto around = [](const std::vector<Corner>& corners, size_t i) -> const Corner& {
        return corners[i % corners.size()];
    };
    // Files also cut a side where others meet it.
    std::vector<Corner> corners;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Corner &corner = outline[i], &next = around(outline, i + 1);
        const Point come = corner.at - around(outline, i + outline.size() - 1).at;
        const Point go = next.at - corner.at;
        // Drops a corner if its neighbours lie less than a twip off the straight line. Coming by
        // (100, 0) and going on by (50, 0.4), the cross product is 40, below 50, and the corner
        // goes; with (50, 1) it is 100, and it stays.
        const bool goesStraightOn = !corner.isCurved && !next.isCurved && dot(come, go) > 0 &&
                                    std::abs(cross(come, go)) < std::min(length(come), length(go));
        if (!goesStraightOn) corners.push_back(corner);
    }
    if (corners.size() < 3) return;

    // The side runs from corner i + 1 to i + 2; the corners before and after it tell how the fill
    // goes on behind it.
    for (size_t i = 0; i < corners.size() && sides_.size() < maxSides; ++i) {
        Point before = corners[i].at, from = around(corners, i + 1).at,
              to = around(corners, i + 2).at, after = around(corners, i + 3).at;
        const float size = length(to - from);
        if (around(corners, i + 2).isCurved || size < shortest_ || !std::isfinite(size)) continue;
        if (fillsLeft) {
            std::swap(from, to);
            std::swap(before, after);
        }
        const Point along = 1 / size * (to - from), inside{-along.y, along.x};
        Side side{from, to, fills_.size() - 1};
        // Measures how the fill narrows from one end. If a side starts at (0, 0) along x and its
        // neighbour is at (20, 40), the depth is 40 and the loss 20 / 40 = 0.5, so 10 twips deep
        // the fill begins 5 later. An end where the fill widens loses nothing, and the shallower
        // neighbour sets the depth.
        const auto endAt = [&](Point neighbour, Point away, float& less) {
            const float depth = dot(neighbour, inside);
            if (depth <= 0) return;
            side.depth = side.depth > 0 ? std::min(side.depth, depth) : depth;
            less = std::max(dot(neighbour, away) / depth, 0.f);
        };
        endAt(before - from, along, side.lessAtFrom);
        endAt(after - to, -1 * along, side.lessAtTo);
        sides_.push_back(side);
    }
}

bool Seams::find() {
    size_t pairs = 0;
    bool isAny = false;
    // Nearly level and nearly upright sides are compared apart, so that sorting by the place
    // across their direction brings neighbours together.
    for (const bool isLevel : {false, true}) {
        // Each side with the place, across its direction, where it begins and ends.
        struct Placed {
            float begin, end;
            const Side* side;
        };
        std::vector<Placed> placed;
        for (const Side& side : sides_) {
            const Point way = side.to - side.from;
            if (isLevel != (std::abs(way.x) > std::abs(way.y))) continue;
            const auto [begin, end] = isLevel ? std::minmax({side.from.y, side.to.y})
                                              : std::minmax({side.from.x, side.to.x});
            placed.push_back({begin, end, &side});
        }
        std::ranges::sort(placed, {}, &Placed::begin);
        for (auto one = placed.begin(); one != placed.end(); ++one) {
            for (auto other = one + 1; other != placed.end(); ++other) {
                // The list is sorted by begin, so once one side begins too far on, all later ones
                // do as well.
                if (other->begin > one->end + mostOverlap || ++pairs > maxPairs) break;
                // The lower number was drawn earlier and lies beneath, so it is the one to be
                // extended.
                const bool inOrder = one->side->fill < other->side->fill;
                isAny |= join(*(inOrder ? one : other)->side, *(inOrder ? other : one)->side);
            }
        }
    }
    return isAny;
}

bool Seams::join(const Side& first, const Side& second) {
    // A strip would show through a later fill that isn't opaque, or beside one that is clipped
    // differently.
    const Filled& over = fills_[second.fill];
    if (first.fill == second.fill || !over.isOpaque || over.clip != fills_[first.fill].clip)
        return false;

    const Point along = 1 / length(first.to - first.from) * (first.to - first.from);
    const Point away{along.y, -along.x};
    // Neighbours run opposite ways.
    const Point begin = second.to - first.from, end = second.from - first.from;
    const float secondFrom = dot(begin, along), secondTo = dot(end, along);
    const float from = std::max(secondFrom, 0.f),
                to = std::min(secondTo, length(first.to - first.from));
    // Sides that run the same way end here too: their secondTo is less than secondFrom, so the
    // difference is negative. What passes has at least 20 twips between the two, which makes the
    // division below sound.
    if (to - from < mostOverlap) return false;

    const float slope = (dot(end, away) - dot(begin, away)) / (secondTo - secondFrom);
    // The gap at a place along the first side; below 0 the fills overlap.
    const auto apart = [&](float at) { return dot(begin, away) + slope * (at - secondFrom); };
    const auto [least, most] = std::minmax({apart(from), apart(to)});
    // Goes at most halfway to the far side of the second fill, and no further than a pixel. With
    // no gap and a second fill 6 twips deep, the strip is 3 deep and doesn't come out behind it.
    const float depth = std::min((least + second.depth) / 2, pixel_);
    if (least < -mostOverlap || most > mostApart || depth <= 0) return false;

    // Shortens the strip's deep edge to where the second fill still covers it. The ends are
    // crossed over because the second side runs the other way.
    const float deepFrom = std::max(from, secondFrom + depth * second.lessAtTo);
    const float deepTo = std::min(to, secondTo - depth * second.lessAtFrom);
    if (deepFrom > deepTo) return false;

    const Matrix toPath = fills_[first.fill].toPage.inverted();
    const auto at = [&](float way, float deep) {
        return toPath.map(first.from + way * along + deep * away);
    };
    // The entry is made only after all checks have passed, so under answers null for a fill
    // without strips. A fill with several neighbours collects all its strips in one path.
    Path& under = under_[first.fill];
    under.moveTo(at(from, 0));
    under.lineTo(at(to, 0));
    under.lineTo(at(deepTo, depth));
    under.lineTo(at(deepFrom, depth));
    under.lineTo(at(from, 0));
    return true;
}

} // namespace page
