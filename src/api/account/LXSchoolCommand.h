#pragma once

#include "api/client/LXBaseCommand.h"

struct LXSchoolObject {
    QString schoolId;
    QString name;
    QString sname;
    int pid = 0; // its province
    QString pname;

    static void fields(auto& m, auto&& field) {
        field("id", m.schoolId);
        field(NAMED(name, sname, pid, pname));
    }
};

struct LXSchoolCommand_input {
    int type = 0;      // 1 undergraduate schools, 0 target schools
    int psize = 20000; // all at once
    QString wd{};      // keyword of a search
    QString pid{};
    QString skip{};

    static void fields(auto& m, auto&& field) { field(NAMED(type, psize, wd, pid, skip)); }
};

struct LXSchoolCommand_output : LXBaseCommand_output {
    QList<LXSchoolObject> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
};

class LXSchoolCommand : public LXCommand<LXSchoolCommand_input, LXSchoolCommand_output> {
public:
    LXSchoolCommand() : LXCommand("/misc/school/list") {}
    void getAllSchoolsWithType(int type, Completion complete) {
        input = {.type = type};
        // Each kind is stored under a name of its own, so that one never shows for the other.
        startCacheName(type == 0 ? "LXSchoolCommand" : "LXSchoolCommand_undergraduate",
                       std::move(complete));
    }
    void getSchoolsWithType(int type, const QString& keyword, Completion complete) {
        input = {.type = type, .wd = keyword};
        startGetWithComplete(std::move(complete));
    }
};
