/*
 * Keeps one student's download records and watch states in memory, and writes them to a disk cache
 * named after her id. getAllDownloadingItems() switches students and must run before records can
 * be added. cache_ is set only when both stores could be read, and each save checks it, so a
 * failed load can't overwrite what is on disk. Records enter through take(), which ties each to a
 * file path under the current uid_.
 */
#include "downloads/LXDownloadingItems.h"

#include <QDir>
#include <QRegularExpression>

#include "api/client/Mapper.h"
#include "api/client/UserDataCenter.h"
#include "api/lessons/LXVideoListCommand.h"
#include "downloads/LessonAccount.h"
#include "platform/partners/Partners.h"
#include "platform/view/screens/Dialogs.h"

namespace {

const QString recordsKey = "SubjectDB";
const QString watchStatesKey = "playstatus";

/// Ids come from the service and become names of files.
bool isPlainName(const QString& id) {
    // The whole id must match, and an empty one doesn't. The pattern alone would accept "." and
    // "..", hence the second check.
    static const QRegularExpression plain(R"(\A[A-Za-z0-9._-]+\z)");
    return plain.match(id).hasMatch() && platform::isPathComponent(id);
}

QVariantMap stored(const LXDownloadItem& item) {
    auto fields = toDictionary(item);
    fields["isSelected"] = item.isSelected; // a boolean, where a request would send a number
    return fields;
}

} // namespace

LXDownloadingItems& LXDownloadingItems::downloadItemCenter() {
    // Never destroyed, so it can still be used while the program shuts down.
    static auto* center = new LXDownloadingItems;
    return *center;
}

void LXDownloadingItems::getAllDownloadingItems() {
    // Both saves must come before the reset below, while cache_ still belongs to the previous
    // student.
    saveCacheData();
    savePlayStatus();
    *this = {};
    // Set before any record is taken, because take() builds its paths from uid_. For a guest the
    // function ends below with everything empty.
    uid_ = UserDataCenter::defaultCenter().signedInUid();
    if (!isPlainName(uid_)) return;

    const platform::DiskCache cache(platform::documentsFolder(), "subject_" + uid_);
    const auto watchStates = cache.readToChange(watchStatesKey);
    const auto records = cache.readToChange(recordsKey);
    if (!watchStates || !records) return; // what is saved without them would take their place
    cache_ = cache;
    playStatusDic_ = *watchStates;
    for (const auto& fields : *records) {
        LXDownloadItem item;
        fillParameters(item, fields.toMap());
        take(std::move(item));
    }
}

// Also true for a guest, who has nothing to load. addItem() still refuses then, because take()
// finds no path.
bool LXDownloadingItems::isLoaded() const { return cache_ || !isPlainName(uid_); }

QList<Download> LXDownloadingItems::allDownloadingItems() const {
    auto items = downloadItemDic_.values();
    // The hash has no order of its own. The videoId settles equal times, so the list comes out the
    // same each time.
    std::ranges::sort(items, {},
                      [](const Download& item) { return std::tie(item->addTime, item->videoId); });
    return items;
}

QList<Download> LXDownloadingItems::unfinishedItems() const {
    auto items = allDownloadingItems();
    items.removeIf([](const Download& item) { return item->isFinished(); });
    return items;
}

QList<Download> LXDownloadingItems::finishedItems() const {
    auto items = allDownloadingItems();
    items.removeIf([](const Download& item) { return !item->isFinished(); });
    return items;
}

bool LXDownloadingItems::addItem(LXDownloadItem item) {
    // A record with the same videoId is replaced; addDownloadItem() is the one that refuses it.
    if (!isLoaded() || !take(std::move(item))) return false;
    saveCacheData();
    return true;
}

void LXDownloadingItems::addDownloadItem(LXDownloadItem item) {
    if (this->item(item.videoId)) return ui::toast("已保存的数据");
    addItem(std::move(item));
}

bool LXDownloadingItems::take(LXDownloadItem item) {
    const auto path = lessonPath(item.videoId);
    if (!path) return false;
    QDir().mkpath(QFileInfo(*path).path());
    // Worked out anew for loaded records too, so a stored path doesn't matter if the documents
    // folder has moved.
    item.videoPath = *path;
    const auto record = std::make_shared<LXDownloadItem>(std::move(item));
    downloadItemDic_[record->videoId] = record;
    return true;
}

void LXDownloadingItems::removeItems(const QList<Download>& items) {
    for (const auto& item : items) {
        // Files go only if the record was still held, so an item listed twice or already removed
        // is skipped.
        if (downloadItemDic_.remove(item->videoId)) removeFiles(*item);
    }
    saveCacheData();
}

void LXDownloadingItems::removeItemsBySID(const QString& courseID) {
    auto items = allDownloadingItems();
    items.removeIf([&](const Download& item) { return item->courseID != courseID; });
    removeItems(items);
}

void LXDownloadingItems::removeFiles(LXDownloadItem& item) const {
    // The path can be dereferenced because the item was held until now, so take() has already
    // found one for this videoId and uid_.
    const auto path = *lessonPath(item.videoId);
    item.downloader.reset();
    // Only a downloader knows where an unfinished lesson lies, also one of an earlier run.
    platform::Partners::shared().lessons->downloader(lessonAccount(), item.videoId, path)->cancel();
    platform::removeFile(path);
}

void LXDownloadingItems::saveCacheData() const {
    if (!cache_) return;
    QVariantMap records;
    // Writes the full set each time, so a removed record disappears from the disk as well.
    for (const auto& item : downloadItemDic_) records[item->videoId] = stored(*item);
    cache_->write(recordsKey, records);
}

void LXDownloadingItems::completeRecords(const QList<LXVideoListItemData>& lessons) {
    bool isChanged = false;
    for (const auto& lesson : lessons) {
        // A lesson's ccid is what the records call videoId. Records that already have a cID are
        // left alone, and the disk is written once at the end, only if something was filled in.
        const auto record = item(lesson.ccid);
        // Other courses may have the same lesson.
        if (!record || !record->cID.isEmpty() || record->courseID != lesson.subjectid) continue;
        record->cID = lesson.itemID;
        record->sID = lesson.subjectid;
        isChanged = true;
    }
    if (isChanged) saveCacheData();
}

std::optional<QString> LXDownloadingItems::lessonPath(const QString& videoId) const {
    if (!isPlainName(uid_) || !isPlainName(videoId)) return {};
    // Each student has a folder, so two of them can hold the same lesson: uid 7 and lesson ab1
    // give video_7/ab1.pcm.
    return platform::documentsFolder() + "/video_" + uid_ + "/" + videoId + ".pcm";
}

WatchState LXDownloadingItems::watchState(const QString& vid) const {
    // An unknown vid yields 0, which is NotWatched. That is why setWatchState() can remove the
    // entry instead of storing that state.
    return WatchState(playStatusDic_.value(vid).toInt());
}

void LXDownloadingItems::setWatchState(const QString& vid, WatchState state) {
    // Changes memory only; the state reaches the disk with savePlayStatus(), which
    // getAllDownloadingItems() also calls before it switches students.
    if (vid.isEmpty() || !cache_) return;
    if (state == WatchState::NotWatched) {
        playStatusDic_.remove(vid);
    } else {
        playStatusDic_[vid] = int(state);
    }
}

void LXDownloadingItems::savePlayStatus() const {
    if (cache_) cache_->write(watchStatesKey, playStatusDic_);
}
