#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/practice/LXPracticeData.h"

struct LXCreatePracticeCommand_input {
    QString stype{}; // "1" on a special topic, "2" smart, "3" on a chapter
    QString qtype{}; // the topic
    QString sid{};
    QString bid{}; // book, chapter and section; "0" for all of them
    QString cid{};
    QString nid{};

    static void fields(auto& m, auto&& field) { field(NAMED(stype, qtype, sid, bid, cid, nid)); }
};

struct LXCreatePracticeCommand_output : LXBaseCommand_output {
    LXPracticeData practiceData;

    static void fields(auto& m, auto&& field) { field("res", m.practiceData); }
};

/// Has the service make a sheet.
class LXCreatePracticeCommand
    : public LXCommand<LXCreatePracticeCommand_input, LXCreatePracticeCommand_output> {
public:
    LXCreatePracticeCommand() : LXCommand("/zode/create/get") { mayRepeat = false; }
    void getPracticeWithDic(const LXCreatePracticeCommand_input& fields, Completion complete) {
        input = fields;
        startGetWithComplete(std::move(complete));
    }
};
