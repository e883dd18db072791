/*
 * Describes the messages that steer playback of a media file and report on it, and gathers them
 * into one decodable family. Commands and answers share the operation codes of LodOperation, with
 * a time stamp and a url beside them. The answer exists in three layouts of growing length, each
 * under its own number. A new message has to be declared and also entered in the family's Members,
 * or its number counts as unknown.
 */
#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Shapes.h"

// Playing a media file to the whole room.

enum class LodOperation : uint16_t { Play, Skip, Stop, Pause, FileInit, None = 255 };

// Has no members: the type number alone is the request.
struct CVmLiveOnDemandStartRqst {
    static constexpr uint16_t type = 2001;
};

using CVmLiveOnDemandStartRspn = pdu_value<2002>;
using CVmLiveOnDemandStopRqst = pdu_value<2003>;
using CVmLiveOnDemandStopRspn = pdu_value<2004>;

struct CVmLiveOnDemandLiveFile {
    static constexpr uint16_t type = 2005;
    static constexpr int failure = RESULT_WRONG_STATE;
    // Empty braces give the enumerator with the value 0, which is Play. A command whose operation
    // nobody sets is thus a Play, while the answers start at None, 255.
    LodOperation operation{};
    uint32_t timeStamp = 0;
    std::string url{};
    uint32_t value = 1;
};

struct CVmLiveOnDemandLiveFileRspn {
    static constexpr uint16_t type = 2006;
    int32_t result = 0;
    LodOperation operation = LodOperation::None;
    uint32_t timeStamp = 0;
    std::string url{};
};

struct CVmLiveOnDemandtypeLiveStatus {
    static constexpr uint16_t type = 2007;
    uint32_t status = 0;
    std::string url{};
};

// Places extension before the url instead of after it, so it can't be read with the layout of
// 2006. Message 2010 likewise puts startTimeStamp before the url.
struct CVmLiveOnDemandLiveFileRspnEx {
    static constexpr uint16_t type = 2009;
    int32_t result = 0;
    LodOperation operation = LodOperation::None;
    uint32_t totalTimeStamp = 0;
    uint32_t extension = 0;
    std::string url{};
};

struct CVmLiveOnDemandLiveFileRspnEx1 {
    static constexpr uint16_t type = 2010;
    int32_t result = 0;
    LodOperation operation = LodOperation::None;
    uint32_t totalTimeStamp = 0;
    uint32_t extension = 0;
    uint32_t startTimeStamp = 0;
    std::string url{};
};

struct CVmLiveOnDemandLocalFileInfo {
    static constexpr uint16_t type = 2020;
    uint8_t value1 = 0;
    uint8_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
    uint32_t value5 = 0;
    uint32_t value6 = 0;
    uint64_t value7 = 0;
    uint32_t value8 = 0;
    uint32_t value9 = 0;
    uint32_t value10 = 0;
    std::string text{};

    // Must name all eleven members in wire order. The seventh is the one 64-bit value among 32-bit
    // neighbours, so swapping it with another shifts what follows.
    static void fields(auto& m, auto&& io) {
        io(m.value1, m.value2, m.value3, m.value4, m.value5, m.value6, m.value7, m.value8, m.value9,
           m.value10, m.text);
    }
};

struct CVmLiveOnDemandLocalFileData {
    static constexpr uint16_t type = 2021;
    uint16_t kind = 0; // of the data, as its send flags have it
    uint32_t value = 0;
    CDataPackage data{};
};

// Laid out like CVmLiveOnDemandLiveFile, type 2005, but its last number is the loop count, which
// starts at one.
struct CVmLiveOnDemandLiveFile_extension {
    static constexpr uint16_t type = 2022;
    static constexpr int failure = RESULT_WRONG_STATE;
    LodOperation operation{};
    uint32_t timeStamp = 0;
    std::string url{};
    uint32_t loopCount = 1;
};

struct LiveOnDemandFamily {
    using Header = WireHeader<uint16_t, 2000>;
    using Members =
        WireMembers<CVmLiveOnDemandStartRqst, CVmLiveOnDemandStartRspn, CVmLiveOnDemandStopRqst,
                    CVmLiveOnDemandStopRspn, CVmLiveOnDemandLiveFile, CVmLiveOnDemandLiveFileRspn,
                    CVmLiveOnDemandtypeLiveStatus, CVmLiveOnDemandLiveFileRspnEx,
                    CVmLiveOnDemandLiveFileRspnEx1, CVmLiveOnDemandLocalFileInfo,
                    CVmLiveOnDemandLocalFileData, CVmLiveOnDemandLiveFile_extension>;
    // Sets no failure result for the family; the two live file commands, 2005 and 2022, bring
    // their own.
    static constexpr WireRules rules{.factory = "CVmLiveOnDemandBase::DecodePdu",
                                     .unknown = RESULT_OK};
};

// Keeps including files from instantiating the class implicitly. One source file must hold the
// matching explicit instantiation, or linking fails.
extern template class WirePdu<LiveOnDemandFamily>;
/// An unknown type decodes well, to no message.
using CVmLiveOnDemandBase = WirePdu<LiveOnDemandFamily>;
