/*
 * Draws a tree of characters on a canvas and leaves out some of the costliest parts if the whole
 * would take too long. The constructor walks the tree once on a canvas that does nothing, to add
 * up the work, and lists the clips that have names. If the sum was above the limit, each drawing
 * counts again, shares the limit among the parts, and asks the budget before every layer and clip.
 * Work is measured in units of the page, before the canvas's own matrix is applied, so counting
 * and drawing reach the same figures.
 */
#include "kit/page/Movie.h"

#include <cmath>
#include <deque>
#include <functional>
#include <unordered_map>

namespace page {
namespace {

constexpr size_t maxNestedClips = 32;

// What PainterCanvas takes, in milliseconds for a page of 1125 by 844 pixels. The length of edges
// is counted in sides of the page.
constexpr float pixelsOfSide = 844;
constexpr float workLimit = 1000;
constexpr float workOfSegment = 0.001f;
constexpr float workOfLineSegment = 0.005f;
constexpr float workOfSide = 0.05f;
constexpr float workOfHairlineSide = 0.01f;
constexpr float workOfPage = 1;
constexpr float workOfCrowdedPage = 6;
constexpr float workOfSlantingPair = 0.06f; // of sides, until the page counts as crowded
constexpr float workOfSlantingClip = 7;     // for each side, in a clip's outline
constexpr float workOfRecolouredPixel = 2e-5f;

/// The work of filling a whole page. The painter copies an opaque colour, and mixes what is clear.
float workOfPageOf(const Fill& fill, const ColourTransform& colours) {
    // What counts is the alpha after the transform: an opaque colour that is being faded costs as
    // much as a clear one.
    if (const auto* colour = std::get_if<Colour>(&fill))
        return colours.map(*colour).alpha == 255 ? 0.1f : workOfPage;
    const auto* picture = std::get_if<BitmapFill>(&fill);
    if (!picture) return 1.5f;
    const bool isTurned = picture->matrix.b != 0 || picture->matrix.c != 0;
    return isTurned || picture->repeats ? 5.f : 2.f;
}

// Gathers the fills of a character and of all that is nested in it, with matrices that lead to the
// page. The paths are borrowed, so the character must outlive the list.
void collectOutline(const Character& character, const Matrix& matrix,
                    std::vector<PlacedPath>& paths) {
    for (const Layer& layer : character.layers) {
        if (!layer.stroke) paths.push_back({layer.path.get(), matrix * layer.matrix});
    }
    for (const auto& [depth, clip] : character.clips) {
        collectOutline(*clip.character, matrix * clip.state.matrix, paths);
    }
}

/// Shares the limit among the parts of a page that is too much. Parts of a like total, over all
/// their placements, have a share in common, which those that need less leave to the others: what
/// is placed ten thousand times is cut short, and the page around it stays.
class Budget {
public:
    bool isTooMuch() const { return total_ > workLimit; }

    // Parts are known by their address, so a layer placed many times adds up under one key. A work
    // that is no number would spoil the total for the whole page; Drawing refuses it before it
    // gets here.
    void add(const void* part, float work) {
        totals_[part] += work;
        total_ += work;
    }

    // Goes from the smallest need to the largest, so that what one kind leaves over raises the
    // share of the next. With needs of 100, 600 and 1300, the first gets its 100 out of a fair
    // 333, and the other two get 450 each of the 900 left.
    void share() {
        if (!isTooMuch()) return;
        std::map<int, double> kinds;
        // Totals between the same two powers of two make one kind: 600 and 1000 both have the
        // magnitude 9.
        for (const auto& [part, total] : totals_) kinds[std::ilogb(total)] += total;
        std::vector<std::pair<double, int>> byNeed;
        for (const auto& [kind, total] : kinds) byNeed.emplace_back(total, kind);
        std::ranges::sort(byNeed);

        double left = workLimit;
        for (size_t i = 0; i < byNeed.size(); ++i) {
            const auto [need, kind] = byNeed[i];
            const double fair = left / double(byNeed.size() - i);
            if (need > fair) shares_[kind] = fair;
            left -= std::min(need, fair);
        }
    }

    // Uses up the share as it answers, so a budget serves for one drawing only. Placements are
    // granted in the order of drawing, and a small one may still fit after a larger one was
    // refused.
    bool allows(const void* part, float work) {
        if (shares_.empty()) return true;
        const auto share = shares_.find(std::ilogb(totals_[part]));
        if (share == shares_.end()) return true;
        if (work > share->second) return false;
        share->second -= work;
        return true;
    }

private:
    std::unordered_map<const void*, double> totals_;
    double total_ = 0;
    std::map<int, double> shares_; // of those that don't get all, by the magnitude of their totals
};

/// One drawing of a movie. The matrices that it hands down lead to the page.
class Drawing {
public:
    using Allows = std::function<bool(const void* part, float work)>;

