#pragma once

#include <QVariantList>
#include <memory>
#include <optional>
#include <vector>

#include "kit/replay-facade/items/downItem.h"

struct sqlite3;
struct sqlite3_stmt;

/// "vod.sqlite" in the documents folder: one row for each known replay, the oldest first. A write
/// answers whether it ran. While the file is locked or damaged writes fail and lists are empty, and
/// every call tries anew.
class VodDataBase {
public:
    using Items = std::vector<downItem>;

    static VodDataBase& shareMyDdataBase();
    VodDataBase();

    bool insertVodItem(const downItem& item); // a known id takes all the new values
    bool updataVodItem(const downItem& item);
    bool updataVodState(const QString& id, int state);
    bool updataVodDownLoadSize(const QString& id, const QString& downedSize);
    bool updateAllItemState(int from, int toState);
    bool deleteVod(const QString& id);
    bool deleteAllItems();

    std::optional<downItem> searchVodItem(const QString& id);
    Items searchAllFiles();
    Items searchUnDownloadItems();
    Items searchAllNeedDownloadItems();
    Items searchNeedDownloadItems(); // wanted, and not finished
    Items searchUnNeedDownloadItems();
    Items searchFinishedItems();

private:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;

    bool OpenMydabase();
    Statement prepare(const char* sql, const QVariantList& values = {}) const;
    bool run(const char* sql, const QVariantList& values = {}) const;
    bool execSql(const char* sql, const QVariantList& values = {});
    Items duceWithSql(const char* sql, const QVariantList& values = {});

    std::unique_ptr<sqlite3, int (*)(sqlite3*)> connection_;
};
