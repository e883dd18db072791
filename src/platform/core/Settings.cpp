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

/// Plays all parties that the shipped settings name. Where ./run finds its port taken, it uses
/// another.
constexpr auto localService = "127.0.0.1:8642";

/// Says on the terminal why a file is ignored: nothing else could tell.
void addFile(QHash<QString, QString>& settings, const QString& path) {
    if (path.isEmpty()) return;
    QFile file(path);
    QJsonParseError error;
    const bool isOpen = file.open(QIODevice::ReadOnly);
    const auto document = QJsonDocument::fromJson(isOpen ? file.readAll() : QByteArray(), &error);
    if (!document.isObject())
        qWarning("Can't read the settings in %s: %s", qUtf8Printable(path),
                 qUtf8Printable(isOpen ? error.errorString() : file.errorString()));
    const auto object = document.object();
    for (auto entry = object.begin(); entry != object.end(); ++entry)
        settings[entry.key()] = entry.value().toVariant().toString();
}

QHash<QString, QString>& settings() {
    static QHash<QString, QString> all = [] {
        loadResources();
        QHash<QString, QString> read;
        addFile(read, ":/settings.json");
        const auto service = qEnvironmentVariable("CORVINA_SERVICE", localService);
        for (auto& value : read) value.replace(localService, service);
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
