/*
 * Follows a new user from registration through naming the target to the first start, along with
 * binding a QQ account, resetting a password and choosing subjects. Each test has its own App,
 * signed out unless it says otherwise. Taps and typing lead through the screens, and the requests
 * received by the service show what was really sent. Several tests leave a screen or end a session
 * while something is under way, to see what is kept.
 */
#include <gtest/gtest.h>

#include "api/account/LXCheckUserCommand.h"
#include "api/account/LXRegisterCommand.h"
#include "api/account/LXSendCodeCommand.h"
#include "api/client/HostApplication.h"
#include "api/client/UserDataCenter.h"
#include "app/routes/AccountRoutes.h"
#include "support/App.h"

namespace {

/// With blanks that nobody sees.
void sendRegistration(App& app) {
    app.tap("注册")
        .type("手机号", "13900001111 ")
        .type("用户名", "阿文 ")
        .type("输入密码", "secret1");
    app.tap("发送验证码").pass(3s).type("验证码", "1234 ");
    // Return in the code field sends the form. Nothing is awaited here, so that a caller can step
    // in before the answer.
    hands::press(Qt::Key_Return);
}

TEST(NewStudent, RegistersNamesTheTargetAndIsStillThereAfterARestart) {
    App app;
    sendRegistration(app);
    ASSERT_EQ(app.pass(3s).pass(1s).screen()->title(), "完善资料");
    EXPECT_EQ(app.service().requests(LXRegisterCommand().path).value(0)["uname"], "阿文");
    EXPECT_EQ(app.tap("开始学习").toast(), "请选择本科学校");

    app.pass(3s).tap("本科院校").tap("北京").tap("京华师范大学");
    app.tap("报考专业").tap("哲学").tap("哲学").tap("逻辑学");
    app.tap("添加报考学校").tap("北京").tap("京华大学");
    // The same school again: the tap has no effect, and the choice of schools stays open.
    app.tap("添加报考学校").tap("北京").tap("京华大学");
    EXPECT_EQ(app.screen()->title(), "选择学校") << "a ticked school can't be picked again";
    app.tap("在该版块内搜索");
    hands::type("京华理工");
    hands::press(Qt::Key_Return);
    app.pass(1s).tap("京华理工大学").tap("考研年份").tap("完成");
    app.tap("考试科目").tap("英语一").tap("英语二").tap("英语二");
    // The toast belongs to the last tap. 英语二 stays chosen all the same, as the saved subjects
    // show, and 英语一 is not among them.
    EXPECT_EQ(app.toast(), "请选择英语(可选一／二)");
    app.pass(3s).tap("政治").tap("保存").pass(3s);
    EXPECT_TRUE(app.shows("英语二,政治"));

    EXPECT_EQ(app.tap("开始学习").toast(), "资料完善成功!");
    EXPECT_TRUE(app.restart().tap("我的").shows("京华大学, 逻辑学"));
    // The two target schools in the order they were picked, the first one once although it was
    // tapped twice.
    EXPECT_EQ(UserDataCenter::defaultCenter().schids, "1,11");
}

TEST(NewStudent, FindsThePartOfTheTargetThatWasEnteredWhenTheSignInEnded) {
    App app;
    app.type("用户名(Fennix账号可直接登陆)", "新同学").type("密码", "123456").tap("登录").pass(3s);
    app.tap("本科院校").tap("北京").tap("京华师范大学");
    // This state ends the session, which brings the sign-in page back in the middle of the form.
    // The school entered before has to be there after signing in again.
    app.service().answer("/course/subject/list", R"({"state": -100000})");
    EXPECT_TRUE(app.tap("考试科目").pass(1s).shows("忘记密码？"));
    app.service().recover();
    app.type("密码", "123456").tap("登录").pass(3s).tap("政治").tap("保存").pass(3s);
    EXPECT_TRUE(app.shows("京华师范大学") && app.shows("政治"));
}

TEST(NewStudent, GetsNoCodeForATakenNumberOrWithoutAnAnswer) {
    App app;
    EXPECT_EQ(app.tap("注册").type("手机号", "1380013800").tap("发送验证码").toast(),
              "请输入正确的手机号");
    // The field is found by its content, and the 0 completes the ten digits to 13800138000, a
    // number already taken.
    EXPECT_EQ(app.pass(3s).type("1380013800", "0").tap("发送验证码").toast(), "手机号已被注册");
    app.service().trouble(LXCheckUserCommand().path, {.refuse = true});
    EXPECT_EQ(app.pass(3s).tap("发送验证码").toast(), "网络链接失败");
    // Covers all three attempts: a number too short, a taken one and a failed check must not lead
    // to a code.
    EXPECT_TRUE(app.service().requests(LXSendCodeCommand().path).isEmpty());
}

TEST(NewStudent, IsSignedInAlsoAfterGoingBackWhileTheRegistrationWaited) {
    App app;
    sendRegistration(app);
    // The screen that sent the registration is gone when the answer comes; signing in must not
    // depend on it.
    app.screen()->popViewWithoutAnimation();
    EXPECT_EQ(app.settle().pass(3s).screen()->title(), "完善资料");
}

TEST(NewStudent, IsRegisteredAlsoWhenAGuestsRequestIsRefusedMeanwhile) {
    App app;
    // Holds the registration back, so that the refusal below falls between its sending and its
    // answer.
    app.service().trouble(LXRegisterCommand().path, {.delay = 200});
    sendRegistration(app);
    HostApplication::current().whenRefused();
    EXPECT_EQ(app.pass(3s).screen()->title(), "完善资料");
}

TEST(NewStudent, ADoubleTapOnQQOpensTheBindingOnce) {
    App app;
    const auto* caption = app.find("QQ");
    // A bare tap with no waiting, so the second one comes before the first has opened its screen.
    // Two screens are then the sign-in page and one binding.
    hands::tap(caption->convertTo(nullptr, caption->bounds()).center());
    EXPECT_EQ(app.tap("QQ").pass(1s).screen()->navigation()->screens().size(), 2u);
}

TEST(NewStudent, APasswordTypedForAnOldAccountDoesNotGoToANewOne) {
    App app;
    app.tap("QQ").type("手机号／邮箱／用户名", "阿文　").type("密码", "wrong").tap("完成").pass(3s);
    app.tap(QPointF(280, 122)).tap("完成").pass(1s);
    const auto request = app.service().requests(LXRegisterCommand().path).value(0);
    // Joined from the name 阿文, without its wide blank, the 1 of isbind and the type qq.
    EXPECT_EQ(request["uname"] + request["isbind"] + request["opentype"], "阿文1qq");
    EXPECT_FALSE(request.has("passwd"));
    EXPECT_EQ(app.screen()->title(), "完善资料");
}

TEST(Password, OneCountdownServesEveryScreenAndTheNewPasswordSignsIn) {
    App app;
    app.tap("忘记密码？")
        .type("手机号", "13800138000")
        .tap("发送验证码")
        .pass(10s)
        .screen()
        ->popView();
    // A newly opened screen goes on with the running count. From 47, another 46 seconds lead to 1,
    // and one more brings the caption back.
    EXPECT_TRUE(app.pass(1s).tap("忘记密码？").shows("47"));
    EXPECT_TRUE(app.pass(46s).shows("1"));
    EXPECT_TRUE(app.pass(1s).shows("获取验证码"));

    app.type("手机号", "13800138000").type("验证码", "1234").tap("下一步");
    EXPECT_EQ(app.type("请输入密码", "abcdef").type("请再次输入密码", "abcde").tap("完成").toast(),
              "请输入相同的密码");
    app.pass(3s).tap(QPointF(300, 180));
    // Completes abcde to abcdef, so that both entries agree.
    hands::type("f");
    app.tap("完成")
        .pass(3s)
        .type("用户名(Fennix账号可直接登陆)", "小雨")
        .type("密码", "abcdef")
        .tap("登录");
    EXPECT_TRUE(UserDataCenter::defaultCenter().isLogined());
}

TEST(Subjects, OnlyASavedChoiceIsReported) {
    App app({.signedIn = true});
    QStringList told;
    app.open(routes::ChangeSubject{[&](auto& ids, auto&) { told << ids; }}).tap("数学二");
    app.service().trouble("", {.refuse = true});
    EXPECT_EQ(app.tap("保存").screen()->title(), "改科目");
    EXPECT_TRUE(told.isEmpty());
    app.service().recover();
    app.tap("保存").pass(1s);
    // One entry holding the joined ids: the failed attempt reported nothing and the successful one
    // reported once.
    EXPECT_EQ(told, QStringList("1,2,5"));
}

} // namespace
