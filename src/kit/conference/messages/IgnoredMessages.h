/*
 * Declares plain message structs, each tied to a number in its static type constant, for traffic
 * that spans joining, session data and links between servers. The structs hold defaults and no
 * logic beyond an occasional fields function, which hands the members to a visitor in wire order.
 * Many begin with srcId and channel, followed by a payload; others carry bare values. Extended
 * messages either inherit an earlier one and append to it, or spell out a new layout. As the names
 * say little, the position and width of a member are what a change must preserve.
 */
#pragma once

#include "kit/conference/messages/ConferenceMessages.h"

// What a client reads and drops. Only the servers know what the values and texts mean.

struct CVmSvrBindDataChannRqstEx : CVmSvrBindDataChannRqst {
    // Hides a type inherited from the base, so that code asking this struct for its number gets
    // 121.
    static constexpr uint16_t type = 121;
    uint8_t value = 0;

    static void fields(auto& m, auto&& io) {
        // The cast hands over the base part as one item, so its fields come first and value
        // follows them. It names a non-const reference, so this function can't be instantiated for
        // a const message.
        io(static_cast<CVmSvrBindDataChannRqst&>(m), m.value);
    }
};

struct CVmSvrMcuClientSystemInfoReport {
    static constexpr uint16_t type = 122;
    std::string systemInfo{};
};

struct CVmSvrMcuClientBandwidthReport {
    static constexpr uint16_t type = 123;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
};

using CVmSvrMcuJoinConfRqst = TextAndValue<134>;

struct CVmSvrMcuJoinConfRspn {
    static constexpr uint16_t type = 135;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
    uint32_t value5 = 0;
    ResourceList resources{};
};

using CVmSvrMcuJoinRoomRqst = RoutedNotice<136>;

// Like CVmSvrMcuJoinConfRspn, but with two values before the resources instead of five, so the two
// layouts can't stand in for each other.
struct CVmSvrMcuJoinRoomRspn {
    static constexpr uint16_t type = 137;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    ResourceList resources{};
};

using CVmSvrMcuJoinSessionRqst = RoutedNotice<138>;

struct CVmSvrMcuJoinSessionRspn {
    static constexpr uint16_t type = 139;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    ResourceList resources{};
};

struct CVmSvrMcuRosterDuplicateNotify {
    static constexpr uint16_t type = 140;
    NodeId srcId{};
    uint32_t channel = 0;
    // Starts at 11, not zero: a notice built without setting it carries 11.
    uint32_t value = 11;
};

struct CVmSvrConfCloseNotifyConfirm {
    static constexpr uint16_t type = 141;
    // No other struct declared here names a failure result of its own.
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string confId{};
    uint32_t value = 0;
};

// Sessions and their files.

struct CVmSvrSendFirstCacheDataRqst {
    static constexpr uint16_t type = 1026;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
};

struct CVmSvrCacheDataQueryRspn {
    static constexpr uint16_t type = 1033;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
};

using CVmSvrSessAudioDataPush = RoutedData<1210>;

// Two numbers stand between the channel and the data, so the data must not be looked for directly
// behind the channel.
struct CVmSvrSessRootUserAudioDataPush {
    static constexpr uint16_t type = 1211;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    CDataPackage data{};
};

using CVmSvrSessVideoDataPush = RoutedData<1220>;

// What the servers of a conference say to each other.

struct CVmMcuConnectRqst {
    static constexpr uint16_t type = 20011;
    std::string text1{};
    std::string text2{};
    std::string text3{};
    uint64_t value1 = 0;
    std::string text4{};
    std::string text5{};
    std::string text6{};
    uint16_t value2 = 0;
    uint32_t value3 = 0;
    uint8_t value4 = 1;

    // This list, not the declarations above, decides what is visited and in which order. A member
    // added to the struct but not here would neither be read nor written. The widths alternate:
    // after the sixth text come 16, 32 and 8 bits.
    static void fields(auto& m, auto&& io) {
        io(m.text1, m.text2, m.text3, m.value1, m.text4, m.text5, m.text6, m.value2, m.value3,
           m.value4);
    }
};

struct CVmMcuConnectRspn {
    static constexpr uint16_t type = 20012;
    std::string text1{};
    std::string text2{};
    uint32_t value1 = 0;
    std::string text3{};
    // A response in which nobody sets this reports RESULT_FAILURE, so a forgotten assignment
    // doesn't pass for a success.
    uint32_t value2 = RESULT_FAILURE;
    uint16_t value3 = 0;
    uint8_t value4 = 1;
};

using CVmMcuBindDataRqst = TextAndValue<20013>;

