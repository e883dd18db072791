#pragma once

#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QUrl>

#include "platform/core/Signal.h"

namespace platform {

/// The one cookie store of the process: HTTP client and web pages share it. Kept on disk, readable
/// by the owner only. A cookie without a path counts for the whole host.
class CookieStore : public QNetworkCookieJar {
public:
    static CookieStore& shared();

    QList<QNetworkCookie> cookiesForUrl(const QUrl& url) const override;
    bool setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) override;

    QString value(const QUrl& url, const QString& name) const; // null when there is none
    void set(const QNetworkCookie& cookie);
    void remove(const QUrl& url, const QString& name);
    QList<QNetworkCookie> all() const { return allCookies(); }

    Signal<QNetworkCookie> added;
    Signal<QNetworkCookie> removed;

private:
    CookieStore();
    void save();
};

} // namespace platform
