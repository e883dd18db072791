#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/client/UserDataCenter.h"

/// Ends the sign-in, also when the answer leaves the cookie in place. The user's record stays.
struct LXLogoutCommand_output : LXBaseCommand_output {
    static constexpr bool isStored = true;

    void mapped() const {
        if (state == 1) UserDataCenter::endSession();
    }
};

using LXLogoutCommand_input = LXBaseCommand_input;

class LXLogoutCommand : public LXCommand<LXLogoutCommand_input, LXLogoutCommand_output> {
public:
    LXLogoutCommand() : LXCommand("/user/logout") { mayRepeat = false; }
    void requestWithComplete(Completion complete) { startGetWithComplete(std::move(complete)); }
};
