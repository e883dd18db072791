/*
 * Combines rectangles and matrices, and measures a path while it is being built. What comes into a
 * path passes through Path::add, which keeps its bounds and lengths up to date, so reading them
 * later needs no walk over the segments.
 */
#include "kit/page/Geometry.h"

#include <cmath>

namespace page {
namespace {

float blocksBetween(Point a, Point b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

} // namespace

void Rect::add(const Rect& other) {
    // The corners of a nothing are the largest floats, so adding them would blow this rectangle up
    // to the whole range.
    if (other.isNothing()) return;
    add(Point{other.x0, other.y0});
    add(Point{other.x1, other.y1});
}

// The source needs a width and a height other than 0. From 10..30 to 0..100 the scale is 5 and the
// offset 0 - 10 * 5 = -50, so 10 goes to 0 and 30 to 100.
Matrix Matrix::mapping(const Rect& from, const Rect& to) {
    const float across = to.width() / from.width();
    const float down = to.height() / from.height();
    return {across, 0, 0, down, to.x0 - from.x0 * across, to.y0 - from.y0 * down};
}

Rect Matrix::map(const Rect& rect) const {
    Rect mapped;
    if (rect.isNothing()) return mapped;
    // All four corners are needed, since after a turn any of them may be the outermost.
    for (const float x : {rect.x0, rect.x1}) {
        for (const float y : {rect.y0, rect.y1}) mapped.add(map(Point{x, y}));
    }
    return mapped;
}

Matrix Matrix::operator*(const Matrix& inner) const {
    const Point origin = map(Point{inner.tx, inner.ty});
    return {.a = a * inner.a + c * inner.b,
            .b = b * inner.a + d * inner.b,
            .c = a * inner.c + c * inner.d,
            .d = b * inner.c + d * inner.d,
            .tx = origin.x,
            .ty = origin.y};
}

float Matrix::scale() const { return std::sqrt(std::max(a * a + b * b, c * c + d * d)); }

void Path::addRect(const Rect& rect) {
    if (rect.width() <= 0 || rect.height() <= 0) return;
    moveTo({rect.x0, rect.y0});
    lineTo({rect.x1, rect.y0});
    lineTo({rect.x1, rect.y1});
    lineTo({rect.x0, rect.y1});
    lineTo({rect.x0, rect.y0});
}

void Path::add(const Segment& segment) {
    if (segment.verb != Verb::move && !segments_.empty()) {
        const auto [verb, control, to] = segment;
        const Point from = segments_.back().to;
        // No curve is longer than the mean of its chord and the way by its control point.
        const float length =
            (blocksBetween(from, control) + blocksBetween(control, to) + blocksBetween(from, to)) /
            2;
        length_ += length;
        if (verb == Verb::curve || (from.x != to.x && from.y != to.y)) slantedLength_ += length;
    }
    bounds_.add(segment.control);
    bounds_.add(segment.to);
    segments_.push_back(segment);
    // What a canvas prepared was made of the segments before this one.
    prepared.reset();
}

} // namespace page
