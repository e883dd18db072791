/*
 * Drives the signed-in app through profile, settings and feedback with simulated taps and typing,
 * then checks toasts, visible texts, stored user data and the requests that were sent. The service
 * is made to refuse, delay or answer differently with trouble() and answer(), and recover() ends
 * that. Time is moved by the tests themselves, so the order of arranging, tapping and passing time
 * decides which request is still under way when the next thing happens.
 */
#include <gtest/gtest.h>

#include <QDir>

#include "account/zone/LXProfileViewController.h"
#include "api/account/LXChangeUserDataCommand.h"
#include "api/account/LXUserDataCommand.h"
#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/text/TextInput.h"
#include "support/App.h"

namespace {

class MyZone : public testing::Test {
protected:
    App& openProfile() { return app.tap("我的").tap("小雨"); }
    App& openSettings() { return app.tap("我的").tap(QPointF(351, 42)); }

    // Members are built in the order they are declared, so the app is set up before the shared
    // user data is looked up.
    App app{{.signedIn = true}};
    UserDataCenter& user = UserDataCenter::defaultCenter();
    const QString changePath = LXChangeUserDataCommand().path;
};

TEST_F(MyZone, ARefusedChangeIsTakenBackAndReachesNoFile) {
    const auto before = user.preschname;
    app.service().answer(changePath, R"({"state": 0, "errmsg": "不能修改"})");
    openProfile().tap("本科院校").tap("北京").tap("京华医科大学");
    EXPECT_EQ(app.toast(), "不能修改");
    EXPECT_TRUE(app.shows(before));

    app.service().recover();
    // Confirming both pickers untouched must change neither value; joined, the two need one
    // comparison.
    const auto kept = user.year + user.subcity;
    app.pass(3s).tap("考研年份").tap("完成").tap("所在地区").tap("完成");
    EXPECT_EQ(user.year + user.subcity, kept) << "the pickers open at hers";
    app.pass(1s).tap("考研年份").tap("2018").pass(1s).tap("完成");
    // Reading the file replaces what is in memory, so the next line checks what was really stored:
    // the old school, since the change was refused, and the year 2018.
    user.readUserDataFromFile();
    EXPECT_EQ(user.preschname + user.year, before + "2018");
}

TEST_F(MyZone, TheLastPickCountsWhicheverAnswerComesLast) {
    // The delay keeps this answer under way while both years are picked. When it comes, it must
    // not put an older year over the pick.
    openProfile().service().trouble("/user/info/my", {.delay = 200});
    LXUserDataCommand().getMyInfo([](auto*, bool) {}); // as at the start
    auto& profile = dynamic_cast<LXProfileViewController&>(*app.screen());
    // The picks follow each other with no time between them. The later one, 2020, has to win on
    // the screen, in the user data and in the last request.
    profile.selectPickerWith(nullptr, nullptr, "2018");
    profile.selectPickerWith(nullptr, nullptr, "2020");
    EXPECT_TRUE(app.shows("2020年"));
    EXPECT_TRUE(app.pass(1s).shows("2020年"));
    EXPECT_EQ(user.year, "2020");
    EXPECT_EQ(app.service().requests(changePath).last()["year"], "2020");
}

TEST_F(MyZone, WhatSheHasPickedIsThereWhenSheComesBackBeforeTheAnswer) {
    const auto before = user.year;
    // Picks a year, leaves the profile while the change is under way and opens a new one. The new
    // screen never saw the pick itself, so the year it shows must have been kept outside the first
    // screen.
    const auto pickAndComeBack = [&](const QString& year) {
        app.service().trouble(changePath, {.delay = 1000});
        dynamic_cast<LXProfileViewController&>(*app.screen())
            .selectPickerWith(nullptr, nullptr, year);
        app.screen()->popViewWithoutAnimation();
        platform::Clock::advance(1s);
        app.screen()->pushView(std::make_shared<LXProfileViewController>());
        platform::Clock::advance(1s);
        EXPECT_TRUE(app.shows(year + "年"));
    };
    openProfile().service().answer(changePath, R"({"state": 0, "errmsg": "不能修改"})");
    pickAndComeBack("2015");
    // Once the refusal arrives, the second screen must go back to the former year, although the
    // first one sent the change.
    EXPECT_EQ(app.settle().toast(), "不能修改");
    EXPECT_TRUE(app.shows(before + "年"));

    app.service().recover();
    pickAndComeBack("2016");
    EXPECT_TRUE(app.settle().shows("2016年"));
    EXPECT_EQ(user.year, "2016");
}

TEST_F(MyZone, HerPictureStaysUntilTheNextOneIsThere) {
    // Pictures are compared, not texts, so the window is drawn afresh before its strip is copied.
    const auto seen = [] { // above her name, or in the first row
        ui::Window::shared().renderNow();
        return ui::Window::shared().picture().copy(0, 128, 750, 140);
    };
    app.tap("我的");
    // The same steps run on the zone screen first and then on the profile, which the second round
    // opens.
    for (const bool inProfile : {false, true}) {
        if (inProfile) app.tap("小雨");
        const QImage before = seen();
        app.service().trouble("/avatars/小雨", {.refuse = true});
        // The suffix makes it a new address, so a new picture is asked for and refused. The old
        // one has to stay, both at once and after the failure.
        user.updateUserDataToFileWith({{"onpic", user.onpic + "?2"}});
        EXPECT_EQ(seen(), before);
        EXPECT_EQ((app.pass(1s), seen()), before);

        app.service().recover();
        // The address is taken out but remembered, and put back at the end so that the second
        // round begins with a picture again.
        const auto address = std::exchange(user.onpic, "");
        user.updateUserDataToFileWith({});
        EXPECT_NE(seen(), before) << "she has none any more";
        user.updateUserDataToFileWith({{"onpic", address}});
        app.pass(1s);
    }
}

TEST_F(MyZone, StoredSchoolsStayWhenTheServiceIsAway) {
    // The first visit brings the schools while the service still answers; the second has to do
    // with what was stored then.
    openProfile().tap("本科院校").screen()->popView();
    app.pass(1s).service().trouble("", {.refuse = true});
    EXPECT_TRUE(app.tap("本科院校").pass(1s).shows("北京"));
}

TEST_F(MyZone, ASearchWithoutAMatchSaysSo) {
    openProfile().tap("本科院校").tap("在该版块内搜索");
    hands::type("查无此校");
    hands::press(Qt::Key_Return);
    EXPECT_TRUE(app.pass(1s).shows("这里什么都没有"));
}

TEST_F(MyZone, RegionsThatFailedToComeAreAskedForAgain) {
    openProfile().service().trouble("/misc/region/list", {.refuse = true});
    app.tap("所在地区").service().recover();
    EXPECT_TRUE(app.tap("点击加载重试").shows("天津"));

    const QString reason(60, u'忙');
    // Sixty characters don't fit on one line, which tests whether a long reason still ends above
    // 667.
    app.tap("取消").service().answer(
        "/misc/region/list", QString(R"({"state": 0, "errmsg": "%1"})").arg(reason).toUtf8());
    // The retry above has brought the regions. Without removing the stored ones, the list might
    // appear without asking the service, and the reason would never be seen.
    QDir(platform::cachesFolder() + "/location").removeRecursively();
    const auto* words = app.tap("所在地区").find(reason);
    ASSERT_TRUE(words);
    EXPECT_LT(words->convertTo(nullptr, words->bounds()).bottom(), 667);
}

TEST_F(MyZone, TargetSchoolsAreDraggedIntoOrderDeletedAndAdded) {
    // Three ids but two names: the id 12 has no name and is missing from the result below.
    user.updateUserDataToFileWith({{"schids", "1,11,12"}, {"schnames", "甲,乙"}});
    openProfile().tap("报考院校");
    hands::drag({50, 530}, {142, 530}, false);
    EXPECT_TRUE(app.shows("甲") && !app.shows("乙")) << "it lies above its neighbour";
    // Ends the drag that was left hanging, so that the two real ones start from a clean state.
    ui::Window::shared().touches().cancel();
    app.pass(1s);
    hands::drag({50, 530}, {330, 530});
    hands::drag({50, 530}, {180, 530});
    app.pass(1s).tap("添加院校").tap("北京").tap("京华医科大学").tap("完成");
    // From 1,11 the two drags together arrive at 11,1, and the added school follows as 13.
    // Deleting 11 then leaves 1 and 13, whose names are checked next.
    EXPECT_EQ(user.schids, "11,1,13");

    app.tap("报考院校").tap(QPointF(70, 497)).tap("完成");
    EXPECT_EQ(user.schnames, "甲,京华医科大学");

    user.updateUserDataToFileWith({{"schids", ""}, {"schid", "0"}});
    // Forgets the earlier changes, so that the emptiness check at the end speaks of the last tap
    // alone.
    app.service().forgetRequests();
    EXPECT_EQ(app.tap("报考院校").tap("完成").toast(), "请选择报考学校");
    EXPECT_TRUE(app.service().requests(changePath).isEmpty());
}

TEST_F(MyZone, APhoneIsBoundAndAFailedUploadIsSaid) {
    user.phone = "";
    openProfile().tap("未绑定").type("请输入您的手机号", "13700002222").tap("获取验证码").pass(1s);
    EXPECT_EQ(app.texts().filter("s后重新获取").size(), 1);
    // With the user's data refused, the new number can't come from fetching it again; the binding
    // itself has to enter it.
    app.pass(3s).type("请输入验证码", "1234").service().trouble("/user/info/my", {.refuse = true});
    dynamic_cast<ui::Button&>(*app.find("提交")).tap();
    app.screen()->popViewWithoutAnimation(); // before the answer
    EXPECT_EQ(app.pass(1s).toast(), "手机号绑定成功");
    EXPECT_TRUE(app.shows("13700002222"));

    app.service().trouble("/user/avatar/add", {.refuse = true});
    dynamic_cast<LXProfileViewController&>(*app.screen())
        .selectWithImage(ui::Image::solid(Qt::red, {9, 9}));
    EXPECT_EQ(app.pass(1s).toast(), "网络链接失败");
}

TEST_F(MyZone, RefusedFeedbackStandsInTheEmptyFormThatWasOpenedMeanwhile) {
    // Return moves from the message to the contact field, which gets the 7. The form is then left
    // and a new one opened before the answer is there, so the text must not be seen yet.
    const auto sendAndComeBack = [&](const QString& text) {
        hands::type(text);
        hands::press(Qt::Key_Return);
        hands::type("7");
        app.service().trouble("/misc/feedback/add", {.delay = 1000});
        dynamic_cast<ui::Button&>(*app.find("提交反馈")).onTap();
        app.screen()->popViewWithoutAnimation();
        platform::Clock::advance(1s);
        dynamic_cast<ui::Button&>(*app.find("意见反馈")).onTap();
        platform::Clock::advance(1s);
        EXPECT_FALSE(app.shows(text));
    };
    openSettings().tap("帮助与反馈").tap("意见反馈");
    // The refusal carries no reason, so the toast shows the app's own words.
    app.service().answer("/misc/feedback/add", R"({"state": 0})");
    sendAndComeBack("字太小");
    EXPECT_EQ(app.settle().toast(), "发送失败");
    EXPECT_TRUE(app.shows("字太小"));

    sendAndComeBack("了");
    // An unfinished input by the keyboard counts as content of the form, even though no character
    // has been entered yet. The returned text must then stay away.
    QInputMethodEvent composing("zi", {});
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composing);
    EXPECT_FALSE(app.settle().shows("字太小了")) << "it would take away what she composes";
}

