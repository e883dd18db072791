#pragma once

#include "api/client/LXListCommand.h"

struct LXFeedListData {
    QString cid;
    QString content;
    QString reply; // blank while unanswered
    QString ctime; // Unix seconds

    static void fields(auto&& field) {
        field("id", &LXFeedListData::cid);
        field("content", &LXFeedListData::content);
        field("reply", &LXFeedListData::reply);
        field("ctime", &LXFeedListData::ctime);
    }
};

struct LXFeedBackCommand_output : LXBaseCommand_output {
    QList<LXFeedListData> list;

    static void fields(auto&& field) { field("res.list", &LXFeedBackCommand_output::list); }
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
