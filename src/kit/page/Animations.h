#pragma once

#include <string>
#include <vector>

#include "kit/page/Effects.h"

namespace page {

struct Effect {
    std::string clipName, trigger, type, direction, speed;
    bool exit = false;
    bool visibleWhenLoaded = true;

    /// Whether it waits for the presenter rather than going with the effect before.
    bool startsStep() const { return trigger != "WithPrevious" && trigger != "AfterPrevious"; }
};

/// How a slide enters, and how its elements appear one after another.
struct Animations {
    const Transition* transition = nullptr;
    std::vector<Effect> effects;

    int lastStep() const { return static_cast<int>(effects.size()); }
    // The nearest step at which the slide rests; -1 from a step that it doesn't have.
    int restAtOrAfter(int step) const;
    int restAtOrBefore(int step) const;
};

/// A text that is broken, or has another shape, gives no effects.
Animations ParseAnimationXml(std::string_view text);

} // namespace page
