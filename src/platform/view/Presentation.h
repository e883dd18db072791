#pragma once

#include <optional>
#include <vector>

#include "platform/view/Transition.h"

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
    View* view;
    std::weak_ptr<const void> viewLife;
    View* home;
    std::weak_ptr<const void> homeLife;
    int index;
    QRectF frame;
};

} // namespace ui
