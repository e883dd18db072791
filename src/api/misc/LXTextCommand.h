#pragma once

#include "api/client/LXBaseCommand.h"

struct LXTextCommand_input {
    QString position; // "1": the feedback form

    static void fields(auto&& field) { field("position", &LXTextCommand_input::position); }
};

struct LXTextCommand_output : LXBaseCommand_output {
    QString text;

    static void fields(auto&& field) { field("res.text", &LXTextCommand_output::text); }
};

class LXTextCommand : public LXCommand<LXTextCommand_input, LXTextCommand_output> {
public:
    LXTextCommand() : LXCommand("/misc/text/get") {}
    void getTextWithPosition(const QString& position, Completion complete) {
        input = {position};
        startGetWithComplete(std::move(complete));
    }
};
