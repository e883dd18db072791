#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Ids.h"

// Handing a file to an upload node: the request, the file's bytes, the end.

struct CUpLoadRequestExPdu {
    static constexpr uint8_t type = 40;
    uint64_t siteId = 0;
    UserId userId{};
    std::string fileName{};
    uint32_t fileSize = 0;
    std::string confId{};
    std::string text{};
    std::string albAddress{};
    bool typed = false;      // the upload type isn't 0
    uint32_t uploadType = 0; // with 0x8000 when it is urgent
    std::string description{};

    static void fields(auto& m, auto&& io) {
        io(m.siteId, m.userId, m.fileName, m.fileSize, m.confId, m.text, m.albAddress, m.typed,
           m.uploadType, m.description);
    }
};

struct CUpLoadResponsePdu {
    static constexpr uint8_t type = 34;
    int32_t result = 0;
    std::string savedName{};
};

struct CUploadSendData {
    static constexpr uint8_t type = 35;
    CDataPackage data{};
};

struct CUploadReloadResponse {
    static constexpr uint8_t type = 37;
    int32_t result = 0;
    uint32_t size = 0; // the bytes that the node holds already
};

struct CUploadEndRequest {
    static constexpr uint8_t type = 38;
    std::string savedName{};
    uint32_t fileSize = 0;
    bool flag = false;
};

struct CUploadEndResponse {
    static constexpr uint8_t type = 39;
    int32_t result = 0;
    std::string playFile{};
};

// Requests that this client never makes.

struct CUpLoadRequestPdu {
    static constexpr uint8_t type = 33;
    uint64_t value1 = 0;
    uint64_t value2 = 0;
    std::string text{};
    uint32_t value3 = 0;
    bool flag = false;
};

struct CUploadReloadRequest {
    static constexpr uint8_t type = 36;
    std::string text1{};
    uint64_t value1 = 0;
    uint64_t value2 = 0;
    std::string text2{};
    uint8_t value3 = 0;
    uint32_t value4 = 0;
};

struct CUploadReloadRequestEx {
    static constexpr uint8_t type = 41;
    std::string savedName{};
    uint64_t siteId = 0;
    UserId userId{};
    uint32_t fileSize = 0;
    std::string confId{};
    std::string albAddress{};
    bool typed = false;
    uint32_t uploadType = 0;
    std::string fileName{};
    std::string description{};

    static void fields(auto& m, auto&& io) {
        io(m.savedName, m.siteId, m.userId, m.fileSize, m.confId, m.albAddress, m.typed,
           m.uploadType, m.fileName, m.description);
    }
};

struct UploadFamily {
    using Header = WireHeader<uint8_t>;
    using Members = WireMembers<CUpLoadRequestExPdu, CUpLoadResponsePdu, CUploadSendData,
                                CUploadReloadResponse, CUploadEndRequest, CUploadEndResponse,
                                CUpLoadRequestPdu, CUploadReloadRequest, CUploadReloadRequestEx>;
    static constexpr WireRules rules{.factory = "CUpLoadPduBase::DecodePdu"};
};

extern template class WirePdu<UploadFamily>;
using CUpLoadPduBase = WirePdu<UploadFamily>;
