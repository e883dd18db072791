#pragma once

#include "api/client/LXListCommand.h"

struct LXHelpListData {
    QString cid; // the answer is a web page with this id
    QString title;
    QString ctime;

    static void fields(auto& m, auto&& field) {
        field("id", m.cid);
        field(NAMED(title, ctime));
    }
};

struct LXHelpCommand_output : LXBaseCommand_output {
    QList<LXHelpListData> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
};

using LXHelpCommand_input = PageFields<10>;

/// Frequently asked questions.
class LXHelpCommand : public LXListCommand<LXHelpCommand_input, LXHelpCommand_output> {
public:
    LXHelpCommand() : LXListCommand("/misc/faq/list") {}
    void getHelpListWithRefresh(bool refresh, Completion complete) {
        startPage(refresh, std::move(complete));
    }
};
