#include "platform/core/Secrets.h"

#include <QUuid>

#include "platform/core/Files.h"

namespace platform {

static QString path() { return documentsFolder() + "/Secrets.plist"; }

std::optional<QByteArray> SecretStore::read(const QString& key) {
    const auto value = readPropertyList(path()).value_or(QVariantMap()).value(key);
    if (value.typeId() != QMetaType::QByteArray) return {};
    return value.toByteArray();
}

bool SecretStore::write(const QString& key, const QByteArray& value) {
    auto all = readPropertyList(path()).value_or(QVariantMap());
    all[key] = value;
    return writePropertyList(path(), all, Access::OwnerOnly);
}

QString installationId() {
    const auto key = QStringLiteral("installation");
    if (const auto stored = SecretStore::read(key)) return QString::fromLatin1(*stored);
    const auto made = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    SecretStore::write(key, made.toLatin1());
    return made;
}

} // namespace platform
