#pragma once

#include <QHash>
#include <QList>
#include <optional>

#include "downloads/LXDownloadItem.h"
#include "platform/core/Files.h"

struct LXVideoListItemData;

enum class WatchState { NotWatched = 0, InPart = 1, ToTheEnd = 2, BeingPlayed = 5 };

/// The downloads of a student and what they have watched, across launches. A guest has none.
class LXDownloadingItems {
public:
    static LXDownloadingItems& downloadItemCenter();

    /// Saves the records of the student before, and loads those of the signed-in one, if any.
    void getAllDownloadingItems();
    /// False when her records are there but couldn't be read: then none can be added.
    bool isLoaded() const;

    Download item(const QString& videoId) const { return downloadItemDic_.value(videoId); }
    QList<Download> allDownloadingItems() const; // earliest first, as are the next two
    QList<Download> unfinishedItems() const;
    QList<Download> finishedItems() const;

    bool addItem(LXDownloadItem item);              // false: also if its id can't name a file
    void addDownloadItem(LXDownloadItem item);      // only if the lesson has no record
    void removeItems(const QList<Download>& items); // with their files
    void removeItemsBySID(const QString& courseID); // all of a course
    void saveCacheData() const;                     // for whoever has changed a record
    /// Earlier versions didn't keep all that the play record of a download needs.
    void completeRecords(const QList<LXVideoListItemData>& lessons);

    /// Where that lesson lies once it is whole; nothing for an id that can't name a file.
    std::optional<QString> lessonPath(const QString& videoId) const;

    WatchState watchState(const QString& vid) const;
    void setWatchState(const QString& vid, WatchState state); // does nothing without an id
    void savePlayStatus() const;

private:
    bool take(LXDownloadItem item);
    void removeFiles(LXDownloadItem& item) const;

    QHash<QString, Download> downloadItemDic_; // by videoId
    QVariantMap playStatusDic_;                // by vid
    std::optional<platform::DiskCache> cache_;
    QString uid_; // whose all this is
};
