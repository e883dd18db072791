#include "downloads/VideoDownload.h"

#include <QFileInfo>

#include "api/client/UserDataCenter.h"
#include "downloads/LessonAccount.h"
#include "platform/net/Reachability.h"
#include "platform/partners/Partners.h"
#include "platform/view/screens/Dialogs.h"

using namespace std::chrono_literals;
using platform::Clock;
using platform::Reach;
using platform::Reachability;
using enum LXDownloadItem::Status;

void VideoDownload::addTo(AppDelegate& delegate) {
    delegate.downloadQueue = std::make_shared<VideoDownload>(delegate);
    auto* queue = delegate.downloadQueue.get();
    delegate.startVideoDownload.connect(queue, [queue] { queue->startVideoDownload(); });
}

VideoDownload& VideoDownload::shared() { return *AppDelegate::shared().downloadQueue; }

VideoDownload::VideoDownload(AppDelegate& delegate) : delegate_(delegate) {
    Reachability::shared().changed.connect(this, [this](Reach) { networkChanged(); });
}

/// Empties the store, which outlives the application: the downloads in it would go on.
VideoDownload::~VideoDownload() { store_ = {}; }

void VideoDownload::startVideoDownload() {
    putBack();
    info_ = {};
    store_.getAllDownloadingItems();
    unread_.stop();
    if (!store_.isLoaded()) unread_.once(shortestPause, [this] { startVideoDownload(); });
    for (const auto& item : store_.unfinishedItems()) recover(*item);
    if (Reachability::shared().isWifi()) runNext();
    publish();
}

/// A file with a lesson's name is whole, but the process may have ended before the record said so.
void VideoDownload::recover(LXDownloadItem& item) const {
    if (const QFileInfo file(*store_.lessonPath(item.videoId)); file.isFile()) {
        item.videoFileSize = item.videoDownloadedSize = float(file.size());
        item.videoDownloadProgress = 1;
        item.videoDownloadStatus = Finished;
    } else if (item.videoDownloadStatus != Paused) {
        item.videoDownloadStatus = Waiting;
    }
}

Download VideoDownload::downloadItem() const { return store_.item(info_.downloadItem); }

/// A download ends when its record is removed from the store.
bool VideoDownload::isRunning() const {
    const auto item = downloadItem();
    return info_.isdownloading && item && item->downloader;
}

bool VideoDownload::needsPermission() const {
    return !delegate_.wwanDownloadingAllowed && Reachability::shared().state() == Reach::Cellular;
}

void VideoDownload::startDownloadItem(const Download& item) {
    // The store may have been loaded anew while the student was asked, and has other records then.
    if (const auto own = store_.item(item->videoId); own && !own->isFinished()) run(own);
    publish();
}

void VideoDownload::startDownloadNextItem() {
    runNext();
    publish();
}

void VideoDownload::pauseItems(const QList<Download>& items) {
    for (const auto& item : items) item->videoDownloadStatus = Paused;
    if (items.contains(downloadItem())) {
        stop();
        runNext();
    }
    publish();
}

void VideoDownload::resumeItems(const QList<Download>& items) {
    for (const auto& item : items) {
        if (item->videoDownloadStatus == Paused) item->videoDownloadStatus = Waiting;
    }
    startDownloadNextItem();
}

void VideoDownload::removeItems(const QList<Download>& items) {
    const bool hitsRunning = items.contains(downloadItem()) && stop();
    store_.removeItems(items);
    if (hitsRunning) runNext();
    publish();
}

void VideoDownload::run(const Download& item) {
    if (!delegate_.wwanDownloadingAllowed && !Reachability::shared().isWifi()) return;
    putBack();
    info_ = {.isdownloading = true, .downloadItem = item->videoId};
    item->videoDownloadStatus = Downloading;
    started_ = Clock::now();
    if (item->downloader) return item->downloader->resume();
    makeDownloader(item);
    item->downloader->start();
}

