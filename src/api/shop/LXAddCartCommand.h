#pragma once

#include "api/client/LXBaseCommand.h"

/// A goods in the cart that is too similar to the new one.
struct LXConflictData {
    QString cartsID;
    QString name;
    QString type;
    QString price;
    QString oprice;
    int state = 0;

    static void fields(auto& m, auto&& field) {
        field(NAMED(cartsID, name, type, price, oprice, state));
    }
};

struct LXReplaceData {
    QList<LXConflictData> list;

    static void fields(auto& m, auto&& field) { field(NAMED(list)); }
};

struct LXAddCartCommand_input {
    QString cartsIDs;

    static void fields(auto& m, auto&& field) { field("gids", m.cartsIDs); }
};

struct LXAddCartCommand_output : LXBaseCommand_output {
    LXReplaceData replaceData;

    static void fields(auto& m, auto&& field) { field("res", m.replaceData); }
};

/// Puts a goods into the cart. `state` 1: done; -1: the cart holds similar goods, which may be
/// replaced.
class LXAddCartCommand : public LXCommand<LXAddCartCommand_input, LXAddCartCommand_output> {
public:
    LXAddCartCommand() : LXCommand("/shop/cart/add") {}
    void addCartWithGids(const QString& gids, Completion complete) {
        input = {gids};
        startPostWithComplete(std::move(complete));
    }
};
