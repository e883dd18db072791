#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXAdvObject.h"
#include "api/misc/LXH5url.h"

struct LXTeachersData {
    QString teacherID;
    QString img;
    QString name;

    static void fields(auto&& field) {
        field("id", &LXTeachersData::teacherID);
        field("img", &LXTeachersData::img);
        field("name", &LXTeachersData::name);
    }
};

struct LXRecommandData {
    QString name;
    QString price;
    int type = 0;      // 2 a joint offer
    bool isxs = false; // for a limited time
    double atime = 0;  // when its offer ends
    QString url;
    QList<LXTeachersData> teachers;

    static void fields(auto&& field) {
        field("name", &LXRecommandData::name);
        field("price", &LXRecommandData::price);
        field("type", &LXRecommandData::type);
        field("isxs", &LXRecommandData::isxs);
        field("atime", &LXRecommandData::atime);
        field("url", &LXRecommandData::url);
        field("teachers", &LXRecommandData::teachers);
    }
};

struct LXRecommandSectionData {
    QString title;
    QString subtitle;
    LXH5url h5url; // more of them
    QList<LXRecommandData> list;

    static void fields(auto&& field) {
        field("title", &LXRecommandSectionData::title);
        field("subtitle", &LXRecommandSectionData::subtitle);
        field("h5url", &LXRecommandSectionData::h5url);
        field("list", &LXRecommandSectionData::list);
    }
};

struct LXRecommandData_list : ListPage<LXRecommandSectionData, int> {
    QList<LXAdvObject> ads;

    static void fields(auto&& field) {
        ListPage::fields(field);
        field("ads", &LXRecommandData_list::ads);
    }
};

struct LXRecoCommand_output : LXBaseCommand_output {
    LXRecommandData_list recommandList;

    static void fields(auto&& field) { field("res", &LXRecoCommand_output::recommandList); }
};

using LXRecoCommand_input = PageFields<10>;

/// Recommended goods. A page counts sections.
class LXRecoCommand : public LXListCommand<LXRecoCommand_input, LXRecoCommand_output> {
public:
    LXRecoCommand() : LXListCommand("/shop/goods/listindex") {}
    void getRecommandWith(bool refresh, Completion complete) {
        startPage(refresh, std::move(complete));
    }
};
