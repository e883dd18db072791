#include "platform/view/web/WebEngine.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWebEngineProfile>
#include <QWebEngineCookieStore>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNavigationRequest>
#include <QWebEngineUrlRequestInterceptor>

#include "platform/core/Callback.h"

namespace ui {
namespace {

// Other schemes are allowed so that they are asked for at all.
constexpr auto pageText = R"(
import QtQuick
import QtWebEngine
WebEngineView {
    settings.localContentCanAccessFileUrls: false
    settings.unknownUrlSchemePolicy: WebEngineSettings.AllowAllUnknownUrlSchemes
    settings.showScrollBars: false
    settings.errorPageEnabled: false
    onContextMenuRequested: request => request.accepted = true
    onTooltipRequested: request => request.accepted = true // its window would take the next tap

    // The engine's own dialogs, where installed, speak English and are wider than the window.
    onAuthenticationDialogRequested: request => { request.accepted = true; request.dialogReject() }
    onColorDialogRequested: request => { request.accepted = true; request.dialogReject() }

    property Item opened
    signal windowAsked()
    onNewWindowRequested: request => {
        opened = null
        if (request.userInitiated) windowAsked()
        if (!opened) return
        request.openIn(opened)
        opened.audioMuted = true // as long as it is hidden
    }

    property var dialog
    signal message(string text, bool isQuestion)
    function answer(yes) { yes ? dialog.dialogAccept() : dialog.dialogReject() }
    onJavaScriptDialogRequested: request => {
        request.accepted = true
        dialog = request
        if (request.type == JavaScriptDialogRequest.DialogTypeAlert) message(request.message, false)
        else if (request.type == JavaScriptDialogRequest.DialogTypeConfirm) message(request.message, true)
        else answer(request.type == JavaScriptDialogRequest.DialogTypeBeforeUnload)
    }

    property var files
    signal pictureAsked()
    function give(file) { file ? files.dialogAccept([file]) : files.dialogReject() }
    onFileDialogRequested: request => {
        request.accepted = true
        files = request
        const isFile = [FileDialogRequest.FileModeOpen, FileDialogRequest.FileModeOpenMultiple]
        isFile.includes(request.mode) ? pictureAsked() : give("")
    }
})";

/// What the engine shows in a frame by itself. Everything else it opens in the desktop.
bool isContent(const QUrl& url) {
    static const QStringList schemes{"http", "https", "about", "data", "blob"};
    return schemes.contains(url.scheme());
}

/// Whether the page itself leads on, and not the application.
bool isOfPage(QWebEngineNavigationRequest::NavigationType type) {
    using Request = QWebEngineNavigationRequest;
    return type != Request::TypedNavigation && type != Request::BackForwardNavigation;
}

class Page;

bool isOver = false; // the engine has gone, though its pages are still there

/// The page that has asked last whether it may load something is the one that loads it.
Page* loading = nullptr;

class Page : public QObject, public WebPage {
    Q_OBJECT

public:
    Page(QQuickItem* view, QQuickItem* parent)
        : view_(view, std::mem_fn(&QObject::deleteLater)) { // it may be what is calling
        view->setParentItem(parent);
        connect(view, SIGNAL(navigationRequested(QWebEngineNavigationRequest*)),
                SLOT(navigationRequested(QWebEngineNavigationRequest*)));
        connect(view, SIGNAL(loadingChanged(QWebEngineLoadingInfo)),
                SLOT(loadingChanged(QWebEngineLoadingInfo)));
        connect(view, SIGNAL(loadProgressChanged()), SLOT(progressChanged()));
        connect(view, SIGNAL(titleChanged()), SLOT(titleChanged()));
        connect(view, SIGNAL(canGoBackChanged()), SLOT(canGoBackChanged()));
        connect(view, &QQuickItem::visibleChanged, this, &Page::mute);
        connect(view, SIGNAL(message(QString, bool)), SLOT(message(QString, bool)));
        connect(view, SIGNAL(windowAsked()), SLOT(windowAsked()));
        connect(view, SIGNAL(windowCloseRequested()), SLOT(closeAsked()));
        connect(view, SIGNAL(pictureAsked()), SLOT(pictureAsked()));
    }
    ~Page() override {
        if (loading == this) loading = nullptr;
        view_->disconnect(this);
        view_->setParentItem(nullptr);
        // A window that it has opened may keep the view, not the page: a message of its script,
        // which nobody would answer, stops that window too.
        if (view_.use_count() > 1 && !isOver) view_->setProperty("url", QUrl("about:blank"));
    }