    Drawing(Canvas& canvas, const Rect& frame, const Matrix& toCanvas, Allows allows)
        : canvas_(canvas), frame_(frame), toCanvas_(toCanvas), allows_(std::move(allows)) {}

    void draw(const Character& character, const DisplayState& state) {
        for (const Layer& layer : character.layers) draw(layer, state);

        std::vector<int> clippedUpTo;
        int hiddenUpTo = 0;
        for (const auto& [depth, clip] : character.clips) {
            // The map runs by rising depth. With a clipDepth of 5, depth 5 is still clipped and
            // depth 6 takes the clip off.
            for (; !clippedUpTo.empty() && clippedUpTo.back() < depth; clippedUpTo.pop_back())
                popClip();
            if (depth <= hiddenUpTo) continue;

            const DisplayState inner{state.matrix * clip.state.matrix,
                                     state.colours * clip.state.colours};
            if (clip.clipDepth == 0) {
                draw(clip, inner);
                continue;
            }
            std::vector<PlacedPath> outline;
            collectOutline(*clip.character, inner.matrix, outline);
            // When a clip is refused, what it should have cut is skipped up to the same depth.
            // Drawn without the clip, it would spill over the page.
            if (pushClip(clip.character.get(), std::move(outline)))
                clippedUpTo.push_back(clip.clipDepth);
            else hiddenUpTo = clip.clipDepth;
        }
        for (; !clippedUpTo.empty(); clippedUpTo.pop_back()) popClip();
    }

private:
    void draw(const Clip& clip, const DisplayState& state) {
        // The mask is in the page's units already, so it gets no matrix of the clip. If it is
        // refused, the clip isn't drawn at all, and nothing has to be popped.
        if (!clip.visible || (clip.mask && !pushClip(clip.mask.get(), {{clip.mask.get(), {}}})))
            return;
        draw(*clip.character, state);
        if (clip.mask) popClip();
    }

    void draw(const Layer& layer, const DisplayState& state) {
        PlacedPath path{layer.path.get(), state.matrix * layer.matrix};
        const float pageWork = workOfPageOf(*layer.fill, state.colours);
        float work = layer.stroke ? workOfLine(path, layer.stroke->width, pageWork)
                                  : workOf(path, 0, pageWork);
        const auto* picture = std::get_if<BitmapFill>(layer.fill.get());
        if (picture && !state.colours.onlyFades()) {
            // A bitmap of a million pixels adds 20 milliseconds, however small it is placed.
            work += float(picture->bitmap->pixels.size()) * workOfRecolouredPixel;
        }
        if (!allows(&layer, work)) return;

        // Only now, after the work was judged in the page's units, does the matrix lead to the
        // canvas.
        path.matrix = toCanvas_ * path.matrix;
        if (layer.stroke) canvas_.strokePath(path, *layer.stroke, *layer.fill, state.colours);
        else canvas_.fillPath(path, *layer.fill, state.colours);
    }

    // Answers false without touching the canvas, and only after true may popClip be called.
    // Slanting edges cost by the square of their length at first, 6 for 10 sides, and from about
    // 117 sides on 7 for each.
    bool pushClip(const void* part, std::vector<PlacedPath> paths) {
        float work = 0;
        for (const PlacedPath& path : paths) {
            const float slanting = sidesOf(path, path.path->slantedLength());
            work += workOf(path) +
                    slanting * std::min(slanting * workOfSlantingPair, workOfSlantingClip);
        }
        if (clips_ == maxNestedClips || !allows(part, work)) return false;
        for (PlacedPath& path : paths) path.matrix = toCanvas_ * path.matrix;
        canvas_.pushClip(paths);
        ++clips_;
        return true;
    }

    void popClip() {
        canvas_.popClip();
        --clips_;
    }

    /// A line of up to a pixel has no outline to be filled.
    float workOfLine(const PlacedPath& placed, float width, float pageWork) const {
        const Path& path = *placed.path;
        // On a page whose smaller side is 12000 twips, an unscaled width of 14 makes 0.98 pixels
        // and is a hairline, while 15 makes 1.06 and is filled as an outline.
        if (sidesOf(placed, width) * pixelsOfSide > 1) return workOf(placed, width, pageWork);
        return float(path.segments().size()) * workOfSegment +
               sidesOf(placed, path.length()) * workOfHairlineSide;
    }

