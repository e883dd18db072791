#pragma once

#include "api/client/LXBaseCommand.h"

struct LXTeacherInfo {
    QString teacherID;
    QString name;
    QString img;
    QString intro;

    static void fields(auto&& field) {
        field("id", &LXTeacherInfo::teacherID);
        field("name", &LXTeacherInfo::name);
        field("img", &LXTeacherInfo::img);
        field("intro", &LXTeacherInfo::intro);
    }
};

struct LXTeacherInfoCommand_input {
    QString teacherID;

    static void fields(auto&& field) { field("id", &LXTeacherInfoCommand_input::teacherID); }
};

struct LXTeacherInfoCommand_output : LXBaseCommand_output {
    LXTeacherInfo teacherInfo;

    static void fields(auto&& field) { field("res", &LXTeacherInfoCommand_output::teacherInfo); }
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
