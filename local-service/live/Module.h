#pragma once

#include <memory>

#include "local-service/live/Member.h"

namespace local::live {

class Conference;

/// What the server does for the module of one session, or for the room itself, besides relaying: it
/// answers the module's requests and remembers what latecomers have to be told.
class Module {
public:
    virtual ~Module() = default;

    /// Whose affair a message to all, or to the server, is: of the author that it names, or of whom
    /// it changes something. It is EVERYONE's when the class goes by it.
    virtual UserId ownerOf(const Member& from, const std::string& /*bytes*/) const {
        return from.user.userId;
    }

    virtual void onRegister(const Member&) {}
    virtual void onLeave(const Member&) {}
    /// What went to all, on the session's channel.
    virtual void onBroadcast(const Member&, SendFlags, const std::string& /*bytes*/) {}
    /// What went to any other channel, or to one user.
    virtual void onOtherData(const Member&, SendFlags, const CDataPackage&) {}
    /// What was sent to the server.
    virtual void onRequest(const Member&, const std::string& /*bytes*/) {}
};

/// None for a session whose data is only relayed.
std::unique_ptr<Module> makeModule(ScopeId session, Conference& conference);

} // namespace local::live