/// Starts a waiting lesson: the first from the one started last on, or else from the beginning.
void VideoDownload::runNext(bool isLastPassed) {
    if (isRunning()) return;
    auto items = store_.allDownloadingItems();
    auto first = std::ranges::find(items, downloadItem());
    if (isLastPassed && first != items.end()) ++first;
    std::ranges::rotate(items, first);
    const auto next = std::ranges::find(items, Waiting, &LXDownloadItem::videoDownloadStatus);
    if (next != items.end()) return run(*next);
    info_ = {};
}

void VideoDownload::putBack() {
    if (stop()) downloadItem()->videoDownloadStatus = Waiting;
}

/// Pauses the running download. False when none runs.
bool VideoDownload::stop() {
    const auto running = isRunning() ? downloadItem() : nullptr;
    info_.isdownloading = false;
    progress_ = 0;
    if (running) running->downloader->pause();
    return running != nullptr;
}

void VideoDownload::makeDownloader(const Download& item) {
    const auto path = *store_.lessonPath(item->videoId);
    // A file that a lost record has left here would count as the whole lesson at the next start.
    platform::removeFile(path);
    item->downloader =
        platform::Partners::shared().lessons->downloader(lessonAccount(), item->videoId, path);
    // The record owns the downloader, which is silent unless it runs.
    auto& downloader = *item->downloader;
    downloader.setTimeout(20s);
    downloader.progressed.connect(this, [this, &record = *item](double fraction, qint64 received) {
        progressed(record, fraction, received);
    });
    downloader.finished.connect(this, [this, &record = *item] { finished(record); });
    downloader.failed.connect(this, [this](bool isDiskFull) { failed(isDiskFull); });
}

void VideoDownload::progressed(LXDownloadItem& item, double fraction, qint64 received) {
    pause_ = shortestPause;
    item.videoDownloadedSize = float(received);
    item.videoFileSize = float(item.downloader->remoteFileSize());
    progress_ = item.videoDownloadProgress = float(fraction);
    delegate_.downloadProgress.write(progress_);
}

void VideoDownload::finished(LXDownloadItem& item) {
    stop();
    item.videoFileSize = float(item.downloader->remoteFileSize());
    item.videoDownloadStatus = Finished;
    item.downloader.reset();
    startDownloadNextItem();
    if (delegate_.showFinishTips) ui::toast("下载完成，请返回缓存管理查看");
}

/// A lesson of which some data came goes on at once. Any other one waits for its next turn.
void VideoDownload::failed(bool isDiskFull) {
    const bool goesOn = progress_ > 0 && !isDiskFull;
    // A silent connection was pause enough.
    const auto rest = started_ + (goesOn ? betweenBreaks : pause_) - Clock::now();
    if (!goesOn && delegate_.showFinishTips)
        ui::toast("“" + downloadItem()->name + "”下载失败，" +
                  (isDiskFull ? "存储空间不足" : "稍后重试"));
    putBack();
    retry_.once(std::max(rest, Clock::duration()), [this, goesOn] {
        if (!goesOn) pause_ = std::min(2 * pause_, longestPause);
        runNext(!goesOn);
        publish();
    });
    publish();
}

void VideoDownload::networkChanged() {
    if (Reachability::shared().isWifi()) return wifiIsBack();
    if (Reachability::shared().state() == Reach::Cellular) wifiIsLost();
}

void VideoDownload::wifiIsBack() {
    const auto item = downloadItem();
    const bool goesOn = item && item->videoDownloadStatus != Paused && !item->isFinished();
    if (goesOn) startDownloadItem(item);
    else startDownloadNextItem();
}

void VideoDownload::wifiIsLost() {
    delegate_.wwanDownloadingAllowed = false;
    const auto items = store_.unfinishedItems();
    if (items.isEmpty()) return;
    ui::toast("检测到已切换至3G/4G网络，下载均已暂停");
    pauseItems(items);
}

void VideoDownload::publish() {
    store_.saveCacheData();
    delegate_.downloadProgress = progress_;
    delegate_.downloadInfoDic.write(info_);
}
