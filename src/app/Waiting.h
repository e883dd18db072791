#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/client/UserDataCenter.h"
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

/// A callback that does nothing once the student has signed out who is signed in now. What she has
/// begun at the service is told wherever she is, and to nobody else. So the callback holds the
/// screen, if it needs it, until the answer comes:
///
///     const auto added = [this, page = shared_from_this()](auto* output, bool failed) {
///         if (failed) return toastFailure(output);
///         code_->setText("");
///     };
///     LXAddCouponCommand().startAddCouponWith(code, {forStudent(added), busy(this)});
template <class Function>
auto forStudent(Function function) {
    const auto& user = UserDataCenter::defaultCenter();
    return [&user, uid = user.signedInUid(),
            function = std::move(function)](auto&&... arguments) mutable {
        if (uid == user.signedInUid()) function(std::forward<decltype(arguments)>(arguments)...);
    };
}
