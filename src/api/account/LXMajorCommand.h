#pragma once

#include "api/client/LXBaseCommand.h"

/// A major, or a group of them.
struct LXMajorObject {
    QString majorId;
    QString name;
    QString bbsid;
    QString pid; // its group
    QString pname;

    static void fields(auto& m, auto&& field) {
        field("id", m.majorId);
        field(NAMED(name, bbsid, pid, pname));
    }
};

struct LXMajorCommand_input {
    QString pid = ""; // the group whose majors are asked for; "0" for the groups
    QString wd = "";

    static void fields(auto& m, auto&& field) { field(NAMED(pid, wd)); }
};

struct LXMajorCommand_output : LXBaseCommand_output {
    std::optional<QList<LXMajorObject>> majorArray{std::in_place}; // absent for a list that is null

    static void fields(auto& m, auto&& field) { field("res.list", m.majorArray); }
};

class LXMajorCommand : public LXCommand<LXMajorCommand_input, LXMajorCommand_output> {
public:
    LXMajorCommand() : LXCommand("/misc/major/list") {}
    void getMajorWithComplete(Completion complete) {
        input = {.pid = "0"};
        startCacheName("LXMajorCommand", std::move(complete));
    }
    void getMajorWithPid(const QString& pid, Completion complete) {
        input = {.pid = pid};
        startCacheName("LXMajorCommand_" + pid, std::move(complete));
    }
    void getMajorWithWd(const QString& keyword, Completion complete) {
        input = {.wd = keyword};
        startGetWithComplete(std::move(complete));
    }
};
