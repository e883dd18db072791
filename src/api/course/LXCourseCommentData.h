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

    static void fields(auto&& field) {
        field("id", &CommentFields::commentId);
        field("fid", &CommentFields::fid);
        field("ftype", &CommentFields::ftype);
        field("uid", &CommentFields::uid);
        field("uname", &CommentFields::uname);
        field("head", &CommentFields::head);
        field("content", &CommentFields::content);
        field("onpic", &CommentFields::pic);
        field("pid", &CommentFields::pid);
        field("spid", &CommentFields::spid);
        field("replays", &CommentFields::replays);
        field("ctime", &CommentFields::ctime);
    }
};

struct LXCourseCommentSonData : CommentFields {
    QString fuid; // who is replied to
    QString funame;

    static void fields(auto&& field) {
        CommentFields::fields(field);
        field("fuid", &LXCourseCommentSonData::fuid);
        field("funame", &LXCourseCommentSonData::funame);
    }
};

struct LXCourseCommentFatherData : CommentFields {
    QString isteacher;
    QList<LXCourseCommentSonData> son; // the replies

    static void fields(auto&& field) {
        CommentFields::fields(field);
        field("isteacher", &LXCourseCommentFatherData::isteacher);
        field("sub", &LXCourseCommentFatherData::son);
    }
};

using LXCourseCommentListData = ListPage<LXCourseCommentFatherData>;
