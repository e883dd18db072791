#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/lessons/LXPlayerStatic.h"

struct LXPlayStateCommand_input {
    QString data;

    static void fields(auto& m, auto&& field) { field(NAMED(data)); }
};

using LXPlayStateCommand_output = LXBaseCommand_output;

/// Reports what was watched. Records leave LXPlayerStatic once the service has them; those that
/// come while an upload is on its way follow it.
class LXPlayStateCommand : public LXCommand<LXPlayStateCommand_input, LXPlayStateCommand_output> {
public:
    LXPlayStateCommand() : LXCommand("/course/video/playvideo") { isForPage = false; }
    void uploadPlayStatus(const LXPlayRecords& records);
};
