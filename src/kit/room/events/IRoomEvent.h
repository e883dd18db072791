#pragma once

#include <cstdint>
#include <string>

#include "kit/room/users/UserInfo.h"

/// The state of the broadcast, or of its recording.
enum STATE : uint8_t { STATE_NEVER_STARTED, STATE_RUNNING, STATE_STOPPED, STATE_PAUSED };

/// Running or paused.
constexpr bool isOn(STATE state) { return state != STATE_NEVER_STARTED && state != STATE_STOPPED; }

enum RoomLeaveReason : int {
    LEAVE_ASKED = 0,
    LEAVE_EJECTED = 1,
    LEAVE_TIME_UP = 2,
    LEAVE_CLOSED = 3, // also every reason without a name
    LEAVE_EJECTED_WITH_REASON = 4
};

enum UserUpdateKind : int {
    USER_UPDATE_ROSTER,
    USER_UPDATE_ROLE,
    USER_UPDATE_PRIVILEGE,
    USER_UPDATE_STATUS,
    USER_UPDATE_ORDER
};

/// Hears about the room itself, and keeps the settings.
class IRoomEvent {
public:
    virtual ~IRoomEvent() = default;

    virtual void OnRoomConnect(bool /*launched*/) {}
    /// In place of OnRoomConnect: this version of the application isn't served.
    virtual void OnUpgrade(const std::string& /*downloadUrl*/) {}
    /// 0 is in, 2 to 7 are the server's refusals. After a failover the class runs on a new server.
    virtual void OnRoomJoin(int /*result*/, UserId /*me*/, bool /*failover*/) {}
    virtual void OnRoomLeave(RoomLeaveReason) {}
    /// The routine joins again by itself; OnRoomJoin follows.
    virtual void OnRoomReconnecting() {}

    virtual void OnRoomLock(bool /*locked*/) {}
    virtual void OnRoomStatus(STATE) {}
    virtual void OnRoomRecordStatus(STATE) {}
    virtual void OnRoomData(const std::string& /*key*/, int64_t /*value*/) {}
    virtual void OnRoomWebLayoutChange(int /*layout*/) {}
    virtual void OnRoomWebHasUserQuantity(bool /*shown*/) {}
    virtual void OnRoomWebHasUserlist(bool /*shown*/) {}

    virtual void OnUserJoin(const UserInfo&) {}
    virtual void OnUserUpdate(const UserInfo&, UserUpdateKind) {}
    virtual void OnUserLeave(UserId) {}
    virtual void OnHandUp(UserId, const std::string& /*extra*/) {}
    virtual void OnHandDown(UserId) {}

    virtual void OnBroadcastMessage(const std::string& /*text*/) {}
    virtual void OnRollcall(int /*seconds*/) {}
    virtual void OnRollcallAck(UserId) {}
    virtual void OnLottery(int /*type*/, const std::string& /*winners*/) {} // begin 1, end, cancel
    virtual void OnRoomSendLog() {}

    virtual void OnTelSysStatus(bool /*canCall*/) {}
    virtual void OnTelCallStatus(const std::string& /*number*/, int /*status*/,
                                 int /*callStatus*/) {}
    virtual void OnNetworkReport(uint8_t /*level*/) {}
    virtual void OnNetworkQuality(int /*sendBandwidth*/, int /*receiveBandwidth*/) {}

    // A query's value holds the routine's default and takes the answer.
    virtual int OnSettingQueryNumber(const std::string& /*key*/, uint32_t& /*value*/) { return 0; }
    virtual int OnSettingQueryString(const std::string& /*key*/, std::string& /*value*/) {
        return 0;
    }
    virtual int OnSettingSaveNumber(const std::string& /*key*/, int /*value*/) { return 0; }
    virtual int OnSettingSaveString(const std::string& /*key*/, const std::string& /*value*/) {
        return 0;
    }
};
