/*
 * Fetches the name, picture and introduction of one teacher by id. The id is sent as "id" and
 * comes back under the same key inside "res".
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXTeacherInfo {
    QString teacherID;
    QString name;
    QString img;
    QString intro;

    static void fields(auto& m, auto&& field) {
        field("id", m.teacherID);
        field(NAMED(name, img, intro));
    }
};

struct LXTeacherInfoCommand_input {
    QString teacherID;

    static void fields(auto& m, auto&& field) { field("id", m.teacherID); }
};

struct LXTeacherInfoCommand_output : LXBaseCommand_output {
    /* Not an optional: it exists before the answer too, with empty strings, so its presence
       doesn't show that a teacher was found. */
    LXTeacherInfo teacherInfo;

    static void fields(auto& m, auto&& field) { field("res", m.teacherInfo); }
};

class LXTeacherInfoCommand
    : public LXCommand<LXTeacherInfoCommand_input, LXTeacherInfoCommand_output> {
public:
    LXTeacherInfoCommand() : LXCommand("/course/teacher/get") {}
    void getTeacherInfo(const QString& teacherID, Completion complete) {
        input = {teacherID};
        startGetWithComplete(std::move(complete));
    }
};
