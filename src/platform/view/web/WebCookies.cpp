/*
 * Mirrors cookies between the shared store and the web engine. What the store reports goes to the
 * engine through give(), and what the engine reports comes back through added() and removed().
 * taking_ is set while an engine's change is written to the store, so that the store's signal
 * doesn't send it back.
 */
#include "platform/view/web/WebCookies.h"

#include <algorithm>

#include "platform/core/Clock.h"
#include "platform/net/CookieStore.h"
#include "platform/view/web/WebEngine.h"

namespace ui {

using namespace std::chrono_literals;
using platform::CookieStore;

namespace {

void forget(QList<QNetworkCookie>& cookies, const QNetworkCookie& cookie) {
    cookies.removeIf([&](const auto& each) { return each.hasSameIdentifier(cookie); });
}

} // namespace

void WebCookies::share(WebEngine& engine) {
    auto& store = CookieStore::shared();
    for (const auto& cookie : store.all()) give(engine, cookie);
    // Both handlers keep a reference to the engine, which must outlive them.
    store.added.connect(this, [&](const auto& cookie) {
        if (!taking_) give(engine, cookie);
    });
    store.removed.connect(this, [&](const auto& cookie) {
        if (!taking_) engine.removeCookie(cookie);
    });
}

void WebCookies::give(WebEngine& engine, const QNetworkCookie& cookie) {
    forget(removals_, cookie);
    given_ << cookie;
    engine.setCookie(cookie);
}

void WebCookies::added(const QNetworkCookie& cookie) {
    forget(removals_, cookie);
    for (qsizetype i = 0; i < given_.size(); ++i) {
        // The value counts too: after a=1 was given, a report of a=2 is the page's own change and
        // goes to the store.
        if (!given_[i].hasSameIdentifier(cookie) || given_[i].value() != cookie.value()) continue;
        return given_.removeAt(i);
    }
    // The engine lets only encrypted pages replace a secure cookie, and these may forget to say
    // that the new one is secure, too.
    const auto known = CookieStore::shared().all();
    const bool wasSecure = std::ranges::any_of(
        known, [&](const auto& each) { return each.isSecure() && each.hasSameIdentifier(cookie); });
    auto taken = cookie;
    taken.setSecure(wasSecure || cookie.isSecure());
    // If only the secure flag was added, taking_ stays false and the store's signal gives the
    // engine the corrected cookie.
    taking_ = taken == cookie; // otherwise the engine takes it over
    CookieStore::shared().set(taken);
    taking_ = false;
}

void WebCookies::removed(const QNetworkCookie& cookie) {
    removals_ << cookie;
    platform::after(this, 100ms, [this, cookie] {
        // Gone if added() or give() has meanwhile brought a cookie with the same identifier: then
        // it was a change, and the store keeps the new one.
        if (!removals_.removeOne(cookie)) return;
        taking_ = true;
        CookieStore::shared().deleteCookie(cookie);
        taking_ = false;
    });
}

} // namespace ui
