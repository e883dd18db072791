/*
 * Builds the controls that the account screens share and takes a sign-in from the form to the
 * session. signIn() sends the fields with the completion of signingIn(), which shows the answer
 * and, on success, calls enter() to check the session and pass control to HostApplication. A
 * refused name that had blanks goes through signIn() a second time in its shortened form. Apart
 * from that, renewAvatarUrl() keeps the stored address of the user's picture and the picture cache
 * in step.
 */
#include "account/AccountLook.h"

#include <QRegularExpression>

#include "api/account/LXLoginCommand.h"
#include "api/client/HostApplication.h"
#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/routes/AppRoutes.h"
#include "platform/core/Addresses.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/partners/Partners.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/pictures/WebImages.h"
#include "platform/view/text/InputPanel.h"
#include "ui/Checker.h"

namespace account {

bool isPad() { return platform::Device::current().model == "iPad"; }

ui::Button* addMainButton(ui::View* parent, double top, const QString& title,
                          std::function<void()> onTap, double margin) {
    auto* button = plain::addFilled(parent, {margin, top, ui::screenWidth() - 2 * margin, 43},
                                    title, std::move(onTap));
    button->setCornerRadius(4);
    return button;
}

ui::TextField* addWideField(ui::View* parent, double top, const QString& placeholder,
                            bool hasLine) {
    auto* field = parent->add<ui::TextField>(QRectF(0, top, ui::screenWidth(), 50), placeholder);
    field->setBackgroundColor(Qt::white);
    field->setLeftInset(12);
    // On half a point, a screen with a pixel for each would push the line under the next field.
    if (hasLine) addFill(field, {10, 49, field->width(), 0.5}, artwork::ruleGray);
    return field;
}

std::pair<Checker*, ui::Button*> addTerms(LXViewController* screen, double boxX, double linkX,
                                          double top) {
    auto* box = screen->view()->add<Checker>();
    box->setFrame(boxX, top, 180, 40);
    box->setTitle("  我已经阅读并遵守");
    box->setTitleColor(artwork::gray);
    box->setFont(ui::boldSystemFont(13));
    box->setImageInsets({-30, 0, 0, 0});
    box->setTitleInsets({-30, 0, 0, 0});
    box->setChecked(true);

    auto* link = screen->view()->add<ui::Button>(QRectF(linkX, top, 100, 40), "Corvina服务条款",
                                                 ui::boldSystemFont(13), artwork::deepBlue);
    // The width of 100 is a minimum; a longer title widens the link instead of being cut.
    link->setWidth(std::max(link->width(), link->sizeThatFits({}).width()));
    link->onTap = [screen] {
        screen->pushView(screens::make(
            routes::WebPage{platform::setting("apiUrl") + "/misc/siteinfo/agreement"}));
    };
    return {box, link};
}

void linkFields(LXViewController* screen, const std::vector<ui::TextInput*>& fields,
                const std::function<void()>& action) {
    screen->view()->addGesture<ui::TapGesture>([] { ui::InputPanel::shared().dismiss(); });
    // The last field has no next one and runs the action. So does a field whose next one is
    // hidden: with the second of three hidden, Return in the first doesn't go on to the third.
    for (size_t i = 0; i < fields.size(); ++i) {
        fields[i]->onReturn = [screen, action,
                               next = i + 1 < fields.size() ? fields[i + 1] : nullptr] {
            if (next && !next->isHidden()) {
                next->focus();
            } else if (!ui::isBusy(screen->view())) { // the overlay doesn't cover the keyboard
                action();
            }
            return true;
        };
    }
}

void enter() {
    // An accepted sign-in can still leave no session, so this is checked apart from the answer.
    // The message asks the student to check the system time.
    if (!UserDataCenter::defaultCenter().isLogined())
        return ui::toast("登录失败，请检查系统时间后重试");
    HostApplication::current().addUserLoginStateObserver();
}

Completion<> signingIn(LXViewController* screen) {
    // It captures nothing of the screen, so it can still run when the screen is gone. Being
    // generic, it takes the output of different commands.
    const auto answered = [](auto* output, bool failed) {
        toastAnswer(output, failed);
        if (!failed) enter();
    };
    return {answered, busy(screen)};
}

/// Without the blanks around a name, and those that address books put into a telephone number.
static QString withoutBlanks(const QString& name) {
    // The first pattern also takes Unicode separators such as the no-break space. Only a name that
    // is all digits without its blanks loses the inner ones: "12 34 " becomes "1234", but "ab cd "
    // becomes "ab cd".
    static const QRegularExpression blanks("[\\s\\p{Z}]+"), number("\\A\\d+\\z");
    const auto joined = QString(name).remove(blanks);
    return joined.contains(number) ? joined : name.trimmed();
}

void signIn(LXViewController* screen, const LXLoginCommand_input& fields) {
    auto completion = signingIn(screen);
    const auto name = withoutBlanks(fields.email);
    if (name != fields.email) {
        // The former handler is kept in told before it is replaced, as it still has to report the
        // outcome when there is no second attempt.
        completion.complete = [=, told = completion.complete,
                               page = platform::Weak<LXViewController>(screen)](auto* output,
                                                                                bool failed) {
            // Only a refusal that came with an output is worth another attempt, and only while the
            // screen exists. The first refusal is then not shown. The second call can't lead to a
            // third, as a name without its blanks comes out of withoutBlanks() unchanged.
            if (!output || !failed || !page) return told(output, failed);
            auto seen = fields;
            seen.email = name;
            signIn(page.get(), seen);
        };
    }
    LXLoginCommand().requestWithDictionary(fields, std::move(completion));
}

QString renewAvatarUrl() {
    static QString owner; // of the former address
    const auto& me = UserDataCenter::defaultCenter();
    const auto onpic = platform::webAddress(me.onpic);
    // This has to be read before the new address is stored under the same key below.
    const auto former = platform::UserDefaults::value("avatar").toString();
    // The owner lives only as long as the process, so the first call for a signed-in user counts
    // as a change of user.
    const bool isSame = std::exchange(owner, me.uid) == me.uid;
    QString url;
    // An address with a query gets another parameter: "a.jpg" goes on with "?t=", "a.jpg?s=1" with
    // "&t=".
    if (!platform::isBlank(onpic))
        url = onpic + (onpic.contains('?') ? '&' : '?') +
              platform::format("t=%f", platform::Clock::unixTime());
    auto& pictures = ui::WebImages::shared();
    // The former picture may stand in only for the same user; otherwise one student would see
    // another's face until the new one is loaded.
    if (isSame && !url.isEmpty()) pictures.renew(former, url);
    else pictures.forget(former);
    pictures.renew(onpic, onpic); // as comments show it
    platform::UserDefaults::set("avatar", url);
    return url;
}

} // namespace account
