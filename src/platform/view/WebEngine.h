#pragma once

#include <QByteArray>
#include <QList>
#include <QNetworkCookie>
#include <QString>
#include <QUrl>
#include <functional>
#include <memory>
#include <utility>

class QQuickItem;

namespace ui {

/// One page of the web engine.
class WebPage {
public:
    enum class Navigation { LinkTapped, FormSubmitted, BackForward, Reload, Other };

    virtual ~WebPage() = default;
    virtual QQuickItem& item() = 0;
    virtual void setZoom(double factor) = 0;

    virtual void load(const QUrl& url) = 0;
    virtual void loadHtml(const QString& html, const QUrl& base) = 0;
    virtual void reload() = 0;
    virtual void stop() = 0;
    virtual void goBack() = 0;
    virtual bool canGoBack() const = 0;
    virtual QString title() const = 0;
    virtual QUrl url() const = 0;

    // Both for the page itself, not for what it loads.
    std::function<bool(const QUrl&, Navigation)> mayLoad;
    std::function<QList<std::pair<QByteArray, QByteArray>>(const QUrl&)> headers;

    std::function<void()> onStart;
    std::function<void(double fraction)> onProgress;
    std::function<void()> onFinish;
    std::function<void(const QString& error)> onError;
    std::function<void()> onTitle;
};

/// The web engine lives in a library of its own, which is loaded with the first page: linked, it
/// would cost every start 30 ms and 22 MB. Only types of Qt and these two pass between them.
class WebEngine {
public:
    struct Setup {
        QString cacheFolder;
        QString userAgentSuffix;
        std::function<void(const QNetworkCookie&)> cookieAdded;
        std::function<void(const QNetworkCookie&)> cookieRemoved;
    };

    virtual ~WebEngine() = default;
    virtual std::unique_ptr<WebPage> makePage(QQuickItem* parent) = 0;
    virtual void setUserAgentSuffix(const QString& suffix) = 0;
    virtual void setCookie(const QNetworkCookie& cookie) = 0;
    virtual void removeCookie(const QNetworkCookie& cookie) = 0;
};

} // namespace ui

/// What the library offers by this name. The engine stays until the end.
using StartWebEngine = ui::WebEngine*(const ui::WebEngine::Setup&);
