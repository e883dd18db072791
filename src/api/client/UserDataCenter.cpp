/*
 * Holds the one record of the user, mirrors it in a property list, and derives the sign-in state
 * from it together with a cookie. An answer of the service is merged into the record, then stored,
 * then announced, so listeners find the new values. The counter of sign-ins lives only in memory
 * and lets a caller notice that the sign-in has changed since it asked.
 */
#include "api/client/UserDataCenter.h"

#include <QUrl>

#include "api/client/HostApplication.h"
#include "api/client/LXSettings.h"
#include "api/client/Mapper.h"
#include "platform/core/Files.h"
#include "platform/core/Notifications.h"
#include "platform/core/Text.h"
#include "platform/net/CookieStore.h"

using platform::CookieStore;
using platform::isBlank;

static const QString signInCookie = QStringLiteral("YFE_pfyp");
static int signIns = 0; // that were asked for, have begun or ended since the launch

static QString filePath() { return platform::documentsFolder() + "/USERINFO.plist"; }
static QUrl serviceUrl() { return QUrl(LXGetConfig().value("apiUrl").toString()); }

UserDataCenter& UserDataCenter::defaultCenter() {
    static UserDataCenter center;
    return center;
}

void UserDataCenter::readUserDataFromFile() {
    const auto stored = platform::readPropertyList(filePath());
    if (!stored) return;
    *this = {};
    fillParameters(*this, *stored);
}

void UserDataCenter::updateUserDataToFileWith(const QVariantMap& fields) {
    const auto newUid = fields.value("uid").toString();
    // Both ids must be known for a reset: with uid "7", an answer for "8" starts afresh, while one
    // that carries only a phone number is merged.
    if (!isBlank(newUid) && !isBlank(uid) && newUid != uid) *this = {};
    fillParameters(*this, fields);
    platform::writePropertyList(filePath(), toDictionary(*this), platform::Access::OwnerOnly);
    HostApplication::current().submitTokenInfo();
    platform::notify(userUpdatedNotify);
}

// The id alone isn't enough, since it stays in the record after endSession.
bool UserDataCenter::isLogined() const { return !isBlank(uid) && !session().isEmpty(); }

QString UserDataCenter::signedInUid() const { return isLogined() ? uid : ""; }

QString UserDataCenter::session() {
    return platform::valueIn(ownCookies(CookieStore::shared(), serviceUrl()), signInCookie);
}

int UserDataCenter::signIn() { return signIns; }

int UserDataCenter::beginSigningIn() {
    ++signIns;
    platform::notify(signingInNotify);
    return signIns;
}

void UserDataCenter::endSession() {
    // Must come before the removal, because session() reads the cookie that is removed next.
    if (!session().isEmpty()) ++signIns; // a guest may be registering
    CookieStore::shared().remove(serviceUrl(), signInCookie);
}
