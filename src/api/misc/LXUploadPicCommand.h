#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/client/PictureFile.h"

struct LXUploadPicCommand_input {
    QString ftype; // "1" for a question, "2" an answer, "3" an error report

    static void fields(auto& m, auto&& field) { field(NAMED(ftype)); }
};

using LXUploadPicCommand_output = LXBaseCommand_output;

/// Uploads a picture before the form that refers to it: `res["url"]` is its address.
class LXUploadPicCommand : public LXCommand<LXUploadPicCommand_input, LXUploadPicCommand_output> {
public:
    LXUploadPicCommand() : LXCommand("/img/up/add") {}
    void startPostUploadPictureWith(const QByteArray& jpeg, const QString& ftype,
                                    Completion complete) {
        input = {ftype};
        startUploadFilePath(saveImage(jpeg, "2.jpg"), "fileData", std::move(complete));
    }
};
