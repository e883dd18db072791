#include "platform/core/Files.h"

#include <fcntl.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QSaveFile>
#include <QStandardPaths>
#include <QThreadPool>
#include <filesystem>

#include "platform/core/Clock.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Text.h"

namespace platform {
namespace {

QString home;

QString folder(QStandardPaths::StandardLocation place, const char* name) {
    auto path = home.isEmpty() ? QStandardPaths::writableLocation(place) : home + "/" + name;
    if (!QDir(path).exists()) {
        QDir().mkpath(path);
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    return path;
}

/// Doesn't wait until a new list is on the disk, which would hold up the very first start three
/// times: there is no old list to lose, and one that a power cut damaged reads as none.
bool writeNewList(const QString& path, const QByteArray& content, Access access) {
    auto permissions = QFile::ReadOwner | QFile::WriteOwner;
    if (access == Access::Everybody) permissions |= QFile::ReadGroup | QFile::ReadOther;
    QFile file(path);
    if (!file.open(QIODevice::NewOnly | QIODevice::Unbuffered, permissions)) return false;
    if (file.write(content) != content.size()) {
        file.remove();
        return false;
    }
    QThreadPool::globalInstance()->start([written = fcntl(file.handle(), F_DUPFD_CLOEXEC, 0)] {
        fdatasync(written);
        close(written);
    });
    return true;
}

QString defaultsPath() { return documentsFolder() + "/Defaults.plist"; }

/// The small settings as they are on disk, once they could be read. From then on they are there
/// also for a program with too many open files. Main thread only.
std::optional<QVariantMap> knownDefaults;

const std::optional<QVariantMap>& defaults() {
    if (!knownDefaults) knownDefaults = readToChange(defaultsPath());
    return knownDefaults;
}

/// Entries of disk caches that are still to be written, by their paths. Main thread only.
QHash<QString, std::shared_ptr<const QVariantMap>> unsaved;

} // namespace

QString documentsFolder() { return folder(QStandardPaths::AppDataLocation, "Documents"); }
QString cachesFolder() { return folder(QStandardPaths::CacheLocation, "Caches"); }
QString picturesFolder() { return folder(QStandardPaths::PicturesLocation, "Pictures"); }
void setHomeFolder(const QString& folder) {
    home = folder;
    knownDefaults.reset();
}

std::optional<QString> safeJoin(const QString& folder, const QString& name) {
    if (name.isEmpty() || name.startsWith('/') || name.contains(QChar(0))) return {};
    if (name.split('/').contains(QStringLiteral(".."))) return {};
    return folder + "/" + name;
}

bool isPathComponent(const QString& name) {
    return safeJoin({}, name) && name != "." && !name.contains('/');
}

bool replaceFile(const QString& path, const QByteArray& content, Access access) {
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) return false;
    if (access == Access::OwnerOnly) file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    // commit() alone would drop what doesn't fit on the disk, and replace the file all the same.
    return file.write(content) == content.size() && file.flush() && file.commit();
}

void removeFile(const QString& path) {
    const auto removed = std::make_shared<QFile>(path);
    const bool isOpen = removed->open(QIODevice::ReadOnly); // keeps its room until it is closed
    QFile::remove(path);
    if (isOpen) onQueue("removed files", [removed] { removed->close(); });
}

std::optional<QByteArray> readFile(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) {
        const auto content = file.readAll();
        return file.error() == QFile::NoError ? std::optional(content) : std::nullopt;
    }
    // QFile::exists() also denies a file about which the system can't tell.
    std::error_code error;
    const auto found = std::filesystem::status(QFile::encodeName(path).toStdString(), error);
    const bool isMissing = found.type() == std::filesystem::file_type::not_found;
    return isMissing ? std::optional(QByteArray()) : std::nullopt;
}

std::optional<QVariantMap> readPropertyList(const QString& path) {
    const auto bytes = readFile(path);
    return bytes ? parsePropertyList(*bytes) : std::nullopt;
}

std::optional<QVariantMap> readToChange(const QString& path) {
    const auto bytes = readFile(path);
    if (!bytes) return {};
    return parsePropertyList(*bytes).value_or(QVariantMap());
}

bool writePropertyList(const QString& path, const QVariantMap& root, Access access) {
    const auto content = propertyListBytes(root);
    return writeNewList(path, content, access) || replaceFile(path, content, access);
}

QVariant UserDefaults::value(const QString& key) {
    const auto& all = defaults();
    return all ? all->value(key) : QVariant();
}

bool UserDefaults::set(const QString& key, const QVariant& value) {
    auto all = defaults();
    if (!all) return false;
    if (value.isValid()) {
        all->insert(key, value);
    } else {
        all->remove(key);
    }
    if (!writePropertyList(defaultsPath(), *all, Access::OwnerOnly)) return false;
    knownDefaults = all;
    return true;
}

DiskCache::DiskCache(const QString& parentFolder, const QString& name)
    : folder_(safeJoin(parentFolder, name).value_or(parentFolder + "/" + pathComponent(name))) {}

QString DiskCache::path(const QString& key) const { return folder_ + "/" + pathComponent(key); }

std::optional<QVariantMap> DiskCache::read(const QString& key) const {
    const auto file = path(key);
    if (const auto change = unsaved.value(file)) return *change;
    return readPropertyList(file);
}

std::optional<QVariantMap> DiskCache::readToChange(const QString& key) const {
    const auto file = path(key);
    if (const auto change = unsaved.value(file)) return *change;
    return platform::readToChange(file);
}

void DiskCache::read(const QString& key,
                     std::function<void(std::optional<QVariantMap>)> done) const {
    auto result = std::make_shared<std::optional<QVariantMap>>();
    inBackground([result, path = path(key)] { *result = readPropertyList(path); },
                 [result, done = std::move(done)] { done(std::move(*result)); });
}

void DiskCache::write(const QString& key, const QVariantMap& value) const {
    const auto file = path(key);
    const auto change = unsaved[file] = std::make_shared<QVariantMap>(value);
    inBackground(
        [file, value] {
            QDir().mkpath(QFileInfo(file).path());
            replaceFile(file, propertyListBytes(value), Access::OwnerOnly);
        },
        [file, change] {
            if (unsaved.value(file) == change) unsaved.remove(file);
        });
}

QString pathComponent(const QString& text) { return md5(text.toUtf8()); }

} // namespace platform
