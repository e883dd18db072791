#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/screens/Screen.h"

/// Covers the screen with the busy overlay until the function that it returns is called, as the
/// `ended` half of a Completion. That function then calls the given one, while the screen lives.
[[nodiscard]] inline std::function<void()> busy(ui::Screen* screen,
                                                std::function<void()> ended = {}) {
    ui::showBusy(screen->view());
    return weakly(screen, [screen, ended = std::move(ended)] {
        ui::hideBusy(screen->view());
        if (ended) ended();
    });
}

/// The completion of a request that the student waits for: the screen is covered by the busy
/// overlay until the request ends, however it ends, and `complete` runs only while the screen
/// lives.
template <class Function>
class Waiting {
public:
    Waiting(ui::Screen* screen, Function complete)
        : screen_(screen), complete_(std::move(complete)) {}

    template <class Output>
    operator Completion<Output>() && {
        return {weakly(screen_, std::move(complete_)), busy(screen_)};
    }

private:
    ui::Screen* screen_;
    Function complete_;
};

template <class Function>
Waiting<Function> waiting(ui::Screen* screen, Function complete) {
    return {screen, std::move(complete)};
}
