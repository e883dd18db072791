#include "kit/page/Movie.h"

#include <deque>

namespace page {
namespace {

constexpr size_t maxNestedClips = 32;

// Work is counted in fillings of the whole page. A slide full of text takes some twenty.
constexpr float workLimit = 1000;
constexpr float workOfSegment = 1e-4f;
constexpr float workOfLongEdge = 0.05f; // as long as the page is wide or high
constexpr float workOfEdgePair = 1e-3f;
constexpr float workOfSlant = 0.04f;
constexpr float workOfRecolouredPixel = 2e-5f;

void collectOutline(const Character& character, const Matrix& matrix,
                    std::vector<PlacedPath>& paths) {
    for (const Layer& layer : character.layers) {
        if (!layer.stroke) paths.push_back({layer.path.get(), matrix * layer.matrix});
    }
    for (const auto& [depth, clip] : character.clips) {
        collectOutline(*clip.character, matrix * clip.state.matrix, paths);
    }
}

/// One drawing of a movie. The matrices that it hands down lead to the page.
class Drawing {
public:
    Drawing(Canvas& canvas, const Rect& frame, const Matrix& toCanvas)
        : canvas_(canvas), frame_(frame), toCanvas_(toCanvas) {}

    void draw(const Character& character, const DisplayState& state) {
        for (const Layer& layer : character.layers) draw(layer, state);

        std::vector<int> clippedUpTo;
        for (const auto& [depth, clip] : character.clips) {
            for (; !clippedUpTo.empty() && clippedUpTo.back() < depth; clippedUpTo.pop_back())
                popClip();

            const DisplayState inner{state.matrix * clip.state.matrix,
                                     state.colours * clip.state.colours};
            if (clip.clipDepth == 0) {
                draw(clip, inner);
                continue;
            }
            std::vector<PlacedPath> outline;
            collectOutline(*clip.character, inner.matrix, outline);
            if (!pushClip(std::move(outline))) break;
            clippedUpTo.push_back(clip.clipDepth);
        }
        for (; !clippedUpTo.empty(); clippedUpTo.pop_back()) popClip();
    }

private:
    void draw(const Clip& clip, const DisplayState& state) {
        if (!clip.visible || (clip.mask && !pushClip({{clip.mask.get(), {}}}))) return;
        draw(*clip.character, state);
        if (clip.mask) popClip();
    }

    void draw(const Layer& layer, const DisplayState& state) {
        PlacedPath path{layer.path.get(), state.matrix * layer.matrix};
        float work = workOf({&path, 1}, layer.stroke ? layer.stroke->width : 0);
        const auto* picture = std::get_if<BitmapFill>(layer.fill.get());
        if (picture && !state.colours.onlyFades()) {
            work += float(picture->bitmap->pixels.size()) * workOfRecolouredPixel;
        }
        if (!spend(work)) return;

        path.matrix = toCanvas_ * path.matrix;
        if (layer.stroke) canvas_.strokePath(path, *layer.stroke, *layer.fill, state.colours);
        else canvas_.fillPath(path, *layer.fill, state.colours);
    }

    bool pushClip(std::vector<PlacedPath> paths) {
        if (clips_ == maxNestedClips || !spend(workOf(paths, 0))) return false;
        for (PlacedPath& path : paths) path.matrix = toCanvas_ * path.matrix;
        canvas_.pushClip(paths);
        ++clips_;
        return true;
    }

    void popClip() {
        canvas_.popClip();
        --clips_;
    }

    float workOf(std::span<const PlacedPath> paths, float lineWidth) const {
        const float side = std::min(frame_.width(), frame_.height());
        float work = 0, longEdges = 0, slant = 0;
        for (const auto& [path, matrix] : paths) {
            if (path->segments().empty()) continue;
            const float scale = matrix.scale();
            const float line = lineWidth * scale;
            const Rect box = matrix.map(path->bounds());
            const auto segments = float(path->segments().size());
            work += segments * workOfSegment +
                    std::min((box.width() + line) / frame_.width(), 1.f) *
                        std::min((box.height() + line) / frame_.height(), 1.f);

            // A canvas cuts off what lies outside, so no edge counts as much longer than the page.
            const float length = path->length() * scale + segments * line;
            longEdges += std::min(length / side, 4 * segments);
            slant += std::min(path->slant() * scale * scale / (side * side), 4 * segments);
        }
        if (lineWidth > 0) longEdges *= 2;
        // In each row, a rasteriser sorts every edge in among all the others, and the more edges
        // there are, the more bands it cuts the page into, for each of which it walks the slanting
        // ones.
        return work +
               longEdges * (workOfLongEdge + longEdges * workOfEdgePair + slant * workOfSlant);
    }

    /// Work that is no number, after matrices have overflowed, is refused too.
    bool spend(float work) {
        if (!(work <= workLeft_)) return false;
        workLeft_ -= work;
        return true;
    }

    Canvas& canvas_;
    Rect frame_;
    Matrix toCanvas_;
    double workLeft_ = workLimit;
    size_t clips_ = 0;
};

} // namespace

Movie::Movie(const Rect& frame, std::optional<Colour> background, Character root)
    : frame_(frame), background_(background), root_(std::move(root)) {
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

    canvas.pushClip({&placed, 1});
    if (background_) canvas.fillPath(placed, *background_, {});
    Drawing(canvas, frame_, toCanvas).draw(root_, {});
    canvas.popClip();
}

} // namespace page