    float workOf(const PlacedPath& placed, float lineWidth = 0, float pageWork = workOfPage) const {
        const Path& path = *placed.path;
        // The bounds of an empty path are nothing, and their width would make no sense below.
        if (path.segments().empty()) return 0;
        const Rect box = placed.matrix.map(path.bounds());
        const float line = lineWidth * placed.matrix.scale();
        // The share of the page that the path's box covers, at most 1. The last term of the sum
        // grows with the square of the slanting sides until it reaches 6 for each page covered:
        // for a whole page, that is at 10 sides.
        const float pages = std::min((box.width() + line) / frame_.width(), 1.f) *
                            std::min((box.height() + line) / frame_.height(), 1.f);
        const float slanting = sidesOf(placed, path.slantedLength(lineWidth));
        return float(path.segments().size()) * (lineWidth > 0 ? workOfLineSegment : workOfSegment) +
               sidesOf(placed, path.length(lineWidth)) * workOfSide + pages * pageWork +
               std::min(pages * workOfCrowdedPage, slanting * slanting * workOfSlantingPair);
    }

    /// A canvas cuts off what lies outside, so no edge counts as much longer than the page.
    float sidesOf(const PlacedPath& placed, float length) const {
        return std::min(length * placed.matrix.scale() / std::min(frame_.width(), frame_.height()),
                        4 * float(placed.path->segments().size()));
    }

    /// After matrices have overflowed, work may be no number.
    bool allows(const void* part, float work) { return !std::isnan(work) && allows_(part, work); }

    Canvas& canvas_;
    Rect frame_;
    Matrix toCanvas_;
    Allows allows_;
    // Counts the clips that this drawing has open, without the one that Movie::draw puts around
    // the page.
    size_t clips_ = 0;
};

/// For a drawing that is only to say what its parts take.
struct NoCanvas final : Canvas {
    void clear(Colour) override {}
    void fillPath(const PlacedPath&, const Fill&, const ColourTransform&) override {}
    void strokePath(const PlacedPath&, const Stroke&, const Fill&,
                    const ColourTransform&) override {}
    void pushClip(std::span<const PlacedPath>) override {}
    void popClip() override {}
};

// Allows everything, so that the totals are those of the full page. The root must be the very
// object that is drawn later, since the budget knows its layers by address.
Budget budgetOf(const Character& root, const Rect& frame) {
    Budget budget;
    NoCanvas nowhere;
    Drawing(nowhere, frame, {}, [&](const void* part, float work) {
        budget.add(part, work);
        return true;
    }).draw(root, {});
    return budget;
}

} // namespace

// The work is counted on root_, which is declared before isTooMuch_ and so has been filled by
// then; the parameter is already moved from.
Movie::Movie(const Rect& frame, std::optional<Colour> background, Character root)
    : frame_(frame),
      background_(background),
      root_(std::move(root)),
      isTooMuch_(budgetOf(root_, frame).isTooMuch()) {
    // Goes level by level, and insert keeps the first entry of a name, which makes the clip
    // nearest to the root win. The keys are views of the clips' own names, so a name mustn't
    // change afterwards.
    std::deque<std::pair<Character*, Matrix>> waiting{{&root_, {}}};
    for (; !waiting.empty(); waiting.pop_front()) {
        const auto [parent, toPage] = waiting.front();
        for (auto& [depth, clip] : parent->clips) {
            if (!clip.name.empty()) named_.insert({clip.name, {&clip, toPage}});
            waiting.emplace_back(clip.character.get(), toPage * clip.state.matrix);
        }
    }
}

Clip* Movie::findClip(const std::string& name) {
    const auto found = named_.find(name);
    return found == named_.end() ? nullptr : found->second.clip;
}

// Reads the clip's own matrix at each call, while the way from its parent to the page is the one
// found by the constructor. An unknown name gives a nothing.
Rect Movie::boundsOf(const std::string& name) const {
    const auto found = named_.find(name);
    if (found == named_.end()) return {};
    const auto& [clip, parentToPage] = found->second;
    return (parentToPage * clip->state.matrix).map(clip->character->bounds);
}

void Movie::draw(Canvas& canvas, const Matrix& toCanvas) const {
    Path sheet;
    sheet.addRect(frame_);
    const PlacedPath placed{&sheet, toCanvas};

    // Keeps what reaches beyond the frame off the canvas.
    canvas.pushClip({&placed, 1});
    if (background_) canvas.fillPath(placed, *background_, {});

    // Counted anew for each drawing, because sharing uses a budget up and clips may have been
    // changed through findClip since.
    Budget budget = isTooMuch_ ? budgetOf(root_, frame_) : Budget();
    budget.share();
    Drawing(canvas, frame_, toCanvas, [&](const void* part, float work) {
        return budget.allows(part, work);
    }).draw(root_, {});
    canvas.popClip();
}

} // namespace page
