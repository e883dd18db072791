#pragma once

#include <QUrl>
#include <functional>
#include <memory>

#include "platform/net/HttpClient.h"
#include "platform/view/View.h"

namespace ui {

/// A web page. The engine is started with the first one. Cookies are those of the HTTP client, both
/// ways; local files can't be reached.
class WebView : public View {
public:
    enum class Navigation { LinkTapped, FormSubmitted, BackForward, Reload, Other };

    explicit WebView(const QRectF& frame = {});
    ~WebView() override;

    void load(const QUrl& url);
    void loadHtml(const QString& html, const QUrl& base = {});
    void reload();
    void stop();
    bool canGoBack() const;
    void goBack();
    QString title() const;
    QUrl url() const;

    static void setUserAgentSuffix(const QString& suffix); // for pages opened from now on
    /// Added to each request for a page itself, not to what it loads.
    std::function<platform::Fields(const QUrl&)> headers;

    std::function<bool(const QUrl&, Navigation)> shouldLoad; // none: everything over http and https
    std::function<void()> onStart;
    std::function<void(double fraction)> onProgress;
    std::function<void()> onFinish;
    std::function<void(const QString& error)> onError;
    std::function<void(const QString& title)> onTitle;

    void layoutSubviews() override;

private:
    struct Private;
    std::unique_ptr<Private> private_;
};

} // namespace ui
