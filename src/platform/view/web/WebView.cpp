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

constexpr int mostMessages = 10; // a page that never stops asking could not be left
constexpr double widestTap = 20;
constexpr auto tapCounts = 5s;    // a page may ask its service before it acts on one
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

} // namespace

WebView::WebView(const QRectF& frame) : View(frame) {
    Window::shared().willDraw.connect(this, [this] { layoutSubviews(); });
}

WebView::~WebView() = default;

void WebView::load(const QUrl& url) {
    if (!platform::isWebAddress(url)) return;
    if (page_) return page_->load(url);
    call(onProgress, 0);
    platform::after(this, engine ? 0ms : slidingIn, [this, url] {
        if (!page_) makePage();
        page_->load(url);
    });
}

void WebView::makePage() {
    page_ = startedEngine().makePage(this);
    page_->mayLoad = [this](const QUrl& url) {
        return (!shouldLoad || shouldLoad(url)) && platform::isWebAddress(url);
    };
    page_->headers = [this](const QUrl& url) {
        QList<std::pair<QByteArray, QByteArray>> fields;
        if (!headers) return fields;
        for (const auto& [name, value] : headers(url))
            if (isHeaderValue(value)) fields.emplace_back(name.toUtf8(), value.toUtf8());
        return fields;
    };
    page_->onMessage = [this](const QString& text, bool isQuestion) {
        showMessage(text, isQuestion);
    };
    page_->onProgress = [this](double fraction) { call(onProgress, fraction); };
    page_->onFinish = [this] { call(onFinish); };
    page_->onHistory = [this] { call(onHistory); };
    page_->onTitle = [this] { call(onTitle, title()); };
    layoutSubviews();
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

void WebView::showMessage(const QString& text, bool isQuestion) {
    if (++messages_ > mostMessages) return page_->answer(false);
    const auto buttons = isQuestion ? QStringList{"取消", "确定"} : QStringList{"确定"};
    show(this, Alert{.title = url().host(), // so that no page passes for the application
                     .message = text,
                     .buttons = buttons,
                     .onButton = [this, last = buttons.size() - 1](int button) {
                         page_->answer(button == last);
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

/// The engine draws for the screen's own scale, not for that of the window: it gets as many pixels
/// as are seen.
void WebView::layoutSubviews() {
    if (!page_) return;
    auto& window = Window::shared();
    const double scale = window.pixelsPerPoint() / window.quickWindow()->devicePixelRatio();
    auto& item = page_->item();
    const QSizeF seen = size() * scale;
    if (item.size() == seen) return;
    item.setTransformOrigin(QQuickItem::TopLeft);
    item.setSize(seen);
    item.setScale(1 / scale);
    page_->setZoom(scale);
}

} // namespace ui
