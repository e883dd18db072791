#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/core/Clock.h"
#include "platform/core/Settings.h"

struct LXDomainBackupCommand_input {
    double t = 0;

    static void fields(auto& m, auto&& field) { field(NAMED(t)); }
};

using LXDomainBackupCommand_output = LXBaseCommand_output;

/// The list of hosts that is published in case that the service's own names stop working. `res`
/// holds "api", "domain" and "loghits".
class LXDomainBackupCommand
    : public LXCommand<LXDomainBackupCommand_input, LXDomainBackupCommand_output> {
public:
    LXDomainBackupCommand() : LXCommand("/qlm.html") {
        baseUrl = platform::setting("backupListUrl");
        if (baseUrl.isEmpty()) baseUrl = platform::setting("apiUrl");
    }

    void getDomainBackupListWith(Completion complete) {
        input.t = platform::Clock::unixTime();
        startGetWithComplete(std::move(complete));
    }
};
