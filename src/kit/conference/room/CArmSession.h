/*
 * Declares a reference-counted session that stands between a client's sink and the conference. The
 * public overrides are the client's requests, OnChannelData takes what the server sends, and the
 * private handlers turn that into sink calls. The room ends it with Close, after which room_ and
 * conf_ are null for good. Except for what SendData touches before it posts, the state has no lock
 * and belongs to the main thread.
 */
#pragma once

#include <set>

#include "kit/conference/conf/CArmConf.h"
#include "kit/conference/room/SendLimits.h"

// Timer callbacks are inherited privately, so only the session itself can hand itself to a timer.
class CArmSession final : public CReferenceControlTimerDeleteT<IVMSession>,
                          public IChannelCallback,
                          private CTimerWrapperSink {
public:
    CArmSession(uint16_t type, uint32_t rootServerId, uint32_t serverId, CArmRoom& room);
    ~CArmSession() override;

    /// The room lets go of the session, whose requests fail from now on.
    void Close(int reason);
    void SetSendMonitor(ISendMonitor* monitor) { monitor_ = monitor; }
    void OnChannelData(const CVmPduBase& pdu) override;

    int Init(IVMSessionSink* sink) override;
    int Register() override;
    int Unregister(int reason) override;
    int UpdateResource(const std::vector<ResourceUpdateItem>& updates) override;
    int QueryUserId(NodeId node) override;
    NodeId GetUserChannelId(NodeId node) const override;
    int SendData(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable) override;
    int SetOpt(uint32_t option, const void* value) override;
    int GetOpt(uint32_t option, void* value) override;
    int AllocFileHandle(uint32_t count) override;
    int SendCacheData(FileBlockId block, CDataPackage data) override;
    int SetFirstCacheData(FileBlockId block) override;
    int CancelCacheData(uint32_t fileHandle) override;
    int RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) override;
    int CancelRequestCacheData(uint32_t fileHandle) override;
    int ResetFileHandleOwner(uint32_t fileHandle, bool sender) override;
    int SetSessionData(const std::string& key, const std::string& value) override;
    int SetSessionDataInt(const std::string& key, uint64_t value) override;
    int SetToken(const MeetingToken& token, bool clientOwner) override;

private:
    // The order matters: Unregister compares with "<", so a new status has to go in at the place
    // that fits its progress.
    enum Status { SESS_STATUS_NONE, SESS_STATUS_INIT, SESS_STATUS_REGISTERING, SESS_STATUS_OPEN };

    // The one way out to the conference for this class. After Close it answers
    // RESULT_NOT_INITIALIZED, which spares most requests a check of their own. Application data
    // passes its own flags instead of Command.
    template <class Message>
    int Send(const Message& message, SendFlags flags = SendFlags::Command) {
        return conf_ ? conf_->Send(message, flags) : RESULT_NOT_INITIALIZED;
    }
    int SendRegistration();
    int SendData_i(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable);
    void TellBlock(FileBlockId block);
    void SetSubscribed(uint32_t channel, bool subscribed);

    void HandleAppData(const CVmSvrSessAppData& message);
    void HandleSessionRegister(const CVmSvrSessRegisterRspn& confirm);
    void HandleSessionUnRegister(const CVmSvrSessUnRegisterRspn& confirm);
    void HandleResourceUpdate(const CVmSvrSessUpdateResourceRspn& notice);
    void HandleQueryUserId(const CVmSvrQueryUserIdRspn& answer);
    void HandleSendCacheData(const CVmSvrSessSendCacheDataRspn& confirm);
    void HandleReceiveCacheData(const CVmSvrRequestCacheDataRspn& piece);
    void HandleSpeakerChannelNum(const CVmSvrSpeakerChannNumNotify& notice);
    void OnTimer(CTimerWrapper*) override { std::ignore = SendRegistration(); }

    const uint16_t type_;
    const uint32_t rootServerId_;
    // Starts as the constructor's value and is replaced by the group id of a successful
    // registration.
    uint32_t serverId_;
    CArmRoom* room_; // room and conference: none once this is closed
    CArmConf* conf_;
    // A plain pointer that doesn't keep the sink alive: a sink that goes first must call Init with
    // null.
    IVMSessionSink* sink_ = nullptr;
    ISendMonitor* monitor_ = nullptr;
    Status status_ = SESS_STATUS_NONE;
    CTimerWrapper registerTimer_; // until the registration is answered
    // Zero until a registration succeeds. It is kept after unregistering, and only the next
    // success replaces it.
    NodeId me_{};
    std::map<NodeId, NodeId> queriedUsers_;
    std::set<uint32_t> unsubscribed_; // channels that nobody listens to

    // For senders on any thread.
    const CSmartPointerT<CThreadWrapper> mainThread_;
    SendLimits limits_;
    // Atomic because the main thread writes it on a server notice while SendData may read it on
    // another.
    std::atomic<bool> onlySpeaker_{true};
};
