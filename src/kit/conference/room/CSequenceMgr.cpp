/*
 * Passes a user's requests about the room's numbered queues to the server and the server's news to
 * a sink. Every request goes through Send, which checks the room and the index and stamps the
 * index on the message. The only local decision is in RequestWithin, which compares counts_ with
 * the limits in infos_ and refuses what wouldn't fit. Those counts come from the lists that OnPdu
 * receives, not from the requests made here.
 */
#include "kit/conference/room/CSequenceMgr.h"

#include "kit/conference/room/CArmRoom.h"

namespace {

// Entries of this type are left out of the counts and skip the limits; both places must agree, or
// the totals would no longer match the check.
constexpr uint8_t uncountedType = 1;

} // namespace

// counts_ gets one zeroed element for each queue, so an index that is valid for infos_ is valid
// for counts_ too. Neither vector changes its size later.
CSequenceMgr::CSequenceMgr(CArmRoom& room, std::vector<SequenceInfo> infos)
    : room_(&room), infos_(std::move(infos)), counts_(infos_.size()) {}

void CSequenceMgr::Close() {
    room_ = nullptr;
    sink_ = nullptr;
}

// Without a room this is the zero id, so callers needn't check for one.
NodeId CSequenceMgr::Me() const { return room_ ? room_->GetMyNode() : NodeId{}; }

// Takes the message by value because it writes the index into it. A missing room is reported
// before a bad index.
template <class Message>
int CSequenceMgr::Send(int index, Message message) {
    if (!room_) return assertFailed("m_pRoom", RESULT_NOT_INITIALIZED);
    if (!Has(index)) return assertFailed("nIndex<m_nNum", RESULT_INVALID_ARGUMENT);
    message.index = index;
    return room_->SendModuleMessage(CVmRoomModulePduBase(std::move(message)));
}

int CSequenceMgr::Init(int index) {
    return Send(index, CVmRoomModultRegisterSequenceRqst{.userId = Me()});
}

int CSequenceMgr::Request(int index, SequenceItem item, bool forceFirst) {
    // Overwrites whatever user the caller put in; RequestForOther leaves the item's user as it is.
    item.userId = Me();
    return RequestWithin(index, item, forceFirst, true);
}

int CSequenceMgr::RequestForOther(int index, const SequenceItem& item, bool forceFirst) {
    return RequestWithin(index, item, forceFirst, false);
}

// With limits of 10 in all and 2 per user, and counts of 5 and 2, Request fails but
// RequestForOther goes out, since counts.mine says nothing about another user's share. At 10 in
// all, both fail.
int CSequenceMgr::RequestWithin(int index, const SequenceItem& item, bool forceFirst,
                                bool perUserLimit) {
    // A missing room or a bad index skips the limits on purpose of order: Send below then returns
    // the fitting error, and counts_ is never read out of range.
    if (room_ && Has(index) && item.itemType != uncountedType && !forceFirst) {
        const Counts& counts = counts_[index];
        const SequenceInfo& limits = infos_[index];
        // Uses ">=" because the counts don't include the entry being asked for. They aren't raised
        // here either; they follow the server's next list.
        if (counts.all >= limits.maxSequenceNum ||
            (perUserLimit && counts.mine >= limits.maxSequencePerUser)) {
            logError("CSequenceMgr::Request, Error, bForceFirst 0 m_nRequestNum[nIndex] ",
                     counts.mine, " m_infos[nIndex].m_nMaxSequencePerUser ",
                     limits.maxSequencePerUser, " m_nTotalNum[nIndex] ", counts.all,
                     " m_infos[nIndex].m_nMaxSequenceNum  ", limits.maxSequenceNum, " nType ",
                     item.itemType);
            return RESULT_FAILURE;
        }
    }
    return Send(index, CVmRoomModuleReqestforotherSequencerqst{
                           .userId = Me(), .forceFirst = forceFirst, .item = item});
}

int CSequenceMgr::SetFirst(int index, const std::string& key) {
    return Send(index, CVmRoomModuleSetSequenceFirst{.itemKey = key});
}

int CSequenceMgr::Cancel(int index, const std::string& key) {
    return Send(index, CVmRoomModulecancelSequencerqst{.itemKey = key});
}

int CSequenceMgr::CancelAll(int index) { return Send(index, CVmRoomModulecancelallsequencerqst{}); }

int CSequenceMgr::CancelOther(int index, NodeId user) {
    return Send(index,
                CVmRoomModulecancelothersequencerqst{.userId = user == NodeId{} ? Me() : user});
}

int CSequenceMgr::PauseAutoSelect(int index) {
    return Send(index, CVmRoomModulepauseautoselectrqst{});
}

int CSequenceMgr::ResumeAutoSelect(int index) {
    return Send(index, CVmRoomModuleresumeautoselectrqst{});
}

