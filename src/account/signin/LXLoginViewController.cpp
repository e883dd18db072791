/*
 * Builds the sign-in page by hand and passes the name and password on to account::signIn. loadView
 * works from top to bottom, each part placed by the one above it: logo, fields, buttons, then the
 * other ways to sign in. The fields' underlines follow the focus, and the eye button appears while
 * the password isn't empty. Registering and resetting the password open as pages over this one.
 */
#include "account/signin/LXLoginViewController.h"

#include "account/AccountLook.h"
#include "account/signin/LXThirdPlantView.h"
#include "api/account/LXLoginCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/Usage.h"
#include "app/routes/AccountRoutes.h"
#include "platform/core/Text.h"
#include "platform/partners/Partners.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/screens/Dialogs.h"
#include "ui/text/LXFont.h"

namespace {

constexpr double margin = 60;
constexpr double fieldHeight = 40;

bool isSmallScreen() { return ui::screenHeight() <= 568; }

// The pad is asked first, so it gets 45 whatever its height. Other screens get 60 up to a height
// of 568 and 133 above it.
double logoTop() {
    if (account::isPad()) return 45;
    return isSmallScreen() ? 60 : 133;
}

} // namespace

// The order matters: addEye places itself by the password field and addButtons by its underline,
// and both come from addFields.
void LXLoginViewController::loadView() {
    setView(new ui::View({{0, 0}, ui::screenSize()}));
    // A tap on the background puts the keyboard away.
    view()->addGesture<ui::TapGesture>([this] { hideKeyBoard(); });
    headerBgView_ = view()->add<ui::View>(view()->bounds());
    headerBgView_->setBackgroundColor(Qt::white);

    auto* logo = headerBgView_->add<ui::ImageView>(ui::Image::named("deng-logo"));
    logo->setFrame(ui::screenWidth() / 2 - 42, logoTop(), 84, 75);
    addFields(logo->bottom() + 53);
    addEye();
    addButtons(pwd_.underline->bottom() + 22);
}

void LXLoginViewController::viewWillDisappear(bool animated) {
    hideKeyBoard();
    if (!isOnTop()) UserDataCenter::beginSigningIn(); // another page has opened over this one
    LXViewController::viewWillDisappear(animated);
}

// With icons 20 high, a tall screen passes top = 133 + 75 + 53 = 261: name icon at 261, its line
// at 291, password icon at 311. A small one passes 188: name icon lifted to 168, line at 200,
// password icon at 228.
void LXLoginViewController::addFields(double top) {
    const bool small = isSmallScreen();
    const double width = ui::screenWidth();
    const double iconHeight = ui::Image::named("icon_login_uname").height();
    // A small screen has the name row closer to the logo; what follows stays where it is.
    const double unameBottom = top + iconHeight;
    const double lift = small ? 20 : 0;
    uname_ = addRow("icon_login_uname", unameBottom - iconHeight - lift, width - 112,
                    unameBottom + (small ? -8 : 10), "用户名(Fennix账号可直接登陆)");
    uname_.field->setTag(321);
    uname_.field->setClearButton(true);
    // A stored name is filled in; a blank one leaves the placeholder showing.
    if (const auto& name = UserDataCenter::defaultCenter().uname; !platform::isBlank(name))
        uname_.field->setText(name);

    const double pwdTop = unameBottom + (small ? 20 : 30);
    // The 23 taken off the width leaves room for the eye. On a width of 375 the field ends at 301
    // and the eye at 323, one point short of where the name field ends.
    pwd_ = addRow("icon_login_pwd", pwdTop, width - 112 - 23, pwdTop + iconHeight + 10, "密码");
    pwd_.field->setTag(322);
    pwd_.field->setSecure(true);
    pwd_.field->onReturn = [this] {
        loginButtonMethod();
        return true;
    };
    // Return leads from the name to the password, and from there to signing in.
    uname_.field->onReturn = [this] {
        pwd_.field->focus();
        return true;
    };
}

void LXLoginViewController::addEye() {
    displayPwdButton_ = headerBgView_->add<ui::Button>(
        QRectF(pwd_.field->right(), pwd_.field->centerY() - 6, 22, 12));
    displayPwdButton_->setBackgroundImage(ui::Image::named("eye.png"));
    // The picture measures just 22 by 12, so the margin gives the finger more to hit.
    displayPwdButton_->setHitMargin(12);
    displayPwdButton_->setHidden(true);
    displayPwdButton_->onTap = [this] { displayPwdButtonMethod(); };
    // Called before the text changes, so the coming length is worked out: what is there, less what
    // goes, plus what comes. Deleting all of "abc" gives 3 - 3 + 0 = 0 and hides the eye; a first
    // letter gives 1 and shows it. The change itself is never refused.
    pwd_.field->shouldChange = [this](int, int length, const QString& replacement) {
        const auto rest = pwd_.field->text().size() - length + replacement.size();
        displayPwdButton_->setHidden(rest == 0);
        return true;
    };
}

