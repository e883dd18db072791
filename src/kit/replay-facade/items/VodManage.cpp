#include "kit/replay-facade/items/VodManage.h"

#include <QDir>

#include "kit/replay-facade/items/RecordFolders.h"
#include "platform/core/Files.h"

VodManage& VodManage::shareManage() {
    static VodManage shared;
    return shared;
}

std::optional<downItem> VodManage::findDownItem(const QString& id) const {
    return id.isNull() ? std::nullopt : store_.searchVodItem(id);
}

bool VodManage::deleteItem(const QString& id) {
    const auto folder = recordFolder(downloadsFolder(), id);
    if (!folder) return false;
    QDir(*folder).removeRecursively();

    // Early versions kept records among the other documents, whose names an id may have too.
    QDir old(*recordFolder(platform::documentsFolder(), id));
    if (!old.entryList({QString(recordIndexName) + "*"}, QDir::Files).isEmpty())
        old.removeRecursively();
    return store_.deleteVod(id);
}

bool VodManage::deleteAllItem() {
    QDir(downloadsFolder()).removeRecursively();
    return store_.deleteAllItems();
}
