#pragma once

#include "api/client/LXBaseCommand.h"

struct LXAddCommentCommand_input {
    QString fid;
    QString ftype;
    QString pid = "0";  // the comment that is answered, or whose reply is
    QString spid = "0"; // the reply that is answered
    QString content;
    QString onpic{}; // address of a picture

    static void fields(auto& m, auto&& field) {
        field(NAMED(fid, ftype, pid, spid, content, onpic));
    }
};

using LXAddCommentCommand_output = LXBaseCommand_output;

/// Adds a comment or a reply. The answer's `state` is its id.
class LXAddCommentCommand
    : public LXCommand<LXAddCommentCommand_input, LXAddCommentCommand_output> {
public:
    LXAddCommentCommand() : LXCommand("/course/comment/add") {}
    void startAddCommentWith(const LXAddCommentCommand_input& comment, Completion complete) {
        input = comment;
        startPostWithComplete(std::move(complete));
    }
};
