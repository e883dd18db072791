#pragma once

#include <unordered_map>

#include "kit/page/Canvas.h"

namespace page {

/// Two fills that meet within a pixel each cover a part of it, and what lies behind them would
/// shine through as a thin line. So the first goes on a little way under the second. What is drawn
/// on this canvas, in twips of the page, tells where.
class Seams final : public Canvas {
public:
    /// On a page of that size, drawn with pixels of that one.
    Seams(const Rect& frame, float pixel) : shortest_(frame.width() / 200), pixel_(pixel) {}

    /// Answers whether there are any.
    bool find();
    /// Where a fill goes on, in the units of its path; null for most. They are counted from 0 in
    /// the order of drawing.
    const Path* under(size_t fill) const;

    void clear(Colour) override {}
    void fillPath(const PlacedPath& path, const Fill& fill,
                  const ColourTransform& colours) override;
    void strokePath(const PlacedPath&, const Stroke&, const Fill&,
                    const ColourTransform&) override {}
    void pushClip(std::span<const PlacedPath>) override { clips_.push_back(++clipCount_); }
    void popClip() override { clips_.pop_back(); }

private:
    struct Corner {
        Point at;
        bool isCurved; // the way to it
    };
    /// Straight, with its fill on the right of who goes along it.
    struct Side {
        Point from, to;
        size_t fill;
        // How deep the fill is behind it, and how much shorter it gets there for each twip.
        float depth = 0, lessAtFrom = 0, lessAtTo = 0;
    };
    struct Filled {
        Matrix toPage;
        bool isOpaque;
        int clip;
    };

    void addSides(std::vector<Corner> outline, bool fillsLeft);
    bool join(const Side& first, const Side& second);

    float shortest_; // of the sides that count
    float pixel_;
    std::vector<Filled> fills_;
    std::vector<Side> sides_;
    std::unordered_map<size_t, Path> under_; // by fill
    std::vector<int> clips_{0};
    int clipCount_ = 0;
};

} // namespace page
