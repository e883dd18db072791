/*
 * Fetches recommended goods page by page. The answer's "res" is a list page whose entries are
 * sections; each section has its own titles, link and goods, and each goods its teachers.
 * Advertisements come beside the sections, not inside them. Paging itself is left to the list
 * command that this one extends.
 */
#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXAdvObject.h"
#include "api/misc/LXH5url.h"

struct LXTeachersData {
    QString teacherID;
    QString img;
    QString name;

    static void fields(auto& m, auto&& field) {
        field("id", m.teacherID);
        field(NAMED(img, name));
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

    static void fields(auto& m, auto&& field) {
        field(NAMED(name, price, type, isxs, atime, url, teachers));
    }
};

struct LXRecommandSectionData {
    QString title;
    QString subtitle;
    LXH5url h5url; // more of them
    QList<LXRecommandData> list;

    static void fields(auto& m, auto&& field) { field(NAMED(title, subtitle, h5url, list)); }
};

struct LXRecommandData_list : ListPage<LXRecommandSectionData, int> {
    QList<LXAdvObject> ads;

    static void fields(auto& m, auto&& field) {
        // This function hides the one of the base, so the base has to be called by name. Without
        // it only the advertisements would be mapped and the sections lost.
        ListPage::fields(m, field);
        field(NAMED(ads));
    }
};

struct LXRecoCommand_output : LXBaseCommand_output {
    LXRecommandData_list recommandList;

    static void fields(auto& m, auto&& field) { field("res", m.recommandList); }
};

using LXRecoCommand_input = PageFields<10>;

/// Recommended goods. A page counts sections.
class LXRecoCommand : public LXListCommand<LXRecoCommand_input, LXRecoCommand_output> {
public:
    LXRecoCommand() : LXListCommand("/shop/goods/listindex") {}
    // `refresh` goes to startPage() unchanged; no page position is kept here.
    void getRecommandWith(bool refresh, Completion complete) {
        startPage(refresh, std::move(complete));
    }
};
