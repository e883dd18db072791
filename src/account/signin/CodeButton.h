#pragma once

#include "platform/view/controls/Button.h"

class CodeCountdown;
class LXViewController;

/// Has a code sent to a phone. That blocks the buttons of its purpose for a minute, whichever of
/// their screens are open meanwhile.
class CodeButton : public ui::Button {
public:
    enum class Purpose { Register, ResetPassword, BindPhone };
    CodeButton(const QRectF& frame, Purpose purpose);

    void send(LXViewController* screen, const QString& phone);

private:
    void showCountdown();

    Purpose purpose_;
    CodeCountdown& countdown_;
};
