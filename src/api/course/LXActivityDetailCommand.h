/*
 * Fetches one joint offer by its id and maps the answer onto nested structs. The caller passes the
 * id and a completion to getActivityDetail, which fills the input and starts a GET. The `fields`
 * templates pair each key with its member, and the answer's `res` becomes the goods, the details
 * of the offer and the address for questions.
 */
#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/misc/LXH5url.h"

using LXH5urlDetail = LXH5url;

struct LXGoodsDetail {
    QString gid;
    QString name;
    QString price;
    QString oprice;
    QString good_template;

    static void fields(auto& m, auto&& field) {
        // `id` and `template` are paired by hand because the members are named differently;
        // `template` is a C++ keyword and can't name one.
        field("id", m.gid);
        field(NAMED(name, price, oprice));
        field("template", m.good_template);
    }
};

struct LXinfoDetail {
    QString activityId;
    QString title;
    qint64 endtime = 0;
    QString price;
    double oprice = 0;
    int state = 0; // as in LXCourseIntro

    static void fields(auto& m, auto&& field) {
        field("id", m.activityId);
        field(NAMED(title, endtime, price, oprice, state));
    }
};

struct LXActivityDetailData {
    QList<LXGoodsDetail> list;
    LXH5urlDetail h5url; // where to ask
    LXinfoDetail info;

    static void fields(auto& m, auto&& field) { field(NAMED(list, h5url, info)); }
};

struct LXActivityDetailCommand_input {
    QString activityID;

    static void fields(auto& m, auto&& field) { field("id", m.activityID); }
};

struct LXActivityDetailCommand_output : LXBaseCommand_output {
    // Optional, so it has to be checked before use.
    std::optional<LXActivityDetailData> detailData;

    static void fields(auto& m, auto&& field) { field("res", m.detailData); }
};

/// A joint offer: several goods at one price.
class LXActivityDetailCommand
    : public LXCommand<LXActivityDetailCommand_input, LXActivityDetailCommand_output> {
public:
    LXActivityDetailCommand() : LXCommand("/shop/activity/get") {}
    void getActivityDetail(const QString& activityID, Completion complete) {
        input = {activityID};
        startGetWithComplete(std::move(complete));
    }
};
