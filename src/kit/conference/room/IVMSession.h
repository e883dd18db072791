#pragma once

#include "kit/base/core/CDataPackage.h"
#include "kit/conference/meeting/IMeetingSession.h"

/// Where a package of a room or a session comes from and goes to.
struct DataRoute {
    NodeId source{};
    uint32_t destination = 0; // a channel, or above MAX_CHANNEL_ID a user
    SendFlags flags{};
};

/// Sees everything that a room and its sessions send.
class ISendMonitor {
public:
    /// The room's own data has this type, that of a session the session's.
    static constexpr uint16_t roomData = 18;

    virtual ~ISendMonitor() = default;
    virtual void OnSendData(uint16_t type, uint32_t destination, SendFlags flags,
                            const CDataPackage& data, uint32_t extra) = 0;
    virtual void OnRoomClosed(uint32_t roomId) = 0;
};

/// Rooms and sessions both keep tokens and values under keys.
class ISharedDataSink {
public:
    virtual ~ISharedDataSink() = default;

    virtual void OnSetUserData(const std::string& key, const std::string& value) = 0;
    virtual void OnSetUserData(const std::string& key, int64_t value) = 0;
    virtual void OnTokenConfirm(int result, const MeetingToken& token) = 0;
    virtual void OnTokenNotify(NodeId owner, const MeetingToken& token) = 0;
};

class IVMSessionSink : public ISharedDataSink {
public:
    /// The result may carry CONF_RESULT_FAILOVER.
    virtual void OnRegisterConfirm(int result, NodeId me, uint32_t groupId,
                                   const std::vector<ResourceItem>& resources) = 0;
    virtual void OnUnregister(int reason) = 0;
    virtual void OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) = 0;
    virtual void OnReceiveData(const DataRoute& route, const CDataPackage& data) = 0;
    virtual void OnChannelSubscribe(bool noSubscriber, uint32_t channel) = 0;
    virtual void OnQueryUserId(NodeId /*queried*/, NodeId /*user*/) {}

    virtual void OnAllocFileHandle(uint32_t firstHandle, uint32_t count) = 0;
    virtual void OnSendCacheData(FileBlockId block, int result) = 0;
    virtual void OnRequestCacheData(FileBlockId block, const CDataPackage& data) = 0;
};

inline constexpr uint32_t SESS_OPT_MAX_SEND_BW = 513; // set uint32_t: kbit a second, 0 for no limit
inline constexpr uint32_t SESS_OPT_ROOT_SERVER = 514; // get uint32_t

/// The session of one module in a room. SendData may be called from any thread.
class IVMSession : public IReferenceControl {
public:
    /// Null takes the sink away, in any state.
    virtual int Init(IVMSessionSink* sink) = 0;
    virtual int Register() = 0;
    virtual int Unregister(int reason) = 0;

    virtual int UpdateResource(const std::vector<ResourceUpdateItem>& updates) = 0;
    virtual int QueryUserId(NodeId node) = 0;
    /// The id that a user has in this session.
    virtual NodeId GetUserChannelId(NodeId node) const = 0;
    virtual int SendData(uint32_t destination, SendFlags flags, CDataPackage data,
                         bool reliable) = 0;

    virtual int SetOpt(uint32_t option, const void* value) = 0;
    virtual int GetOpt(uint32_t option, void* value) = 0;

    // See IFileBlock.
    virtual int AllocFileHandle(uint32_t count) = 0;
    virtual int SendCacheData(FileBlockId block, CDataPackage data) = 0;
    virtual int SetFirstCacheData(FileBlockId block) = 0;
    virtual int CancelCacheData(uint32_t fileHandle) = 0;
    virtual int RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) = 0;
    virtual int CancelRequestCacheData(uint32_t fileHandle) = 0;
    virtual int ResetFileHandleOwner(uint32_t fileHandle, bool sender) = 0;

    virtual int SetSessionData(const std::string& key, const std::string& value) = 0;
    virtual int SetSessionDataInt(const std::string& key, uint64_t value) = 0;
    virtual int SetToken(const MeetingToken& token, bool clientOwner) = 0;
};
