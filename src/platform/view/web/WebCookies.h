#pragma once

#include <QNetworkCookie>

#include "platform/core/Weakly.h"

namespace ui {

class WebEngine;

/// Keeps the cookies of the HTTP client and of the web engine alike. The engine answers late, tells
/// also of what it was given, and tells of a change as a removal followed by a new cookie.
class WebCookies : public platform::Living {
public:
    void share(WebEngine& engine);

    // What the engine tells
    void added(const QNetworkCookie& cookie);
    void removed(const QNetworkCookie& cookie);

private:
    void give(WebEngine& engine, const QNetworkCookie& cookie);

    QList<QNetworkCookie> given_;    // and not yet told of
    QList<QNetworkCookie> removals_; // that may turn out to be changes
    bool taking_ = false;
};

} // namespace ui
