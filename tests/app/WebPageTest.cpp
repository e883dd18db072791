#include <gtest/gtest.h>

#include "api/LXSettings.h"
#include "api/ServerConfig.h"
#include "api/UserDataCenter.h"
#include "app/LXSkipUrlViewController.h"
#include "platform/core/Files.h"
#include "tests/support/App.h"

namespace {

/// Web pages of the service, opened by links.
class WebPage : public testing::Test {
protected:
    void follow(const QString& link) {
        LXSkipUrlViewController::defualtSkip().skipUrlWithUrl(
            link, AppDelegate::shared().visibleScreen());
        app.pass(1s);
    }
    QString url(const QString& path, const QString& host = "127.0.0.1") {
        return "http://" + host + ":" + app.service().address().section(':', 1) + path;
    }
    void waitForTitle(const QString& title) {
        app.until([&] { return app.screen()->title() == title; });
    }
    /// What the service was asked for when the page was opened.
    local::Request open(const QString& page) {
        app.service().forgetRequests();
        follow(page);
        const auto path = QUrl(page).path();
        app.until([&] { return !app.service().requests(path).isEmpty(); });
        return app.service().requests(path).first();
    }
    /// The engine drops touches that come before it has drawn the page.
    void tapUntil(const std::function<bool()>& happened) {
        auto tapped = std::chrono::steady_clock::time_point();
        app.until([&] {
            if (happened()) return true;
            if (std::chrono::steady_clock::now() - tapped > 300ms) {
                hands::tap({187, 400});
                tapped = std::chrono::steady_clock::now();
            }
            return false;
        });
        app.pass(1s);
    }
    void tapBack() { app.tap(QPointF(18, 42)); }

    App app{{.signedIn = true}};
};

TEST_F(WebPage, SeesTheSameClientAsTheServiceDoes) {
    const auto session = UserDataCenter::session();
    auto request = open(url("/misc/siteinfo/agreement"));
    EXPECT_EQ(request.headers["qp-appvers"], "5");
    EXPECT_EQ(request.headers["qp-year"], UserDataCenter::defaultCenter().year);
    EXPECT_FALSE(request.headers.contains("qp-ukey"));
    EXPECT_TRUE(request.headers["user-agent"].contains("; Corvina VozUre/1.0 (Corvina-IOS/"));
    EXPECT_EQ(request.headers["cookie"], "YFE_pfyp=" + session);
    waitForTitle("用户协议");

    // Another domain of the service, and one that only looks like it.
    auto config = LXGetConfig();
    config["domain"] = "127.0.0.1,,study.localhost";
    platform::writePropertyList(serverConfigPath(), config);
    EXPECT_EQ(open(url("/user/look", "www.study.localhost")).cookie("YFE_pfyp"), session);
    EXPECT_EQ(open(url("/user/look?study.localhost", "mystudy.localhost")).cookie("YFE_pfyp"), "");

    UserDataCenter::endSession();
    request = open(url("/find/stories", "www.study.localhost"));
    EXPECT_FALSE(request.headers.contains("cookie"));
    EXPECT_FALSE(request.headers.contains("qp-year"));
    EXPECT_EQ(request.headers["qp-appvers"], "5");
}

TEST_F(WebPage, SendsFormsAndGoesBackPageByPage) {
    app.service().page("/form", [](const auto&) {
        return local::Answer{.body =
                                 "<title>留言</title><form method=post action=/service/message>"
                                 "<input type=hidden name=text value='何时开课？'>"
                                 "<button style='position:fixed;inset:0'>"};
    });
    open(url("/form"));
    waitForTitle("留言");
    tapUntil([&] { return app.screen()->title() == "已收到您的留言"; });
    const auto sent = app.service().requests("/service/message").first();
    EXPECT_EQ(sent["text"], "何时开课？");
    EXPECT_EQ(sent.headers["qp-appvers"], "5");

    tapBack();
    waitForTitle("留言");
    tapBack();
    EXPECT_EQ(app.screen()->name(), "LXStudyMainViewController");
}

TEST_F(WebPage, LeadsBackIntoTheApplicationAndStays) {
    app.service().page("/link", [](const auto&) {
        return local::Answer{.body =
                                 "<title>活动</title><a style='position:fixed;inset:0' "
                                 "href='velmar://?act=cart&msg=课'>"};
    });
    open(url("/link"));
    tapUntil([&] { return app.screen()->name() == "LXShoppingCartViewController"; });
    tapBack();
    EXPECT_EQ(app.screen()->title(), "活动");
}

} // namespace
