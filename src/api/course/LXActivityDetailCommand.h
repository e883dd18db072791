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

    static void fields(auto&& field) {
        field("id", &LXGoodsDetail::gid);
        field("name", &LXGoodsDetail::name);
        field("price", &LXGoodsDetail::price);
        field("oprice", &LXGoodsDetail::oprice);
        field("template", &LXGoodsDetail::good_template);
    }
};

struct LXinfoDetail {
    QString activityId;
    QString title;
    qint64 endtime = 0;
    QString price;
    double oprice = 0;
    int state = 0; // as for a goods

    static void fields(auto&& field) {
        field("id", &LXinfoDetail::activityId);
        field("title", &LXinfoDetail::title);
        field("endtime", &LXinfoDetail::endtime);
        field("price", &LXinfoDetail::price);
        field("oprice", &LXinfoDetail::oprice);
        field("state", &LXinfoDetail::state);
    }
};

struct LXActivityDetailData {
    QList<LXGoodsDetail> list;
    LXH5urlDetail h5url; // where to ask
    LXinfoDetail info;

    static void fields(auto&& field) {
        field("list", &LXActivityDetailData::list);
        field("h5url", &LXActivityDetailData::h5url);
        field("info", &LXActivityDetailData::info);
    }
};

struct LXActivityDetailCommand_input {
    QString activityID;

    static void fields(auto&& field) { field("id", &LXActivityDetailCommand_input::activityID); }
};

struct LXActivityDetailCommand_output : LXBaseCommand_output {
    std::optional<LXActivityDetailData> detailData;

    static void fields(auto&& field) { field("res", &LXActivityDetailCommand_output::detailData); }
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
