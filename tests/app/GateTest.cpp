/*
 * Plays the end of a sign-in at various moments and checks what is left once somebody has signed
 * in again. A scripted answer tells the application that its session is over, the sign-in page
 * comes up, and the fixture signs in either the same student or another. The same one finds her
 * pages, boxes and drafts again, while for another they are gone. Scripted answers stay in force
 * until recover(), so it has to run before a step that needs the sample data.
 */
#include <gtest/gtest.h>

#include "api/client/UserDataCenter.h"
#include "app/Draft.h"
#include "app/Links.h"
#include "app/Stage.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "platform/view/screens/Dialogs.h"
#include "support/App.h"
#include "ui/LXAlertView.h"
#include "ui/LXImagePickerManager.h"

namespace {

const QByteArray sessionEnded = R"({"state": -100000, "errmsg": "请重新登录"})";
const QByteArray another = R"({"state": 1, "res": {"uid": "1003", "uname": "阿明", "isdone": 1}})";

class Gate : public testing::Test {
protected:
    /// Opens a screen whose request the service answers with the end of the sign-in.
    template <class Route>
    void openAfterTheEnd(const char* path, const Route& route) {
        // The answer is scripted before the page opens, since opening it sends the request.
        // Afterwards the service is itself again, so that the page can load once she has signed
        // in.
        app.service().answer(path, sessionEnded);
        app.open(route);
        EXPECT_TRUE(isAtSignIn()) << path;
        app.service().recover();
    }
    // Types no name: the form must already hold that of the student who was signed in last.
    void signIn() { app.type("密码", "123456").tap("登录").pass(1s); }
    void signInAsAnother() {
        // The other uid and cookie make this a different student, whatever name the form holds.
        // The answer stays scripted, so call recover() before the first student signs in again.
        app.service().answer(
            "/user/login", local::Answer{.body = another,
                                         .headers = {{"Set-Cookie", "YFE_pfyp=another; Path=/"}}});
        signIn();
    }
    bool isAtSignIn() { return screens::is<routes::SignIn>(app.screen()); }
    // Counts the pages of the application itself; the sign-in page has a navigation of its own.
    static size_t depth() {
        return AppDelegate::shared().visibleScreen()->navigation()->screens().size();
    }

