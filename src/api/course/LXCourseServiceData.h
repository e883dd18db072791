#pragma once

#include <QList>
#include <QString>

#include "api/client/Mapper.h"

// What a goods contains: lessons, live classes or papers, and the privileges that come with it.

/// One item. What `state` says depends on the kind of the items (LXCourseService_info):
///
///            0              1              2                      3
///   papers                  not begun      open for answering     over
///   live     not begun      on air         over, without replay   over, with replay
///   recorded                not yet online online                 over
struct LXCourseService_list {
    QString listID; // of the series, the live class or the paper
    QString cid;
    QString name;
    QString cname; // the lesson that is on air
    QString teachername;
    QString nums;    // lessons, or questions of a paper
    QString endnums; // live lessons held so far
    qint64 starttime = 0;
    qint64 endtime = 0;
    int state = 0;
    int teacherid = 0;
    double rate = 0; // watched, per cent

    static void fields(auto& m, auto&& field) {
        field("id", m.listID);
        field(NAMED(cid, name, cname, teachername, nums, endnums, starttime, endtime, state,
                    teacherid, rate));
    }
};

struct LXCourseService_tab {
    QString serviceID;
    QString name;
    QList<LXCourseService_list> list;

    static void fields(auto& m, auto&& field) {
        field("id", m.serviceID);
        field(NAMED(name, list));
    }
};

struct LXCourseService_info {
    QString title;
    int type = 0; // of all items: 1 papers, 2 live classes, 3 recorded lessons
    QList<LXCourseService_tab> tabs;

    static void fields(auto& m, auto&& field) { field(NAMED(title, type, tabs)); }
};

/// One privilege.
struct LXCourseService_serviceList {
    QString name;
    QString img;
    QString url; // opens for buyers only

    static void fields(auto& m, auto&& field) { field(NAMED(name, img, url)); }
};

struct LXCourseService_service {
    QString title;
    QList<LXCourseService_serviceList> list;

    static void fields(auto& m, auto&& field) { field(NAMED(title, list)); }
};

struct LXCourseServiceData {
    LXCourseService_info info;
    LXCourseService_service servers;

    static void fields(auto& m, auto&& field) { field(NAMED(info, servers)); }
};
