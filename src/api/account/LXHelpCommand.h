#pragma once

#include "api/client/LXListCommand.h"

struct LXHelpListData {
    QString cid; // the answer is a web page with this id
    QString title;
    QString ctime;

    static void fields(auto&& field) {
        field("id", &LXHelpListData::cid);
        field("title", &LXHelpListData::title);
        field("ctime", &LXHelpListData::ctime);
    }
};

struct LXHelpCommand_output : LXBaseCommand_output {
    QList<LXHelpListData> list;

    static void fields(auto&& field) { field("res.list", &LXHelpCommand_output::list); }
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
