#include "api/client/DeviceIdentity.h"

#include "api/client/LXKeychain.h"
#include "platform/core/Device.h"
#include "platform/core/Keyring.h"
#include "platform/core/Secrets.h"
#include "platform/core/Text.h"

using platform::Device;
using platform::SecretStore;

static const QString key = QStringLiteral("device");

void recoverUUID() { SecretStore::open(key, platform::Keyring::desktop()); }

QString getUUID() {
    if (auto stored = LXKeychain::load(key); !stored.isEmpty()) return stored;
    auto made = platform::md5(platform::installationId().toUtf8());
    LXKeychain::save(key, made);
    return made;
}

QString systemVersion() {
    return platform::format("%0.1f", Device::current().systemVersionNumber());
}
QString deviceModel() { return Device::current().model; }
QString applicationVersion() { return Device::current().applicationVersion; }
