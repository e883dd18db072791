#pragma once

#include <QUrl>
#include <functional>
#include <memory>
#include <vector>

#include "platform/core/Clock.h"
#include "platform/net/HttpClient.h"
#include "platform/view/base/View.h"
#include "platform/view/web/WebEngine.h"

namespace ui {

/// A web page. What it opens in a new window after a tap lies over it, and to the student is the
/// same page: the way back leads through it. The engine is started with the first one, which stops
/// the window for a moment: what slides in with it comes to rest before. Cookies are those of the
/// HTTP client, both ways; local files can't be reached.
class WebView : public View {
public:
    explicit WebView(const QRectF& frame = {});
    ~WebView() override;

    void load(const QUrl& url); // http and https only
    /// What is open at the addresses that are meant, and a first page that has failed. What a form
    /// has sent isn't sent again.
    void loadAgain(const std::function<bool(const QUrl&)>& isMeant);
    bool canGoBack() const;
    void goBack();
    QString title() const { return pages_.empty() ? QString() : pages_.back()->title(); }
    QUrl url() const { return pages_.empty() ? QUrl() : pages_.back()->url(); }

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

    /// The page wants a picture. It can't ask again before it is given one, or none.
    std::function<void(GiveFile give)> onPicture;

    /// Keys work elsewhere until she taps on the page again.
    void giveUpKeys();

    /// True once for a tap on the page in the last minute. What the engine calls a tapped link may
    /// be one that a script has clicked.
    bool takeTap();

    void layoutSubviews() override;
    // The page gets touches itself.
    void touchBegan(const Touch& touch) override { touchedAt_ = touch.inWindow; }
    void touchEnded(const Touch& touch) override;

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    std::unique_ptr<WebPage> makePage();
    void layOut(WebPage& page);
    void showMessage(const QString& host, const QString& text, bool isQuestion,
                     const std::function<void(bool yes)>& answer);

    WebPage& openWindow();
    void waitForWindow();
    bool isComing(const WebPage* page);
    void windowProgressed(WebPage* page, double fraction);
    void windowFinished(WebPage* page, bool succeeded);
    void showWindow(WebPage* page);
    void stopWaiting();
    void close(WebPage* page);
    void showNewest();
    void showProgress();

    std::vector<std::unique_ptr<WebPage>> pages_; // from the first address on; the last one is seen
    /// Windows without an address of their own. They are hidden, as the engine ends the process
    /// when it draws one that holds only what a script has written into it.
    std::vector<std::unique_ptr<WebPage>> coming_;
    platform::Timer waiting_; // runs while the student is told that it loads
    bool hasLoaded_ = false;  // anything at all
    int messages_ = 0;        // since the last tap on the page
    QPointF touchedAt_;
    platform::Timer tap_; // runs while a tap counts
};

} // namespace ui
