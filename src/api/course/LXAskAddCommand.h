/*
 * Posts a new question: the caller fills the input struct, and the command copies it and starts
 * the request.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXAskAddCommand_input {
    QString sid{}; // the subject
    QString title{};
    QString content{};
    QString srcid{};
    QString onpic{}; // address of a picture

    static void fields(auto& m, auto&& field) { field(NAMED(sid, title, content, srcid, onpic)); }
};

using LXAskAddCommand_output = LXBaseCommand_output;

/// Asks the teachers.
class LXAskAddCommand : public LXCommand<LXAskAddCommand_input, LXAskAddCommand_output> {
public:
    LXAskAddCommand() : LXCommand("/course/ask/add") {}
    void startAddAskWith(const LXAskAddCommand_input& fields, Completion complete) {
        // Replaces the whole input, so nothing of an earlier question is left when a command is
        // used again.
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
