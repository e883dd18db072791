#pragma once

#include "platform/core/Signal.h"

namespace ui {

class Screen;

// For what lies over a screen and its bars without being part of it: whatever covers the screen
// covers that too.

/// The screen with which the guests of an owner are seen. Null for an owner that is in none.
const Screen* screenOf(const platform::Living* owner);

/// Some screen has been covered, or is there again.
platform::Signal<>& coveringChanged();

} // namespace ui
