/*
 * Declares the client's side of a room's queues, reference-counted so that a user may hold it
 * longer than the room does. The room feeds it through OnPdu and ends it with Close; after that,
 * requests fail and the sink is forgotten. infos_ and counts_ run in parallel, one element for
 * each queue.
 */
#pragma once

#include "kit/conference/messages/RoomModuleMessages.h"
#include "kit/conference/room/ISequenceMgr.h"

class CArmRoom;

class CSequenceMgr final : public CReferenceControlTimerDeleteT<ISequenceMgr> {
public:
    CSequenceMgr(CArmRoom& room, std::vector<SequenceInfo> infos);

    const std::vector<SequenceInfo>& GetInfos() const { return infos_; }
    // Null takes the sink away; the counts are still kept up to date without one.
    void SetSink(ISequenceMgrSink* sink) { sink_ = sink; }
    void OnPdu(const CVmRoomModulePduBase& pdu);
    /// The room is gone, or has other queues now.
    void Close();

    int Init(int index) override;
    int Request(int index, SequenceItem item, bool forceFirst) override;
    int RequestForOther(int index, const SequenceItem& item, bool forceFirst) override;
    int SetFirst(int index, const std::string& key) override;
    int Cancel(int index, const std::string& key) override;
    int CancelAll(int index) override;
    int CancelOther(int index, NodeId user) override;
    int PauseAutoSelect(int index) override;
    int ResumeAutoSelect(int index) override;
    int ManualSelect(int index, const std::string& key) override;
    int ManualSelectCurrentEx(int index, SequenceItem item) override;
    int ManualUnselectCurrent(int index) override;
    int UpdateSequenceInfo(int index, const SequenceInfo& info) override;

private:
    // Both numbers leave out entries of the uncounted type; mine is the part of all that belongs
    // to this user.
    struct Counts {
        uint32_t all = 0;
        uint32_t mine = 0;
    };

    // With two queues, 0 and 1 pass while -1 and 2 don't. std::ssize is signed, so both sides
    // compare as signed numbers.
    bool Has(int index) const { return index >= 0 && index < std::ssize(infos_); }
    NodeId Me() const;
    int RequestWithin(int index, const SequenceItem& item, bool forceFirst, bool perUserLimit);
    Counts Count(const std::vector<SequenceItem>& items) const;
    template <class Message>
    int Send(int index, Message message);
    template <class Message, class Handler>
    void Handle(const CVmRoomModulePduBase& pdu, Handler handler);

    CArmRoom* room_;
    ISequenceMgrSink* sink_ = nullptr;
    std::vector<SequenceInfo> infos_;
    std::vector<Counts> counts_; // as the server's last lists have them
};
