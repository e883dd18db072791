/*
 * Keeps one string for each header or method name and hands out its address as the atom. The
 * constructor fills the set from knownNames, and Lookup finds a name without regard to case or, if
 * asked, adds it. Atoms stay valid because a std::set doesn't move its elements and nothing here
 * takes one out.
 */
#include "kit/base/http/CHttpAtomList.h"

#include <strings.h>

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"

namespace {

// Outgoing heads spell the names as they stand here.
constexpr const char* knownNames[] = {
    "Accept",
    "Accept-Charset",
    "Accept-Encoding",
    "Accept-Language",
    "Accept-Ranges",
    "Age",
    "Allow",
    "Authentication",
    "Authorization",
    "Cache-Control",
    "Connection",
    "Content-Base",
    "Content-Encoding",
    "Content-Language",
    "Content-Length",
    "Content-Location",
    "Content-MD5",
    "Content-Range",
    "Content-Transfer-Encoding",
    "Content-Type",
    "Date",
    "Derived-From",
    "Etag",
    "Expect",
    "Expires",
    "From",
    "Forwarded",
    "Host",
    "If-Match",
    "If-Match-Any",
    "If-Modified-Since",
    "If-None-Match",
    "If-None-Match-Any",
    "If-Range",
    "If-Unmodified-Since",
    "Keep-Alive",
    "Last-Modified",
    "Link",
    "Location",
    "Max-Forwards",
    "Message-Id",
    "Mime",
    "Pragma",
    "Vary",
    "Proxy-Authenticate",
    "Proxy-Authorization",
    "Proxy-Connection",
    "Range",
    "Referer",
    "Retry-After",
    "Server",
    "TE",
    "Title",
    "Trailer",
    "Transfer-Encoding",
    "Upgrade",
    "URI",
    "User-Agent",
    "Version",
    "Warning",
    "WWW-Authenticate",
    "Set-Cookie",
    "Cookie",
    "Content-Disposition",
    "x-forwarded-for",
    "X-Real-IP",
    "sec-websocket-key",
    "websocketVersion",
    "origin",
    "sec-websocket-origin",
    "sec-websocket-protocol",
    "sec-websocket-extensions",
    "OPTIONS",
    "HEAD",
    "POST",
    "PUT",
    "GET",
    "INDEX",
    "DELETE",
    "TRACE",
    "CONNECT",
    "M-POST",
};

} // namespace

// A view needn't end in NUL, so the shorter length limits the comparison, and the length decides a
// tie: "If-Match" comes before "If-Match-Any", while "ETAG" and "Etag" count as equal.
bool CHttpAtomList::LessWithoutCase::operator()(std::string_view a, std::string_view b) const {
    const int order = strncasecmp(a.data(), b.data(), std::min(a.size(), b.size()));
    return order != 0 ? order < 0 : a.size() < b.size();
}

// The known names go in first, so a later "content-length" gets the atom spelled "Content-Length".
CHttpAtomList::CHttpAtomList() : names_(std::begin(knownNames), std::end(knownNames)) {}

CHttpAtomList& CHttpAtomList::Instance() {
    static CHttpAtomList list;
    return list;
}

HttpAtom CHttpAtomList::Lookup(std::string_view name, bool create) {
    name = trimBlanks(name);
    if (name.empty()) {
        assertFailed("!strValue.empty()", RESULT_INVALID_ARGUMENT);
        return nullptr;
    }
    // Search and insertion share one lock, as the set must not change during another thread's
    // search. The string behind an atom stays as it is and can be read without the lock.
    const std::lock_guard guard(lock_);
    auto found = names_.find(name);
    if (found == names_.end()) {
        if (!create) return nullptr;
        // The first spelling stays: once "X-Foo" is added, "x-foo" gives the same atom.
        found = names_.emplace(name).first;
    }
    return &*found;
}
