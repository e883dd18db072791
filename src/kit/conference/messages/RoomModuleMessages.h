#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/Shapes.h"

// What travels inside a CVmRoomAppDataBase. First the room's queues, each known by its index.

template <uint16_t Type>
struct Sequences {
    static constexpr uint16_t type = Type;
    std::vector<SequenceInfo> infos{};

    static void fields(auto& m, auto&& io) { io(counted<int32_t>(m.infos)); }
};

using CVmRoomModuleCreateSequenceRqst = Sequences<11>;
using CVmRoomModuleCreateSequencenotify = Sequences<12>;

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

    static void fields(auto& m, auto&& io) {
        io(m.index, m.value1, m.value2, counted<uint16_t>(m.items), flagged<uint32_t>(m.current));
    }
};

struct CVmRoomModuleRequestSequencerspn {
    static constexpr uint16_t type = 33;
    uint32_t index = 0;
    int32_t result = RESULT_WRONG_STATE;
};

struct CVmRoomModuleReqestforotherSequencerqst {
    static constexpr uint16_t type = 34;
    uint32_t index = 0;
    NodeId userId{}; // who asks
    bool forceFirst = false;
    SequenceItem item{};

    static void fields(auto& m, auto&& io) {
        io(m.index, m.userId, as<uint32_t>(m.forceFirst), m.item);
    }
};

template <uint16_t Type>
struct SequenceEntryKey {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
    std::string itemKey{};
};

using CVmRoomModulecancelSequencerqst = SequenceEntryKey<35>;

template <uint16_t Type>
struct WholeSequence {
    static constexpr uint16_t type = Type;
    uint32_t index = 0;
};

using CVmRoomModulecancelallsequencerqst = WholeSequence<36>;
using CVmRoomModulecancelothersequencerqst = SequenceUser<37>; // whose entries go
using CVmRoomModulepauseautoselectrqst = WholeSequence<38>;
using CVmRoomModuleresumeautoselectrqst = WholeSequence<39>;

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

    static void fields(auto& m, auto&& io) { io(m.index, flagged<uint32_t>(m.item)); }
};

using CVmRoomModulecurrentselectrspn = SequenceEntry<44>;
using CVmRoomModuleSetSequenceFirst = SequenceEntryKey<45>;

struct CVmRoomModulemanualselectcurrentrqstex {
    static constexpr uint16_t type = 46;
    uint32_t index = 0;
    SequenceItem item{};
};

using CVmRoomModulecurrentremoverqst = SequenceEntry<50>;
using CVmRoomModulecurrentremoveconfirm = SequenceEntry<51>;

struct CVmRoomModuleSetSequencefirstNotify {
    static constexpr uint16_t type = 52;
    uint32_t index = 0;
    uint32_t value = 0;
    std::string itemKey{};
};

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

    static void fields(auto& m, auto&& io) { io(tail(m.text)); }
};

// Notices of the telephone server, which a client reads and drops.

using CVmRoomAppSvrResupdateNotify = Dropped<47, ResourceUpdateItem>;
using CVmRoomAppSvrJoinRoomRqst = Dropped<1011, uint32_t, uint8_t>;
using CVmRoomAppSvrJoinRspn = Dropped<1012, uint32_t, ResourceList>;
using CVmRoomAppSvrInviteTelJoin = Dropped<1013, std::string, std::string, uint64_t>;
using CVmRoomAppSvrMuteUsrRqst = Dropped<1014, uint32_t, uint64_t, uint32_t>;
using CVmRoomAppSvrMuteUsrrspn = Dropped<1015, uint32_t, uint64_t, uint32_t>;
using CVmRoomAppSvrHangeUPUsrRqst = Dropped<1016, uint32_t, uint64_t>;
using CVmRoomAppsvrUserJoinNotify = Dropped<1017, std::vector<RosterUpdateItem>>;
using CVmRoomAppSvrCreateTeleRqst = Dropped<1018, std::string, std::string>;
using CVmRoomAppSvrCreateTeleRspn = Dropped<1019, uint32_t>;
using CVmRoomAppSvrTelDestory = Dropped<1020, uint32_t>;
using CVmRoomAppSvrCallFailover = Dropped<1021, uint32_t, std::string, uint32_t>;
using CVmRoomAppSvrCancelInviteTelJoin = Dropped<1022, std::string, uint64_t>;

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
    static constexpr WireRules rules{.factory = "CVmRoomModulePduBase::DecodePdu",
                                     .unknown = RESULT_OK,
                                     .failure = RESULT_WRONG_STATE};
};

extern template class WirePdu<RoomModuleFamily>;
/// An unknown type decodes well, to no message.
using CVmRoomModulePduBase = WirePdu<RoomModuleFamily>;
