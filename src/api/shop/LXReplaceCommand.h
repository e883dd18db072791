#pragma once

#include "api/client/LXBaseCommand.h"

struct LXReplaceCommand_input {
    QString gid;

    static void fields(auto& m, auto&& field) { field(NAMED(gid)); }
};

using LXReplaceCommand_output = LXBaseCommand_output;

/// Puts a goods into the cart in place of similar ones.
class LXReplaceCommand : public LXCommand<LXReplaceCommand_input, LXReplaceCommand_output> {
public:
    LXReplaceCommand() : LXCommand("/shop/cart/replace") {}
    void replaceGoods(const QString& gid, Completion complete) {
        input = {gid};
        startPostWithComplete(std::move(complete));
    }
};
