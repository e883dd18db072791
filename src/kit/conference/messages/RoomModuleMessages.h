/*
 * Gives the layouts for managing a room's queues, from creation through requests and selection to
 * removal, then a broadcast text and the notices about telephone users. The structs hold no srcId
 * or channel, which belong to the message around them. Small templates cover the recurring shapes,
 * so that several operations differ in nothing but their number. The family at the end lists the
 * messages it can decode, and its rules set the results for unknown types and for failures.
 */
#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Shapes.h"

// What travels inside a CVmRoomAppDataBase. First the room's queues, each known by its index.

template <uint16_t Type>
struct Sequences {
    static constexpr uint16_t type = Type;
    std::vector<SequenceInfo> infos{};

    // This count is a signed 32-bit number, while the lists of queue entries below use 16 bits.
    static void fields(auto& m, auto&& io) { io(counted<int32_t>(m.infos)); }
};

using CVmRoomModuleCreateSequenceRqst = Sequences<11>;
using CVmRoomModuleCreateSequencenotify = Sequences<12>;

// Serves registration as well as two removals, so the role of userId depends on the number: in 37
// it is the user whose entries go.
template <uint16_t Type>
struct SequenceUser {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
    NodeId userId{};
};

using CVmRoomModultRegisterSequenceRqst = SequenceUser<30>;

struct CVmRoomModuleRegisterSequenceRspn {
    static constexpr uint16_t type = 31;
    uint32_t index = 0;
    uint32_t value = 0;
    bool flag = false;
    std::optional<SequenceItem> current{};
    std::vector<SequenceItem> items{};

    // The optional entry is preceded by a 32-bit flag, so without a current entry the list follows
    // that flag directly. Here current comes before items; CVmRoomModuleSequencePublish has them
    // the other way round.
    static void fields(auto& m, auto&& io) {
        io(m.index, m.value, as<uint32_t>(m.flag), flagged<uint32_t>(m.current),
           counted<uint16_t>(m.items));
    }
};

struct CVmRoomModuleSequencePublish {
    static constexpr uint16_t type = 32;
    uint32_t index = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    std::vector<SequenceItem> items{};
    std::optional<SequenceItem> current{};

    // Items first, then the current entry: the reverse of the registration response. Sharing one
    // function between the two would misread both.
    static void fields(auto& m, auto&& io) {
        io(m.index, m.value1, m.value2, counted<uint16_t>(m.items), flagged<uint32_t>(m.current));
    }
};

struct CVmRoomModuleRequestSequencerspn {
    static constexpr uint16_t type = 33;
    uint32_t index = 0;
    // Starts as a failure, so a response that nobody fills in doesn't report success.
    int32_t result = RESULT_WRONG_STATE;
};

struct CVmRoomModuleReqestforotherSequencerqst {
    static constexpr uint16_t type = 34;
    uint32_t index = 0;
    NodeId userId{}; // who asks
    bool forceFirst = false;
    SequenceItem item{};

    // The item brings a userId of its own, so the user who asks and the user of the entry can
    // differ. For example, user 5 can ask with an item that names user 7. The bool is widened to
    // 32 bits.
    static void fields(auto& m, auto&& io) {
        io(m.index, m.userId, as<uint32_t>(m.forceFirst), m.item);
    }
};

// The server gives the key, so a client can name an entry this way only after it has learned the
// key from the server.
template <uint16_t Type>
struct SequenceEntryKey {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
    std::string itemKey{};
};

using CVmRoomModulecancelSequencerqst = SequenceEntryKey<35>;

// Holds nothing but the index. Cancelling all entries, pausing and resuming look the same apart
// from the type, so a wrong number turns one operation into another.
template <uint16_t Type>
struct WholeSequence {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
};

using CVmRoomModulecancelallsequencerqst = WholeSequence<36>;
using CVmRoomModulecancelothersequencerqst = SequenceUser<37>; // whose entries go
using CVmRoomModulepauseautoselectrqst = WholeSequence<38>;
using CVmRoomModuleresumeautoselectrqst = WholeSequence<39>;

