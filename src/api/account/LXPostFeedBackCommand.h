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

    static void fields(auto&& field) {
        field("content", &LXPostFeedBackCommand_input::content);
        field("contact", &LXPostFeedBackCommand_input::contact);
        field("token", &LXPostFeedBackCommand_input::token);
        field("sysdev", &LXPostFeedBackCommand_input::sysdev);
        field("sysver", &LXPostFeedBackCommand_input::sysver);
        field("appver", &LXPostFeedBackCommand_input::appver);
        field("apptype", &LXPostFeedBackCommand_input::apptype);
        field("syswlan", &LXPostFeedBackCommand_input::syswlan);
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
