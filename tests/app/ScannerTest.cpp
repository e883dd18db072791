/*
 * Tests the scanner with pictures in the place of a camera. show() draws a code into a file and
 * makes the camera setting point to it, and scan() opens the scanner by its link and lets a second
 * pass. The tests then look at which screen is in front, how many lie below it, or which message
 * is shown.
 */
#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>
#include <gtest/gtest.h>

#include "app/Links.h"
#include "platform/core/Device.h"
#include "platform/core/Settings.h"
#include "support/App.h"

namespace {

/// Puts a picture of the code before the camera.
void show(const QString& text, ZXing::BarcodeFormat format = ZXing::BarcodeFormat::QRCode) {
    const auto code = ZXing::MultiFormatWriter(format)
                          .setEncoding(ZXing::CharacterSet::UTF8)
                          .setMargin(4)
                          .encode(text.toStdWString(), 300, 300);
    // The encoder gives a matrix of bits; a set bit becomes a black pixel and any other a white
    // one.
    QImage picture(code.width(), code.height(), QImage::Format_RGB32);
    for (int y = 0; y < code.height(); ++y) {
        for (int x = 0; x < code.width(); ++x)
            picture.setPixel(x, y, code.get(x, y) ? 0 : 0xffffff);
    }
    // Static, so that the folder outlives the call. A local one would delete the picture on
    // return, before the scanner has read it.
    static const QTemporaryDir folder;
    picture.save(folder.filePath("code.png"));
    platform::setSetting("camera", folder.filePath("code.png"));
    platform::Device::current().hasCamera = true;
}

App& scan(App& app) {
    openLink("velmar://?act=qrcode", app.screen());
    return app.pass(1s);
}

TEST(Scanner, OpensWhatTheCodeNamesOnceEachTimeItIsShown) {
    App app({.signedIn = true});
    show("velmar://?act=order_topic&id=课12");
    scan(app);
    EXPECT_EQ(app.screenName(), "LXOrderDetailViewController");
    // The first screen, the scanner and the order. The code stays before the camera for the whole
    // second and still opens a single screen.
    EXPECT_EQ(app.screen()->navigation()->screens().size(), 3);

    // The new picture is in place before the scanner comes back to the front, so it cannot read
    // the old code again.
    show("velmar://?act=cart");
    app.screen()->popView();
    app.pass(1s);
    EXPECT_EQ(app.screenName(), "LXShoppingCartViewController");
}

TEST(Scanner, GoesOnUntilThereIsAQrCode) {
    App app({.signedIn = true});
    show("12345678", ZXing::BarcodeFormat::Code128);
    scan(app).pass(10s);
    EXPECT_EQ(app.screen()->title(), "扫一扫");
}

TEST(Scanner, SaysWhenThereIsNoCameraOrItCannotBeOpened) {
    App app({.signedIn = true});
    platform::setSetting("camera", "/dev/null");
    // The first round has no camera at all; the second claims one, but its source holds no
    // picture. Both end in the same message, and the scanner stays open behind it.
    for (const bool hasCamera : {false, true}) {
        platform::Device::current().hasCamera = hasCamera;
        EXPECT_TRUE(scan(app).shows("此设备不支持扫描"));
        EXPECT_TRUE(app.tap("确定").shows("请将条形码/二维码放入扫描区域内"));
    }
}

} // namespace
