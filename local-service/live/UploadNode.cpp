/*
 * Receives files over connections in three steps: a request with name and size, the pieces, and an
 * end request that stores the file if it is whole. The state of an upload lives in the
 * connection's own handler, so uploads on different connections do not mix.
 */
#include "local-service/live/UploadNode.h"

#include "kit/conference/messages/UploadMessages.h"

namespace local::live {

void UploadNode::serve(Connection& connection) {
    struct Upload {
        std::string name{};
        uint32_t size = 0;
        std::string bytes{};
    };
    connection.onReceive = [this, &connection, upload = Upload()](CDataPackage& package) mutable {
        CUpLoadPduBase pdu;
        if (CUpLoadPduBase::DecodePdu(package, pdu) != RESULT_OK) return;
        pdu.Dispatch(
            [&](const CUpLoadRequestExPdu& request) {
                upload = {request.fileName, request.fileSize};
                // Troubles only change this answer. The upload is noted either way, and its pieces
                // are still taken.
                if (const auto result = troubles_.resultOf(Step::Upload))
                    connection.send<CUpLoadPduBase>(CUpLoadResponsePdu{*result, upload.name});
            },
            [&](const CUploadSendData& piece) {
                upload.bytes += piece.data.FlattenPackage();
                if (upload.bytes.size() > upload.size) connection.close();
            },
            [&](const CUploadEndRequest&) {
                const bool whole = upload.bytes.size() == upload.size;
                // Taking the bytes out leaves none behind: a second end request for a file of 10
                // bytes finds 0, fails, and does not overwrite the stored file.
                if (whole) files[upload.name] = std::exchange(upload.bytes, {});
                connection.send<CUpLoadPduBase>(
                    CUploadEndResponse{whole ? RESULT_OK : RESULT_FAILURE, upload.name});
            });
    };
}

} // namespace local::live
