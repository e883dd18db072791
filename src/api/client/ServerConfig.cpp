/*
 * Keeps the stored record of service addresses, which starts from the settings and is then
 * overridden, entry by entry, by a published list. Both paths read the whole record, change some
 * entries and write it back, so other entries survive. They share `ctime`: absent after the
 * defaults were written, the day after a list was taken over, "0" when a new request is wanted.
 */
#include "api/client/ServerConfig.h"

#include <QFile>
#include <QRegularExpression>
#include <QUrl>

#include "api/client/LXSettings.h"
#include "api/misc/LXDomainBackupCommand.h"
#include "platform/core/Addresses.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

using platform::isBlank;
using platform::isEncrypted;
using platform::setting;

namespace {

const QString serviceKey = "configuredService"; // the settings that the file was made from

QString today() { return platform::Clock::date().toString("yyyyMMdd"); }

bool save(const QVariantMap& config) {
    return platform::writePropertyList(serverConfigPath(), config);
}

// Without `ctime` the record counts as never refreshed, so a later setUpDomainBackupList asks for
// the list on the same day.
bool saveDefaults(QVariantMap config) {
    config.remove("ctime");
    config["apiUrl"] = setting("apiUrl");
    config["apiHost"] = "";
    config["apiPort"] = "80";
    config["domain"] = setting("domain");
    config["version"] = "5";
    config["loghits"] = setting("loghits");
    return save(config);
}

/// The list is unsigned, and passwords go where it says: it may name hosts and nothing else.
void updateDomainBackupListWith(const QVariantMap& published) {
    // An empty answer leaves `ctime` as it was, so the next call asks again.
    if (published.isEmpty()) return;
    static const QRegularExpression host("\\A[\\w.-]+(:\\d+)?\\z");
    static const QRegularExpression hosts("\\A[\\w.-]+(,[\\w.-]+)*\\z");
    // Gives a null string for a missing or malformed entry, and the caller then keeps the address
    // it has. As `api`, "a.example:8080" passes, while "a.example/x" fails at the slash.
    const auto named = [&](const char* key, const QRegularExpression& form) {
        const auto value = published.value(key).toString();
        return form.match(value).hasMatch() ? value : QString();
    };

    auto config = LXGetConfig();
    // The scheme follows the built-in setting, so a list can't turn https into http.
    const auto scheme = isEncrypted(setting("apiUrl")) ? "https://" : "http://";
    if (const auto api = named("api", host); !api.isNull()) config["apiUrl"] = scheme + api;
    if (const auto domain = named("domain", hosts); !domain.isNull()) config["domain"] = domain;
    if (const auto loghits = named("loghits", host); !loghits.isNull()) config["loghits"] = loghits;
    config["apiPort"] = "80";
    config["version"] = "5";
    // Set even if no entry had the right form; the list is then not requested again before
    // tomorrow.
    config["ctime"] = today();
    save(config);
}

} // namespace

QString serverConfigPath() { return platform::documentsFolder() + "/Config.plist"; }

void setDefaultConfig() {
    const auto config = LXGetConfig();
    const QString service = setting("apiUrl") + " " + setting("domain") + " " + setting("loghits");
    const auto known = platform::UserDefaults::value(serviceKey);
    // The "0" of refreshConfigAtNextStart counts as refreshed too, so it brings a new request but
    // not the defaults.
    const bool isRefreshed = !isBlank(config.value("ctime").toString());
    const bool isOld = !isRefreshed && config.value("domain") == QVariant(setting("legacyDomain"));
    const bool isOtherService = known.isValid() ? known != QVariant(service) : !isRefreshed;
    const bool isKept = QFile::exists(serverConfigPath()) && !isOld && !isOtherService;
    // The service is remembered only once the file is kept or written; after a failed write the
    // next start tries again.
    if ((isKept || saveDefaults(config)) && known != QVariant(service))
        platform::UserDefaults::set(serviceKey, service);
}

void setUpDomainBackupList() {
    if (LXGetConfig().value("ctime").toString() == today()) return;
    LXDomainBackupCommand command;
    // Over plain http anybody on the way could move a secure service to a host of his own.
    if (isEncrypted(setting("apiUrl")) && !isEncrypted(command.baseUrl)) return;
    command.getDomainBackupListWith([](auto* output, bool failed) {
        if (!failed) updateDomainBackupListWith(output->res.toMap());
    });
}

void refreshConfigAtNextStart() {
    auto config = LXGetConfig();
    config["ctime"] = "0";
    save(config);
}
