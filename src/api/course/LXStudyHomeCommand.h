/*
 * Fetches the goods a user has bought, for a position that the caller names. The answer is shaped
 * as a list page, with the shop link and advertisements added to it, and each goods lists the ways
 * into its content. Although the answer is a page, the command is a plain one: a call sends a
 * single GET and does no paging.
 */
#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXAdvObject.h"
#include "api/misc/LXH5url.h"

/// One way into a bought goods.
struct LXPurchasedDetailData {
    int type = 0;  // 1 papers, 2 live classes, 3 recorded lessons
    QString tname; // the type in words
    QString title;
    QString info;
    QString url;

    static void fields(auto& m, auto&& field) { field(NAMED(type, tname, title, info, url)); }
};

struct LXPurchaseGoods {
    QString goodsID;
    QString goodsTemplate;
    QString name;
    QList<LXPurchasedDetailData> results;

    static void fields(auto& m, auto&& field) {
        field("id", m.goodsID);
        // `template` is a reserved word in C++, so the member can't bear the name of its key and
        // NAMED can't be used.
        field("template", m.goodsTemplate);
        field(NAMED(name, results));
    }
};

struct LXPurchasedData : ListPage<LXPurchaseGoods, int> {
    LXH5url h5url; // the shop
    QList<LXAdvObject> ads;

    static void fields(auto& m, auto&& field) {
        // Maps the goods themselves; the line after it adds only what this page has beyond a
        // ListPage.
        ListPage::fields(m, field);
        field(NAMED(h5url, ads));
    }
};

struct LXStudyHomeCommand_input {
    QString position;

    static void fields(auto& m, auto&& field) { field(NAMED(position)); }
};

struct LXStudyHomeCommand_output : LXBaseCommand_output {
    LXPurchasedData purchasedData;

    static void fields(auto& m, auto&& field) { field("res", m.purchasedData); }
};

/// What the user has bought.
class LXStudyHomeCommand : public LXCommand<LXStudyHomeCommand_input, LXStudyHomeCommand_output> {
public:
    LXStudyHomeCommand() : LXCommand("/shop/goods/purchased") {}
    void getPurchasedByPosition(const QString& position, Completion complete) {
        input = {position};
        startGetWithComplete(std::move(complete));
    }
};
