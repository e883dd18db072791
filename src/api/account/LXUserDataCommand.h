#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/client/UserDataCenter.h"

/// An answer that tells who the user is. The record is stored before anybody sees the answer.
struct LXUserDataCommand_output : LXBaseCommand_output {
    static constexpr bool isStored = true;

    void mapped() const {
        if (res) UserDataCenter::defaultCenter().updateUserDataToFileWith(res.toMap());
    }
};

/// The answer that signs the student in.
struct LXSignInCommand_output : LXUserDataCommand_output {
    void mapped() const {
        if (state > 0) UserDataCenter::beginSigningIn();
        LXUserDataCommand_output::mapped();
    }
};

using LXUserDataCommand_input = LXBaseCommand_input;

class LXUserDataCommand : public LXCommand<LXUserDataCommand_input, LXUserDataCommand_output> {
public:
    LXUserDataCommand() : LXCommand("/user/info/my") { isInTurn = true; }
    void getMyInfo(Completion complete) { startGetWithComplete(std::move(complete)); }
};
