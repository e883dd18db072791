#pragma once

#include "api/client/LXBaseCommand.h"

/// An exam subject. Those of a group with the same kind are alternatives.
struct LXSubjectData {
    QString subjectID;
    QString name;
    QString tagname; // the kind
    QString gname;   // the group

    static void fields(auto& m, auto&& field) {
        field("id", m.subjectID);
        field(NAMED(name, tagname, gname));
    }
};

struct LXSubjectSubData {
    QString gname;
    QList<LXSubjectData> sub;

    static void fields(auto& m, auto&& field) { field(NAMED(gname, sub)); }
};

struct LXSubjectListCommand_output : LXBaseCommand_output {
    QList<LXSubjectSubData> list;
    QList<int> info;     // the chosen ones
    QStringList tagname; // kinds that can't be left out

    static void fields(auto& m, auto&& field) {
        field("res.list", m.list);
        field("res.info", m.info);
        field("res.tagname", m.tagname);
    }
};

using LXSubjectListCommand_input = LXBaseCommand_input;

class LXSubjectListCommand
    : public LXCommand<LXSubjectListCommand_input, LXSubjectListCommand_output> {
public:
    LXSubjectListCommand() : LXCommand("/course/subject/list") { isInTurn = true; }
    void getSubjectListWith(Completion complete) { startGetWithComplete(std::move(complete)); }
};
