/*
 * Stores replays as rows of an SQLite table and reads them back as downItem values. columns() ties
 * each column to its field, and the SQL texts, the bound values and the reading of rows all follow
 * its order. Writes go through execSql and searches through duceWithSql; both open the connection
 * when there is none yet. The constructor moves an older file into place before anything can open
 * the database.
 */
#include "kit/replay-facade/items/VodDataBase.h"

#include <sqlite3.h>

#include <QFileInfo>

#include "kit/base/core/CLogWrapper.h"
#include "kit/facade-base/SiteValues.h"
#include "platform/core/Files.h"

namespace {

constexpr auto fileName = "/vod.sqlite";
// These names are in files on the devices, so their spelling has to stay. An existing table is
// left as it is: a column added here also needs an ALTER TABLE, as sc has in OpenMydabase.
constexpr auto createTable =
    "CREATE TABLE IF NOT EXISTS VODTABLE (ID INTEGER PRIMARY KEY AUTOINCREMENT,downloadid TEXT,"
    "donwloadurl TEXT, state INTEGER ,vodname TEXT,downloadpath TEXT, filesize TEXT,downsize TEXT,"
    "llSiteID TEXT , llUserID TEXT,strUserName TEXT,strAlbAddress TEXT,sertype INTEGER,"
    "domain TEXT,downFlag INTEGER,starttime TEXT,endtime TEXT, sc INTEGER)";

/// The columns that hold a field, each with its name. Their types turn numbers into texts.
void columns(auto& item, auto&& column) {
    // The id must stay first, because updataVodItem finds its row by ?1, the first value bound.
    column("downloadid", item.strDownloadID);
    column("donwloadurl", item.strURL);
    column("state", item.state);
    column("vodname", item.name);
    column("downloadpath", item.tid);
    column("filesize", item.fileSize);
    column("downsize", item.downLoadedSize);
    column("llSiteID", item.llSiteID);
    column("llUserID", item.llUserID);
    column("strUserName", item.strUserName);
    column("strAlbAddress", item.strAlbAddress);
    column("sertype", item.nServiceType);
    column("domain", item.mDomain);
    column("downFlag", item.downFlag);
    column("starttime", item.starttime);
    column("endtime", item.endtime);
    column("sc", item.sc);
}

QByteArrayList namesOfColumns() {
    const downItem item;
    QByteArrayList names;
    columns(item, [&](const char* name, const auto&) { names << name; });
    return names;
}

// A table may have more columns, and in another order.
const QByteArray columnNames = namesOfColumns().join(',');
// One placeholder for each column, so three columns would give "?,?,?".
const QByteArray columnValues = QByteArrayList(namesOfColumns().size(), "?").join(',');
// Globals of one source file are initialized from top to bottom, so this has to stay below
// columnNames.
const QByteArray selectItems = "SELECT " + columnNames + " FROM VODTABLE ";

QVariantList valuesOf(const downItem& item) {
    QVariantList values;
    columns(item, [&](const char*, const auto& value) { values << value; });
    return values;
}

downItem itemOf(sqlite3_stmt* row) {
    downItem item;
    int index = 0;
    columns(item, [&]<class Value>(const char*, Value& value) {
        // The field's type decides how the column is read. A NULL, as in rows written before a
        // column existed, becomes 0 or an empty string.
        if constexpr (std::is_integral_v<Value>) {
            value = Value(sqlite3_column_int64(row, index));
        } else {
            // The text is fetched before its length, since the fetch may convert the value and so
            // change the number of bytes.
            const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(row, index));
            value = QString::fromUtf8(text, sqlite3_column_bytes(row, index));
        }
        ++index;
    });
    return item;
}

int bind(sqlite3_stmt* statement, int index, const QVariant& value) {
    // Anything but a QString is bound as a 64-bit integer.
    if (value.typeId() != QMetaType::QString)
        return sqlite3_bind_int64(statement, index, value.toLongLong());
    const QByteArray text = orNullWord(value.toString()).toUtf8();
    // SQLITE_TRANSIENT makes SQLite copy the bytes, which are gone when this function returns,
    // before the statement runs.
    return sqlite3_bind_text(statement, index, text.constData(), int(text.size()),
                             SQLITE_TRANSIENT);
}

/// Early versions kept the database among the caches, which the system may empty.
void copyDatabaseFile() {
    const QString old = platform::cachesFolder() + fileName;
    if (!QFileInfo(old).isFile()) return;
    // QFile::copy doesn't overwrite, so a database that is already in the documents folder wins.
    // The old file is removed only after a copy that succeeded.
    if (!QFile::copy(old, platform::documentsFolder() + fileName))
        return logWarn("拷贝历史数据库失败");
    if (!QFile::remove(old)) logWarn("删除历史数据库失败");
}

} // namespace

VodDataBase& VodDataBase::shareMyDdataBase() {
    static VodDataBase shared;
    return shared;
}

VodDataBase::VodDataBase() : connection_(nullptr, sqlite3_close) { copyDatabaseFile(); }

