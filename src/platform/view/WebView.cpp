/*
 * Shows a web page in a view and starts the one web engine, from a library loaded at run time,
 * when the first page is made. The user agent suffix is kept here for that start and also handed
 * to an engine that already runs. Events of the page go through lambdas that look up the view's
 * own callbacks when something happens, so these may be set or replaced after construction.
 */
#include "platform/view/WebView.h"

#include <unistd.h>

#include <QLibrary>

#include "platform/core/Files.h"
#include "platform/view/WebCookies.h"
#include "platform/view/Window.h"

namespace ui {
namespace {

QString userAgentSuffix;
WebEngine* engine = nullptr;

bool isWebPage(const QUrl& url) { return url.scheme() == "http" || url.scheme() == "https"; }

WebEngine& startedEngine() {
    if (engine) return *engine;
    // Its sandbox refuses to run for root.
    if (geteuid() == 0) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // The library stays loaded when this object goes out of scope, since QLibrary unloads only on
    // request; the engine's code has to remain.
    QLibrary library(WEB_ENGINE_LIBRARY);
    auto* start = reinterpret_cast<StartWebEngine*>(library.resolve("startWebEngine"));
    if (!start) qFatal("%s", qPrintable(library.errorString()));
    static WebCookies cookies;
    engine = start({platform::cachesFolder() + "/web", userAgentSuffix,
                    [](const auto& cookie) { cookies.added(cookie); },
                    [](const auto& cookie) { cookies.removed(cookie); }});
    cookies.share(*engine);
    return *engine;
}

} // namespace

WebView::WebView(const QRectF& frame) : View(frame), page_(startedEngine().makePage(this)) {
    page_->mayLoad = [this](const QUrl& url, Navigation kind) {
        // Both conditions must hold: shouldLoad can refuse a web page but can't let through
        // another scheme, such as file.
        return (!shouldLoad || shouldLoad(url, kind)) && (isWebPage(url) || url.scheme() == "data");
    };
    page_->headers = [this](const QUrl& url) {
        QList<std::pair<QByteArray, QByteArray>> fields;
        if (!headers) return fields;
        // A null value leaves the field out; an empty one that isn't null is sent.
        for (const auto& [name, value] : headers(url))
            if (!value.isNull()) fields.emplace_back(name.toUtf8(), value.toUtf8());
        return fields;
    };
    page_->onStart = [this] {
        if (onStart) onStart();
    };
    page_->onProgress = [this](double fraction) {
        if (onProgress) onProgress(fraction);
    };
    page_->onFinish = [this] {
        if (onFinish) onFinish();
    };
    page_->onError = [this](const QString& error) {
        if (onError) onError(error);
    };
    page_->onTitle = [this] {
        if (onTitle) onTitle(title());
    };
    // The scale can change while the view keeps its size, so it is compared again before each
    // frame.
    Window::shared().willDraw.connect(this, [this] { layoutSubviews(); });
}

WebView::~WebView() = default;

void WebView::load(const QUrl& url) {
    if (isWebPage(url)) page_->load(url);
}

void WebView::loadHtml(const QString& html, const QUrl& base) { page_->loadHtml(html, base); }

void WebView::setUserAgentSuffix(const QString& suffix) {
    userAgentSuffix = suffix;
    if (engine) engine->setUserAgentSuffix(suffix);
}

/// The engine draws for the screen's own scale, not for that of the window: it gets as many pixels
/// as are seen.
void WebView::layoutSubviews() {
    auto& window = Window::shared();
    const double scale = window.pixelsPerPoint() / window.quickWindow()->devicePixelRatio();
    auto& item = page_->item();
    // With 3 pixels per point and a device pixel ratio of 2 the scale is 1.5: a view of 200 x 100
    // gets an item of 300 x 150, drawn at 1 / 1.5 to fill the view again, while the zoom of 1.5
    // keeps the text at its size.
    const QSizeF seen = size() * scale;
    if (item.size() == seen) return;
    item.setTransformOrigin(QQuickItem::TopLeft);
    item.setSize(seen);
    item.setScale(1 / scale);
    page_->setZoom(scale);
}

} // namespace ui
