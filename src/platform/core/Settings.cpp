#include "platform/core/Settings.h"

#include <QFile>
#include <QHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>

namespace platform {
namespace {

void addFile(QHash<QString, QString>& settings, const QString& path) {
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly)) return;
    const auto object = QJsonDocument::fromJson(file.readAll()).object();
    for (auto entry = object.begin(); entry != object.end(); ++entry)
        settings[entry.key()] = entry.value().toVariant().toString();
}

QHash<QString, QString>& settings() {
    static QHash<QString, QString> all = [] {
        QHash<QString, QString> read;
        addFile(read, ":/settings.json");
        addFile(read, QStandardPaths::locate(QStandardPaths::AppConfigLocation, "settings.json"));
        addFile(read, qEnvironmentVariable("PRODUCT_SETTINGS"));
        return read;
    }();
    return all;
}

} // namespace

QString setting(const QString& name) { return settings().value(name); }
void setSetting(const QString& name, const QString& value) { settings()[name] = value; }

} // namespace platform
