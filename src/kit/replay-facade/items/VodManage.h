#pragma once

#include "kit/replay-facade/items/VodDataBase.h"

/// The known replays, as screens list and delete them.
class VodManage {
public:
    using Items = VodDataBase::Items;

    static VodManage& shareManage();

    std::optional<downItem> findDownItem(const QString& id) const;
    Items getListDownItem() const { return store_.searchAllFiles(); }
    Items getListOfUnDownloadedItem() const { return store_.searchUnDownloadItems(); }
    Items searchAllNeedDownloadItems() const { return store_.searchAllNeedDownloadItems(); }
    Items searchNeedDownloadAndUnFinishedItems() const { return store_.searchNeedDownloadItems(); }
    Items searchUnNeedDownloadItems() const { return store_.searchUnNeedDownloadItems(); }
    Items searchFinishedItems() const { return store_.searchFinishedItems(); }

    bool updateItem(const downItem& item) { return store_.updataVodItem(item); }
    bool updateAllItemState(int from, int toState) {
        return store_.updateAllItemState(from, toState);
    }

    /// Replays are deleted with their files. An id that can't be a folder's name is refused.
    bool deleteItem(const QString& id);
    bool deleteAllItem();

private:
    VodDataBase& store_ = VodDataBase::shareMyDdataBase();
};
