#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace platform {

/// One secret a key, in a file that only its owner can read. (A desktop's keyring may be locked and
/// would ask for a password before the first screen.)
class SecretStore {
public:
    static std::optional<QByteArray> read(const QString& key);
    static bool write(const QString& key, const QByteArray& value);
};

/// A random identifier that stays the same for this installation, with hyphens.
QString installationId();

} // namespace platform
