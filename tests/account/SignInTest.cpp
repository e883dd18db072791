/*
 * Signs in by name, telephone number or an account of another service, and checks what the user
 * sees and what the service receives. Each test starts a new App on the sign-in page. Refusals,
 * cut answers and delays are arranged before the tap they concern, and recover() lets a later
 * attempt succeed. The number of requests matters as much as the toast, because it shows retries,
 * double sending and sign-ins that were given up.
 */
#include <gtest/gtest.h>

#include "api/client/UserDataCenter.h"
#include "platform/view/text/TextInput.h"
#include "support/App.h"

namespace {

// Fields are found by the text they show: this one while the name is empty, and afterwards by what
// was typed, as with 小雨 below.
const QString nameField = "用户名(Fennix账号可直接登陆)";

TEST(SignIn, ShowsWhatTheServiceAnswersWhenRefusedAndKeepsWhatWasTyped) {
    App app;
    app.type(nameField, "小雨").type("密码", "wrong").tap("登录");
    EXPECT_EQ(app.toast(), "用户名或密码错误");
    EXPECT_FALSE(app.busy());
    EXPECT_TRUE(app.shows("小雨"));

    app.service().forgetRequests();
    // Nothing is added to the name; the request shows that the password was kept too.
    app.type("小雨", "").tap("登录");
    EXPECT_EQ(app.service().requests("/user/login").last()["passwd"], "wrong");
}

TEST(SignIn, AsksForBothTexts) {
    App app;
    // Blanks alone count as no name, so nothing is sent.
    app.type(nameField, "   ").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "请输入用户名和密码");
    EXPECT_TRUE(app.service().requests("/user/login").isEmpty());
}

TEST(SignIn, ABlankBehindANameIsLeftOutUnlessTheNameHasOne) {
    App app;
    app.type(nameField, "小雨 ").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "登录成功");
    // The name goes out as typed first and, when refused, again without its blank. That makes two
    // requests.
    EXPECT_EQ(app.service().requests("/user/login").size(), 2);

    app.service().users().first()["uname"] = "小雨 ";
    // Ends the session and has the sign-in page come back, with the former name in its field.
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(3s).type("小雨", " ").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "登录成功");
    // The account's own name now ends in a blank, so the first attempt fits: 2 earlier requests
    // and 1 new one.
    EXPECT_EQ(app.service().requests("/user/login").size(), 3);
}

TEST(SignIn, ATelephoneNumberIsTakenAsAddressBooksWriteIt) {
    App app;
    // Invisible direction marks enclose the number and no-break spaces divide it. What counts is
    // 13800138000.
    app.type(nameField, "\u202d138\u00a00013\u00a08000\u202c").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "登录成功");
}

TEST(SignIn, ClosesWhenItSucceededAndRemembersTheNameAfterSigningOut) {
    App app;
    app.type(nameField, "小雨").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "登录成功");
    EXPECT_TRUE(app.shows("发现"));
    EXPECT_EQ(UserDataCenter::defaultCenter().uid, "1001");

    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    EXPECT_TRUE(app.pass(1s).shows("小雨"));
}

TEST(SignIn, NeedsASession) {
    App app;
    // State 1 and a uid look like success, yet the sign-in must not be taken as done without a
    // session.
    app.service().answer("/user/login",
                         R"({"state": 1, "errmsg": "登录成功", "res": {"uid": "1001"}})");
    app.type(nameField, "小雨").type("密码", "123456").tap("登录");
    EXPECT_EQ(app.toast(), "登录失败，请检查系统时间后重试");
    app.service().recover();
    EXPECT_TRUE(app.tap("登录").shows("发现"));
}

TEST(SignIn, EndsItsIndicatorWhateverTheServiceDoes) {
    // One request is refused, the other's answer breaks off. Both have to end in the same toast
    // and without an indicator.
    const local::Trouble troubles[] = {{.refuse = true}, {.cutAt = 10}};
    App app;
    app.type(nameField, "小雨").type("密码", "123456");
    for (const auto& trouble : troubles) {
        app.service().trouble("/user/login", trouble);
        app.tap("登录");
        EXPECT_EQ(app.toast(), "网络链接失败");
        EXPECT_FALSE(app.busy());
        app.pass(5s);
    }
    app.service().recover();
    // A state that ends sessions arrives here as the answer to the sign-in itself; the indicator
    // has to go then as well.
    app.service().answer("/user/login", R"({"state": -100000})");
    EXPECT_FALSE(app.tap("登录").busy());
    app.service().recover();
    EXPECT_TRUE(app.tap("登录").shows("发现"));
}

