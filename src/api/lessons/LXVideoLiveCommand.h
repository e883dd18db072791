#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/course/LXCourseServiceData.h"

struct LXVideoLiveCommand_input {
    QString lessonid; // one or more
    QString sid;

    static void fields(auto& m, auto&& field) {
        field("ids", m.lessonid);
        field(NAMED(sid));
    }
};

struct LXVideoLiveCommand_output : LXBaseCommand_output {
    QList<LXCourseService_list> liveList;

    static void fields(auto& m, auto&& field) { field("res", m.liveList); }
};

/// The live classes of a course, or its stage evaluations.
class LXVideoLiveCommand : public LXCommand<LXVideoLiveCommand_input, LXVideoLiveCommand_output> {
public:
    LXVideoLiveCommand() : LXCommand("/course/live/list") {}
    /// `type`: 0 live classes, 1 evaluations, any other what the last call asked for.
    void getVideoLiveBylessonids(const QString& lessonids, const QString& subjectID, int type,
                                 Completion complete) {
        if (type == 0) path = "/course/live/list";
        if (type == 1) path = "/zode/sheet/evaluation";
        input = {lessonids, subjectID};
        startGetWithComplete(std::move(complete));
    }
};
