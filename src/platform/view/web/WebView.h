#pragma once

#include <QUrl>
#include <functional>
#include <memory>

#include "platform/core/Clock.h"
#include "platform/net/HttpClient.h"
#include "platform/view/base/View.h"
#include "platform/view/web/WebEngine.h"

namespace ui {

/// A web page. The engine is started with the first one, which stops the window for a moment: what
/// slides in with it comes to rest before. Cookies are those of the HTTP client, both ways; local
/// files can't be reached.
class WebView : public View {
public:
    explicit WebView(const QRectF& frame = {});
    ~WebView() override;

    void load(const QUrl& url); // http and https only
    bool canGoBack() const { return page_ && page_->canGoBack(); }
    void goBack() { page_->goBack(); }
    QString title() const { return page_ ? page_->title() : QString(); }
    QUrl url() const { return page_ ? page_->url() : QUrl(); }

    static void setUserAgentSuffix(const QString& suffix); // for pages opened from now on
    /// A running engine empties its cache itself, and names the folder that must be left to it.
    static QString clearCache();
    /// Added to each request for a page itself, not to what it loads.
    std::function<platform::Fields(const QUrl&)> headers;

    /// Asked before the page goes elsewhere. Also for addresses that are no web pages, of the page
    /// or a frame in it; those are never opened.
    std::function<bool(const QUrl&)> shouldLoad;
    std::function<void(double fraction)> onProgress;
    std::function<void()> onFinish;  // also when it failed, and the page before it stays
    std::function<void()> onHistory; // canGoBack() has changed
    std::function<void(const QString& title)> onTitle;

    /// True once for a tap on the page a moment ago. What the engine calls a tapped link may
    /// be one that a script has clicked.
    bool takeTap();

    void layoutSubviews() override;
    // The page gets touches itself.
    void touchBegan(const Touch& touch) override { touchedAt_ = touch.inWindow; }
    void touchEnded(const Touch& touch) override;

private:
    void makePage();
    void showMessage(const QString& text, bool isQuestion);

    std::unique_ptr<WebPage> page_; // from the first address on
    int messages_ = 0;              // since the last tap on the page
    QPointF touchedAt_;
    platform::Timer tap_; // runs while a tap counts
};

} // namespace ui
