#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IRoomEvent.h"

/// Passes on what happens in the room, chooses the size of the own video, and keeps what a
/// diagnosis report needs.
class OVRoomEvent final : public EventSink<IRoomEvent, &OVBroadcastManager::broadcastDelegate> {
public:
    using EventSink::EventSink;

    void OnRoomConnect(bool launched) override;
    void OnUpgrade(const std::string& downloadUrl) override;
    void OnRoomJoin(int result, UserId me, bool failover) override;
    void OnRoomLeave(RoomLeaveReason reason) override;
    void OnRoomReconnecting() override;
    void OnNetworkReport(uint8_t level) override;
    void OnRoomLock(bool locked) override;
    void OnRoomStatus(STATE state) override;
    void OnRoomRecordStatus(STATE state) override;
    void OnRoomData(const std::string& key, int64_t value) override;
    void OnUserJoin(const UserInfo& user) override;
    void OnUserUpdate(const UserInfo& user, UserUpdateKind kind) override;
    void OnUserLeave(UserId user) override;
    void OnHandUp(UserId user, const std::string& extra) override;
    void OnHandDown(UserId user) override;
    void OnBroadcastMessage(const std::string& message) override;
    void OnRollcall(int seconds) override;
    void OnRollcallAck(UserId user) override;
    void OnLottery(int type, const std::string& winners) override;
    void OnRoomSendLog() override;
    int OnSettingQueryNumber(const std::string& key, uint32_t& value) override;
    int OnSettingQueryString(const std::string& key, std::string& value) override;
    int OnSettingSaveNumber(const std::string& key, int value) override;
    int OnSettingSaveString(const std::string& key, const std::string& value) override;
};
