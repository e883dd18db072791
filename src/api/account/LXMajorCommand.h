#pragma once

#include "api/client/LXBaseCommand.h"

/// A major, or a group of them.
struct LXMajorObject {
    QString majorId;
    QString name;
    QString bbsid;
    QString pid; // its group
    QString pname;

    static void fields(auto&& field) {
        field("id", &LXMajorObject::majorId);
        field("name", &LXMajorObject::name);
        field("bbsid", &LXMajorObject::bbsid);
        field("pid", &LXMajorObject::pid);
        field("pname", &LXMajorObject::pname);
    }
};

struct LXMajorCommand_input {
    QString pid = ""; // the group whose majors are asked for; "0" for the groups
    QString wd = "";

    static void fields(auto&& field) {
        field("pid", &LXMajorCommand_input::pid);
        field("wd", &LXMajorCommand_input::wd);
    }
};

struct LXMajorCommand_output : LXBaseCommand_output {
    std::optional<QList<LXMajorObject>> majorArray{std::in_place}; // absent for a list that is null

    static void fields(auto&& field) { field("res.list", &LXMajorCommand_output::majorArray); }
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