TEST_F(MyZone, ClearingTheCacheFollowsNoLink) {
    const auto kept = platform::documentsFolder() + "/lesson";
    platform::replaceFile(kept, "bytes");
    // 3 << 20 is 3145728 bytes, enough to keep the shown size from being rounded to 0.0MB.
    platform::replaceFile(platform::cachesFolder() + "/large", QByteArray(3 << 20, 'x'));
    // The link leads to the folder of the kept lesson; a deletion that went through it would take
    // the lesson along.
    QFile::link(platform::documentsFolder(), platform::cachesFolder() + "/link");
    EXPECT_FALSE(openSettings().shows("0.0MB"));
    EXPECT_TRUE(app.tap("清除缓存").shows("0.0MB"));
    EXPECT_TRUE(QFile::exists(kept));
}

TEST_F(MyZone, TheNextUserSeesNothingOfTheOneWhoSignedOut) {
    int ends = 0;
    auto& delegate = AppDelegate::shared();
    // Counts how often the signal is sent while the user signs out; exactly once is expected.
    delegate.startVideoDownload.connect(&delegate, [&] { ++ends; });
    openSettings().tap("退出登录").tap("确定").pass(3s);
    EXPECT_EQ(ends, 1);
    // The sign-in page still offers the former name, so the field is found by it and its text
    // replaced.
    dynamic_cast<ui::TextField&>(*app.find("小雨")).setText("新同学");
    app.type("密码", "123456").tap("登录").pass(3s);
    EXPECT_EQ(app.screen()->title(), "完善资料");
    EXPECT_FALSE(app.shows("报考学校1"));
}

