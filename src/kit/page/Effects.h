#pragma once

#include <string_view>

#include "kit/page/Geometry.h"

// The shapes of element effects and slide transitions. Progress runs from 0 to 1.
namespace page {

inline constexpr int ticksPerStep = 16;

struct Transition; // how a slide enters
struct Mask;       // how an element appears

const Transition* transitionNamed(std::string_view name); // null for any other name
/// The parts of the page that the transition doesn't show yet.
Path transitionCover(const Transition& transition, const Rect& frame, float progress, int tick);

/// Null for the effects that fly or fade.
const Mask* maskOf(std::string_view type, std::string_view direction);
/// The parts of a clip that are drawn.
Path effectMask(const Mask& mask, const Rect& bounds, float progress);

/// How far from its place a flying clip still is, in twips.
Point flyOffset(std::string_view direction, int pageWidth, int pageHeight, float progress);

} // namespace page