TEST(SignIn, IsSentOnceWhileTheServiceIsSlow) {
    App app;
    app.type(nameField, "小雨").type("密码", "123456");
    hands::press(Qt::Key_Return);
    EXPECT_TRUE(app.busy());
    // 322 is the password field. Return is pressed in it a second time while the first request is
    // under way, which must not send another.
    app.screen()->view()->viewWithTag<ui::TextField>(322)->focus();
    hands::press(Qt::Key_Return);
    EXPECT_TRUE(app.pass(1s).shows("发现"));
    EXPECT_EQ(app.service().requests("/user/login").size(), 1);
}

TEST(SignIn, TheEyeShowsThePasswordAndIsThereOnlyWhileThereIsOne) {
    App app;
    app.type("密码", "secret");
    auto* field = app.screen()->view()->viewWithTag<ui::TextField>(322);
    // The eye lies outside the field, 11 to the right of its edge, and has no caption to be found
    // by; hence the computed point.
    const auto eye = field->convertTo(nullptr, QPointF(field->bounds().width() + 11, 20));
    EXPECT_TRUE(field->isSecure());
    app.tap(eye);
    EXPECT_FALSE(field->isSecure());
    app.tap(eye);
    EXPECT_TRUE(field->isSecure());
    EXPECT_EQ(field->text(), "secret");
}

TEST(SignIn, AnAccountOfAnotherServiceSignsInOrIsOfferedToBeBound) {
    App app;
    app.tap("QQ");
    EXPECT_EQ(app.screenName(), "LXThirdLoginViewController");
    EXPECT_EQ(app.service().requests("/user/login/open").last()["openexptime"], "4102444800");

    app.restart();
    app.service().answer("/user/login/open", R"({"state": -1, "errmsg": "授权已过期"})");
    app.tap("微博");
    EXPECT_EQ(app.toast(), "授权已过期");
    app.service().recover();
    // A bare tap, so that the test can look while the page is still sliding out: two screens then,
    // and one a second later.
    hands::tap(app.find("微博")->convertTo(nullptr, QPointF(5, 5)));
    app.settle();
    const auto& screens = ui::Window::shared().layer(ui::Window::Layer::Screens)->subviews();
    EXPECT_EQ(screens.size(), 2u) << "the page slides out";
    EXPECT_TRUE(app.pass(1s).shows("发现"));
    EXPECT_EQ(screens.size(), 1u);
}

TEST(SignIn, AnAccountOfAnotherServiceGivesWayToWhatSheDoesNext) {
    App app;
    app.type(nameField, "小雨").type("密码", "123456");
    app.service().answer("/partner/social", R"({"code": 200, "id": "weibo-17"})");
    // The delay leaves time to do something else before the other service has answered.
    app.service().trouble("/partner/social", {.delay = 300});
    const auto ask = [&] { hands::tap(app.find("微博")->convertTo(nullptr, QPointF(5, 5))); };
    ask();
    // Turning to a text field gives up the waiting sign-in: its answer must not lead to a request.
    app.screen()->view()->viewWithTag<ui::TextField>(321)->focus();
    EXPECT_TRUE(app.pass(1s).service().requests("/user/login/open").isEmpty());
    ask();
    // Here signing in with name and password overtakes it, again with no request for the other
    // account.
    dynamic_cast<ui::Button&>(*app.find("登录")).tap();
    EXPECT_TRUE(app.pass(1s).shows("发现"));
    EXPECT_TRUE(app.service().requests("/user/login/open").isEmpty());
}

TEST(SignIn, AnAccountOfAnotherServiceSignsInAlsoWhenItsScreenWasLeft) {
    App app;
    app.service().answer("/partner/social", R"({"code": 200, "id": "weibo-17"})");
    app.tap("注册").service().trouble("/user/login/open", {.delay = 300});
    hands::tap(app.find("微博")->convertTo(nullptr, QPointF(5, 5)));
    // Waits until the request is really out. Leaving the screen earlier would test giving up, not
    // finishing.
    app.until([&] { return !app.service().requests("/user/login/open").isEmpty(); });
    app.screen()->popViewWithoutAnimation();
    EXPECT_TRUE(app.pass(1s).shows("发现"));
    const auto sent = app.service().requests("/user/login/open").last();
    EXPECT_TRUE(sent.has("openuname") && sent.has("openpic"));
}

} // namespace