bool VodDataBase::OpenMydabase() {
    if (connection_) return true;
    sqlite3* opened = nullptr;
    const int result =
        sqlite3_open(qUtf8Printable(platform::documentsFolder() + fileName), &opened);
    // Taken over before the result is checked: SQLite usually hands out a connection even when
    // opening fails, and that has to be closed too.
    connection_.reset(opened);
    // Preparing the select fails when the table has no sc column, which is how an older table is
    // recognized. It then gets the column, with 0 in its rows.
    if (result == SQLITE_OK && run(createTable) &&
        (prepare("select sc from VODTABLE") ||
         run("ALTER TABLE VODTABLE ADD COLUMN sc INTEGER DEFAULT 0")))
        return true;

    logError("数据库打开失败");
    // Without a connection the next call starts again from the opening.
    connection_.reset();
    return false;
}

VodDataBase::Statement VodDataBase::prepare(const char* sql, const QVariantList& values) const {
    sqlite3_stmt* prepared = nullptr;
    sqlite3_prepare_v2(connection_.get(), sql, -1, &prepared, nullptr);
    Statement statement(prepared, sqlite3_finalize);
    for (int i = 0; statement && i < values.size(); ++i) {
        // Parameters count from 1, the list from 0. A failed bind drops the statement, which ends
        // the loop and gives the caller null.
        if (bind(prepared, i + 1, values[i]) != SQLITE_OK) statement.reset();
    }
    return statement;
}

bool VodDataBase::run(const char* sql, const QVariantList& values) const {
    const Statement statement = prepare(sql, values);
    // SQLITE_DONE means finished without a row, so this suits statements that return none; a
    // SELECT that finds something would count as failed.
    if (statement && sqlite3_step(statement.get()) == SQLITE_DONE) return true;
    logError("数据库操作数据失败! ", sqlite3_errmsg(connection_.get()));
    return false;
}

bool VodDataBase::execSql(const char* sql, const QVariantList& values) {
    return OpenMydabase() && run(sql, values);
}

VodDataBase::Items VodDataBase::duceWithSql(const char* sql, const QVariantList& values) {
    Items items;
    if (!OpenMydabase()) return items;
    // A failed prepare gives no rows, and any step result other than a row ends the list.
    const Statement rows = prepare(sql, values);
    while (rows && sqlite3_step(rows.get()) == SQLITE_ROW) items.push_back(itemOf(rows.get()));
    return items;
}

// The update comes first, and tells whether the id is known: a search that fails would look like
// one that finds nothing.
bool VodDataBase::insertVodItem(const downItem& item) {
    if (!updataVodItem(item)) return false;
    // SQLite counts the rows that the UPDATE matched, even if their values stay the same, so 0
    // means an unknown id. The count belongs to the latest write and must be read before another
    // one.
    return sqlite3_changes(connection_.get()) > 0 ||
           execSql("INSERT INTO VODTABLE (" + columnNames + ") VALUES (" + columnValues + ")",
                   valuesOf(item));
}

bool VodDataBase::updataVodItem(const downItem& item) {
    // Sets all columns as one row value. ?1 uses the first value a second time, so the id needn't
    // be bound again.
    return execSql(
        "UPDATE VODTABLE SET (" + columnNames + ")=(" + columnValues + ") WHERE downloadid=?1",
        valuesOf(item));
}

bool VodDataBase::updataVodState(const QString& id, int state) {
    return execSql("UPDATE VODTABLE SET state=? WHERE downloadid=?", {state, id});
}

bool VodDataBase::updataVodDownLoadSize(const QString& id, const QString& downedSize) {
    return execSql("UPDATE VODTABLE SET downsize=? WHERE downloadid=?", {downedSize, id});
}

bool VodDataBase::updateAllItemState(int from, int toState) {
    // Values follow the placeholders, not the arguments: updateAllItemState(1, 0) binds 0 and then
    // 1.
    return execSql("UPDATE VODTABLE SET state=? WHERE state=?", {toState, from});
}

bool VodDataBase::deleteVod(const QString& id) {
    return execSql("DELETE FROM VODTABLE WHERE downloadid=?", {id});
}

bool VodDataBase::deleteAllItems() { return execSql("DELETE FROM VODTABLE"); }

std::optional<downItem> VodDataBase::searchVodItem(const QString& id) {
    const Items found = duceWithSql(selectItems + "WHERE downloadid=?", {id});
    // The table doesn't force ids to be unique; of several rows the last one read is returned.
    return found.empty() ? std::nullopt : std::optional(found.back());
}

VodDataBase::Items VodDataBase::searchAllFiles() { return duceWithSql(selectItems); }

VodDataBase::Items VodDataBase::searchUnDownloadItems() {
    // State 3 is the finished one. Unlike searchNeedDownloadItems, this ignores downFlag, so it
    // also finds replays that aren't wanted.
    return duceWithSql(selectItems + "WHERE state < 3 OR state = 4");
}

VodDataBase::Items VodDataBase::searchAllNeedDownloadItems() {
    return duceWithSql(selectItems + "WHERE downFlag=1");
}

VodDataBase::Items VodDataBase::searchNeedDownloadItems() {
    return duceWithSql(selectItems + "WHERE state in(0,1,2,4) and downFlag=1");
}

VodDataBase::Items VodDataBase::searchUnNeedDownloadItems() {
    return duceWithSql(selectItems + "WHERE downFlag=0");
}

VodDataBase::Items VodDataBase::searchFinishedItems() {
    return duceWithSql(selectItems + "WHERE state=3");
}
