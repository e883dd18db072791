/*
 * Fetches the text that the service keeps for a position, with one GET per call.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXTextCommand_input {
    QString position; // "1": the feedback form

    static void fields(auto& m, auto&& field) { field(NAMED(position)); }
};

struct LXTextCommand_output : LXBaseCommand_output {
    QString text;

    // The dotted key reaches into "res", so no struct is needed for a single string.
    static void fields(auto& m, auto&& field) { field("res.text", m.text); }
};

class LXTextCommand : public LXCommand<LXTextCommand_input, LXTextCommand_output> {
public:
    LXTextCommand() : LXCommand("/misc/text/get") {}
    void getTextWithPosition(const QString& position, Completion complete) {
        input = {position};
        startGetWithComplete(std::move(complete));
    }
};