TEST_F(MyZone, FeedbackIsKeptWhenSendingFailsAndThenStandsInTheList) {
    openSettings().tap("帮助与反馈").tap("意见反馈");
    EXPECT_TRUE(app.tap("提交反馈").shows("你还什么都没有写"));
    app.tap("确定");
    hands::type("字太小");
    hands::press(Qt::Key_Return);
    hands::type(QString(60, '7'));
    // Of 60 typed digits the contact field keeps 50, and the last request must carry the same 50.
    EXPECT_TRUE(app.settle().shows(QString(50, '7')));

    app.service().trouble("", {.refuse = true});
    auto& message = dynamic_cast<ui::TextArea&>(*app.find("字太小"));
    dynamic_cast<ui::Button&>(*app.find("提交反馈")).onTap();
    message.focus();
    // The failed sending must not set the message back to what was sent: the addition has to stay
    // and go out with the second attempt.
    hands::type("了"); // while it is under way
    EXPECT_EQ(app.pass(1s).toast(), "发送失败");
    app.service().recover();
    EXPECT_TRUE(app.tap("提交反馈").pass(3s).tap("我的反馈").shows("字太小了"));
    EXPECT_EQ(app.service().requests("/misc/feedback/add").last()["contact"], QString(50, '7'));
}

} // namespace
