#pragma once

#include "api/client/LXBaseCommand.h"

struct LXAskAddAnswerCommand_input {
    QString aid;        // the question
    QString pid = "0";  // the answer that is replied to, or whose reply is
    QString spid = "0"; // the reply that is replied to
    QString content;
    QString pic{}; // address of a picture

    static void fields(auto&& field) {
        field("aid", &LXAskAddAnswerCommand_input::aid);
        field("pid", &LXAskAddAnswerCommand_input::pid);
        field("spid", &LXAskAddAnswerCommand_input::spid);
        field("content", &LXAskAddAnswerCommand_input::content);
        field("pic", &LXAskAddAnswerCommand_input::pic);
    }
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
