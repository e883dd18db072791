#pragma once

#include <optional>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/conference/messages/Records.h"

class ISequenceMgrSink {
public:
    using Item = std::optional<SequenceItem>;

    virtual ~ISequenceMgrSink() = default;

    virtual void OnRegisterSequence(int index, uint32_t value,
                                    const std::vector<SequenceItem>& items, const Item& current,
                                    bool flag) = 0;
    virtual void OnSequencePublish(int index, const std::vector<SequenceItem>& items) = 0;
    virtual void OnRequestResult(int index, int result) = 0;
    virtual void OnPauseAutoSelect(int index) = 0;
    virtual void OnResumeAutoSelect(int index) = 0;
    virtual void OnCurrentSelect(int index, const Item& current, uint32_t value1,
                                 uint32_t value2) = 0;
    virtual void OnSetFirst(int index, uint32_t value, const std::string& key) = 0;
    virtual void OnCancelOther(int index, uint32_t value, const Item& item) = 0;
    virtual void OnRequestForOther(int index, uint32_t value, const Item& item) = 0;
};

/// The numbered queues of a room, in which users wait for their turn. The server keeps them.
class ISequenceMgr : public IReferenceControl {
public:
    /// Asks for the queue's entries and its news.
    virtual int Init(int index) = 0;

    /// RESULT_FAILURE: the queue, or my share of it, is full. Entries of type 1 and those that are
    /// forced first always fit. The entry's user is me.
    virtual int Request(int index, SequenceItem item, bool forceFirst) = 0;
    virtual int RequestForOther(int index, const SequenceItem& item, bool forceFirst) = 0;
    virtual int SetFirst(int index, const std::string& key) = 0;

    virtual int Cancel(int index, const std::string& key) = 0;
    virtual int CancelAll(int index) = 0;
    virtual int CancelOther(int index, NodeId user) = 0; // 0: me

    virtual int PauseAutoSelect(int index) = 0;
    virtual int ResumeAutoSelect(int index) = 0;
    virtual int ManualSelect(int index, const std::string& key) = 0;
    virtual int ManualSelectCurrentEx(int index, SequenceItem item) = 0; // user 0: me
    virtual int ManualUnselectCurrent(int index) = 0;

    /// Changes the limits that this client checks.
    virtual int UpdateSequenceInfo(int index, const SequenceInfo& info) = 0;
};
