#include "api/DeviceIdentity.h"

#include "platform/core/Device.h"
#include "platform/core/Keyring.h"
#include "platform/core/Secrets.h"
#include "platform/core/Text.h"

using platform::Device;
using platform::SecretStore;

static const QString key = QStringLiteral("device");

void recoverUUID() { SecretStore::open(key, platform::Keyring::desktop()); }

QString getUUID() {
    // Read once: were the store not writable, every request would come from another device.
    static const QString identifier = [] {
        if (const auto stored = SecretStore::read(key)) return QString::fromLatin1(*stored);
        auto made = platform::md5(platform::installationId().toUtf8());
        SecretStore::write(key, made.toLatin1());
        return made;
    }();
    return identifier;
}

QString systemVersion() {
    return platform::format("%0.1f", Device::current().systemVersionNumber());
}
QString deviceModel() { return Device::current().model; }
QString applicationVersion() { return Device::current().applicationVersion; }
