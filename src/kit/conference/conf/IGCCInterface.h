#pragma once

#include "kit/conference/ping/CCheckIDC.h"
#include "kit/conference/room/IVMRoom.h"

/// What a conference is started with.
struct ConfParam {
    std::string confId{};
    std::string confName{};
    std::string confPassword{};
    std::string mainIdc{};
    uint32_t serviceType = 0;
    uint64_t siteId = 0;
    uint32_t siteSeats = 0; // the seats are only told back to the servers
    uint32_t confSeats = 0;
    uint32_t panelistSeats = 0;
    UserId userId{};
    std::string defaultIdc{};
    uint32_t ipOwner = 0; // the user's network line
    std::string albAddress{};
    std::string albAddress2{};
    uint32_t startTime = 0; // seconds since 1970
    uint32_t endTime = 0;   // 0 until the settings tell it
    uint32_t confFlags = 0;
    uint16_t joinOption = 1;
};

struct JoinConfirm {
    int result = RESULT_OK;
    NodeId node{};
    uint32_t confChannel = 0;
    uint32_t roomControlChannel = 0;
    std::vector<ResourceItem> resources{};
    uint32_t defaultRoomId = 0;
    uint32_t defaultRoomChannel = 0; // also the id of the room's server
    std::vector<ResourceItem> roomResources{};
};

/// Hears about a conference, which it may leave, join or release in any call.
class IGCCSink {
public:
    virtual ~IGCCSink() = default;

    virtual void OnPingConfirm(int result) = 0;
    virtual void OnJoinConfirm(const JoinConfirm& confirm) = 0;
    virtual void OnLeaveConfirm(int result) = 0;
    virtual void OnLeaveIndication(int reason, uint32_t detail) = 0;
    /// With `fromSending` a send was refused, or there is room again; otherwise the server says so.
    virtual void OnNetworkReport(bool poor, bool fromSending) = 0;

    // About rooms other than the default one.
    virtual void OnRoomCreateConfirm(int /*result*/, uint32_t /*roomId*/,
                                     const std::vector<ResourceItem>& /*resources*/) {}
    virtual void OnRoomCreateIndication(NodeId /*owner*/, uint32_t /*roomId*/,
                                        const std::vector<ResourceItem>& /*resources*/) {}
    virtual void OnRoomDestroyConfirm(uint32_t /*roomId*/, int /*result*/, NodeId /*by*/) {}
    virtual void OnRoomDestroyIndication(uint32_t /*roomId*/, int /*result*/, NodeId /*by*/) {}
};

// Options that can be set, each a uint8_t. Those that can be read are in MeetingTypes.h.
inline constexpr uint32_t CONF_OPT_DIRECT_SERVER = 0; // the ALB address is the server: no ping
inline constexpr uint32_t CONF_OPT_NO_PACE = 2;       // voice goes with the commands
inline constexpr uint32_t CONF_OPT_HINT = 261;        // accepted, without effect

/// The client end of one conference, on the main thread: Init, Ping, Join, and after a lost
/// connection Ping and Join again. Releasing it drops the connection.
class IGCCInterface : public IReferenceControl {
public:
    /// With data centres, the fastest of them is looked for before the first ping.
    virtual int Init(IGCCSink* sink, const ConfParam& param, const std::vector<IdcInfo>& idcs) = 0;
    /// The conference has ended for good, and takes a new Init before anything else.
    virtual bool IsClosed() const = 0;
    /// A join is under way, has succeeded, or is being taken back.
    virtual bool IsConnected() const = 0;

    /// A server that is known already is confirmed before this returns.
    virtual int Ping(uint8_t host) = 0;
    virtual int StopPing() = 0;
    virtual int SetISPNet(uint32_t ipOwner, const std::string& idcId) = 0;
    virtual uint32_t GetIPOwner() const = 0;
    virtual int GetIDC(uint32_t& ipOwner, std::string& idcId) const = 0;

    virtual int Join(const std::vector<ResourceItem>& resources,
                     const std::vector<ResourceItem>& roomResources, const MeetingUserInfo* me) = 0;
    /// With a reason, the connection is dropped without a word to the server.
    virtual int Leave(int reason, bool closeConference) = 0;

    virtual int CreateRoom(const std::vector<ResourceItem>& resources) = 0;
    virtual int DestroyRoom(uint32_t roomId) = 0;
    virtual int GetRoom(uint32_t roomId, CSmartPointerT<IVMRoom>& room) = 0;

    virtual int SetOpt(uint32_t option, const void* value) = 0;
    virtual int GetOpt(uint32_t option, void* value) = 0;
};

// The conference manager. Every Init needs its Uninit; the last of them resets the shared clock.
int ArmMgrInit();
int ArmMgrUninit();
int CreateConference(CSmartPointerT<IGCCInterface>& conference);
