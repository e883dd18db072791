#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>
#include <functional>
#include <optional>

namespace platform {

/// The folders of this application. Made when first asked for.
QString documentsFolder();
QString cachesFolder();
QString picturesFolder(); // the student's own, shared with other applications
/// Puts the application's folders below another one. For tests.
void setHomeFolder(const QString& folder);

/// The path of a name from outside below a folder; nothing for absolute names, ".." and NUL.
std::optional<QString> safeJoin(const QString& folder, const QString& name);
/// Whether a name from outside, such as an id, can be one file or folder inside another.
bool isPathComponent(const QString& name);

enum class Access { Everybody, OwnerOnly };

/// Replaces a file as a whole: the old content stays when anything fails.
bool replaceFile(const QString& path, const QByteArray& content, Access access = Access::Everybody);

/// The name is gone at once. The disk takes back the room of a film in the background, as that may
/// last seconds.
void removeFile(const QString& path);

/// Empty when there is no such file, and nothing when it can't be read.
std::optional<QByteArray> readFile(const QString& path);

/// XML property lists with a dictionary as root.
std::optional<QVariantMap> readPropertyList(const QString& path);
/// One that is to be changed and written back. Where there is none yet, or a damaged one, it is
/// empty. Nothing while the file can't be read: what is written then would replace all that it has.
std::optional<QVariantMap> readToChange(const QString& path);
bool writePropertyList(const QString& path, const QVariantMap& root,
                       Access access = Access::Everybody);

/// Small settings of the application that outlive it.
class UserDefaults {
public:
    static QVariant value(const QString& key);
    static bool boolValue(const QString& key) { return value(key).toBool(); }
    /// An invalid value removes the key. Returns whether it is on disk; if not, nothing changes.
    /// While the settings can't be read, none is set.
    static bool set(const QString& key, const QVariant& value);
};

/// A named store of dictionaries, one file an entry.
class DiskCache {
public:
    DiskCache(const QString& parentFolder, const QString& name);

    std::optional<QVariantMap> read(const QString& key) const;
    std::optional<QVariantMap> readToChange(const QString& key) const; // as above
    /// Answers later on the main thread.
    void read(const QString& key, std::function<void(std::optional<QVariantMap>)> done) const;
    void write(const QString& key, const QVariantMap& value) const; // in the background

private:
    QString path(const QString& key) const;
    QString folder_;
};

/// A file name for any text: always the same one, and of plain characters.
QString pathComponent(const QString& text);

} // namespace platform
