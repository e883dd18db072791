#pragma once

#include <QDir>

#include "platform/core/Files.h"

/// Keeps a picture for its upload. Returns its path, or an empty one, which no upload takes, when
/// there is no picture or it can't be written.
inline QString saveImage(const QByteArray& jpeg, const QString& name) {
    const QString folder = platform::documentsFolder() + "/FilesTemp";
    const bool isSaved = !jpeg.isEmpty() && QDir().mkpath(folder) &&
                         platform::replaceFile(folder + "/" + name, jpeg);
    return isSaved ? folder + "/" + name : QString();
}