struct CVmMcuBindDataRspn {
    static constexpr uint16_t type = 20014;
    std::string text{};
    uint32_t value1 = 0;
    uint32_t channel = 0;
    uint32_t value2 = 0;
};

struct CVmMcuIndexNotify {
    static constexpr uint16_t type = 20015;
    uint8_t value1 = 0;
    uint8_t value2 = 0;
};

using CVmMcuUserNumNotify = RoutedValue<20017>;
using CVmMcuLicenseUpdateNotify = RoutedValues<20018>;

// Inherits the ten members of CVmMcuConnectRqst with their defaults, so value4 still starts at 1
// here. A field added to the base would also move value5 and what follows it.
struct CVmMcuConnectRqstEx : CVmMcuConnectRqst {
    static constexpr uint16_t type = 20019;
    uint32_t value5 = 97;
    uint8_t value6 = 0;
    bool flag = false;

    static void fields(auto& m, auto&& io) {
        // The base goes first and as a whole, then 32 bits, 8 bits and the flag, which is a bool
        // in memory and a uint8_t on the wire.
        io(static_cast<CVmMcuConnectRqst&>(m), m.value5, m.value6, trueIfOne<uint8_t>(m.flag));
    }
};

struct CVmSvrMcuNodeDetachRqst {
    static constexpr uint16_t type = 20020;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint8_t value2 = 0;
};

using CVmSvrMcuNodeDetachRspn = RoutedValue<20021>;

struct CVmSvrMcuConfStatusAn {
    static constexpr uint16_t type = 20023;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string text{};
    uint32_t value = 0;
};

using CVmSvrMcuRoomSessQuery = RoutedNotice<20024>;
using CVmSvrMcuRoomSessQueryRspn = RoutedValue<20025>;

// Has one 32-bit value more than CVmSvrMcuRoomSessOwnerIdNotify before its closing 16-bit value;
// otherwise the two are laid out alike.
struct CVmSvrMcurRoomSessQueryUserIdRqst {
    static constexpr uint16_t type = 20026;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint16_t value3 = 0;
};

struct CVmSvrMcuRoomSessOwnerIdNotify {
    static constexpr uint16_t type = 20027;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint16_t value2 = 0;
};

struct CVmMcuBindDataRqstEx : CVmMcuBindDataRqst {
    static constexpr uint16_t type = 20028;
    uint8_t value2 = 0;

    // Appending value2 behind the complete base keeps the start of the body the same as in message
    // 20013.
    static void fields(auto& m, auto&& io) { io(static_cast<CVmMcuBindDataRqst&>(m), m.value2); }
};

struct CVmMcuConfInfoSync {
    static constexpr uint16_t type = 20029;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
    ResourceList resources1{};
    ResourceList resources2{};

    // Both lists are given 32-bit counts. Resource items vary in length, since their text travels
    // only with the value isText, so the second list can be found only by reading the first to its
    // end. With two items and none, the order is 2, both items, 0.
    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.value1, m.value2, m.value3, m.value4,
           counted<uint32_t>(m.resources1), counted<uint32_t>(m.resources2));
    }
};

using CVmSvrMcuConfStatusRq = RoutedText<20030>;

// Doesn't inherit from CVmMcuConnectRspn, because the additional 16-bit value stands before the
// last byte and a derived struct could only append. The byte called value4 there is therefore
// value5 here.
struct CVmMcuConnectRspnEx {
    static constexpr uint16_t type = 20031;
    std::string text1{};
    std::string text2{};
    uint32_t value1 = 0;
    std::string text3{};
    uint32_t value2 = RESULT_FAILURE;
    uint16_t value3 = 0;
    uint16_t value4 = 80;
    uint8_t value5 = 1;
};

struct CVmSvrMcuNodeJLChannNotify {
    static constexpr uint16_t type = 20214;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint8_t value3 = 0;
};

using CVmSvrMcuConfStatusNotify = TextAndValue<20216>;

// Carries a channel without a srcId before it, unlike the routed messages, so code that expects
// both at the front doesn't fit.
struct CVmSvrMcuVideoSubChangNotify {
    static constexpr uint16_t type = 20217;
    uint32_t channel = 0;
    uint16_t value = 0;
};

struct CVmSvrMcuSpeakerChannUserNumNotify {
    static constexpr uint16_t type = 20219;
    uint16_t value = 0;
};

using CVmSvrMcuConfReOpenNotify = RoutedValue<20220>;
using CVmSvrMcuDummyKeepAliveNotify = pdu_value<20221>;
using CVmSvrMcuDummyKeepAliveNotifyRspn = pdu_value<20222>;
using CVmSvrMcuIPDISABLENotify = RoutedText<20223>;

struct CVmSvrMcuJoinChannRqstEx {
    static constexpr uint16_t type = 20224;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
};