// Names both the user and the key, where SequenceUser and SequenceEntryKey hold one of them each.
struct CVmRoomModulemanualselectrqst {
    static constexpr uint16_t type = 40;
    uint32_t index = 0;
    NodeId userId{};
    std::string itemKey{};
};

using CVmRoomModulemanualunselectcurrentrqst = SequenceUser<41>;
using CVmRoomModulepauseautoselectrspn = WholeSequence<42>;
using CVmRoomModuleresumeautoselectrspn = WholeSequence<43>;

template <uint16_t Type>
struct SequenceEntry {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
    std::optional<SequenceItem> item{};

    // The item may be absent, for instance when no entry is selected, so test the optional before
    // using it. The index is there in either case.
    static void fields(auto& m, auto&& io) { io(m.index, flagged<uint32_t>(m.item)); }
};

using CVmRoomModulecurrentselectrspn = SequenceEntry<44>;
using CVmRoomModuleSetSequenceFirst = SequenceEntryKey<45>;

// Takes a complete entry, not an optional one, so there is no presence flag before it and the
// layout of SequenceEntry doesn't fit.
struct CVmRoomModulemanualselectcurrentrqstex {
    static constexpr uint16_t type = 46;
    uint32_t index = 0;
    SequenceItem item{};
};

using CVmRoomModulecurrentremoverqst = SequenceEntry<50>;
using CVmRoomModulecurrentremoveconfirm = SequenceEntry<51>;

// The value between index and key sets this apart from the request 45, which has the key right
// behind the index.
struct CVmRoomModuleSetSequencefirstNotify {
    static constexpr uint16_t type = 52;
    uint32_t index = 0;
    uint32_t value = 0;
    std::string itemKey{};
};

// Extends the shape of SequenceEntry by a value before the flag of the optional item. That value
// is there even when the item isn't.
template <uint16_t Type>
struct SequenceAnswer {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
    uint32_t value = 0;
    std::optional<SequenceItem> item{};

    static void fields(auto& m, auto&& io) { io(m.index, m.value, flagged<uint32_t>(m.item)); }
};

using CVmRoomModuleRequestforOtherSequenceRspn = SequenceAnswer<53>;
using CVmRoomModuleCancelOtherSequenceRspn = SequenceAnswer<54>;

struct CVmRoomModuleBroadmsgNotify {
    static constexpr uint16_t type = 110;
    std::string text{};

    // The text is the whole body and goes through tail, not as an ordinary string. A field put
    // behind it would need another layout.
    static void fields(auto& m, auto&& io) { io(tail(m.text)); }
};

// Notices of the telephone server, which a client reads and drops.

struct CVmRoomAppSvrResupdateNotify {
    // Lies between the queue numbers 46 and 50 although it isn't a queue message, so the group
    // can't be told from the range of the number.
    static constexpr uint16_t type = 47;
    ResourceUpdateItem update{};
};

struct CVmRoomAppSvrJoinRoomRqst {
    static constexpr uint16_t type = 1011;
    uint32_t value = 0;
    uint8_t flag = 0;
};

struct CVmRoomAppSvrJoinRspn {
    static constexpr uint16_t type = 1012;
    uint32_t value = 0;
    ResourceList resources{};
};

struct CVmRoomAppSvrInviteTelJoin {
    static constexpr uint16_t type = 1013;
    std::string text1{};
    std::string text2{};
    uint64_t id = 0;
};

template <uint16_t Type>
struct MuteUser {
    static constexpr uint16_t type = Type;
    uint32_t value = 0;
    uint64_t id = 0;
    bool flag = false;

    // The id has 64 bits, unlike the 32-bit node ids used as channels, and must not be narrowed.
    // The mute flag is a bool widened to 32 bits, whereas the flag in CVmRoomAppSvrJoinRoomRqst is
    // a single byte.
    static void fields(auto& m, auto&& io) { io(m.value, m.id, as<uint32_t>(m.flag)); }
};

using CVmRoomAppSvrMuteUsrRqst = MuteUser<1014>;
using CVmRoomAppSvrMuteUsrrspn = MuteUser<1015>;

