/*
 * Fetches the special topics of one subject with a GET request. getEnglishExamListWith puts the
 * subject's id into the input, then starts the request, and the rows under `res.list` of the reply
 * are mapped into `list`.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

/// A special topic.
struct LXExamEnglishListData {
    QString id;
    QString name;
    QString qnum;
    QString doneqnums;
    QString img;

    static void fields(auto& m, auto&& field) { field(NAMED(id, name, qnum, doneqnums, img)); }
};

struct LXExamEnglishListCommand_input {
    QString sid;

    static void fields(auto& m, auto&& field) { field(NAMED(sid)); }
};

struct LXExamEnglishListCommand_output : LXBaseCommand_output {
    QList<LXExamEnglishListData> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
};

class LXExamEnglishListCommand
    : public LXCommand<LXExamEnglishListCommand_input, LXExamEnglishListCommand_output> {
public:
    LXExamEnglishListCommand() : LXCommand("/zode/sheet/special") {}
    void getEnglishExamListWith(const QString& sid, Completion complete) {
        // Replaces the whole input, so a second call carries nothing over.
        input = {sid};
        startGetWithComplete(std::move(complete));
    }
};
