#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <variant>

#include "kit/page/Geometry.h"

namespace page {

struct Colour {
    uint8_t red = 0, green = 0, blue = 0, alpha = 255;
};

/// For red, green, blue and alpha: value * multiply + add.
struct ColourTransform {
    std::array<float, 4> multiply{1, 1, 1, 1};
    std::array<float, 4> add{};

    Colour map(Colour colour) const;
    /// The inner transform is applied first.
    ColourTransform operator*(const ColourTransform& inner) const;
    /// Whether it does no more than make things transparent.
    bool onlyFades() const;
};

struct Bitmap {
    int width = 0, height = 0;      // in the file
    int reduction = 1;              // how many times narrower and lower it is kept
    std::vector<uint32_t> pixels{}; // 0xAARRGGBB, premultiplied; none when it couldn't be read
    bool opaque = true;
    bool solid = true; // more of it is opaque than half-transparent

    int columns() const { return (width + reduction - 1) / reduction; }
    int rows() const { return (height + reduction - 1) / reduction; }

    mutable Prepared prepared{};
};

/// Runs from -reach to reach along x or, radial, from the focus to a circle of that radius.
struct Gradient {
    static constexpr float reach = 16384;
    enum class Spread { pad, reflect, repeat };
    struct Stop {
        float position; // 0 to 1
        Colour colour;
    };

    Matrix matrix;
    std::vector<Stop> stops;
    Spread spread = Spread::pad;
    bool radial = false;
    float focus = 0; // -1 to 1 along x
};

struct BitmapFill {
    std::shared_ptr<const Bitmap> bitmap;
    Matrix matrix;
    bool repeats = false;
    bool smooth = true;
};

using Fill = std::variant<Colour, Gradient, BitmapFill>;

/// A line is never drawn thinner than a pixel.
struct Stroke {
    enum class Cap { round, none, square };
    enum class Join { round, bevel, miter };

    float width = 0;
    Cap cap = Cap::round;
    Join join = Join::round;
    float miterLimit = 3;
};

struct PlacedPath {
    const Path* path;
    Matrix matrix;
};

/// What pages are drawn on. Every matrix leads to the canvas's own units.
class Canvas {
public:
    virtual void clear(Colour colour) = 0;
    virtual void fillPath(const PlacedPath& path, const Fill& fill,
                          const ColourTransform& colours) = 0;
    virtual void strokePath(const PlacedPath& path, const Stroke& stroke, const Fill& fill,
                            const ColourTransform& colours) = 0;
    /// Until the matching popClip, only what lies inside one of the paths is drawn.
    virtual void pushClip(std::span<const PlacedPath> paths) = 0;
    virtual void popClip() = 0;

protected:
    ~Canvas() = default;
};

} // namespace page
