/*
 * Follows push messages from their arrival to an alert, an opened screen and a hit at the service.
 * The fixture feeds messages to the push partner of a running application and reads the counted
 * ids from the requests for x.gif. Further tests send a message before the start has ended, and
 * check when the push token is registered. In these tests a message of type 4 carries a link and
 * is counted when the link is opened, while types 3, 5 and 99 are counted on arrival.
 */
#include <gtest/gtest.h>

#include "api/account/LXLoginCommand.h"
#include "api/client/LXSettings.h"
#include "api/client/UserDataCenter.h"
#include "platform/partners/Partners.h"
#include "support/App.h"

namespace {

/// Messages that arrive while the application runs.
class Push : public testing::Test {
protected:
    // The content goes under the "aps" key, where the receiver looks for it, and the second that
    // passes lets an alert come up.
    void receive(const QVariantMap& aps) {
        platform::Partners::shared().push->onMessage({{"aps", aps}});
        app.pass(1s);
    }
    /// The ids of the messages that were counted since the last call.
    std::string counted() {
        QStringList ids;
        for (const auto& hit : app.service().requests("/x.gif")) ids << hit["id"];
        // The whole log is cleared, not just the hits, so a test that needs other requests must
        // read them before.
        app.service().forgetRequests();
        return ids.join(' ').toStdString();
    }

    App app{{.signedIn = true}};
};

TEST_F(Push, AMessageIsShownAndCounted) {
    receive({{"type", 5}, {"alert", "明天 19:00 开课"}, {"taskid", "7"}});
    EXPECT_EQ(hands::joined(app.texts()), "提示, 明天 19:00 开课, 确定");
    EXPECT_EQ(counted(), "7");
    app.tap("确定");

    // The type may be a number or a string, and a message without a text gets a general one.
    receive({{"type", "5"}, {"taskid", "8"}});
    EXPECT_TRUE(app.shows("你有一条新消息,请点击查看"));
    app.tap("确定");
}

TEST_F(Push, AMessageIsShownAlsoWhileNobodyIsSignedInAndALinkWaits) {
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    receive({{"type", 4}, {"alert", "新课上架"}, {"id", "velmar://?act=cart"}});
    // The link has to wait because nobody is signed in, whereas the plain message below is shown
    // regardless.
    EXPECT_FALSE(app.pass(1s).shows("新课上架"));
    receive({{"type", 5}, {"alert", "今晚维护"}});
    EXPECT_TRUE(app.shows("今晚维护"));
}

TEST_F(Push, ALinkIsOpenedWhenTheStudentWantsIt) {
    // A text of nothing but a space counts as none, so the general sentence is expected.
    const QVariantMap cart{
        {"type", "4"}, {"alert", " "}, {"id", "velmar://?act=cart"}, {"taskid", "9"}};
    receive(cart);
    EXPECT_EQ(hands::joined(app.texts()), "提示, 你有一条新消息,请点击查看, 取消, 确定");
    app.tap("取消");
    EXPECT_EQ(app.screenName(), "LXStudyMainViewController");
    // A declined link is not counted, although its message was shown.
    EXPECT_EQ(counted(), "");

    receive(cart);
    app.tap("确定");
    EXPECT_EQ(app.screenName(), "LXShoppingCartViewController");
    EXPECT_EQ(counted(), "9");
}

TEST_F(Push, EachLinkIsOpenedByItsOwnQuestion) {
    receive({{"type", 4}, {"id", "velmar://?act=cart"}, {"taskid", "10"}});
    receive({{"type", 4}, {"id", "velmar://?act=coupon"}, {"taskid", "11"}});
    // The first question is still in front, so the first tap opens the cart and counts 10. The
    // second question keeps its own link and counts 11.
    app.tap("确定");
    EXPECT_EQ(counted(), "10");
    app.tap("确定");
    EXPECT_EQ(app.screenName(), "LXCouponListViewController");
    EXPECT_EQ(counted(), "11");
}

TEST_F(Push, OfTheLinksThatWaitForTheSignInTheNewestIsAskedFor) {
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(1s);
    receive({{"type", 4}, {"id", "velmar://?act=cart"}, {"taskid", "14"}});
    receive({{"type", 4}, {"id", "velmar://?act=coupon"}, {"taskid", "15"}});
    receive({{"type", 3}, {"taskid", "16"}});
    // The callback tells the delegate about the new login state by hand, and only then can the
    // waiting link be asked about.
    LXLoginCommand().requestWithDictionary({.email = "小雨", .passwd = "123456"}, [](auto*, bool) {
        AppDelegate::shared().addUserLoginStateObserver();
    });
    app.settle().pass(1s).tap("确定");
    EXPECT_EQ(app.screenName(), "LXCouponListViewController");
    // One question was enough: the older link was replaced and does not come up later.
    EXPECT_FALSE(app.pass(1s).shows("确定"));
    // The type 3 message was counted on arrival, before the sign-in, and the coupon link when it
    // was opened. The replaced 14 is missing.
    EXPECT_EQ(counted(), "16 15");
}

TEST_F(Push, OthersLeaveTheScreenAsItIs) {
    const auto before = app.texts();
    receive({{"type", 99}, {"taskid", "12"}});
    EXPECT_EQ(LXGetConfig()["ctime"], "0");
    receive({{"type", 3}, {"taskid", "13"}});
    receive({});
    // The two silent messages are counted in their order, and the empty one neither counts nor
    // shows anything.
    EXPECT_EQ(counted(), "12 13");
    EXPECT_EQ(app.texts(), before);
}

TEST(PushAtTheStart, ALinkIsOpenedWhenTheStartHasEndedWhateverIsTapped) {
    for (const auto* button : {"取消", "确定"}) {
        // Each button gets an application of its own, so that both meet a start that is still
        // running.
        App app({.signedIn = true, .launched = false});
        platform::Partners::shared().push->onMessage(
            {{"aps", QVariantMap{{"type", 4}, {"id", "velmar://?act=cart"}}}});
        app.pass(500ms).tap(button).pass(4s).pass(8s);
        EXPECT_EQ(app.screenName(), "LXShoppingCartViewController") << button;
    }
}

TEST(PushToken, IsRegisteredWithTheRecordOfWhoeverSignsIn) {
    App app;
    // The record that is saved here names a year but no user, so no token may be sent for it.
    UserDataCenter::defaultCenter().updateUserDataToFileWith({{"year", "2019"}});
    EXPECT_TRUE(app.settle().service().requests("/misc/push/add").isEmpty());
    LXLoginCommand().requestWithDictionary({.email = "小雨", .passwd = "123456"},
                                           [](auto*, bool) {});
    const auto sent = app.settle().service().requests("/misc/push/add");
    ASSERT_EQ(sent.size(), 1);
    EXPECT_EQ(sent[0]["uid"], "1001");
    EXPECT_EQ(sent[0]["token"].size(), 32);

    // An answer with a newer interface version brings up the request to upgrade, here as well.
    app.service().answer("/misc/push/add", R"({"state": 1, "version": 6})");
    AppDelegate::shared().submitTokenInfo();
    EXPECT_TRUE(app.settle().pass(1s).shows("应用版本过低，请升级"));
}

} // namespace
