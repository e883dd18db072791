#include "platform/kits/OpenedUrls.h"

#include <gtest/gtest.h>

#include "platform/kits/Partners.h"
#include "tests/support/App.h"

namespace {

using platform::Partners;

struct Payment : platform::Payment {
    explicit Payment(QString& handled) : handled(handled) {}
    void start(const QString&, const QString&) override {}
    bool pay(const QVariantMap&, std::function<void(const QVariantMap&)>) override { return false; }
    bool handleUrl(const QString& url) override {
        handled = url;
        return true;
    }
    QString& handled;
};

TEST(OpenedUrl, GoesToThePartnerThatItIsFrom) {
    App app;
    QString alipay;
    QString wechat;
    Partners::shared().alipay = std::make_unique<Payment>(alipay);
    Partners::shared().wechat = std::make_unique<Payment>(wechat);
    platform::receiveUrls([](const QString& url) { AppDelegate::shared().openUrl(url); });

    ASSERT_TRUE(platform::handOver("velmar://safepay/?{\"状态\":9000}"));
    app.until([&] { return !alipay.isEmpty(); });
    EXPECT_EQ(alipay, "velmar://safepay/?{\"状态\":9000}");
    EXPECT_TRUE(AppDelegate::shared().openUrl("wxsample://pay/?ret=0"));
    EXPECT_EQ(wechat, "wxsample://pay/?ret=0");
    EXPECT_FALSE(AppDelegate::shared().openUrl("velmar://?act=cart"));
}

} // namespace
