#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace platform {

/// One secret a key, in the desktop's secret service or, where none runs, in an owner-only file.
class SecretStore {
public:
    static std::optional<QByteArray> read(const QString& key);
    static bool write(const QString& key, const QByteArray& value);
};

/// A random identifier that stays the same for this installation, with hyphens.
QString installationId();

} // namespace platform
