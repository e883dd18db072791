/*
 * Asks with a GET what the goods of a given id contains. The answer's "res.service" is mapped into
 * the data that screens read once the completion has run.
 */
#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/course/LXCourseServiceData.h"

struct LXCourseServiceCommand_input {
    QString goodsID;

    static void fields(auto& m, auto&& field) { field("id", m.goodsID); }
};

struct LXCourseServiceCommand_output : LXBaseCommand_output {
    // An optional, so it has to be checked before it is read.
    std::optional<LXCourseServiceData> serviceData;

    static void fields(auto& m, auto&& field) { field("res.service", m.serviceData); }
};

/// What a goods contains, without the rest of its page.
class LXCourseServiceCommand
    : public LXCommand<LXCourseServiceCommand_input, LXCourseServiceCommand_output> {
public:
    LXCourseServiceCommand() : LXCommand("/shop/goods/getserver") {}
    void loadService(const QString& goodsID, Completion complete) {
        input = {goodsID};
        startGetWithComplete(std::move(complete));
    }
};
