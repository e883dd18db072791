#pragma once

#include <QString>

#include "platform/core/Secrets.h"

/// Texts in the secret store, one a key.
struct LXKeychain {
    static void save(const QString& key, const QString& data) {
        platform::SecretStore::write(key, data.toUtf8());
    }
    /// Null when there is none.
    static QString load(const QString& key) {
        return QString::fromUtf8(platform::SecretStore::read(key).value_or(QByteArray()));
    }
};
