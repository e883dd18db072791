#pragma once

#include "api/client/LXBaseCommand.h"

/// A special topic.
struct LXExamEnglishListData {
    QString id;
    QString name;
    QString qnum;
    QString doneqnums;
    QString img;

    static void fields(auto&& field) {
        field("id", &LXExamEnglishListData::id);
        field("name", &LXExamEnglishListData::name);
        field("qnum", &LXExamEnglishListData::qnum);
        field("doneqnums", &LXExamEnglishListData::doneqnums);
        field("img", &LXExamEnglishListData::img);
    }
};

struct LXExamEnglishListCommand_input {
    QString sid;

    static void fields(auto&& field) { field("sid", &LXExamEnglishListCommand_input::sid); }
};

struct LXExamEnglishListCommand_output : LXBaseCommand_output {
    QList<LXExamEnglishListData> list;

    static void fields(auto&& field) { field("res.list", &LXExamEnglishListCommand_output::list); }
};

class LXExamEnglishListCommand
    : public LXCommand<LXExamEnglishListCommand_input, LXExamEnglishListCommand_output> {
public:
    LXExamEnglishListCommand() : LXCommand("/zode/sheet/special") {}
    void getEnglishExamListWith(const QString& sid, Completion complete) {
        input = {sid};
        startGetWithComplete(std::move(complete));
    }
};
