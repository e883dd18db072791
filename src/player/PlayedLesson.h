#pragma once

#include <QString>

#include "platform/core/Weakly.h"

struct LXDownloadItem;
struct LXVideoListItemData;
struct LXVideoTryData;

/// What the player knows of a lesson of any kind, and how the service is told that it was watched:
/// by the student who played it, whoever has signed in since. A guest has no play records.
class PlayedLesson {
public:
    PlayedLesson(const LXDownloadItem& download);
    PlayedLesson(const LXVideoListItemData& lesson);
    PlayedLesson(const LXVideoTryData& trial);

    /// Writes the play record down, which goes out if the program ends suddenly.
    void keep(int seconds, bool isFinished, const platform::Life& player);
    /// Sends the play record and the hit.
    void report(int seconds, double position, bool isFinished);

    QString ccid;
    QString vid;
    QString title;
    QString student; // who plays it; empty for a guest

private:
    QString type_; // "0" a download, "1" a lesson of a course, "2" a trial
    QString subject_;
    QString chapter_; // null for a trial, which is in none
    QString nid_;
    QString nextid_;
    QString record_; // the name of the one that is kept
};
