#pragma once

#include "app/AppDelegate.h"
#include "downloads/LXDownloadingItems.h"

/// The queue: downloads the lessons of the store one at a time, over Wi-Fi unless the student has
/// allowed cellular data. Each operation ends by saving the store and telling the observers of the
/// delegate's `downloadInfoDic`.
class VideoDownload : public platform::Living {
public:
    static void addTo(AppDelegate& delegate); // the delegate owns the queue
    static VideoDownload& shared();
    explicit VideoDownload(AppDelegate& delegate);
    ~VideoDownload() override;

    void startVideoDownload(); // loads the store of the signed-in student, if any, and starts

    Download downloadItem() const; // the one started last; null when nothing is left to do
    bool needsPermission() const;  // for cellular data

    void startDownloadItem(const Download& item); // now, in place of the running one
    void startDownloadNextItem();                 // unless one runs

    // What the student asks for
    void pauseItems(const QList<Download>& items); // the next waiting one goes on
    void resumeItems(const QList<Download>& items);
    void removeItems(const QList<Download>& items);

private:
    void recover(LXDownloadItem& item) const;
    bool isRunning() const;
    // The steps of the operations neither save the store nor tell the observers.
    void run(const Download& item);
    void runNext(bool isLastPassed = false);
    void putBack();
    bool stop();
    void makeDownloader(const Download& item);

    void progressed(LXDownloadItem& item, double fraction, qint64 received);
    void finished(LXDownloadItem& item);
    void failed(bool isDiskFull);
    void networkChanged();
    void wifiIsBack();
    void wifiIsLost();
    void publish();

    static constexpr std::chrono::seconds shortestPause{10}, longestPause{60};
    static constexpr std::chrono::seconds betweenBreaks{1};

    AppDelegate& delegate_;
    LXDownloadingItems& store_ = LXDownloadingItems::downloadItemCenter();
    DownloadInfo info_;
    float progress_ = 0; // of the running download; 0 until data have come
    platform::Clock::time_point started_{};
    std::chrono::seconds pause_ = shortestPause; // from start to start; grows while no data come
    platform::Timer retry_;
    platform::Timer unread_; // while the records can't be read
};
