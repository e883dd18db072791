#pragma once

#include <optional>
#include <vector>

#include "platform/core/Weak.h"
#include "platform/view/screens/Transition.h"

namespace ui {

/// What a screen has presented over itself.
struct Screen::Presentation {
    struct Waiting {
        ScreenRef screen;
        bool animated;
        std::function<void()> done;
    };

    ScreenRef screen;
    Transition transition{};
    bool leaving = false;
    std::vector<std::function<void()>> whenGone{};
    std::optional<Waiting> next{}; // asked for while this one is leaving
};

/// A view that has left its place to cover the window.
struct Screen::FullScreen {
    platform::Weak<View> view;
    platform::Weak<View> home;
    int index;
    QRectF frame;
    platform::Timer wayBack{};
};

} // namespace ui
