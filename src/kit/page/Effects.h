#pragma once

#include <optional>
#include <string_view>

#include "kit/page/Geometry.h"

// The shapes of element effects and slide transitions. Progress runs from 0 to 1.
namespace page {

inline constexpr int ticksPerStep = 16;

/// In the order of their names in Effects.cpp.
enum class Transition {
    none,
    blindsHorizontal,
    blindsVertical,
    boxIn,
    boxOut,
    checkerboardAcross,
    checkerboardDown,
    combHorizontal,
    combVertical,
    coverDown,
    coverLeft,
    coverLeftDown,
    coverLeftUp,
    coverRight,
    coverRightDown,
    coverRightUp,
    coverUp,
    dissolve,
    fadeIn,
    fadeOut,
    plusOut,
    randomBarsHorizontal,
    randomBarsVertical,
    splitHorizontalIn,
    splitHorizontalOut,
    splitVerticalIn,
    splitVerticalOut,
    stripsLeftDown,
    stripsLeftUp,
    stripsRightDown,
    stripsRightUp,
    wedge,
    wheel1Spoke,
    wheel2Spoke,
    wheel3Spoke,
    wheel4Spoke,
    wheel8Spoke,
    wipeUp,
    random,
};

Transition transitionNamed(std::string_view name);
/// The parts of the page that the transition doesn't show yet.
Path transitionCover(Transition transition, const Rect& frame, float progress, int tick);

enum class Mask {
    blindsHorizontal = 11,
    blindsVertical,
    boxIn,
    boxOut,
    checkerboard,
    strips,
    splitIn,
    splitOut,
    dissolve,
    wedge,
    plus,
    randomBars,
};

/// None for the effects that fly or fade.
std::optional<Mask> maskOf(std::string_view type, std::string_view direction);
/// The parts of a clip that are drawn.
Path effectMask(Mask mask, const Rect& bounds, float progress);

/// How far from its place a flying clip still is, in twips.
Point flyOffset(std::string_view direction, int pageWidth, int pageHeight, float progress);

} // namespace page
