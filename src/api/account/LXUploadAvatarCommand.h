#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/client/PictureFile.h"

using LXUploadAvatarCommand_input = LXBaseCommand_input;
using LXUploadAvatarCommand_output = LXBaseCommand_output;

class LXUploadAvatarCommand
    : public LXCommand<LXUploadAvatarCommand_input, LXUploadAvatarCommand_output> {
public:
    LXUploadAvatarCommand() : LXCommand("/user/avatar/add") { isInTurn = true; }
    void startPostUploadAvatarWith(const QByteArray& jpeg, Completion complete) {
        startUploadFilePath(saveImage(jpeg, "1.jpg"), "fileData", std::move(complete));
    }
};
