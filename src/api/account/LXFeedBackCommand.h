#pragma once

#include "api/client/LXListCommand.h"

struct LXFeedListData {
    QString cid;
    QString content;
    QString reply; // blank while unanswered
    QString ctime; // Unix seconds

    static void fields(auto& m, auto&& field) {
        field("id", m.cid);
        field(NAMED(content, reply, ctime));
    }
};

struct LXFeedBackCommand_output : LXBaseCommand_output {
    QList<LXFeedListData> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
};

using LXFeedBackCommand_input = PageFields<10>;

/// What the user wrote to the service, with the replies.
class LXFeedBackCommand : public LXListCommand<LXFeedBackCommand_input, LXFeedBackCommand_output> {
public:
    LXFeedBackCommand() : LXListCommand("/misc/feedback/list") {}
    void getFeedBackListWithRefresh(bool refresh, Completion complete) {
        startPage(refresh, std::move(complete));
    }
};
