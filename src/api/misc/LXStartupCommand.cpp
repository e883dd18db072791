/*
 * Builds the one startup command that all callers share, with the user's year as its input.
 */
#include "api/misc/LXStartupCommand.h"

#include "api/client/UserDataCenter.h"
#include "platform/core/Text.h"

LXStartupCommand::LXStartupCommand() : LXCommand("/misc/startup/get") {
    const auto& year = UserDataCenter::defaultCenter().year;
    input.year = platform::isBlank(year) ? "0" : year;
}

LXStartupCommand& LXStartupCommand::defaultCommand() {
    // Made at the first call.
    static LXStartupCommand command;
    return command;
}
