#pragma once

#include <functional>
#include <optional>

#include "platform/view/base/View.h"

namespace ui {

enum class Curve { Eased, EaseOut, Linear };

struct AnimationOptions {
    double delay = 0;
    Curve curve = Curve::Eased;
    /// Centres of views move on the quadratic curve with this control point, in their parent.
    std::optional<QPointF> bend{};
};

/// Everything that `changes` sets on views (frame, alpha, colour, rotation, zoom, scroll offsets)
/// has its new value at once and is seen to get there in `seconds`.
void animate(double seconds, const std::function<void()>& changes, AnimationOptions options = {});
/// While the owner lives, `done` runs exactly once, later, also when the views have gone or were
/// changed again.
void animate(const platform::Living* owner, double seconds, const std::function<void()>& changes,
             std::function<void()> done, AnimationOptions options = {});

/// Runs `changes` without animation, also inside animate().
void withoutAnimation(const std::function<void()>& changes);

} // namespace ui
