#pragma once

#include "api/client/Outbox.h"

struct LXPlayStateCommand_input {
    QString data; // a list with one dictionary: the play records by the ids of their subjects

    static void fields(auto& m, auto&& field) { field(NAMED(data)); }
};

using LXPlayStateCommand_output = LXBaseCommand_output;

/// Reports what was watched, which LXPlayerStatic has put into the student's outbox.
class LXPlayStateCommand : public LXCommand<LXPlayStateCommand_input, LXPlayStateCommand_output> {
public:
    LXPlayStateCommand() : LXCommand("/course/video/playvideo") {}
    static void uploadPlayStatus() { Outbox::ofStudent().send(); }
};
