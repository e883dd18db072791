#pragma once

#include <QString>
#include <memory>

#include "api/client/Mapper.h"

namespace platform {
class LessonDownloader;
}

/// A recorded lesson that was chosen for download.
struct LXDownloadItem {
    enum Status { Waiting = 0, Downloading = 2, Paused = 3, Finished = 4 };

    QString definition{};
    QString videoId{};       // at the host of the lessons; the key of the record
    QString vid{};           // in the course's data
    QString videoPath{};     // only ever written: LXDownloadingItems::lessonPath() tells the file
    float videoFileSize = 0; // bytes
    float videoDownloadedSize = 0;
    float videoDownloadProgress = 0; // 0 to 1
    float watchedProgress = 0;
    qint64 videoDownloadStatus = Waiting;
    QString name{};
    QString courseID{};
    QString courseName{};
    QString cID{}; // the lesson's in the list of its course, for its play records
    QString sID{}; // the course's, for the same
    QString duration{};
    /// Kept while the download is unfinished, so that it goes on where it stopped. Never stored.
    std::shared_ptr<platform::LessonDownloader> downloader{};
    QString chapterID{};
    QString chapterName{};
    bool isSelected = false; // for deleting, in the list of unfinished downloads
    double addTime = 0;      // Unix time

    bool isFinished() const { return videoDownloadStatus == Finished; }

    static void fields(auto& m, auto&& field) {
        field(NAMED(definition, videoId, vid, videoPath, videoFileSize, videoDownloadedSize,
                    videoDownloadProgress, watchedProgress, videoDownloadStatus, name, courseID,
                    courseName, cID, sID, duration, chapterID, chapterName, isSelected, addTime));
    }
};

using Download = std::shared_ptr<LXDownloadItem>;
