#pragma once

#include "api/client/LXBaseCommand.h"

struct LXAskAddAnswerCommand_input {
    QString aid;        // the question
    QString pid = "0";  // the answer that is replied to, or whose reply is
    QString spid = "0"; // the reply that is replied to
    QString content;
    QString pic{}; // address of a picture

    static void fields(auto& m, auto&& field) { field(NAMED(aid, pid, spid, content, pic)); }
};

using LXAskAddAnswerCommand_output = LXBaseCommand_output;

class LXAskAddAnswerCommand
    : public LXCommand<LXAskAddAnswerCommand_input, LXAskAddAnswerCommand_output> {
public:
    LXAskAddAnswerCommand() : LXCommand("/course/ask/addAnswer") {}
    void startAddAskAnswerWith(const LXAskAddAnswerCommand_input& answer, Completion complete) {
        input = answer;
        startPostWithComplete(std::move(complete));
    }
};