    QQuickItem& item() override { return *view_; }
    void setZoom(double factor) override { view_->setProperty("zoomFactor", factor); }
    void load(const QUrl& url) override { view_->setProperty("url", url); }
    void goBack() override { QMetaObject::invokeMethod(view_.get(), "goBack"); }
    bool canGoBack() const override { return view_->property("canGoBack").toBool(); }
    double progress() const override { return view_->property("loadProgress").toInt() / 100.0; }
    QString title() const override {
        // For a page without one, the engine gives its address.
        const auto title = view_->property("title").toString();
        const auto address = url().toString().section("://", 1);
        return address == title || address == title + "/" ? QString() : title;
    }
    QUrl url() const override { return view_->property("url").toUrl(); }

private slots:
    void navigationRequested(QWebEngineNavigationRequest* request) {
        if (isOfPage(request->navigationType())) call(onLeave);
        if (request->isMainFrame()) {
            loading = this;
        } else if (isContent(request->url())) {
            return;
        }
        if (mayLoad && !mayLoad(request->url())) request->reject();
    }

    void loadingChanged(const QWebEngineLoadingInfo& info) {
        using Info = QWebEngineLoadingInfo;
        if (info.status() == Info::LoadStartedStatus) return;
        // What comes with a status like 402 is a page all the same, such as that of a refused
        // payment.
        call(onFinish, info.status() == Info::LoadSucceededStatus ||
                           info.errorDomain() == Info::HttpStatusCodeDomain);
    }

    void progressChanged() { call(onProgress, progress()); }
    void titleChanged() { call(onTitle); }
    void canGoBackChanged() { call(onHistory); }

    void message(const QString& text, bool isQuestion) {
        isAsking_ = true;
        call(onMessage, text, isQuestion, [page = QPointer(this)](bool yes) {
            if (page) page->answer(yes);
        });
    }
    void answer(bool yes) {
        isAsking_ = false;
        QMetaObject::invokeMethod(view_.get(), "answer", Q_ARG(QVariant, yes));
        if (std::exchange(closesOnceAnswered_, false)) call(onClose);
    }
    void closeAsked() {
        closesOnceAnswered_ = isAsking_;
        if (!isAsking_) call(onClose);
    }

    void windowAsked() {
        if (!onWindow) return;
        auto& page = static_cast<Page&>(onWindow());
        page.opener_ = view_;
        view_->setProperty("opened", QVariant::fromValue(page.view_.get()));
    }

    void pictureAsked() {
        const GiveFile give = [view = QPointer(view_.get())](const QString& file) {
            if (view) QMetaObject::invokeMethod(view, "give", Q_ARG(QVariant, file));
        };
        onPicture ? call(onPicture, give) : give({});
    }

private:
    void mute() {
        if (!isOver) view_->setProperty("audioMuted", !view_->isVisible());
    }

    std::shared_ptr<QQuickItem> opener_; // which the engine uses until this view has gone
    std::shared_ptr<QQuickItem> view_;
    bool isAsking_ = false;
    bool closesOnceAnswered_ = false;
};

class Interceptor : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;

