/*
 * Follows links as the application would and checks where they lead: to a screen, a tab, a
 * message, the sign-in page or an address outside. Links go through openLink() from the visible
 * screen, and the fixture stands in at both ends: a replaced opener notes addresses that leave the
 * application, and replaced factories note what a route carries. Tests that want the real screens
 * leave the factories alone and look at the texts shown.
 */
#include "app/Links.h"

#include <gtest/gtest.h>

#include "api/client/UserDataCenter.h"
#include "app/routes/AppRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/LiveRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "platform/core/Addresses.h"
#include "support/App.h"
#include "support/Seen.h"

namespace {

// What the result means depends on the test: a screen with its fields, a text seen there, a
// message or an address.
struct Case {
    const char* link;
    const char* result;
};

/// Follows links from the first tab.
class Links : public testing::Test {
protected:
    Links() {
        platform::setOpener([this](const QString& url) {
            outside = url;
            return true;
        });
    }

    void follow(const QString& link) {
        // Starts from the application's own page, even when the sign-in page is in front of it.
        openLink(link, AppDelegate::shared().visibleScreen());
        app.pass(1s);
    }

    /// Notes what the screen of a route is told, in place of opening it.
    template <class Route>
    void watch(auto... fields) {
        // The fields are pointers to members of the route, read when a link makes it. They are
        // noted after the screen's name in the order given here, and an empty screen is opened
        // instead.
        screens::factory<Route>() = [=, this](const Route& route) {
            told_ = QStringList{seen::nameOf(*screens::kind<Route>()), plain(route.*fields)...};
            return std::make_shared<LXViewController>();
        };
    }
    static QString plain(const QString& text) { return text; }
    static QString plain(int number) { return QString::number(number); }
    static QString plain(const LXCreatePracticeCommand_input& sheet) {
        return QVariant(toDictionary(sheet).values()).toStringList().join('+');
    }

    /// The screen that a link opens, with what it is told.
    std::string opened(const QString& link) {
        told_.clear();
        follow(link);
        // A route that is not watched notes nothing, so the name of the screen in front is taken,
        // which also shows that a link has led nowhere.
        const auto screen = told_.isEmpty() ? app.screenName() : told_.join(' ');
        app.screen()->navigation()->popToRoot(false);
        return screen.toStdString();
    }