    App app{{.signedIn = true}};
};

/// Also what is hidden or covered.
QStringList allTexts(ui::View* view) {
    QStringList texts(view->shownText());
    for (auto* child : view->subviews()) texts += allTexts(child);
    return texts;
}

TEST_F(Gate, TheSameStudentGoesOnWhereSheWas) {
    using namespace routes;
    const auto goesOn = [&](const char* path, const auto& route, const QString& text) {
        openAfterTheEnd(path, route);
        signIn();
        EXPECT_TRUE(app.pass(1s).shows(text)) << path << app.texts().join(" | ").toStdString();
        // Back to the root without animation, so that the next route starts from the same place.
        app.screen()->navigation()->popToRoot(false);
    };
    goesOn("/shop/order/list", Orders{}, "去付款");
    goesOn("/shop/order/get", OrderDetail{"7013"}, "待付款");
    goesOn("/shop/coupon/list", Coupons{}, "查看过期优惠券");
    goesOn("/course/ask/list", MyQuestions{"3"}, "等价无穷小为什么不能直接代入加减式？");
    goesOn("/zode/record/list", PracticeRecords{"3"}, "查看解析");
    goesOn("/zode/wrong/list", QuestionTree{QuestionTree::WrongQuestions, "3"}, "高等数学");
    goesOn("/zode/sheet/list", PaperList{PaperList::PastPapers, "3"}, "2018年考研数学一真题");
    goesOn("/zode/sheet/special", SpecialTopics{"3"}, "开始练习");

    openAfterTheEnd("/shop/order/list", Orders{});
    // Signing in makes the page ask again, so the trouble has to be set before it. The page then
    // offers a retry instead of staying blank.
    app.service().trouble("/shop/order/list", {.refuse = true});
    signIn();
    app.service().recover();
    EXPECT_TRUE(app.tap("点击加载重试").shows("去付款"));
}

struct Lesson : platform::Living, Performer {
    void leaveStage() override { told << "away"; }
    void returnToStage() override { told << "back"; }
    QStringList told;
};

TEST_F(Gate, WhatAStudentHasUnderWayHearsThatSheIsAwayAndBack) {
    Lesson lesson;
    Stage::shared().enter(&lesson);
    openAfterTheEnd("/shop/order/list", routes::Orders{});
    // A second notice of the same state must not tell the lesson twice: it has still heard only
    // one "away", and after signing in only one "back".
    AppDelegate::shared().addUserLoginStateObserver();
    EXPECT_EQ(lesson.told.join(' '), "away");
    signIn();
    AppDelegate::shared().addUserLoginStateObserver();
    EXPECT_EQ(lesson.told.join(' '), "away back");

    // It enters the stage anew and hears "away" a third word on, but no "back", because the one
    // who signs in is not the one who left.
    Stage::shared().enter(&lesson);
    openAfterTheEnd("/shop/order/list", routes::Orders{});
    signInAsAnother();
    EXPECT_EQ(lesson.told.join(' '), "away back away");
}

TEST_F(Gate, AnotherStudentFindsNothingOfTheOneBefore) {
    const auto& tabs = AppDelegate::shared().tabBarController;
    // Runs downwards so that the first tab is in front at the end, with an order page open in all
    // four.
    for (int tab = 3; tab >= 0; --tab) {
        tabs->select(tab);
        app.pass(1s).open(routes::OrderDetail{"7013"});
    }
    // Weak pointers, so that the list itself keeps no screen alive and expired() shows whether the
    // application has let go of it.
    std::vector<std::weak_ptr<ui::Screen>> before{tabs};
    for (const auto& tab : tabs->tabs()) {
        const auto& stack = dynamic_cast<ui::NavigationStack&>(*tab.screen).screens();
        before.insert(before.end(), stack.begin(), stack.end());
    }
    ui::show(app.screen(), ui::Alert{"提示", "小雨，确认吗？", {"确定"}});
    (new LXAlertView("小雨，删除吗？", ""))->show(app.screen());
    const Draft draft("a page");
    // A sending that is still under way when the student changes. It is completed as failed
    // further down, where its toast must no longer appear.
    const auto sent = draft.sending({[](auto*, bool) { ui::toast("发送失败"); }, {}});

    openAfterTheEnd("/shop/order/list", routes::Orders{});
    // With these answers empty of data, a name or address found below can only be left over from
    // the student before.
    for (const auto* path : {"/shop", "/zode", "/course", "/user/info/my"})
        app.service().answer(path, R"({"state": 0})");
    // Drops the request for the orders that ended the session; one that is counted later was sent
    // for the new student.
    app.service().forgetRequests();
    signInAsAnother();

    app.pass(3s);
    sent.complete(nullptr, true);
    EXPECT_TRUE(app.toast().isNull()) << "she hasn't sent anything";
    for (const auto& screen : before) EXPECT_TRUE(screen.expired());
    EXPECT_TRUE(app.service().requests("/shop/order/list").isEmpty());
    for (int tab = 0; tab < 4; ++tab) {
        AppDelegate::shared().tabBarController->select(tab);
        app.pass(1s);
        EXPECT_EQ(depth(), 1u);
        const auto texts = allTexts(ui::Window::shared().rootView()).join('|');
        for (const auto* word : {"小雨", "北京市海淀区", "13800138000", "京华大学"})
            EXPECT_FALSE(texts.contains(word)) << tab << texts.toStdString();
    }
}

TEST_F(Gate, AGuestWhoFollowsALinkToAStudentsPageIsLedBackToSigningIn) {
    openAfterTheEnd("/shop/order/list", routes::Orders{});
    openLink("velmar://?act=order_my", app.screen());
    EXPECT_TRUE(app.pass(1s).pass(1s).shows("登录"));
    EXPECT_EQ(app.screen()->navigation()->screens().size(), 1u);

    // What is typed on the way in stays when another page is refused what it has asked for.
    app.tap("注册");
    // A refusal that comes while the sign-in is already open must not start it afresh, or the
    // registration form would be lost.
    AppDelegate::shared().whenRefused();
    EXPECT_EQ(app.pass(1s).screen()->title(), "注册");
}

TEST_F(Gate, WhatATapHadBegunWaitsForAnotherTap) {
    LXShopCartData goods;
    goods.good_id = "106";
    app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
    app.service().answer("/shop/order/add", sessionEnded);
    app.tap("提交订单");
    ASSERT_TRUE(isAtSignIn());
    app.service().recover();
    // From here on, a request to add the order could only be a repetition that nobody tapped for.
    // An order must not be placed by signing in alone.
    app.service().forgetRequests();
    signIn();
    EXPECT_TRUE(app.pass(1s).shows("林"));
    EXPECT_TRUE(app.service().requests("/shop/order/add").isEmpty());
    EXPECT_EQ(app.tap("提交订单").pass(1s).screen()->title(), "支付订单");
}

TEST_F(Gate, ACourseThatWasOpenedAsAGuestIsHersAfterSigningIn) {
    // The course is loaded without a session first, so the page has to load again after signing in
    // to show the lessons in place of the button to enrol.
    UserDataCenter::endSession();
    app.open(routes::CourseDetail{"101"});
    EXPECT_TRUE(app.shows("立即报名"));
    app.tap("加入购物车");
    ASSERT_TRUE(isAtSignIn());
    signIn();
    EXPECT_TRUE(app.pass(1s).shows("马克思主义基本原理"));
    EXPECT_FALSE(app.shows("立即报名"));
}

TEST_F(Gate, WhoWasAskedToSignInWhileLookingAroundGoesOnThere) {
    openAfterTheEnd("/shop/order/list", routes::Orders{});
    // The link is followed from the registration page, and its course opens over the orders that
    // were refused.
    openLink("velmar://?act=good_topic&id=106", app.tap("注册").pass(1s).screen());
    app.pass(1s).tap("立即报名").pass(1s).type("请输入真实姓名", "林");
    app.type("请输入手机号", "13800138000").tap("提交订单").pass(1s);
    ASSERT_TRUE(isAtSignIn());
    app.service().forgetRequests();
    signIn();
    EXPECT_TRUE(app.pass(1s).shows("林"));
    EXPECT_EQ(depth(), 4u) << "the home page, her orders, the course and its form";
    EXPECT_TRUE(app.service().requests("/shop/order/add").isEmpty());
    EXPECT_EQ(app.tap("提交订单").pass(1s).screen()->title(), "支付订单");
}

TEST_F(Gate, ARefusalLeadsToSigningInWhateverPageIsInFront) {
    app.service().answer("/shop/order/list", sessionEnded);
    auto* home = app.screen();
    // Held here so that the page outlives its removal: it is gone from the front before the answer
    // to its request arrives, and the refusal must still be acted on.
    const auto orders = screens::make(routes::Orders{});
    home->pushView(orders);
    orders->popViewWithoutAnimation();
    EXPECT_EQ(app.screen(), home);
    EXPECT_EQ(app.settle().toast(), "请重新登录") << "she hears why";
    app.pass(1s);
    EXPECT_TRUE(isAtSignIn());

    signIn();
    app.service().answer("/misc/push/add", sessionEnded);
    // Sends a request that belongs to no page.
    AppDelegate::shared().submitTokenInfo();
    app.settle().pass(1s);
    EXPECT_TRUE(isAtSignIn()) << "also when only the device was told of";
}

TEST_F(Gate, WhatAGuestHasWrittenIsHersOnceSheHasSignedIn) {
    const routes::QuestionComments comments{"9"};
    UserDataCenter::endSession();
    app.open(comments).tap("我来说几句");
    hands::type("想问一句");
    app.service().answer("/course/comment/add", sessionEnded);
    hands::press(Qt::Key_Return);
    app.settle().pass(1s).service().recover();
    ASSERT_TRUE(isAtSignIn());
    signIn();
    const auto isThere = [&] {
        // Leaves for the root first, so that the comments are opened anew and the text can only
        // come from what was kept.
        app.screen()->navigation()->popToRoot(false);
        return app.pass(1s).open(comments).tap("我来说几句").shows("想问一句");
    };
    UserDataCenter::endSession();
    EXPECT_FALSE(isThere()) << "for another guest";
    // Brings up the sign-in page, as ending the session alone does not.
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(1s);
    signIn();
    EXPECT_TRUE(isThere());
}

TEST_F(Gate, WhatIsHalfWrittenIsThereAgainForItsStudentUntilItIsSent) {
    using routes::Correction;
    // Drafts are kept apart by question: what is written on 11 must not show on 12.
    const auto reportOn = [](const char* question) {
        return Correction{.correctType = Correction::ErrorReport, .fid = question};
    };
    const Correction question{.correctType = Correction::Question,
                              .sidArray = {{"1", "政治"}, {"2", "英语一"}}};
    const auto leave = [this] {
        app.screen()->navigation()->popToRoot(false);
        app.pass(1s);
    };
    app.open(reportOn("11")).type("请描述你发现的错误", "答案有误");
    leave();
    EXPECT_FALSE(app.open(reportOn("12")).shows("答案有误"));
    leave();
    app.open(question).tap("科目").tap("英语一").type("用一句话概括你的问题", "定语从句");
    app.type("请详细描述你的问题", "如何断句");
    const ui::Image picture = ui::Image::solid(Qt::red, {40, 40});
    // Hands the picture over as the picker would, without opening one.
    dynamic_cast<LXImagePickerManagerDelegate&>(*app.screen()).selectWithImage(picture);
    leave();
    app.open(routes::QuestionComments{"9"}).tap("我来说几句");
    hands::type("写到一半");
    leave();

    // A refused picture leads to signing in, and loses nothing either.
    app.service().answer("/img/up/add", sessionEnded);
    app.open(question).tap("提交");
    ASSERT_TRUE(isAtSignIn());
    app.service().recover();
    signInAsAnother();
    // The draft has to be hidden from the other student but not lost, since its owner finds it
    // again below.
    for (const auto* text : {"如何断句", "定语从句", "英语一"})
        EXPECT_FALSE(app.open(question).shows(text));
    app.service().recover();

    UserDataCenter::endSession();
    // The form takes its name from here; otherwise it would hold that of the student who has just
    // left.
    UserDataCenter::defaultCenter().uname = "小雨"; // who signs in
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(1s);
    signIn();
    EXPECT_TRUE(app.open(reportOn("11")).shows("答案有误"));
    EXPECT_EQ(app.tap("提交").toast(), "添加成功");
    EXPECT_FALSE(app.pass(3s).open(reportOn("11")).shows("答案有误"));
    EXPECT_TRUE(app.open(question).shows("英语一") && app.shows("定语从句"));
    EXPECT_EQ(app.tap("提交").toast(), "提问成功");
    // One upload was refused before the students changed and one went through now, which shows
    // that the picture was kept with the text.
    EXPECT_EQ(app.service().requests("/img/up/add").size(), 2);
    EXPECT_FALSE(app.pass(3s).open(question).shows("如何断句"));
    // Sending the question has cleared its own draft only; the comment was not sent and stays.
    EXPECT_TRUE(app.open(routes::QuestionComments{"9"}).tap("我来说几句").shows("写到一半"));
}

TEST_F(Gate, ABoxIsSeenOnlyWithItsScreen) {
    app.open(routes::Coupons{});
    int answers = 0;
    auto* alert = new LXAlertView("休息一下", "");
    alert->addAction({"继续做题", LXAlertAction::Filled, [&](auto&) { ++answers; }});
    alert->show(app.screen());
    ui::show(app.screen(), ui::Alert{"提示", "要退出吗？", {"确定"}, 0, [&](int) { ++answers; }});
    EXPECT_TRUE(app.pass(1s).shows("要退出吗？"));

    // The cart covers the coupons and with them both boxes. A box of the cart can be answered
    // meanwhile without bringing those back.
    openLink("velmar://?act=cart", app.screen());
    EXPECT_FALSE(app.pass(1s).shows("要退出吗？") || app.shows("继续做题"));
    ui::show(app.screen(), ui::Alert{"提示", "删除吗？", {"删除"}});
    EXPECT_FALSE(app.pass(1s).tap("删除").shows("要退出吗？"));

    app.screen()->popView();
    // Back on the coupons the two boxes are there again, the later one on top, and both still run
    // their actions: one answer each makes 2.
    app.pass(1s).tap("确定").tap("继续做题");
    EXPECT_EQ(answers, 2);
    EXPECT_FALSE(app.shows("继续做题"));
}

} // namespace
