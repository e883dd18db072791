/*
 * Gives the service's cookies to pages on its other domains and keeps a list of which copy came
 * from which original. The store's signals drive the rest: an added cookie renews the copies of
 * the original it matches, a removed one takes them along.
 */
#include "app/SharedCookies.h"

#include <algorithm>

#include "platform/net/CookieStore.h"

using platform::CookieStore;

SharedCookies& SharedCookies::shared() {
    static SharedCookies cookies;
    return cookies;
}

/// The copy is sent to all hosts of the domain.
static QNetworkCookie copyOf(const QNetworkCookie& original, const QString& domain,
                             bool onlyEncrypted) {
    // The expiry date isn't carried over, so the copy is a session cookie.
    QNetworkCookie copy(original.name(), original.value());
    copy.setDomain(domain);
    copy.setPath("/");
    copy.setHttpOnly(original.isHttpOnly());
    copy.setSecure(onlyEncrypted);
    return copy;
}

SharedCookies::SharedCookies() {
    auto& store = CookieStore::shared();
    store.added.connect(this, [this](const auto& cookie) { renew(cookie); });
    store.removed.connect(this, [this](const auto& cookie) { remove(cookie); });
}

void SharedCookies::copy(const QUrl& service, QUrl page, const QString& domain,
                         bool onlyEncrypted) {
    // Secure cookies are found only for an https address; without this, copies made earlier would
    // look missing on an http page.
    if (onlyEncrypted) page.setScheme("https");
    auto& store = CookieStore::shared();
    const auto known = store.cookiesForUrl(page);
    for (const auto& original : ownCookies(store, service)) {
        if (onlyEncrypted) store.removeImpostors(original, page.host());
        // The value counts too, so a page that holds an old value under the same name gets the new
        // one.
        const bool isKnown = std::ranges::any_of(known, [&](const auto& cookie) {
            return cookie.name() == original.name() && cookie.value() == original.value();
        });
        if (isKnown) continue;
        auto copy = copyOf(original, "." + domain, onlyEncrypted);
        // It must not take the place of an original that is for the whole domain, too.
        if (copy.hasSameIdentifier(original)) copy.setDomain(page.host());
        store.set(copy);
        copies_.append({original, copy});
    }
}

void SharedCookies::renew(const QNetworkCookie& original) {
    QList<QNetworkCookie> renewed;
    for (auto& copy : copies_) {
        if (!copy.original.hasSameIdentifier(original)) continue;
        // The copy keeps its own domain and secure flag; only what comes from the original
        // changes.
        copy = {original, copyOf(original, copy.copy.domain(), copy.copy.isSecure())};
        renewed << copy.copy;
    }
    // Set after the loop, as the store may report each cookie as added and so call `renew` again
    // while the list is being walked.
    for (const auto& copy : renewed) CookieStore::shared().set(copy);
}

void SharedCookies::remove(const QNetworkCookie& original) {
    QList<QNetworkCookie> outdated;
    copies_.removeIf([&](const Copy& copy) {
        if (!copy.original.hasSameIdentifier(original)) return false;
        outdated << copy.copy;
        return true;
    });
    for (const auto& copy : outdated) CookieStore::shared().deleteCookie(copy);
}
