#include "account/signin/CodeButton.h"

#include "api/account/LXSendCodeCommand.h"
#include "app/Failure.h"
#include "app/LXViewController.h"
#include "app/Waiting.h"
#include "ui/Artwork.h"

using namespace std::chrono_literals;

void CodeCountdown::start() {
    if (tick_.isRunning()) return;
    tick_.every(1s, [this, end = platform::Clock::now() + 60s] {
        left_ = std::max(
            int(std::chrono::round<std::chrono::seconds>(end - platform::Clock::now()).count()), 0);
        if (left_ == 0) tick_.stop();
        changed();
    });
}

CodeButton::CodeButton(const QRectF& frame, Look look, CodeCountdown& countdown)
    : Button(frame), look_(look), countdown_(countdown) {
    const bool isSmall = look == Look::Small;
    setTitle(isSmall ? "发送验证码" : "获取验证码");
    setFont(ui::systemFont(isSmall ? 11 : 13));
    setTitleColor(isSmall ? artwork::deepBlue : ui::rgb(37, 124, 230));
    setTitleColor(isSmall ? QColor(Qt::white) : ui::rgb(128, 128, 128), Disabled);
    setBackgroundColor(artwork::borderGray);
    if (isSmall) setCornerRadius(3);
    if (isSmall) setHitMargin(8);
    countdown.changed.connect(this, [this] {
        setTitle("获取验证码");
        showCountdown();
    });
    showCountdown();
}

void CodeButton::showCountdown() {
    const int left = countdown_.left();
    setEnabled(left == 0);
    setTitle(QString(look_ == Look::Small ? "%1" : "%1s后重新获取").arg(left), Disabled);
    if (look_ == Look::Wide) return;
    setBackgroundColor(left == 0 ? QColor(Qt::white) : ui::rgb(128, 128, 128));
    setBorder(0.5, left == 0 ? artwork::deepBlue : backgroundColor());
}

void CodeButton::send(LXViewController* screen, const QString& phone, const QString& type) {
    const auto sent = [&countdown = countdown_](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        countdown.start();
        ui::toast("短信验证码已发送，请填写验证码");
    };
    LXSendCodeCommand().requestWithPhone(phone, type, waiting(screen, sent));
}