int CSequenceMgr::ManualSelect(int index, const std::string& key) {
    return Send(index, CVmRoomModulemanualselectrqst{.userId = Me(), .itemKey = key});
}

int CSequenceMgr::ManualSelectCurrentEx(int index, SequenceItem item) {
    if (item.userId == NodeId{}) item.userId = Me();
    return Send(index, CVmRoomModulemanualselectcurrentrqstex{.item = std::move(item)});
}

int CSequenceMgr::ManualUnselectCurrent(int index) {
    return Send(index, CVmRoomModulemanualunselectcurrentrqst{.userId = Me()});
}

int CSequenceMgr::UpdateSequenceInfo(int index, const SequenceInfo& info) {
    logInfo("CSequenceMgr::UpdateSequenceInfo, nIndex=", index,
            ", m_nMaxSequenceNum=", info.maxSequenceNum,
            ", m_nMaxSequencePerUser=", info.maxSequencePerUser, " this=", this);
    // Send isn't involved here, so the index needs its own check. Nothing goes to the server, and
    // the counts stay: lower limits affect only later requests.
    if (!Has(index)) return assertFailed("nIndex <m_nNum", RESULT_FAILURE);
    infos_[index] = info;
    return RESULT_OK;
}

CSequenceMgr::Counts CSequenceMgr::Count(const std::vector<SequenceItem>& items) const {
    Counts counts;
    for (const SequenceItem& item : items) {
        if (item.itemType == uncountedType) continue;
        ++counts.all;
        if (item.userId == Me()) ++counts.mine;
    }
    return counts;
}

/// Calls the handler when the message is of its type and about a queue that there is.
template <class Message, class Handler>
void CSequenceMgr::Handle(const CVmRoomModulePduBase& pdu, Handler handler) {
    const Message* message = pdu.As<Message>();
    if (!message) return;
    // This check lets the handlers use counts_[index] directly. A message of another type has
    // already returned quietly, so OnPdu can try one type after another.
    if (message->index < infos_.size()) return handler(static_cast<int>(message->index), *message);
    assertFailed("pdu->GetSequenceIndex()<m_nNum", RESULT_FAILURE);
}

// The first three kinds are handled even without a sink, because they update the counts or owe the
// server an answer.
void CSequenceMgr::OnPdu(const CVmRoomModulePduBase& pdu) {
    Handle<CVmRoomModuleRegisterSequenceRspn>(pdu, [&](int index, const auto& m) {
        // Takes only the total from this list; the user's own share changes with a publish.
        counts_[index].all = Count(m.items).all;
        if (sink_) sink_->OnRegisterSequence(index, m.value, m.items, m.current, m.flag);
    });
    Handle<CVmRoomModuleSequencePublish>(pdu, [&](int index, const auto& m) {
        counts_[index] = Count(m.items);
        if (sink_) sink_->OnCurrentSelect(index, m.current, m.value1, m.value2);
        // Checked again because the sink may have been removed or the manager closed during
        // OnCurrentSelect.
        if (sink_) sink_->OnSequencePublish(index, m.items);
    });
    Handle<CVmRoomModulecurrentremoverqst>(pdu, [&](int index, const auto& m) {
        // Only the user whose entry was current confirms its removal, and does so before the sink
        // hears that nobody is current.
        if (m.item && m.item->userId == Me())
            std::ignore = Send(index, CVmRoomModulecurrentremoveconfirm{.item = m.item});
        if (sink_) sink_->OnCurrentSelect(index, {}, 0, 0);
    });

    // From here on the messages only concern the sink, so this one check serves all the handlers
    // below. A message has one type, hence no more than one of them runs.
    if (!sink_) return;
    Handle<CVmRoomModuleRequestSequencerspn>(
        pdu, [&](int index, const auto& m) { sink_->OnRequestResult(index, m.result); });
    Handle<CVmRoomModulepauseautoselectrspn>(
        pdu, [&](int index, const auto&) { sink_->OnPauseAutoSelect(index); });
    Handle<CVmRoomModuleresumeautoselectrspn>(
        pdu, [&](int index, const auto&) { sink_->OnResumeAutoSelect(index); });
    Handle<CVmRoomModulecurrentselectrspn>(
        pdu, [&](int index, const auto& m) { sink_->OnCurrentSelect(index, m.item, 0, 0); });
    Handle<CVmRoomModuleSetSequencefirstNotify>(
        pdu, [&](int index, const auto& m) { sink_->OnSetFirst(index, m.value, m.itemKey); });
    Handle<CVmRoomModuleRequestforOtherSequenceRspn>(
        pdu, [&](int index, const auto& m) { sink_->OnRequestForOther(index, m.value, m.item); });
    Handle<CVmRoomModuleCancelOtherSequenceRspn>(
        pdu, [&](int index, const auto& m) { sink_->OnCancelOther(index, m.value, m.item); });
}
