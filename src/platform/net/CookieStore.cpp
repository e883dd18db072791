/*
 * Keeps cookies in memory and the lasting ones in a file, and holds apart what came with and
 * without encryption. Cookies from a response are completed and marked, then Qt's jar passes them
 * on to insertCookie, which replaces forerunners and starts a delayed save. stored_ holds the
 * lines last known to be in the file: while it is empty, the file has to be read before it may be
 * written. ForeignCookies uses two separate jars instead and writes no file here.
 */
#include "platform/net/CookieStore.h"

#include <QCoreApplication>
#include <QDateTime>

#include "platform/core/Addresses.h"
#include "platform/core/Files.h"

namespace platform {
namespace {

QNetworkCookie forWholeHost(QNetworkCookie cookie) {
    // Otherwise Qt would derive the path from the address of the response, and other pages of the
    // host wouldn't get the cookie.
    if (cookie.path().isEmpty()) cookie.setPath("/");
    return cookie;
}

QList<QNetworkCookie> forWholeHost(QList<QNetworkCookie> cookies) {
    for (auto& cookie : cookies) cookie = forWholeHost(cookie);
    return cookies;
}

/// For some of its paths, at least.
bool reaches(const QNetworkCookie& cookie, const QString& host) {
    const auto domain = cookie.domain();
    // The dot put before the host lets ".b.c" match both "a.b.c" and "b.c" itself, but not "xb.c".
    return domain == host || (domain.startsWith('.') && ("." + host).endsWith(domain));
}

bool isExpired(const QNetworkCookie& cookie) {
    // Session cookies have no date to compare, so they are ruled out first.
    return !cookie.isSessionCookie() && cookie.expirationDate() < Clock::date();
}

/// Takes the cookie's forerunner out of the list.
bool take(QList<QNetworkCookie>& cookies, const QNetworkCookie& cookie) {
    return cookies.removeIf([&](const auto& other) { return other.hasSameIdentifier(cookie); });
}

} // namespace

CookieStore& CookieStore::shared() {
    static auto* store = new CookieStore; // used by requests until the very end
    return *store;
}

CookieStore::CookieStore() {
    load();
    // Writes what still waits for the timer when the application object goes.
    qAddPostRoutine([] { shared().save(); });
}

void CookieStore::load() {
    // Changes that still wait belong in the old file, so they are written before path_ moves on
    // and the jar is emptied.
    save();
    path_ = documentsFolder() + "/Cookies";
    stored_.reset();
    setAllCookies({});
    read();
}

/// Adds what the file holds to what has come since.
bool CookieStore::read() {
    const auto content = readFile(path_);
    // stored_ stays empty then, and save() tries to read again before it overwrites anything.
    if (!content) return false;
    auto cookies = QNetworkCookie::parseCookies(*content);
    cookies.removeIf(isExpired);
    const auto newer = allCookies();
    setAllCookies(cookies);
    // Taken while the jar holds the file's cookies alone, so that save() notices whether the newer
    // ones make a difference.
    stored_ = lasting();
    // Where both have a cookie of the same name, domain and path, the newer one stays.
    for (const auto& cookie : newer) take(cookies, cookie);
    setAllCookies(cookies + newer);
    return true;
}

QString CookieStore::value(const QUrl& url, const QString& name) const {
    return valueIn(cookiesForUrl(url), name);
}

void CookieStore::set(const QNetworkCookie& cookie) { insertCookie(forWholeHost(cookie)); }

void CookieStore::remove(const QUrl& url, const QString& name) {
    for (const auto& cookie : cookiesForUrl(url)) {
        if (cookie.name() == name.toUtf8()) deleteCookie(cookie);
    }
}

void CookieStore::removeImpostors(const QNetworkCookie& encrypted, const QString& host) {
    // The loop runs over a copy of the list, so deleting from the jar doesn't disturb it.
    for (const auto& cookie : allCookies()) {
        // One with the same value is a copy for pages without encryption.
        if (cookie.isSecure() || cookie.value() == encrypted.value()) continue;
        if (cookie.name() == encrypted.name() && reaches(cookie, host)) deleteCookie(cookie);
    }
}

bool CookieStore::setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) {
    auto complete = forWholeHost(cookies);
    if (isEncrypted(url)) {
        for (auto& cookie : complete) {
            // Services forget to say so, and any http picture of their host took the sign-in along.
            cookie.setSecure(true);
            removeImpostors(cookie, url.host());
        }
    }
    return QNetworkCookieJar::setCookiesFromUrl(complete, url);
}