void LXLoginViewController::addButtons(double top) {
    const double width = ui::screenWidth();
    auto* login = headerBgView_->add<ui::Button>(QRectF(margin, top, width - 2 * margin, 43),
                                                 "登录", ui::systemFont(15));
    login->setBackgroundImage(ui::Image::solid(artwork::blue, login->size()));
    login->setCornerRadius(4);
    login->onTap = [this] { loginButtonMethod(); };

    const double linkTop = login->bottom() + (isSmallScreen() ? 15 : 25);
    addLink({margin, linkTop, 80, 21}, "注册", ui::Alignment::Left)->onTap = [this] {
        registerButtonMethod();
    };
    auto* forgotten = addLink({width - 138, linkTop, 80, 21}, "忘记密码？", ui::Alignment::Right);
    forgotten->onTap = [this] { forgetPwdButtonMethod(); };

    auto* others = headerBgView_->add<LXThirdPlantView>(
        QRectF(0, forgotten->bottom() + 30, width, ui::screenHeight() / 2));
    others->setMyViewController(this);
}

// Places one icon, field and underline. The field is centred on the icon, while the line's
// position comes from the caller because it differs between small and tall screens.
LXLoginViewController::Row LXLoginViewController::addRow(const QString& icon, double iconTop,
                                                         double fieldWidth, double underlineTop,
                                                         const QString& placeholder) {
    auto* picture = headerBgView_->add<ui::ImageView>(ui::Image::named(icon));
    picture->setOrigin({margin, iconTop});

    // The field begins at the icon, its text behind it.
    Row row{};
    row.field = headerBgView_->add<ui::TextField>(
        QRectF(margin + 1, picture->centerY() - fieldHeight / 2, fieldWidth, fieldHeight),
        placeholder);
    row.field->setLeftInset(picture->width() + 8);
    row.underline = headerBgView_->add<ui::View>(
        QRectF(margin, underlineTop, ui::screenWidth() - 2 * margin, 0.5));
    row.underline->setBackgroundColor(artwork::ruleGray);
    // Captures the row by value, since the local one is gone by the time the field gets the focus.
    // The copy holds just the two view pointers.
    row.field->onBegin = [this, row] { highlight(row); };
    return row;
}

ui::Button* LXLoginViewController::addLink(const QRectF& frame, const QString& title,
                                           ui::Alignment alignment) {
    auto* link =
        headerBgView_->add<ui::Button>(frame, title, lx_systemFontOfSize(14), artwork::ink);
    link->setContentAlignment(alignment);
    return link;
}

void LXLoginViewController::highlight(const Row& row) {
    // Lines are compared by pointer, so one turns blue and the other goes back to gray.
    for (auto* line : {uname_.underline, pwd_.underline})
        line->setBackgroundColor(line == row.underline ? artwork::blue : artwork::ruleGray);
}

// Asks both fields, so callers needn't know which one has the focus.
void LXLoginViewController::hideKeyBoard() {
    uname_.field->unfocus();
    pwd_.field->unfocus();
}

void LXLoginViewController::displayPwdButtonMethod() {
    pwd_.field->setSecure(!pwd_.field->isSecure());
}

void LXLoginViewController::loginButtonMethod() {
    if (ui::isBusy(view())) return; // the overlay doesn't cover the keyboard
    const auto name = uname_.field->text();
    const auto password = pwd_.field->text();
    if (platform::isBlank(name) || platform::isBlank(password))
        return ui::toast("请输入用户名和密码");

    // Counted after the checks, so a tap with a blank field leaves no event.
    countEvent("login", "action", "本站");
    pwd_.field->unfocus();
    // Whatever was typed as the name travels in the email member.
    account::signIn(this, {.email = name, .passwd = password});
}

void LXLoginViewController::registerButtonMethod() { pushView(screens::make(routes::Register{})); }

void LXLoginViewController::forgetPwdButtonMethod() {
    // This title takes the place of "修改密码", which LXResetPwdCodeViewController uses when the route
    // has none.
    pushView(screens::make(routes::ResetPassword{.title = "找回密码"}));
}
