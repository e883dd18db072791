#pragma once

#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QUrl>
#include <optional>

#include "platform/core/Clock.h"
#include "platform/core/Signal.h"

namespace platform {

/// The cookie store that the service, the HTTP client and web pages share. Cookies with a date of
/// expiry are kept on disk, readable by the owner only, soon after they change: the scripts of a
/// page may set thousands a second. One without a path counts for the whole host, and one that came
/// encrypted is never sent in the clear.
class CookieStore : public QNetworkCookieJar {
public:
    static CookieStore& shared();

    QString value(const QUrl& url, const QString& name) const; // null when there is none
    void set(const QNetworkCookie& cookie);
    void remove(const QUrl& url, const QString& name);
    /// Removes what an http page may have set to be taken for the encrypted cookie at that host.
    void removeImpostors(const QNetworkCookie& encrypted, const QString& host);
    QList<QNetworkCookie> all() const { return allCookies(); }
    void load(); // from disk, as at launch

    // A cookie that is set again as it was is no event.
    Signal<QNetworkCookie> added;
    Signal<QNetworkCookie> removed;

    bool setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) override;
    bool insertCookie(const QNetworkCookie& cookie) override;
    bool deleteCookie(const QNetworkCookie& cookie) override;

private:
    CookieStore();
    bool read();
    void replaceAll(const QList<QNetworkCookie>& cookies);
    QByteArray lasting() const;
    void save();

    QString path_;
    // Of the lasting ones, what the file is known to hold. Nothing while it couldn't be read.
    std::optional<QByteArray> stored_{""};
    Timer saving_;
};

/// The cookies of a film's host, or of whoever answers http requests beside an encrypted service
/// and leads them on: on an open Wi-Fi that may be anybody. What comes over http and what comes
/// over https don't know of each other, also under the same name. All of them go with the jar.
class ForeignCookies : public QNetworkCookieJar {
public:
    QList<QNetworkCookie> cookiesForUrl(const QUrl& url) const override;
    bool setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) override;

private:
    QNetworkCookieJar encrypted_;
};

/// The value of the first cookie with that name; null when there is none.
QString valueIn(const QList<QNetworkCookie>& cookies, const QString& name);

/// What the host itself may have set. Http pages can set cookies for an encrypted one, too.
QList<QNetworkCookie> ownCookies(const QNetworkCookieJar& jar, const QUrl& url);

} // namespace platform
