#pragma once

#include "api/client/DeviceIdentity.h"
#include "api/client/HostApplication.h"
#include "api/client/LXBaseCommand.h"
#include "platform/core/Device.h"

struct LXPostFeedBackCommand_input {
    QString content{};
    QString contact{};
    QString token = HostApplication::current().token(); // of push messages; absent without one
    // Unlike elsewhere the service expects a fixed device name, and the whole system version.
    QString sysdev = "ios";
    QString sysver = platform::Device::current().systemVersion;
    QString appver = applicationVersion();
    QString apptype = clientType;
    QString syswlan = networkName();

    static QString networkName(); // the kind of network, in words
    static void fields(auto& m, auto&& field) {
        field(NAMED(content, contact, token, sysdev, sysver, appver, apptype, syswlan));
    }
};

using LXPostFeedBackCommand_output = LXBaseCommand_output;

class LXPostFeedBackCommand
    : public LXCommand<LXPostFeedBackCommand_input, LXPostFeedBackCommand_output> {
public:
    LXPostFeedBackCommand() : LXCommand("/misc/feedback/add") {}
    void PostFeedBackCommandWith(const LXPostFeedBackCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