    void interceptRequest(QWebEngineUrlRequestInfo& info) override {
        const QUrl url = info.requestUrl();
        if (url.isLocalFile()) return info.block(true);
        if (info.resourceType() != QWebEngineUrlRequestInfo::ResourceTypeMainFrame) return;
        if (!loading || !loading->headers) return;
        for (const auto& [name, value] : loading->headers(url)) info.setHttpHeader(name, value);
    }
};

class Engine final : public QObject, public WebEngine {
public:
    explicit Engine(const Setup& setup)
        : QObject(QCoreApplication::instance()),
          profile_(QQuickWebEngineProfile::defaultProfile()),
          page_(&qml_),
          userAgent_(profile_->httpUserAgent()) {
        profile_->setCachePath(setup.cacheFolder);
        profile_->setPersistentStoragePath(setup.dataFolder);
        profile_->setPersistentCookiesPolicy(QQuickWebEngineProfile::NoPersistentCookies);
        profile_->setUrlRequestInterceptor(new Interceptor(profile_));
        setUserAgentSuffix(setup.userAgentSuffix);
        auto* cookies = profile_->cookieStore();
        connect(cookies, &QWebEngineCookieStore::cookieAdded, this, setup.cookieAdded);
        connect(cookies, &QWebEngineCookieStore::cookieRemoved, this, setup.cookieRemoved);
        qml_.addImportPath(":/controls"); // takes the place of the engine's own
        page_.setData(pageText, {});
        qAddPostRoutine([] { isOver = true; }); // runs before that of the engine
    }

    std::unique_ptr<WebPage> makePage(QQuickItem* parent) override {
        auto* view = qobject_cast<QQuickItem*>(page_.create());
        if (!view) qFatal("%s", qPrintable(page_.errorString()));
        return std::make_unique<Page>(view, parent);
    }

    void clearCache() override { profile_->clearHttpCache(); }

    void setUserAgentSuffix(const QString& suffix) override {
        profile_->setHttpUserAgent(userAgent_ + suffix);
    }

    void setCookie(const QNetworkCookie& cookie) override {
        profile_->cookieStore()->setCookie(hostOnly(cookie), origin(cookie));
    }

    /// deleteCookie() would take along every cookie of that name that goes to the same address.
    void removeCookie(const QNetworkCookie& cookie) override {
        auto expired = cookie;
        expired.setExpirationDate(QDateTime::fromSecsSinceEpoch(0));
        setCookie(expired);
    }

private:
    /// A cookie of one host must not name it, or it counts for the hosts below as well.
    static QNetworkCookie hostOnly(QNetworkCookie cookie) {
        if (!cookie.domain().startsWith('.')) cookie.setDomain({});
        return cookie;
    }

    /// Encrypted, or the engine refuses a cookie for http beside a secure one of the same name.
    static QUrl origin(const QNetworkCookie& cookie) {
        QUrl url;
        url.setScheme("https");
        url.setHost(cookie.domain().startsWith('.') ? cookie.domain().mid(1) : cookie.domain());
        url.setPath("/");
        return url;
    }

    QQuickWebEngineProfile* profile_;
    QQmlEngine qml_;
    QQmlComponent page_;
    QString userAgent_;
};

/// While the engine starts it lists its switches and warns of Qt's own types, on every machine.
class OnlyErrors {
public:
    OnlyErrors() {
        usual_ = qInstallMessageHandler([](QtMsgType type, const auto& context, const auto& text) {
            if (type == QtCriticalMsg || type == QtFatalMsg) usual_(type, context, text);
        });
    }
    ~OnlyErrors() { qInstallMessageHandler(usual_); }

private:
    static inline QtMessageHandler usual_ = nullptr;
};

} // namespace
} // namespace ui

extern "C" Q_DECL_EXPORT ui::WebEngine* startWebEngine(const ui::WebEngine::Setup& setup) {
    const ui::OnlyErrors quiet;
    return new ui::Engine(setup);
}

#include "WebEngine.moc"
