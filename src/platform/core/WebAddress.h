#pragma once

#include <QUrl>

namespace platform {

/// What an address from outside has to be before it is opened: other schemes reach files, devices
/// and scripts.
inline bool isWebAddress(const QUrl& url) {
    return url.scheme() == "http" || url.scheme() == "https";
}

} // namespace platform
