#pragma once

#include "api/LXBaseCommand.h"
#include "api/PictureFile.h"

class LXUploadAvatarCommand : public LXCommand<> {
public:
    LXUploadAvatarCommand() : LXCommand("/user/avatar/add") {}
    void startPostUploadAvatarWith(const QByteArray& jpeg, Completion complete) {
        startUploadFilePath(saveImage(jpeg, "1.jpg"), "fileData", std::move(complete));
    }
};
