#include "player/PlayedLesson.h"

#include <QUuid>

#include "api/lessons/LXPlayStateCommand.h"
#include "api/lessons/LXPlayerStatic.h"
#include "api/lessons/LXVideoListCommand.h"
#include "api/lessons/LXVideoTryListCommand.h"
#include "api/misc/LXPushHitsCommand.h"
#include "downloads/LXDownloadItem.h"
#include "platform/core/Clock.h"

// Only a null id is replaced; an empty one passes through as it is.
static QString orElse(const QString& id, const char* absent) { return id.isNull() ? absent : id; }

PlayedLesson::PlayedLesson(const LXDownloadItem& download)
    : ccid(download.videoId),
      vid(download.vid),
      title(download.name),
      type_("0"),
      subject_(download.sID),
      chapter_(orElse(download.chapterID, "")),
      nid_(download.cID.isNull() ? download.courseID : download.cID), // older ones know only that
      nextid_("0") {}

PlayedLesson::PlayedLesson(const LXVideoListItemData& lesson)
    : ccid(lesson.ccid),
      vid(lesson.vid),
      title(lesson.name),
      type_("1"),
      subject_(lesson.subjectid),
      chapter_(orElse(lesson.chapterID, "")),
      nid_(lesson.itemID),
      nextid_(lesson.nextid) {}

PlayedLesson::PlayedLesson(const LXVideoTryData& trial)
    : ccid(trial.ccid),
      vid(trial.vid),
      title(trial.name),
      type_("2"),
      subject_(trial.subjectid),
      nid_(trial.tryvideoID),
      nextid_(orElse(trial.nextid, "0")) {}

// A guest leaves before a record is named. The start is counted back from now: 90 seconds watched
// at time 1000 give 910.
void PlayedLesson::keep(int seconds, bool isFinished, const platform::Life& player) {
    if (student.isEmpty()) return;
    if (record_.isNull()) record_ = "watched-" + QUuid::createUuid().toString();
    LXPlayerStatic::add(
        student, orElse(subject_, "0"),
        {
            .nid = orElse(nid_, "0"),
            .nextid = nextid_,
            .state = isFinished,
            .time = seconds,
            .starttime = platform::format("%0.0f", platform::Clock::unixTime() - seconds),
        },
        record_, player);
}

// The record must be kept before its name is cleared, or its last state would go under a new name.
// A guest has no record here, but the hit still goes out, with a null uid.
void PlayedLesson::report(int seconds, double position, bool isFinished) {
    keep(seconds, isFinished, {});
    record_ = {}; // what is watched from here on is another one
    LXPlayStateCommand::uploadPlayStatus();
    LXPushHitsCommand().startVideoStaticWithDic({
        .ct = "video",
        .taskid = orElse(vid, ""),
        .type = type_,
        .uid = student.isEmpty() ? QString() : student,
        .bid = orElse(subject_, ""),
        .cid = chapter_,
        .nid = orElse(nid_, ""),
        .time = QString::number(seconds),
        .etime = textOf(position),
    });
}
