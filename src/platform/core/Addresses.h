#pragma once

#include <QUrl>
#include <functional>

namespace platform {

/// What an address from outside has to be before it is opened: other schemes reach files, devices
/// and scripts.
inline bool isWebAddress(const QUrl& url) {
    return url.scheme() == "http" || url.scheme() == "https";
}

inline bool isEncrypted(const QUrl& url) { return url.scheme() == "https"; }

/// An address as it stands in a record, where somebody has pasted it or a page has quoted it. One
/// that begins with "//" has the service's scheme.
QString webAddress(const QString& written);

/// Opens an address or a telephone number outside the application: http, https, tel, mailto and the
/// schemes named in the settings; anything else is refused.
bool openOutside(const QString& url);
void setOpener(std::function<bool(const QString& url)> opener); // for tests

/// Tells the desktop, once, that addresses with these schemes belong to this program.
void registerSchemes(const QStringList& schemes);

} // namespace platform