struct CVmRoomAppSvrHangeUPUsrRqst {
    static constexpr uint16_t type = 1016;
    uint32_t value = 0;
    uint64_t id = 0;
};

struct CVmRoomAppsvrUserJoinNotify {
    static constexpr uint16_t type = 1017;
    // Same entries as in CVmRosterNotifyRoom, but without the explicit 16-bit count and without
    // the call to Recover for a list that breaks off.
    std::vector<RosterUpdateItem> entries{};
};

struct CVmRoomAppSvrCreateTeleRqst {
    static constexpr uint16_t type = 1018;
    std::string text1{};
    std::string text2{};
};

using CVmRoomAppSvrCreateTeleRspn = pdu_value<1019>;
using CVmRoomAppSvrTelDestory = pdu_value<1020>;

struct CVmRoomAppSvrCallFailover {
    static constexpr uint16_t type = 1021;
    uint32_t value1 = 0;
    std::string text{};
    uint32_t value2 = 0;
};

// Has one text before the id, where the invitation 1013 has two.
struct CVmRoomAppSvrCancelInviteTelJoin {
    static constexpr uint16_t type = 1022;
    std::string text{};
    uint64_t id = 0;
};

// The number in the header selects among these members, so no two of them may share one: 35 leads
// to the cancel request by key, 36 to the one for a whole queue. A message declared above but not
// listed here would be treated as unknown.
struct RoomModuleFamily {
    using Header = WireHeader<uint16_t, 10>;
    using Members =
        WireMembers<CVmRoomModuleCreateSequenceRqst, CVmRoomModuleCreateSequencenotify,
                    CVmRoomModultRegisterSequenceRqst, CVmRoomModuleRegisterSequenceRspn,
                    CVmRoomModuleSequencePublish, CVmRoomModuleRequestSequencerspn,
                    CVmRoomModuleReqestforotherSequencerqst, CVmRoomModulecancelSequencerqst,
                    CVmRoomModulecancelallsequencerqst, CVmRoomModulecancelothersequencerqst,
                    CVmRoomModulepauseautoselectrqst, CVmRoomModuleresumeautoselectrqst,
                    CVmRoomModulemanualselectrqst, CVmRoomModulemanualunselectcurrentrqst,
                    CVmRoomModulepauseautoselectrspn, CVmRoomModuleresumeautoselectrspn,
                    CVmRoomModulecurrentselectrspn, CVmRoomModuleSetSequenceFirst,
                    CVmRoomModulemanualselectcurrentrqstex, CVmRoomModulecurrentremoverqst,
                    CVmRoomModulecurrentremoveconfirm, CVmRoomModuleSetSequencefirstNotify,
                    CVmRoomModuleRequestforOtherSequenceRspn, CVmRoomModuleCancelOtherSequenceRspn,
                    CVmRoomModuleBroadmsgNotify, CVmRoomAppSvrResupdateNotify,
                    CVmRoomAppSvrJoinRoomRqst, CVmRoomAppSvrJoinRspn, CVmRoomAppSvrInviteTelJoin,
                    CVmRoomAppSvrMuteUsrRqst, CVmRoomAppSvrMuteUsrrspn, CVmRoomAppSvrHangeUPUsrRqst,
                    CVmRoomAppsvrUserJoinNotify, CVmRoomAppSvrCreateTeleRqst,
                    CVmRoomAppSvrCreateTeleRspn, CVmRoomAppSvrTelDestory, CVmRoomAppSvrCallFailover,
                    CVmRoomAppSvrCancelInviteTelJoin>;
    // The failure result is set for the whole family, where the live on demand family leaves it to
    // single messages. Since an unknown type gives RESULT_OK, a caller must also check that a
    // message came out.
    static constexpr WireRules rules{.factory = "CVmRoomModulePduBase::DecodePdu",
                                     .unknown = RESULT_OK,
                                     .failure = RESULT_WRONG_STATE};
};

// Suppresses implicit instantiation of this long member list wherever the header is included; an
// explicit instantiation has to exist in one source file.
extern template class WirePdu<RoomModuleFamily>;
/// An unknown type decodes well, to no message.
using CVmRoomModulePduBase = WirePdu<RoomModuleFamily>;
