#pragma once

#include <algorithm>
#include <limits>
#include <memory>
#include <vector>

namespace page {

inline constexpr float twipsPerPixel = 20;

struct Point {
    float x = 0, y = 0;

    bool operator==(const Point&) const = default;
};

/// Starts as nothing and grows by what is added.
struct Rect {
    static constexpr float far = std::numeric_limits<float>::max();

    float x0 = far, y0 = far, x1 = -far, y1 = -far;

    bool isNothing() const { return x1 < x0; }
    float width() const { return x1 - x0; }
    float height() const { return y1 - y0; }
    void add(Point p) {
        *this = {std::min(x0, p.x), std::min(y0, p.y), std::max(x1, p.x), std::max(y1, p.y)};
    }
    void add(const Rect& other);
};

struct Matrix {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    static Matrix mapping(const Rect& from, const Rect& to);

    Point map(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Rect map(const Rect& rect) const;
    /// The inner matrix is applied first.
    Matrix operator*(const Matrix& inner) const;
    /// The most by which it stretches an axis.
    float scale() const;
};

/// What a canvas made of a path or a bitmap, kept with it for the next frame.
using Prepared = std::shared_ptr<void>;

class Path {
public:
    enum class Verb { move, line, curve };
    struct Segment {
        Verb verb;
        Point control; // of a quadratic curve
        Point to;
    };
    enum class Overlap { leavesHole, isFilled };

    explicit Path(Overlap overlap = Overlap::leavesHole) : overlap_(overlap) {}

    void moveTo(Point to) { add({Verb::move, to, to}); }
    void lineTo(Point to) { add({Verb::line, to, to}); }
    void curveTo(Point control, Point to) { add({Verb::curve, control, to}); }
    /// A rectangle without an area is left out.
    void addRect(const Rect& rect);

    const std::vector<Segment>& segments() const { return segments_; }
    Overlap overlap() const { return overlap_; }
    const Rect& bounds() const { return bounds_; }
    /// The length of the edges or, with a width, of a line's outline: rough, but never too little.
    float length(float lineWidth = 0) const { return around(length_, lineWidth); }
    /// The length of those edges that are neither level nor upright.
    float slantedLength(float lineWidth = 0) const { return around(slantedLength_, lineWidth); }

    mutable Prepared prepared;

private:
    void add(const Segment& segment);
    float around(float length, float lineWidth) const {
        return lineWidth > 0 ? 2 * (length + lineWidth * float(segments_.size())) : length;
    }

    std::vector<Segment> segments_;
    Overlap overlap_;
    Rect bounds_;
    float length_ = 0;
    float slantedLength_ = 0;
};

} // namespace page
