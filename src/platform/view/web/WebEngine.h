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

/// Hands over a file; an empty name for none.
using GiveFile = std::function<void(const QString& file)>;

/// One page of the web engine, in a window of its own.
class WebPage {
public:
    virtual ~WebPage() = default;
    virtual QQuickItem& item() = 0;
    virtual void setZoom(double factor) = 0;

    virtual void load(const QUrl& url) = 0;
    virtual void goBack() = 0;
    virtual bool canGoBack() const = 0;
    virtual double progress() const = 0; // of loading: 1 when it is done
    virtual QString title() const = 0;
    virtual QUrl url() const = 0;

    /// Asked for the page itself, and for what the engine would hand to the desktop.
    std::function<bool(const QUrl&)> mayLoad;
    /// For the page itself, not for what it loads.
    std::function<QList<std::pair<QByteArray, QByteArray>>(const QUrl&)> headers;

    /// A link, a form or a script leads elsewhere, also in a frame, and not the application. Called
    /// before mayLoad.
    std::function<void()> onLeave;

    /// After a tap the page wants another window: a new page, to which the engine gives the
    /// content. It has to be hidden until it has an address of its own.
    std::function<WebPage&()> onWindow;
    std::function<void()> onClose; // a script is done with the window

    /// A script's message or question. The page stands still until it is answered.
    std::function<void(const QString& text, bool isQuestion, std::function<void(bool yes)> answer)>
        onMessage;
    /// Somebody picks a file. The page can't ask again before it is given one, or none.
    std::function<void(GiveFile give)> onPicture;

    std::function<void(double fraction)> onProgress;
    std::function<void(bool succeeded)> onFinish;
    std::function<void()> onHistory;
    std::function<void()> onTitle;
};

/// The web engine lives in a library of its own, which is loaded with the first page: linked, it
/// would cost every start 30 ms and 22 MB. Only types of Qt and these two pass between them.
class WebEngine {
public:
    struct Setup {
        QString cacheFolder;
        QString dataFolder; // for files that the running engine never gives up
        QString userAgentSuffix;
        std::function<void(const QNetworkCookie&)> cookieAdded;
        std::function<void(const QNetworkCookie&)> cookieRemoved;
    };

    virtual ~WebEngine() = default;
    virtual std::unique_ptr<WebPage> makePage(QQuickItem* parent) = 0;
    virtual void setUserAgentSuffix(const QString& suffix) = 0;
    virtual void clearCache() = 0;
    virtual void setCookie(const QNetworkCookie& cookie) = 0;
    virtual void removeCookie(const QNetworkCookie& cookie) = 0;
};

} // namespace ui

/// What the library offers by this name. The engine stays until the end.
using StartWebEngine = ui::WebEngine*(const ui::WebEngine::Setup&);
