#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/screens/Screen.h"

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
        ui::showBusy(screen_->view());
        return {weakly(screen_, std::move(complete_)),
                weakly(screen_, [screen = screen_] { ui::hideBusy(screen->view()); })};
    }

private:
    ui::Screen* screen_;
    Function complete_;
};

template <class Function>
Waiting<Function> waiting(ui::Screen* screen, Function complete) {
    return {screen, std::move(complete)};
}
