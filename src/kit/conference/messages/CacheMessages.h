#pragma once

#include "kit/conference/messages/Records.h"

// The blocks of shared files, on their way to the server and from it.

struct CVmSvrSessAFHandleRqst {
    static constexpr uint16_t type = 1020;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t count = 0;
};

struct CVmSvrSessAFHandleRspn {
    static constexpr uint16_t type = 1021;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t firstHandle = 0;
    uint32_t count = 0;
};

/// One piece of a block.
struct CVmSvrSessSendCacheData {
    static constexpr uint16_t type = 1022;
    NodeId userId{};
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
    uint32_t offset = 0;
    uint32_t blockLength = 0;
    CDataPackage data{};
};

struct CVmSvrCancelCacheDataRqst {
    static constexpr uint16_t type = 1023;
    NodeId userId{};
    uint32_t fileHandle = 0;
};

struct CVmSvrRequestCacheDataRqst {
    static constexpr uint16_t type = 1024;
    NodeId userId{};
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint8_t priority = 0;
};

struct CVmSvrCancelRequestCacheDataRqst {
    static constexpr uint16_t type = 1025;
    NodeId userId{};
    uint32_t fileHandle = 0;
    uint32_t blockId = 0; // 0xFFFFFFFF: all of them
};

struct CVmSvrSessSendCacheDataRspn {
    static constexpr uint16_t type = 1027;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
    int32_t result = 0;
};

/// One piece of a block.
struct CVmSvrRequestCacheDataRspn {
    static constexpr uint16_t type = 1028;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
    uint32_t position = 0;
    uint32_t blockLength = 0;
    int32_t result = 0;
    uint8_t flag = 2;
    CDataPackage data{};

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.fileHandle, m.blockId, m.position, m.blockLength, m.result,
           m.flag);
        if (m.result == 0) io(tail(m.data));
    }
};

/// Asks after a block whose confirmation hasn't come.
struct CVmSvrCacheDataQueryRqst {
    static constexpr uint16_t type = 1032;
    NodeId userId{};
    uint32_t channel = 0;
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
};

/// Lets the server answer with an address.
struct CVmSvrRequestCacheDataRqstEx : CVmSvrRequestCacheDataRqst {
    static constexpr uint16_t type = 1035;
    uint8_t flag = 1;

    static void fields(auto& m, auto&& io) {
        io(static_cast<CVmSvrRequestCacheDataRqst&>(m), m.flag);
    }
};

/// The block is to be fetched by HTTP.
struct CVmSvrRequestCacheDataRspnEx {
    static constexpr uint16_t type = 1036;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t fileHandle = 0;
    uint32_t blockId = 0;
    std::string url{};
};
