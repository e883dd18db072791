/*
 * Offers sign-in through QQ or Weibo and a look around without an account. A tap on a partner runs
 * signIn, which asks the partner, and a good answer goes on to bind, which asks the service
 * whether that account is known. From there the student either enters or gets the BindAccount
 * screen. The value from UserDataCenter::beginSigningIn marks each attempt, so that answers to an
 * older one can be told apart, and the wheel turns while an attempt is under way.
 */
#include "account/signin/LXThirdPlantView.h"

#include "account/AccountLook.h"
#include "api/account/LXBindUserCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "app/Links.h"
#include "app/Usage.h"
#include "app/routes/AccountRoutes.h"
#include "app/views/PlainLook.h"
#include "platform/core/Notifications.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/controls/Button.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/Label.h"

using Service = platform::SocialSignIn::Service;

static constexpr int firstTag = 100;
static constexpr double buttonSize = 45;

/// An empty text when there is none, as the service counts on the field.
static QString sent(const QString& text) { return text.isNull() ? "" : text; }

LXThirdPlantView::LXThirdPlantView(const QRectF& frame) : View(frame) {
    auto* qq = addButton(firstTag, "qqDeng", "QQ");
    qq->onTap = [this, qq] { signIn(Service::QQ, qq); };
    auto* weibo = addButton(firstTag + 1, "weiBo", "微博");
    weibo->onTap = [this, weibo] { signIn(Service::Weibo, weibo); };
    addButton(firstTag + 2, "youKe", "试试看")->onTap = [this] { lookAround(); };
    wheel_ = add<ui::ActivityIndicator>();

    // The wheel stops when the student signs in in another way, or begins to type for that.
    platform::observe(this, signingInNotify, [this] { wheel_->stop(); });
    // Typing while a partner is being asked begins a new attempt, which makes the partner's
    // pending answer stale for the check in signIn.
    ui::InputPanel::shared().willChangeFrame.connect(this, [this](auto&&...) {
        if (wheel_->isRunning()) UserDataCenter::beginSigningIn();
    });
}

ui::Button* LXThirdPlantView::addButton(int tag, const QString& picture, const QString& caption) {
    auto* button = add<ui::Button>(QRectF(0, 0, buttonSize, buttonSize));
    // Tags count up from firstTag and set the place: on a width of 320 the centres lie at 80, 160
    // and 240.
    button->setCenterX(bounds().width() * (tag - firstTag + 1) / 4);
    button->setBackgroundImage(ui::Image::named(picture));
    button->setTag(tag);
    auto* label = plain::addText(this, {button->x(), button->bottom() + 6, buttonSize, 20}, caption,
                                 12, artwork::noteGray, ui::Alignment::Center);
    // The caption passes its tap to the button, so both do the same.
    label->addGesture<ui::TapGesture>([button] { button->tap(); });
    return button;
}

void LXThirdPlantView::signIn(Service service, const ui::Button* button) {
    const bool isQQ = service == Service::QQ;
    countEvent("login", "action", isQQ ? "QQ" : "微博");
    ui::InputPanel::shared().dismiss();
    const auto answered = [this, isQQ, asked = UserDataCenter::beginSigningIn()](
                              int code, const auto& account) {
        // A newer attempt has taken over, and its wheel must not be stopped from here.
        if (asked != UserDataCenter::signIn()) return;
        if (code != 200) return wheel_->stop();
        bind({.opentoken = account.token,
              .openexptime = textOf(account.expires),
              .openid = account.id,
              .opentype = isQQ ? "qq" : "weibo",
              .openuname = sent(account.name),
              .openpic = sent(account.picture)});
    };
    wheel_->setCenter({button->centerX(), button->bottom() + 40});
    // Starts only after beginSigningIn above, since signingInNotify stops the wheel.
    wheel_->start();
    platform::Partners::shared().social->signIn(service, weakly(this, answered));
}

void LXThirdPlantView::bind(const LinkedAccountFields& account) {
    // Holds the weak screen and a copy of the account but not this view, so the answer doesn't
    // depend on the view still being there.
    const auto answered = [screen = screen_, account](auto* output, bool failed) {
        if (!failed) {
            const auto& student = UserDataCenter::defaultCenter();
            // A missing isdone counts as 0: the screen is then not dismissed here, though enter()
            // still runs.
            const bool isIn = student.isLogined() && student.isdone.value_or(0) != 0;
            if (screen && isIn) screen->dismiss(); // the gate would do it without animation
            return account::enter();
        }
        // No output or a negative state is a real failure. Other failed answers mean that the
        // account has yet to be bound, and the next screen opens if this one is still on top.
        if (!output || output->state < 0) return toastFailure(output);
        if (screen && screen->isOnTop())
            screen->pushView(screens::make(routes::BindAccount{account}));
    };
    // Compares the attempt from the time of the request with the present one, so that a late end
    // leaves a newer attempt's wheel turning.
    const auto ended = [this, asked = UserDataCenter::signIn()] {
        if (asked == UserDataCenter::signIn()) wheel_->stop();
    };
    LXBindUserCommand().requestWithDictionary(account, {answered, weakly(this, ended)});
}

void LXThirdPlantView::lookAround() {
    countEvent("login", "action", "随便看看");
    openLink(platform::setting("mobileSite") + "/user/look", screen_.get());
}
