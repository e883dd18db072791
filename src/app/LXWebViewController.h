#pragma once

#include <QTemporaryDir>
#include <memory>

#include "app/LXViewController.h"
#include "app/routes/AppRoutes.h"
#include "platform/core/Callback.h"
#include "platform/view/web/WebView.h"
#include "ui/LXImagePickerManager.h"

/// A web page. Those of the service see the same client as its interface does; links of the
/// application lead back into it.
class LXWebViewController : public LXViewController, public LXImagePickerManagerDelegate {
public:
    explicit LXWebViewController(const routes::WebPage& route);

    void viewDidLoad() override;
    void load() override;
    void selectWithImage(const ui::Image& image) override;
    void selectNothing() override { givePicture({}); }

private:
    void navButton();
    bool shouldLoad(const QUrl& url);
    void route(const QString& link, bool isTapped);
    void setCookie(const QUrl& url);
    void choosePicture(const ui::GiveFile& give);
    void givePicture(const QString& file) { call(std::exchange(givePicture_, {}), file); }
    void showProgress(double fraction);
    void leftBtnTap();
    void closeBtnTap() { popView(); }

    const QString urlString_;                 // decoded once more when it is opened
    bool mayRouteUntapped_;                   // once for each page that the student opened
    ui::GiveFile givePicture_;                // while the student chooses
    std::shared_ptr<QTemporaryDir> pictures_; // those that pages were given
    int pictureCount_ = 0;
    ui::WebView* webView_ = nullptr;
    ui::View* progressBar_ = nullptr;
    ui::Button* closeButton_ = nullptr;
};
