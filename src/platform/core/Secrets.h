#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <optional>

namespace platform {

class Keyring;

/// One secret a key. A keyring keeps it beyond this installation. A file that only its owner can
/// read has it too, and counts first: so it is there at once, and the same with and without
/// keyring.
class SecretStore {
public:
    /// Called at the start. Takes the secret from the keyring when the file has none, and gives it
    /// to a keyring that has none.
    static void open(const QString& key, Keyring& keyring);
    /// At once, unless a new installation still waits for its keyring: two seconds at most.
    static void whenReady(std::function<void()> function);

    static std::optional<QByteArray> read(const QString& key);
    static bool write(const QString& key, const QByteArray& value);
};

/// A random identifier that stays the same for this installation, with hyphens.
QString installationId();

} // namespace platform
