#include "platform/core/Settings.h"

#include <QFile>
#include <QHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>

// Outside of every namespace, as the macro demands.
static void loadResources() { Q_INIT_RESOURCE(resources); }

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
        loadResources();
        QHash<QString, QString> read;
        addFile(read, ":/settings.json");
        addFile(read, QStandardPaths::locate(QStandardPaths::AppConfigLocation, "settings.json"));
        addFile(read, qEnvironmentVariable("CORVINA_SETTINGS"));
        return read;
    }();
    return all;
}

} // namespace

QString setting(const QString& name) { return settings().value(name); }
void setSetting(const QString& name, const QString& value) { settings()[name] = value; }

} // namespace platform
