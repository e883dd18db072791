#pragma once

#include <QNetworkCookie>
#include <QUrl>

#include "platform/core/Weakly.h"

/// Copies of the service's cookies for its web sites on other domains, so that these know the user
/// too. A copy is renewed and goes with its original, and in any case with the process.
class SharedCookies : public platform::Living {
public:
    static SharedCookies& shared();

    /// Copies what is sent to the service and not yet to the page, for all hosts of the domain. On
    /// an open Wi-Fi everybody reads what isn't encrypted.
    void copy(const QUrl& service, QUrl page, const QString& domain, bool onlyEncrypted);

private:
    SharedCookies();
    void renew(const QNetworkCookie& original);
    void remove(const QNetworkCookie& original);

    struct Copy {
        QNetworkCookie original;
        QNetworkCookie copy;
    };
    QList<Copy> copies_;
};