    App app{{.signedIn = true}};
    QString outside; // the address that was opened there last

private:
    QStringList told_;
};

TEST_F(Links, OpenScreensAndTellThemWhatToShow) {
    using namespace routes;
    watch<WebPage>(&WebPage::urlString);
    watch<CourseDetail>(&CourseDetail::goodsID);
    watch<QuestionTree>(&QuestionTree::myExerciseListType, &QuestionTree::sid);
    watch<PaperList>(&PaperList::myExerciseListType, &PaperList::sid);
    watch<Practice>(&Practice::isCreatePractice, &Practice::collectionDic);
    watch<LiveList>(&LiveList::type, &LiveList::cellType, &LiveList::isBuy, &LiveList::ids);
    // Of two ids the last counts, 12ab is read as the number 12 and a missing id as 0, while a
    // text id keeps what follows its first equals sign. The address of h5 runs to the end of the
    // link, so y=2 stays part of it. Escapes that make up a character are decoded, as in the
    // address with 课, but the one that also holds %FF arrives unchanged.
    const Case cases[] = {
        {"velmar://?act=good_topic&id=7&id=112&x", "LXStudyDetailViewController 112"},
        {"velmar://?act=learn_chapter&id=12ab", "LXSheetExamListViewController 0 12"},
        {"velmar://?act=learn_wrong", "LXSheetExamListViewController 1 0"},
        {"velmar://?act=learn_examlist&type=2&id=a=3", "LXExerciseListViewController 2 a=3"},
        {"velmar://?act=learn_smarttiku&id=3", "LXPracticeViewController 1 3+2"},
        {"velmar://?act=live_list&ids=1,2", "LXVideoLiveViewController 1 2 1 1,2"},
        {"velmar://?act=h5&url=http%3A%2F%2Fa.cn%2F%3Fx%3D1&y=2",
         "LXWebViewController http://a.cn/?x=1&y=2"},
        {"https://a.cn/%E8%AF%BE?q=%FF", "LXWebViewController https://a.cn/%E8%AF%BE?q=%FF"},
        {"http://a.cn/%E8%AF%BE", "LXWebViewController http://a.cn/课"},
        {"velmar://?act=share", "LXStudyMainViewController"},
    };
    for (const auto& [link, result] : cases) EXPECT_EQ(opened(link), result) << link;
}

TEST_F(Links, LeadToScreensThatLoadWhatTheyName) {
    const Case cases[] = {
        // with something that is seen there
        {"learn_examlist&type=2&id=3", "2018年考研数学一真题"},
        {"learn_smarttiku&id=3", "开始做题"},
        {"learn_chapter&id=3", "章节练习"},
        {"learn_special&id=3", "开始练习"},
        {"learn_wrong&id=3", "错题本"},
        {"learn_coll&id=3", "收藏夹"},
        {"learn_record&id=3", "查看解析"},
        {"good_topic&id=105", "课程特色"},
        {"activity_topic&id=611", "包含商品"},
        {"cart", "全选"},
        {"order_my", "去付款"},
        {"order_topic&id=7013", "待付款"},
        {"coupon", "查看过期优惠券"},
        {"feedback", "查看过期优惠券"},
        {"qrcode", "扫一扫"},
        {"live_topic&id=401", "正在\n直播"},
        {"live_list&ids=401&sid=2", "直播指导"},
        {"exam_list&ids=501&sid=1", "阶段测评"},
        {"video_topic&id=301", "考点"},
        {"ask_my&id=3", "全部"},
    };
    for (const auto& [action, text] : cases) {
        follow(QString("velmar://?act=") + action);
        // Only the scanner gives this notice, on a device without a camera; it would stay in front
        // of the page.
        if (app.pass(1s).shows("此设备不支持扫描")) app.tap("确定");
        EXPECT_TRUE(app.shows(text)) << action << ": " << app.texts().join(" | ").toStdString();
        // The text above may be a heading that shows even when nothing has loaded, so the tips for
        // an empty page and for a failure are ruled out too.
        EXPECT_FALSE(app.shows("这里什么都没有") || app.shows("点击加载重试")) << action;
        app.screen()->navigation()->popToRoot(false);
    }
}

TEST_F(Links, SayWhenTheyLeadNowhere) {
    for (const auto* text : {"12345678", "课程 表", "velmar://?act=h5&url=", "http://"}) {
        follow(text);
        EXPECT_TRUE(app.shows("出错啦")) << text;
        app.screen()->popView();
        app.pass(1s);
    }
}

TEST_F(Links, ShowMessages) {
    // A link with noclick shows its msg as it stands, without decoding it, and its act is not
    // followed although it comes last.
    const Case cases[] = {
        {"velmar://?act=", "提示 敬请期待 确定"},
        {"velmar://?act=flying", "提示 请升级最新版本 确定"},
        {"velmar://?id=3", "提示 请升级最新版本 确定"},
        {"velmar://?noclick=1&msg=%E8%AF%BE&act=cart", "%E8%AF%BE"},
        {"velmar://?act=login", "您已经登录"},
        {"", "暂未开始"},
    };
    for (const auto& [link, message] : cases) {
        const auto before = app.texts();
        follow(link);
        const auto texts = app.texts();
        const bool isDialog = texts.contains("确定");
        // For a dialog the whole of the visible texts is compared, title and button included;
        // otherwise the toast.
        EXPECT_EQ((isDialog ? texts.join(' ') : app.toast()).toStdString(), message) << link;
        if (isDialog) app.tap("确定");
        // After five seconds a toast has gone as well, and equal texts show that no page was
        // opened behind the message.
        EXPECT_EQ(app.pass(5s).texts(), before) << link;
    }
}

TEST_F(Links, LeaveTheApplicationOnlyWithSchemesOfTheList) {
    // An address for webh5 needs a web scheme and something after it: a file address, a bare
    // "http" and a path open nothing. What is opened keeps its escapes, so the quotation mark
    // leaves as %22.
    const Case cases[] = {
        {"kestrin://?act=Learn&x=1%202", "kestrin://?act=Learn&x=1%202"},
        {"velmar://?act=webh5&url=https%3A%2F%2Fa.cn%2F%E8%AF%BE%22", "https://a.cn/%E8%AF%BE%22"},
        {"velmar://?act=webh5&url=file%3A%2F%2F%2Fetc%2Fpasswd", ""},
        {"velmar://?act=webh5&url=http", ""},
        {"velmar://?act=webh5&url=%2Fetc%2Fpasswd", ""},
        {"velmar://?act=webh5", ""},
    };
    for (const auto& [link, address] : cases) {
        // Cleared for each link, or an address from the one before would pass for its result.
        outside.clear();
        follow(link);
        EXPECT_EQ(outside.toStdString(), address) << link;
    }
}

TEST_F(Links, CallOnlyWhatIsATelephoneNumber) {
    // Spaces are dropped, while plus, hyphen, comma and # stay, so "+86 10-123,4#" becomes
    // "+8610-123,4#". A semicolon, a line break or a number that is only a space prevents the
    // call.
    const Case cases[] = {{"10086", "tel://10086"},
                          {"+86 10-123,4#", "tel://+8610-123,4#"},
                          {"1;rm", ""},
                          {"1\n", ""},
                          {" ", ""}};
    for (const auto& [number, address] : cases) {
        outside.clear();
        follow(QString("velmar://?act=tel&tel=") + number);
        // The same link is followed twice: cancelling must open nothing, and only the second
        // dialog is confirmed.
        app.tap("取消");
        EXPECT_EQ(outside, "");
        follow(QString("velmar://?act=tel&tel=") + number);
        app.tap("呼叫");
        EXPECT_EQ(outside.toStdString(), address) << number;
    }
}

TEST_F(Links, SelectTabsAndLeaveTheirScreensAsTheyAre) {
    const auto& tabs = *AppDelegate::shared().tabBarController;
    follow("velmar://?act=cart");
    follow("velmar://?act=find");
    EXPECT_EQ(tabs.selected(), 2);
    follow("velmar://?act=index");
    EXPECT_EQ(tabs.selected(), 0);
    // The cart was opened in the first tab and is still on top there after the visit to the third.
    EXPECT_EQ(app.screenName(), "LXShoppingCartViewController");
}

TEST_F(Links, AreCountedWhereTheyLeadToPractising) {
    follow("velmar://?act=learn_coll&id=12");
    // The subject joins the name of the page and the id of the link: 收藏夹 and 12 give 收藏夹_12.
    const auto event = app.service().requests("/partner/analytics/event").last();
    EXPECT_EQ(event["name"] + " " + event["action"] + " " + event["subject"],
              "lianxi 收藏夹 收藏夹_12");
}

TEST_F(Links, LeadToSigningInOnce) {
    UserDataCenter::endSession();
    follow("velmar://?act=cart");
    follow("velmar://?act=login");
    EXPECT_TRUE(app.shows("登录"));
    const auto& below = *AppDelegate::shared().visibleScreen();
    // The cart was not opened beneath the sign-in page: the first tab is still as it was.
    EXPECT_EQ(seen::nameOf(typeid(below)), "LXStudyMainViewController");

    auto* signIn = app.screen();
    app.tap("试试看");
    EXPECT_NE(app.screen(), signIn);
    openLink("velmar://?act=login", app.screen());
    app.pass(1s);
    // Compared by address: the link leads back to the sign-in page that was already open, not to a
    // second one above it.
    EXPECT_EQ(app.screen(), signIn);
}

} // namespace
