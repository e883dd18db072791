#pragma once

#include "api/client/LXListCommand.h"

/// What a comment and a reply have in common. They belong to an item: a video lesson (`ftype` "3")
/// or an exam question ("6") with the id `fid`.
struct CommentFields {
    QString commentId;
    QString fid;
    QString ftype;
    QString uid; // the writer
    QString uname;
    QString head; // address of the writer's picture
    QString content;
    QString pic;     // address of a picture that was attached
    QString pid;     // the comment that a reply belongs to; "0" for a comment
    QString spid;    // the reply that a reply answers; "0" when it answers the comment
    QString replays; // number of replies
    double ctime = 0;

    static void fields(auto& m, auto&& field) {
        field("id", m.commentId);
        field(NAMED(fid, ftype, uid, uname, head, content, pid, spid, replays, ctime));
        field("onpic", m.pic);
    }
};

struct LXCourseCommentSonData : CommentFields {
    QString fuid; // who is replied to
    QString funame;

    static void fields(auto& m, auto&& field) {
        CommentFields::fields(m, field);
        field(NAMED(fuid, funame));
    }
};

struct LXCourseCommentFatherData : CommentFields {
    QString isteacher;
    QList<LXCourseCommentSonData> son; // the replies

    static void fields(auto& m, auto&& field) {
        CommentFields::fields(m, field);
        field(NAMED(isteacher));
        field("sub", m.son);
    }
};

using LXCourseCommentListData = ListPage<LXCourseCommentFatherData>;
