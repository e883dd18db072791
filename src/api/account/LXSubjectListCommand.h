#pragma once

#include "api/client/LXBaseCommand.h"

/// An exam subject. Those of a group with the same kind are alternatives.
struct LXSubjectData {
    QString subjectID;
    QString name;
    QString tagname; // the kind
    QString gname;   // the group

    static void fields(auto&& field) {
        field("id", &LXSubjectData::subjectID);
        field("name", &LXSubjectData::name);
        field("tagname", &LXSubjectData::tagname);
        field("gname", &LXSubjectData::gname);
    }
};

struct LXSubjectSubData {
    QString gname;
    QList<LXSubjectData> sub;

    static void fields(auto&& field) {
        field("gname", &LXSubjectSubData::gname);
        field("sub", &LXSubjectSubData::sub);
    }
};

struct LXSubjectListCommand_output : LXBaseCommand_output {
    QList<LXSubjectSubData> list;
    QList<int> info;     // the chosen ones
    QStringList tagname; // kinds that can't be left out

    static void fields(auto&& field) {
        field("res.list", &LXSubjectListCommand_output::list);
        field("res.info", &LXSubjectListCommand_output::info);
        field("res.tagname", &LXSubjectListCommand_output::tagname);
    }
};

using LXSubjectListCommand_input = LXBaseCommand_input;

class LXSubjectListCommand
    : public LXCommand<LXSubjectListCommand_input, LXSubjectListCommand_output> {
public:
    LXSubjectListCommand() : LXCommand("/course/subject/list") {}
    void getSubjectListWith(Completion complete) { startGetWithComplete(std::move(complete)); }
};
