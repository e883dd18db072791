#pragma once

#include <QDir>

namespace platform {

/// The paths of the entries with such names ("video*") in a folder below /dev, in their order.
inline QStringList deviceFiles(const QString& folder, const QStringList& names) {
    auto files = QDir(folder).entryList(names, QDir::System, QDir::Name);
    for (auto& file : files) file = folder + "/" + file;
    return files;
}

} // namespace platform
