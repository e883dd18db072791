#include "platform/view/web/WebView.h"

#include <private/qopenglcontext_p.h>
#include <unistd.h>

#include <QLibrary>
#include <QQuickWindow>
#include <algorithm>

#include "platform/core/Addresses.h"
#include "platform/core/Callback.h"
#include "platform/core/Files.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/web/WebCookies.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr int mostMessages = 10;   // a page that never stops asking could not be left
constexpr size_t mostWindows = 10; // each takes a process and 10 MB or more
constexpr double widestTap = 20;
constexpr auto tapCounts = 60s;   // a page may ask a slow service before it acts on one
constexpr auto patience = 30s;    // with a window that has no address yet
constexpr auto slidingIn = 400ms; // of a screen

QString userAgentSuffix;
WebEngine* engine = nullptr;

QString cacheFolder() { return platform::cachesFolder() + "/web"; }

/// The engine ends the process over a line break or NUL.
bool isHeaderValue(const QString& value) {
    return !value.isNull() && std::ranges::none_of(value, [](QChar c) { return c < u' '; });
}

/// The engine crashes without a shared context, which a window drawn in software doesn't have.
void provideSharedContext() {
    if (QOpenGLContext::globalShareContext()) return;
    auto* context = new QOpenGLContext; // as long as the engine: to the end
    context->create();
    qt_gl_set_global_share_context(context);
}

WebEngine& startedEngine() {
    if (engine) return *engine;
    provideSharedContext();
    // The engine's sandbox refuses to run for root.
    if (geteuid() == 0) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    QLibrary library(WEB_ENGINE_LIBRARY);
    auto* start = reinterpret_cast<StartWebEngine*>(library.resolve("startWebEngine"));
    if (!start) qFatal("%s", qPrintable(library.errorString()));
    static WebCookies cookies;
    engine = start({cacheFolder(), platform::documentsFolder() + "/web", userAgentSuffix,
                    [](const auto& cookie) { cookies.added(cookie); },
                    [](const auto& cookie) { cookies.removed(cookie); }});
    cookies.share(*engine);
    return *engine;
}

using Pages = std::vector<std::unique_ptr<WebPage>>;

auto find(Pages& pages, const WebPage* page) {
    return std::ranges::find(pages, page, &std::unique_ptr<WebPage>::get);
}

std::unique_ptr<WebPage> takeFrom(Pages& pages, const WebPage* page) {
    const auto found = find(pages, page);
    auto taken = std::move(*found);
    pages.erase(found);
    return taken;
}

/// Called when a page leads on, which may take seconds, and when another one is there: the second
/// half of a double click would send a form twice, or press what nobody has read.
void endPress() { Window::shared().endPress(); }

} // namespace

WebView::WebView(const QRectF& frame) : View(frame) {
    Window::shared().willDraw.connect(this, [this] { layoutSubviews(); });
}

WebView::~WebView() = default;

void WebView::load(const QUrl& url) {
    if (!platform::isWebAddress(url)) return;
    if (!pages_.empty()) {
        stopWaiting();
        pages_.resize(1);
        showNewest();
        return pages_.front()->load(url);
    }
    call(onProgress, 0);
    platform::after(this, engine ? 0ms : slidingIn, [this, url] {
        if (pages_.empty()) pages_.push_back(makePage());
        pages_.front()->load(url);
    });
}

void WebView::loadAgain(const std::function<bool(const QUrl&)>& isMeant) {
    for (const auto& page : pages_) {
        const bool hasFailed = !hasLoaded_ && page->progress() == 1;
        if (hasFailed || isMeant(page->url())) page->load(page->url());
    }
}

bool WebView::canGoBack() const {
    return pages_.size() > 1 || (!pages_.empty() && pages_.back()->canGoBack());
}

void WebView::goBack() {
    stopWaiting();
    if (pages_.back()->canGoBack()) return pages_.back()->goBack();
    close(pages_.back().get());
}

std::unique_ptr<WebPage> WebView::makePage() {
    auto made = startedEngine().makePage(this);
    auto* page = made.get();
    page->mayLoad = [this](const QUrl& url) {
        return (!shouldLoad || shouldLoad(url)) && platform::isWebAddress(url);
    };
    page->headers = [this](const QUrl& url) {
        QList<std::pair<QByteArray, QByteArray>> fields;
        if (!headers) return fields;
        for (const auto& [name, value] : headers(url))
            if (isHeaderValue(value)) fields.emplace_back(name.toUtf8(), value.toUtf8());
        return fields;
    };
    page->onMessage = [this, page](const QString& text, bool isQuestion, const auto& answer) {
        const auto host = page->url().host(); // none while a script writes into an empty window
        showMessage(host.isEmpty() ? url().host() : host, text, isQuestion, answer);
    };
    page->onPicture = [this](const GiveFile& give) { onPicture ? onPicture(give) : give({}); };
    page->onWindow = [this]() -> WebPage& { return openWindow(); };
    page->onLeave = [this] {
        if (tap_.isRunning()) endPress();
    };
    page->onClose = [this, page] {
        endPress();
        close(page);
    };
    page->onProgress = [this, page](double fraction) {
        isComing(page) ? windowProgressed(page, fraction) : showProgress();
    };
    page->onFinish = [this, page](bool succeeded) {
        hasLoaded_ |= succeeded || !page->title().isEmpty(); // half of it may have come
        if (isComing(page)) windowFinished(page, succeeded);
        if (page == pages_.back().get()) call(onFinish);
    };
    page->onHistory = [this] { call(onHistory); };
    page->onTitle = [this] { call(onTitle, title()); };
    layOut(*page);
    return made;
}

