#pragma once

#include "api/client/LXBaseCommand.h"

struct LXCorrectAddCommand_input {
    QString fid{};   // a sub-question or the `vid` of a video
    QString ftype{}; // "6" a question, "3" a video
    QString content{};
    QString onpic{}; // address of a picture
    QString correctTypeid{};
    QString tid{};
    QString qq{};

    static void fields(auto& m, auto&& field) {
        field(NAMED(fid, ftype, content, onpic, tid, qq));
        field("typeid", m.correctTypeid);
    }
};

using LXCorrectAddCommand_output = LXBaseCommand_output;

/// Reports an error in a question or a video.
class LXCorrectAddCommand
    : public LXCommand<LXCorrectAddCommand_input, LXCorrectAddCommand_output> {
public:
    LXCorrectAddCommand() : LXCommand("/course/debug/add") {}
    void getCommentListWithDic(const LXCorrectAddCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
