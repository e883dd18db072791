#pragma once

#include "app/LXViewController.h"
#include "app/routes/AppRoutes.h"
#include "platform/view/web/WebView.h"

/// A web page. Those of the service see the same client as its interface does; links of the
/// application lead back into it.
class LXWebViewController : public LXViewController {
public:
    explicit LXWebViewController(const routes::WebPage& route);

    void viewDidLoad() override;
    void load() override;

private:
    void navButton();
    bool shouldLoad(const QUrl& url);
    void route(const QString& link, bool isTapped);
    void setCookie(const QUrl& url);
    void showProgress(double fraction);
    void leftBtnTap();
    void closeBtnTap() { popView(); }

    const QString urlString_; // decoded once more when it is opened
    bool mayRouteUntapped_;   // once for each page that the student opened
    ui::WebView* webView_ = nullptr;
    ui::View* progressBar_ = nullptr;
    ui::Button* closeButton_ = nullptr;
};
