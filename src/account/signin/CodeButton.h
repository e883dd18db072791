#pragma once

#include "platform/core/Clock.h"
#include "platform/core/Signal.h"
#include "platform/view/controls/Button.h"

class LXViewController;

/// Blocks the buttons of one kind of screen for a minute after a code was sent, whichever of these
/// screens are open meanwhile.
class CodeCountdown {
public:
    void start();                      // a running countdown goes on as it is
    int left() const { return left_; } // seconds; 0 when a code may be sent
    platform::Signal<> changed;

private:
    int left_ = 0;
    platform::Timer tick_;
};

/// Has a code sent to a phone, and shows the countdown.
class CodeButton : public ui::Button {
public:
    enum class Look { Small, Wide };
    CodeButton(const QRectF& frame, Look look, CodeCountdown& countdown);

    void send(LXViewController* screen, const QString& phone, const QString& type);

private:
    void showCountdown();

    Look look_;
    CodeCountdown& countdown_;
};
