/*
 * Names the folders of records under the documents folder, and gives no path for an id that isn't
 * a single path component.
 */
#include "kit/replay-facade/items/RecordFolders.h"

#include <QDir>

#include "platform/core/Files.h"

QString downloadsFolder() { return platform::documentsFolder() + "/OrvaneVodDownloads"; }

QString onlineFolder() { return platform::documentsFolder() + "/onLine"; }

std::optional<QString> recordFolder(const QString& parent, const QString& recordId) {
    if (!platform::isPathComponent(recordId)) return {};
    return parent + "/" + recordId;
}

std::optional<QString> madeRecordFolder(const QString& parent, const QString& recordId) {
    const auto folder = recordFolder(parent, recordId);
    // mkpath also succeeds for a folder that exists.
    return folder && QDir().mkpath(*folder) ? folder : std::nullopt;
}
