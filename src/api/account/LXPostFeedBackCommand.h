#pragma once

#include "api/client/LXBaseCommand.h"

struct LXPostFeedBackCommand_input {
    LXPostFeedBackCommand_input();

    QString content;
    QString contact;
    QString token; // of push messages; absent while there is none
    QString sysdev;
    QString sysver;
    QString appver;
    QString apptype;
    QString syswlan; // the kind of network, in words

    static void fields(auto& m, auto&& field) {
        field(NAMED(content, contact, token, sysdev, sysver, appver, apptype, syswlan));
    }
};

using LXPostFeedBackCommand_output = LXBaseCommand_output;

class LXPostFeedBackCommand
    : public LXCommand<LXPostFeedBackCommand_input, LXPostFeedBackCommand_output> {
public:
    LXPostFeedBackCommand() : LXCommand("/misc/feedback/add") {}
    void PostFeedBackCommandWith(const QVariantMap& fields, Completion complete) {
        input = {};
        fillParameters(input, fields);
        startPostWithComplete(std::move(complete));
    }
};
