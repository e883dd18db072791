#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/course/LXCourseServiceData.h"
#include "api/misc/LXH5url.h"

/// The header of a goods.
struct LXCourseIntro {
    QString goodsID;
    QString name;
    int type = 0;
    int goodsTemplate = 0; // its category
    QString price;
    QString oprice;
    int state = 0;       // 2 withdrawn, 4 enrolment closed, 10 not for sale; otherwise on sale
    qint64 deadline = 0; // until when a bought goods can be used
    bool isbuy = false;
    std::optional<int> isjoint; // sold in joint offers only
    int sid = 0;                // its subject; 300 and 400 are groups of which the user chooses one
    LXH5url h5url;              // where to ask about an order

    static void fields(auto& m, auto&& field) {
        field("id", m.goodsID);
        field(NAMED(name, type, price, oprice, state, deadline, isbuy, isjoint, sid, h5url));
        field("template", m.goodsTemplate);
    }
};

/// An offer for a goods, or a joint offer that contains it.
struct LXActivityDetail {
    QString activityId;
    int type = 0;
    QString prefix; // a short label
    QString title;
    QString info;
    QString pic;
    int state = 0;
    int range = 0;
    double price = 0;
    QString oprice;
    QString adata;
    int stock = 0;
    int snum = 0;
    qint64 starttime = 0;
    qint64 endtime = 0;
    qint64 ctime = 0;

    static void fields(auto& m, auto&& field) {
        field("id", m.activityId);
        field(NAMED(type, prefix, title, info, pic, state, range, price, oprice, adata, stock, snum,
                    starttime, endtime, ctime));
    }
};

struct LXBody_Attribute {
    QString title;
    QStringList list;

    static void fields(auto& m, auto&& field) { field(NAMED(title, list)); }
};

struct LXBody_Intro {
    QString title;
    QStringList list; // paragraphs
    QString img;
    double w = 0; // size of the picture; 0 without one
    double h = 0;
    LXH5url h5url; // the whole text

    static void fields(auto& m, auto&& field) { field(NAMED(title, list, img, w, h, h5url)); }
};

struct LXBody_Teachers_Teacher {
    QString teacherID;
    QString name;
    QString intro;
    QString img;

    static void fields(auto& m, auto&& field) {
        field("id", m.teacherID);
        field(NAMED(name, intro, img));
    }
};

struct LXBody_Teachers {
    QString title;
    QList<LXBody_Teachers_Teacher> list;

    static void fields(auto& m, auto&& field) { field(NAMED(title, list)); }
};

/// What those read who have not bought the goods.
struct LXCourseBodyData {
    std::optional<LXBody_Attribute> attribute;
    std::optional<LXBody_Intro> intro;
    std::optional<LXBody_Teachers> teachers;
    QStringList tab; // titles of the two pages

    static void fields(auto& m, auto&& field) { field(NAMED(attribute, intro, teachers, tab)); }
};

struct LXCourseDetailData {
    LXCourseIntro courseIntro;
    LXCourseBodyData courseBody;
    LXCourseServiceData serviceData;
    QList<LXActivityDetail> goodsactivity;
    QList<LXActivityDetail> nohitlbactivity; // joint offers
    LXH5url h5url;                           // where to ask
    int cartcount = 0;

    static void fields(auto& m, auto&& field) {
        field("header", m.courseIntro);
        field("body", m.courseBody);
        field("service", m.serviceData);
        field("activitys.goodsactivity", m.goodsactivity);
        field("activitys.nohitlbactivity", m.nohitlbactivity);
        field(NAMED(h5url, cartcount));
    }
};

struct LXCourseDetailCommand_input {
    QString courseId;

    static void fields(auto& m, auto&& field) { field("id", m.courseId); }
};

struct LXCourseDetailCommand_output : LXBaseCommand_output {
    std::optional<LXCourseDetailData> courseIntroData;

    static void fields(auto& m, auto&& field) { field("res", m.courseIntroData); }
};

/// The page of a goods.
class LXCourseDetailCommand
    : public LXCommand<LXCourseDetailCommand_input, LXCourseDetailCommand_output> {
public:
    LXCourseDetailCommand() : LXCommand("/shop/goods/get") {}
    void loadCourseDetail(const QString& goodsID, Completion complete) {
        input = {goodsID};
        startGetWithComplete(std::move(complete));
    }
};
