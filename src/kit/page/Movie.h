#pragma once

#include <map>
#include <optional>
#include <string>

#include "kit/page/Canvas.h"

namespace page {

/// One filled or stroked path of a shape, or one glyph of a text.
struct Layer {
    std::shared_ptr<const Path> path;
    std::shared_ptr<const Fill> fill;
    std::optional<Stroke> stroke{};
    Matrix matrix{};
};

struct Character;

struct DisplayState {
    Matrix matrix;
    ColourTransform colours;
};

/// A character on a display list.
struct Clip {
    std::shared_ptr<Character> character;
    DisplayState state{};
    std::string name{};
    int clipDepth = 0; // above 0 it isn't drawn, but clips what follows up to that depth
    bool visible = true;
    std::shared_ptr<const Path> mask{}; // in the page's twips
};

/// A shape or a text, which has layers, or a sprite, which has the clips of its first frame.
struct Character {
    std::vector<Layer> layers;
    std::map<int, Clip> clips; // by depth
    Rect bounds;
    // With everything inside it, however often that is placed:
    size_t parts = 1;
    int levels = 1;
};

/// The first frame of a page. Its units are twips.
class Movie {
public:
    /// The root isn't changed from outside afterwards.
    Movie(const Rect& frame, std::optional<Colour> background, Character root);
    Movie(const Movie&) = delete;
    Movie& operator=(const Movie&) = delete;

    const Rect& frame() const { return frame_; }

    /// Of several with the name, the one nearest to the root.
    Clip* findClip(const std::string& name);
    /// On the page, as the clip is placed now.
    Rect boundsOf(const std::string& name) const;

    /// Of a page that would take longer than a second, leaves out some of what takes most.
    void draw(Canvas& canvas, const Matrix& toCanvas) const;

private:
    struct NamedClip {
        Clip* clip;
        Matrix parentToPage;
    };

    Rect frame_;
    std::optional<Colour> background_;
    Character root_;
    bool isTooMuch_ = false; // with all clips visible
    std::map<std::string_view, NamedClip> named_;
};

} // namespace page