WebPage& WebView::openWindow() {
    endPress();
    if (coming_.size() == mostWindows) coming_.erase(coming_.begin());
    auto& page = *coming_.emplace_back(makePage());
    page.item().setVisible(false);
    waitForWindow();
    return page;
}

bool WebView::isComing(const WebPage* page) { return find(coming_, page) != coming_.end(); }

/// She sees that something loads, or she would tap again, and pay twice.
void WebView::waitForWindow() {
    waiting_.once(patience, [this] { showProgress(); });
    showProgress();
}

void WebView::windowProgressed(WebPage* page, double fraction) {
    // Before it has begun, the address is that of what is still to come.
    const bool hasBegun = fraction > 0 && fraction < 1;
    if (hasBegun && platform::isWebAddress(page->url())) return showWindow(page);
    if (fraction == 0 && !waiting_.isRunning()) waitForWindow();
}

void WebView::windowFinished(WebPage* page, bool succeeded) {
    if (succeeded && platform::isWebAddress(page->url())) return showWindow(page);
    if (succeeded && page->url().isEmpty()) return; // a script will name the address, or close it
    waiting_.stop();
    showProgress();
}

void WebView::showWindow(WebPage* page) {
    waiting_.stop();
    if (pages_.size() == mostWindows) pages_.erase(pages_.begin() + 1); // she began with the first
    pages_.push_back(takeFrom(coming_, page));
    endPress();
    showNewest();
}

void WebView::stopWaiting() {
    coming_.clear();
    waiting_.stop();
    showProgress();
}

void WebView::close(WebPage* page) {
    if (isComing(page)) {
        takeFrom(coming_, page);
        waiting_.stop();
        return showProgress();
    }
    if (pages_.size() == 1) return; // which the student leaves herself
    const auto closed = takeFrom(pages_, page);
    showNewest();
}

/// Keys go on working where they did.
void WebView::showNewest() {
    const bool hasKeys = std::ranges::any_of(childItems(), &QQuickItem::hasFocus);
    for (const auto& page : pages_) page->item().setVisible(page == pages_.back());
    if (hasKeys) pages_.back()->item().forceActiveFocus();
    call(onTitle, title());
    call(onHistory);
    showProgress();
}

void WebView::giveUpKeys() {
    for (auto* item : childItems()) item->setFocus(false);
}

void WebView::showProgress() {
    call(onProgress, waiting_.isRunning() ? 0 : pages_.back()->progress());
}

void WebView::touchEnded(const Touch& touch) {
    if ((touch.inWindow - touchedAt_).manhattanLength() > widestTap) return;
    messages_ = 0;
    tap_.once(tapCounts, [] {});
}

bool WebView::takeTap() {
    const bool counts = tap_.isRunning();
    tap_.stop();
    return counts;
}

void WebView::showMessage(const QString& host, const QString& text, bool isQuestion,
                          const std::function<void(bool)>& answer) {
    if (++messages_ > mostMessages) return answer(false);
    const auto buttons = isQuestion ? QStringList{"取消", "确定"} : QStringList{"确定"};
    show(this, Alert{.title = host, // so that no page passes for the application
                     .message = text,
                     .buttons = buttons,
                     .onButton = [answer, last = buttons.size() - 1](int button) {
                         answer(button == last);
                     }});
}

QString WebView::clearCache() {
    if (!engine) return {};
    engine->clearCache();
    return cacheFolder();
}

void WebView::setUserAgentSuffix(const QString& suffix) {
    userAgentSuffix = suffix;
    if (engine) engine->setUserAgentSuffix(suffix);
}

/// Keys would go on moving a page that nobody sees. One that held them has them again once it is
/// back, unless something else has taken them since.
void WebView::itemChange(ItemChange change, const ItemChangeData& data) {
    View::itemChange(change, data);
    if (change == ItemVisibleHasChanged) setEnabled(data.boolValue);
}

void WebView::layoutSubviews() {
    for (const auto& page : pages_) layOut(*page);
    for (const auto& page : coming_) layOut(*page);
}

/// The engine draws for the screen's own scale, not for that of the window: it gets as many pixels
/// as are seen.
void WebView::layOut(WebPage& page) {
    auto& window = Window::shared();
    const double scale = window.pixelsPerPoint() / window.quickWindow()->devicePixelRatio();
    auto& item = page.item();
    const QSizeF seen = size() * scale;
    if (item.size() == seen) return;
    item.setTransformOrigin(QQuickItem::TopLeft);
    item.setSize(seen);
    item.setScale(1 / scale);
    page.setZoom(scale);
}

} // namespace ui