bool CookieStore::insertCookie(const QNetworkCookie& cookie) {
    // Servers delete a cookie by sending it again with a past date.
    if (isExpired(cookie)) {
        deleteCookie(cookie);
        return false;
    }
    auto cookies = allCookies();
    // Qt's comparison overlooks whether scripts may read the cookie.
    const auto same = cookies.indexOf(cookie);
    // Nothing new: no write, and no call of added().
    if (same >= 0 && cookies[same].isHttpOnly() == cookie.isHttpOnly()) return true;
    take(cookies, cookie);
    cookies << cookie;
    replaceAll(cookies);
    // Told once the jar holds the cookie. A forerunner that it replaces isn't reported through
    // removed().
    added(cookie);
    return true;
}

bool CookieStore::deleteCookie(const QNetworkCookie& cookie) {
    auto cookies = allCookies();
    if (!take(cookies, cookie)) return false;
    replaceAll(cookies);
    removed(cookie);
    return true;
}

void CookieStore::replaceAll(const QList<QNetworkCookie>& cookies) {
    setAllCookies(cookies);
    // A running timer isn't restarted: a burst of changes makes one write, and a steady stream
    // can't put it off for ever.
    if (!saving_.isRunning()) saving_.once(100ms, [this] { save(); });
}

QByteArray CookieStore::lasting() const {
    QByteArray lines;
    for (const auto& cookie : allCookies()) {
        // Session cookies stay out of the file and so end with the program.
        if (!cookie.isSessionCookie()) lines += cookie.toRawForm() + '\n';
    }
    return lines;
}

void CookieStore::save() {
    saving_.stop();
    if (!stored_ && !read()) return;
    const auto cookies = lasting();
    // stored_ follows only a write that succeeded; after a failure, the next save() finds the
    // difference again.
    if (cookies != stored_ && replaceFile(path_, cookies, Access::OwnerOnly)) stored_ = cookies;
}

QList<QNetworkCookie> ForeignCookies::cookiesForUrl(const QUrl& url) const {
    // Neither kind of page sees what the other has left.
    return isEncrypted(url) ? encrypted_.cookiesForUrl(url) : QNetworkCookieJar::cookiesForUrl(url);
}

bool ForeignCookies::setCookiesFromUrl(const QList<QNetworkCookie>& cookies, const QUrl& url) {
    auto complete = forWholeHost(cookies);
    if (!isEncrypted(url)) {
        // A page without encryption can't set a cookie that claims to be secure.
        complete.removeIf([](const auto& cookie) { return cookie.isSecure(); });
        return QNetworkCookieJar::setCookiesFromUrl(complete, url);
    }
    for (auto& cookie : complete) cookie.setSecure(true);
    return encrypted_.setCookiesFromUrl(complete, url);
}

QString valueIn(const QList<QNetworkCookie>& cookies, const QString& name) {
    for (const auto& cookie : cookies) {
        // The first match counts. Qt lists cookies with longer paths first, so the one closest to
        // the page wins.
        if (cookie.name() == name.toUtf8()) return QString::fromUtf8(cookie.value());
    }
    return {};
}

QList<QNetworkCookie> ownCookies(const QNetworkCookieJar& jar, const QUrl& url) {
    auto cookies = jar.cookiesForUrl(url);
    // setCookiesFromUrl marks whatever arrives encrypted as secure, so an unmarked cookie may come
    // from an open connection and is left out. For other addresses Qt itself holds the secure ones
    // back.
    if (isEncrypted(url)) cookies.removeIf([](const auto& cookie) { return !cookie.isSecure(); });
    return cookies;
}

} // namespace platform
