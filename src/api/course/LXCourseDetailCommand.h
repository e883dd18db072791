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

    static void fields(auto&& field) {
        field("id", &LXCourseIntro::goodsID);
        field("name", &LXCourseIntro::name);
        field("type", &LXCourseIntro::type);
        field("template", &LXCourseIntro::goodsTemplate);
        field("price", &LXCourseIntro::price);
        field("oprice", &LXCourseIntro::oprice);
        field("state", &LXCourseIntro::state);
        field("deadline", &LXCourseIntro::deadline);
        field("isbuy", &LXCourseIntro::isbuy);
        field("isjoint", &LXCourseIntro::isjoint);
        field("sid", &LXCourseIntro::sid);
        field("h5url", &LXCourseIntro::h5url);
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

    static void fields(auto&& field) {
        field("id", &LXActivityDetail::activityId);
        field("type", &LXActivityDetail::type);
        field("prefix", &LXActivityDetail::prefix);
        field("title", &LXActivityDetail::title);
        field("info", &LXActivityDetail::info);
        field("pic", &LXActivityDetail::pic);
        field("state", &LXActivityDetail::state);
        field("range", &LXActivityDetail::range);
        field("price", &LXActivityDetail::price);
        field("oprice", &LXActivityDetail::oprice);
        field("adata", &LXActivityDetail::adata);
        field("stock", &LXActivityDetail::stock);
        field("snum", &LXActivityDetail::snum);
        field("starttime", &LXActivityDetail::starttime);
        field("endtime", &LXActivityDetail::endtime);
        field("ctime", &LXActivityDetail::ctime);
    }
};

struct LXBody_Attribute {
    QString title;
    QStringList list;

    static void fields(auto&& field) {
        field("title", &LXBody_Attribute::title);
        field("list", &LXBody_Attribute::list);
    }
};

struct LXBody_Intro {
    QString title;
    QStringList list; // paragraphs
    QString img;
    double w = 0; // size of the picture; 0 without one
    double h = 0;
    LXH5url h5url; // the whole text

    static void fields(auto&& field) {
        field("title", &LXBody_Intro::title);
        field("list", &LXBody_Intro::list);
        field("img", &LXBody_Intro::img);
        field("w", &LXBody_Intro::w);
        field("h", &LXBody_Intro::h);
        field("h5url", &LXBody_Intro::h5url);
    }
};

struct LXBody_Teachers_Teacher {
    QString teacherID;
    QString name;
    QString intro;
    QString img;

    static void fields(auto&& field) {
        field("id", &LXBody_Teachers_Teacher::teacherID);
        field("name", &LXBody_Teachers_Teacher::name);
        field("intro", &LXBody_Teachers_Teacher::intro);
        field("img", &LXBody_Teachers_Teacher::img);
    }
};

struct LXBody_Teachers {
    QString title;
    QList<LXBody_Teachers_Teacher> list;

    static void fields(auto&& field) {
        field("title", &LXBody_Teachers::title);
        field("list", &LXBody_Teachers::list);
    }
};

/// What those read who have not bought the goods.
struct LXCourseBodyData {
    std::optional<LXBody_Attribute> attribute;
    std::optional<LXBody_Intro> intro;
    std::optional<LXBody_Teachers> teachers;
    QStringList tab; // titles of the two pages

    static void fields(auto&& field) {
        field("attribute", &LXCourseBodyData::attribute);
        field("intro", &LXCourseBodyData::intro);
        field("teachers", &LXCourseBodyData::teachers);
        field("tab", &LXCourseBodyData::tab);
    }
};

struct LXCourseDetailData {
    LXCourseIntro courseIntro;
    LXCourseBodyData courseBody;
    LXCourseServiceData serviceData;
    QList<LXActivityDetail> goodsactivity;
    QList<LXActivityDetail> nohitlbactivity; // joint offers
    LXH5url h5url;                           // where to ask
    int cartcount = 0;

    static void fields(auto&& field) {
        field("header", &LXCourseDetailData::courseIntro);
        field("body", &LXCourseDetailData::courseBody);
        field("service", &LXCourseDetailData::serviceData);
        field("activitys.goodsactivity", &LXCourseDetailData::goodsactivity);
        field("activitys.nohitlbactivity", &LXCourseDetailData::nohitlbactivity);
        field("h5url", &LXCourseDetailData::h5url);
        field("cartcount", &LXCourseDetailData::cartcount);
    }
};

struct LXCourseDetailCommand_input {
    QString courseId;

    static void fields(auto&& field) { field("id", &LXCourseDetailCommand_input::courseId); }
};

struct LXCourseDetailCommand_output : LXBaseCommand_output {
    std::optional<LXCourseDetailData> courseIntroData;

    static void fields(auto&& field) {
        field("res", &LXCourseDetailCommand_output::courseIntroData);
    }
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
