#pragma once

#include <optional>

#include "kit/base/core/TimeValue.h"
#include "kit/conference/cache/CArmCacheMgr.h"
#include "kit/conference/common/ClosedOnRelease.h"
#include "kit/conference/conf/BandwidthMeter.h"
#include "kit/conference/conf/ChannelTable.h"
#include "kit/conference/conf/EarlyData.h"
#include "kit/conference/conf/IGCCInterface.h"
#include "kit/conference/hongbao/CHongbaoImp.h"
#include "kit/conference/net/CArmNet.h"
#include "kit/conference/ping/CArmPing.h"

class CArmRoom;

/// The connection to one conference. CArmConf.cpp joins and leaves, CArmConfServerChoice.cpp finds
/// the server for that, and CArmConfRooms.cpp serves the rooms and sessions in between.
class CArmConf final : public ClosedOnRelease<IGCCInterface>,
                       private IArmNetSink,
                       private IArmPingSink,
                       private IIDCCheckResult,
                       private IChannelCallback,
                       private CTimerWrapperSink {
public:
    CArmConf();
    ~CArmConf() override;

    int Init(IGCCSink* sink, const ConfParam& param, const std::vector<IdcInfo>& idcs) override;
    bool IsClosed() const override { return !sink_ || status_ == CONF_NONE; }
    bool IsConnected() const override { return status_ > CONF_GETSVR; }
    int Ping(uint8_t host) override;
    int StopPing() override;
    int SetISPNet(uint32_t ipOwner, const std::string& idcId) override;
    uint32_t GetIPOwner() const override {
        return server_.ipOwner ? server_.ipOwner : param_.ipOwner;
    }
    int GetIDC(uint32_t& ipOwner, std::string& idcId) const override;
    int Join(const ResourceList& resources, const ResourceList& roomResources,
             const MeetingUserInfo* me) override;
    int Leave(int reason, bool closeConference) override;
    int CreateRoom(const ResourceList& resources) override;
    int DestroyRoom(uint32_t roomId) override;
    int GetRoom(uint32_t roomId, CSmartPointerT<IVMRoom>& room) override;
    int SetOpt(uint32_t option, const void* value) override;
    int GetOpt(uint32_t option, void* value) override;

    // For the rooms, the sessions and the cache.

    /// The first refusal is told to the sink from inside the call.
    int SendData(CDataPackage& package, SendFlags flags);
    template <class Message>
    int Send(const Message& message, SendFlags flags = SendFlags::Command) {
        CDataPackage package;
        const int result = CVmPduBase::Encode(message, package);
        return result == RESULT_OK ? SendData(package, flags) : result;
    }

    /// A server counts as lost when it doesn't answer one of the requests of a join.
    void OnAnswerMissing() { OnTransportOver(RESULT_TIMEOUT, true); }

    /// A node's own channel needs no request.
    void JoinOwnChannel(NodeId user, IChannelCallback* receiver);
    void JoinChannel(NodeId user, const ResourceItem& channel, IChannelCallback* receiver);
    /// Joins those of the resources that are channels with one of the names. The warning is for
    /// channels without any.
    void JoinChannels(NodeId user, const ResourceList& resources,
                      const std::vector<std::string_view>& names, IChannelCallback* receiver,
                      std::string_view warning);
    void LeaveChannel(NodeId user, uint32_t channel);
    /// Joins or leaves the channel when the update asks for that. False for any other update.
    bool JoinOrLeaveChannel(NodeId user, const ResourceUpdateItem& update,
                            IChannelCallback* receiver);
    void LeaveUserChannels(NodeId user);
    void ForgetReceiver(const IChannelCallback* receiver) { channels_.RemoveReceiver(receiver); }

    /// Hands the message to the receiver of its channel. The length counts against what is kept for
    /// channels that aren't joined yet.
    void HandleRoomData(const CVmPduBase& pdu, uint32_t length = 0);
    void FlushPendingData();
    void SetSpeakerChannelNum(uint32_t count);

    bool IsJoined() const { return status_ >= CONF_JOINED && status_ <= CONF_OPEN; }
    NodeId GetMyNode() const { return node_; }
    /// The last join has found the conference on another server than the one before.
    bool IsFailover() const { return failover_; }
    std::optional<CTimeValueWrapper> GetSendFailureTime() const { return sendFailureTime_; }
    CArmCacheMgr& GetCache() { return cache_; }
    HongbaoIdentity GetHongbaoIdentity() const;

private:
    enum Status {
        CONF_NONE,
        CONF_INITED, // also after a lost connection
        CONF_PINGING,
        CONF_GETSVR,
        CONF_CONNECTING,
        CONF_JOIN_SENT,
        CONF_JOINED,
        CONF_BINDING,
        CONF_OPEN,
        CONF_LEAVING,
    };

    // Bits of the conference flags.
    static constexpr uint32_t flagHost = 0x10;
    static constexpr uint32_t flagWebcast = 0x20;
    static constexpr uint32_t flagRejoin = 0x80000000;

    // Joining and leaving.
    void SendJoinRequest();
    void ConnectData();
    void OnDataTransportReady(int result);
    void HandleJoinResponse(const CVmSvrJoinConfRspn& answer);
    void EnterConference(const CVmSvrJoinConfRspn& answer);
    void HandleBindDataResponse(const CVmSvrBindDataChannRspn& answer);
    void HandleLeaveConfirm(const CVmSvrLeaveConfRspn& confirm);
    void HandleLeaveConfirmEx(const CVmSvrLeaveConfRspnEx& confirm) { HandleLeaveConfirm(confirm); }
    void HandleConfClosed(const CVmSvrConfCloseNotify& notice);
    void HandleRootTime(const CVmSvrRealtimeStampSyncSet& time);
    void VerifyRootTime2Svr(uint32_t rootTime, uint32_t halfRtt, bool force);
    void AwaitAnswer() { answerTimer_.Schedule(this, 30s, 1); }
    void LoseConnection(Status next = CONF_INITED);
    void Disconnect(Status next, int roomReason);
    void DropNet(Status next);
    template <class Message>
    int SendUnreported(const Message& message, SendFlags flags = SendFlags::Command) {
        CDataPackage package;
        const int result = net_ ? CVmPduBase::Encode(message, package) : RESULT_NOT_INITIALIZED;
        return result == RESULT_OK ? net_->SendData(package, flags) : result;
    }

    void OnLastRelease() override;
    void OnTimer(CTimerWrapper* timer) override;
    void OnTransportReady(int result, bool command) override;
    void OnTransportOver(int reason, bool command) override;
    void OnReceive(CDataPackage& package, bool command) override;

    // Finding the server.
    void SetPingInfo(std::vector<IdcInfo> idcs);
    std::string IdcText(std::string assignment) const;
    void StartPing(const std::string& idcText, const std::string& currentServer);
    void PingEx();
    void PingAgain();
    void TakeServer(const PingResult& result);
    void MoveToServer(PingResult result);
    void UseAlbAsServer();
    void TakeSetting(const std::string& text);
    bool ParseSetting(const std::string& text);
    void HandleReconnect(const CVmUserReconnectNotify& notice);

    void OnIDCResult(std::string idcId, uint32_t ipOwner, uint32_t bestTime) override;
    void OnPingResult(PingResult result) override;
    void OnPingInfo(std::vector<IdcInfo> idcs) override;

    // Rooms and channels.
    int AddRoom(uint32_t roomId, uint32_t roomChannel);
    void AddDefaultRoom(uint32_t roomId, uint32_t roomChannel);
    void CloseRooms(int reason);
    void RequestLeaveChannel(NodeId user, uint32_t channel);
    void LogBandwidth();
    void HandleRoomCreatConfirm(const CVmSvrCreateRoomRspn& confirm);
    void HandleRoomCreateNotify(const CVmCreateRoomNotify& notice);
    void HandleRoomDestroyConfirm(const CVmSvrDestoryRoomRspn& confirm);
    void HandleRoomRegister(const CVmSvrRegisterRoomRspn& confirm);
    void HandleChannelJoinConfirm(const CVmSvrMcuJoinChannRspn& confirm);
    void HandleChannelLeaveConfirm(const CVmSvrMcuLeaveChannRspn& confirm);
    void HandleBWReport(const CVmSvrMcuBWReport& report);

    void OnSend(bool command) override;
    void OnChannelData(const CVmPduBase& pdu) override;

    IGCCSink* sink_ = nullptr;
    Status status_ = CONF_NONE;
    ConfParam param_;
    uint16_t audioCodec_ = 0;

    std::vector<IdcInfo> idcs_;
    std::unique_ptr<CCheckIDC> probe_; // the ping waits for as long as there is one
    std::unique_ptr<CArmPing> ping_;
    uint8_t host_ = 0;
    std::string currentIdc_; // what the next ping asks for
    std::string assignment_; // the server or host that a reconnect notice has named
    PingResult server_;      // the one to join, as the load balancer named it
    uint32_t sameServerTries_ = 0;
    std::string currentServer_; // while it isn't empty, no ping is needed

    CSmartPointerT<CArmNet> net_;
    std::optional<MeetingUserInfo> me_;
    ResourceList resources_; // those of the join request
    ResourceList roomResources_;
    NodeId node_{};
    uint32_t leaveChannel_ = 0;
    uint32_t roomControlChannel_ = 0;
    uint32_t joinHalfRtt_ = 0;
    int dataTries_ = 0;
    bool rejoin_ = false;
    bool failover_ = false;
    std::optional<uint32_t> lastToken_;
    CTimerWrapper answerTimer_;
    CTimerWrapper dataRetryTimer_;

    std::map<uint32_t, CSmartPointerT<CArmRoom>> rooms_;
    uint32_t defaultRoomId_ = 0;
    bool defaultRoomWasLocked_ = false;
    ChannelTable channels_;
    EarlyData earlyData_;
    CArmCacheMgr cache_{*this};

    bool noPace_ = false;
    bool sendBlocked_ = false;
    std::optional<CTimeValueWrapper> sendFailureTime_;
    BandwidthMeter sent_;
    BandwidthMeter received_;
    CTimeValueWrapper bandwidthLoggedAt_ = steadyNow();
};
