#include "app/LXWebViewController.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <array>

#include "api/client/LXAPIManager.h"
#include "api/client/LXSettings.h"
#include "api/client/UserDataCenter.h"
#include "app/Links.h"
#include "app/SharedCookies.h"
#include "platform/core/Addresses.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"
#include "ui/Artwork.h"

namespace {

constexpr double barHeight = 2;

bool isRoutingUntapped = false; // the student hasn't asked for the page that opens

/// The entry of the configuration's list to whose hosts the address belongs; null when it is none
/// of the service's.
QString containsDomin(const QUrl& url) {
    const auto host = "." + url.host();
    for (const auto& domain : LXGetConfig().value("domain").toString().split(',')) {
        if (!domain.isEmpty() && host.endsWith("." + domain, Qt::CaseInsensitive)) return domain;
    }
    return {};
}

/// Whether every address that the settings name in this domain is https, and the service's own. A
/// link with http, which anybody may have written, then gets no sign-in.
bool isEncrypted(const QUrl& service, const QString& domain) {
    return platform::isEncrypted(service) &&
           std::ranges::none_of(std::array{"mobileSite", "webSite", "serviceChat"},
                                [&](auto* site) {
                                    const QUrl url(platform::setting(site));
                                    return url.scheme() == "http" && containsDomin(url) == domain;
                                });
}

platform::Fields clientHeaders() {
    auto headers = identityHeaders();
    if (UserDataCenter::defaultCenter().isLogined()) headers += targetHeaders();
    return headers;
}

} // namespace

LXWebViewController::LXWebViewController(const routes::WebPage& route)
    : urlString_(route.urlString), mayRouteUntapped_(!isRoutingUntapped) {}

void LXWebViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    logPageName = "H5跳转页面";
    navButton();

    ui::WebView::setUserAgentSuffix("; " + userAgent());
    webView_ = view()->add<ui::WebView>(view()->bounds());
    webView_->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    webView_->headers = [](const QUrl&) { return clientHeaders(); };
    // The view outlives the screen for a moment.
    webView_->shouldLoad = weakly(this, [this](const QUrl& url) { return shouldLoad(url); });
    webView_->onPicture = weakly(this, [this](const auto& give) { choosePicture(give); });
    webView_->onTitle = weakly(this, [this](const QString& title) { setTitle(title); });
    webView_->onProgress = weakly(this, [this](double fraction) { showProgress(fraction); });
    webView_->onHistory = weakly(this, [this] { closeButton_->setHidden(!webView_->canGoBack()); });

    const double barBottom = ui::navigationBarHeight - ui::statusBandHeight;
    progressBar_ = new ui::View({0, barBottom - barHeight, 0, barHeight});
    progressBar_->setBackgroundColor(artwork::deepBlue);
    progressBar_->setTouchable(false);
    addToBar(progressBar_);
}

/// A new sign-in is no business of other sites: what she has typed or ordered there stays.
void LXWebViewController::load() {
    const auto isOwn = [](const QUrl& url) { return !containsDomin(url).isNull(); };
    if (platform::isWebAddress(webView_->url())) return webView_->loadAgain(isOwn);
    const QUrl url(percentDecoded(urlString_));
    if (platform::isWebAddress(url) && !url.host().isEmpty()) return webView_->load(url);
    showTipsViewWithType(Tips::Error, view());
}

void LXWebViewController::navButton() {
    const auto back = ui::Image::named("backButton.png");
    auto* backButton = new ui::Button({{0, 0}, back.size()});
    backButton->setImage(back);
    backButton->setContentAlignment(ui::Alignment::Left);
    backButton->setImageInsets({-3, 0, 0, 0}); // where other screens have theirs
    backButton->setHitMargin(12);
    backButton->onTap = [this] { leftBtnTap(); };

    closeButton_ = new ui::Button({0, 0, 40, 40});
    closeButton_->setImage(ui::Image::named("closeButton"));
    closeButton_->setHidden(true);
    closeButton_->onTap = [this] { closeBtnTap(); };
    setLeftItems({backButton, closeButton_});
}

void LXWebViewController::leftBtnTap() {
    if (webView_->canGoBack()) return webView_->goBack();
    popView();
}

bool LXWebViewController::shouldLoad(const QUrl& url) {
    const auto link = url.toString();
    const bool isTapped = webView_->takeTap();
    if (link.startsWith(ownScheme) || link.startsWith(sisterScheme() + '?')) {
        // The link is routed later, as it may lead away from this page.
        platform::later(this, [this, link, isTapped] { route(link, isTapped); });
        return false;
    }
    if (isTapped) mayRouteUntapped_ = true;
    setCookie(url);
    return true;
}

/// Follows a link into the application. Without a tap this works once for each page that the
/// student opened, as any frame of any page can ask for it, on a timer too.
void LXWebViewController::route(const QString& link, bool isTapped) {
    if (ui::Window::shared().topScreen() != this) return;
    if (!isTapped && !mayRouteUntapped_) return;
    if (!isTapped) mayRouteUntapped_ = false;
    const QScopedValueRollback routing(isRoutingUntapped, !isTapped);
    openLink(link, this);
}

void LXWebViewController::setCookie(const QUrl& url) {
    const auto domain = containsDomin(url);
    if (domain.isNull()) return;
    const QUrl service(LXGetConfig().value("apiUrl").toString());
    SharedCookies::shared().copy(service, url, domain, isEncrypted(service, domain));
}

void LXWebViewController::choosePicture(const ui::GiveFile& give) {
    givePicture_ = give;
    LXImagePickerManager::defaultManager().setMyViewController(this);
    LXImagePickerManager::defaultManager().showInView();
}

/// The page reads the file when it sends it, so the file stays as long as the screen.
void LXWebViewController::selectWithImage(const ui::Image& image) {
    if (!pictures_) pictures_ = std::make_shared<QTemporaryDir>();
    const auto file = pictures_->filePath(QString("%1.jpg").arg(++pictureCount_));
    const auto isSaved = std::make_shared<bool>();
    platform::inBackground(
        [=, folder = pictures_] { *isSaved = platform::replaceFile(file, image.jpeg(0.92)); },
        weakly(this, [this, file, isSaved] {
            if (!*isSaved) ui::toast("存储空间不足，无法使用照片");
            givePicture(*isSaved ? file : QString());
        }));
}

void LXWebViewController::showProgress(double fraction) {
    if (fraction == 0) ui::withoutAnimation([this] { progressBar_->setWidth(0); });
    ui::animate(0.3, [this, fraction] {
        progressBar_->setWidth(view()->width() * std::max(fraction, 0.1));
        progressBar_->setAlpha(fraction < 1 ? 1 : 0);
    });
}
