/*
 * Sends a code to a phone and keeps the button blocked while a 60 second countdown runs. Each
 * purpose has one CodeCountdown, shared by its buttons and outliving them. A successful answer to
 * send() starts it, each tick emits changed, and the connected buttons redraw themselves through
 * showCountdown.
 */
#include "account/signin/CodeButton.h"

#include <map>

#include "api/account/LXSendCodeCommand.h"
#include "app/Failure.h"
#include "app/LXViewController.h"
#include "app/Waiting.h"
#include "platform/core/Clock.h"
#include "platform/core/Signal.h"
#include "ui/Artwork.h"

using namespace std::chrono_literals;

class CodeCountdown {
public:
    static CodeCountdown& of(CodeButton::Purpose purpose) {
        // Allocated once and never deleted, and map entries keep their address when others are
        // added. So buttons and pending answers can hold a plain reference.
        static auto* all = new std::map<CodeButton::Purpose, CodeCountdown>;
        return (*all)[purpose];
    }

    void start();                      // a running countdown goes on as it is
    int left() const { return left_; } // seconds; 0 when a code may be sent
    platform::Signal<> changed;

private:
    int left_ = 0;
    platform::Timer tick_;
};

void CodeCountdown::start() {
    if (tick_.isRunning()) return;
    // The end is fixed once and the rest is worked out from the clock, so late ticks add no drift.
    // A tick 2.4 seconds after the start finds 57.6 left and shows 58; past the end, max keeps it
    // at 0.
    tick_.every(1s, [this, end = platform::Clock::now() + 60s] {
        left_ = std::max(
            int(std::chrono::round<std::chrono::seconds>(end - platform::Clock::now()).count()), 0);
        if (left_ == 0) tick_.stop();
        // Also emitted on the tick that reaches 0, which is what enables the buttons again.
        changed();
    });
}

CodeButton::CodeButton(const QRectF& frame, Purpose purpose)
    : Button(frame), purpose_(purpose), countdown_(CodeCountdown::of(purpose)) {
    const bool isSmall = purpose != Purpose::BindPhone;
    setTitle(isSmall ? "发送验证码" : "获取验证码");
    setFont(ui::systemFont(isSmall ? 11 : 13));
    setTitleColor(isSmall ? artwork::deepBlue : ui::rgb(37, 124, 230));
    setTitleColor(isSmall ? QColor(Qt::white) : ui::rgb(128, 128, 128), Disabled);
    setBackgroundColor(artwork::borderGray);
    if (isSmall) setCornerRadius(3);
    if (isSmall) setHitMargin(8);
    countdown_.changed.connect(this, [this] {
        setTitle("获取验证码");
        showCountdown();
    });
    // A button created while its purpose is still counting shows up blocked at once.
    showCountdown();
}

// With 42 seconds left, the wide button reads "42s后重新获取" and a small one just "42". The small ones
// also change fill and border.
void CodeButton::showCountdown() {
    const int left = countdown_.left();
    const bool isWide = purpose_ == Purpose::BindPhone;
    setEnabled(left == 0);
    setTitle(QString(isWide ? "%1s后重新获取" : "%1").arg(left), Disabled);
    if (isWide) return;
    setBackgroundColor(left == 0 ? QColor(Qt::white) : ui::rgb(128, 128, 128));
    // Reads the background set just above, so during the countdown the border merges with the
    // fill. Keep this order.
    setBorder(0.5, left == 0 ? artwork::deepBlue : backgroundColor());
}

void CodeButton::send(LXViewController* screen, const QString& phone) {
    // Captures the countdown and not the button, so the answer can still start it after the button
    // is gone. A failure starts nothing, and the student can try again.
    const auto sent = [&countdown = countdown_](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        countdown.start();
        ui::toast("短信验证码已发送，请填写验证码");
    };
    const auto* type = purpose_ == Purpose::ResetPassword ? "1" : "0";
    LXSendCodeCommand().requestWithPhone(phone, type, {sent, busy(screen)});
}
