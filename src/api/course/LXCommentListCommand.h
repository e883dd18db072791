/*
 * Fetches the comments on one item page by page. The item is named by `fid` and `ftype` together,
 * which are sent beside the paging fields, and each comment comes with its replies.
 */
#pragma once

#include "api/client/LXListCommand.h"
#include "api/course/LXCourseCommentData.h"

struct LXCommentListCommand_input : PageFields<10> {
    QString fid;
    QString ftype;

    static void fields(auto& m, auto&& field) {
        // Adds the paging fields, which the hidden `fields` of the base describes.
        PageFields::fields(m, field);
        field(NAMED(fid, ftype));
    }
};

struct LXCommentListCommand_output : LXBaseCommand_output {
    LXCourseCommentListData list;

    static void fields(auto& m, auto&& field) { field("res", m.list); }
};

/// What students say about a video lesson or an exam question.
class LXCommentListCommand
    : public LXListCommand<LXCommentListCommand_input, LXCommentListCommand_output> {
public:
    LXCommentListCommand() : LXListCommand("/course/comment/list") {}
    void getCommentListWith(const QString& fid, const QString& ftype, bool refresh,
                            Completion complete) {
        // The two are set singly, so that the paging fields in the input stay untouched until
        // startPage.
        input.fid = fid;
        input.ftype = ftype;
        startPage(refresh, std::move(complete));
    }
};
