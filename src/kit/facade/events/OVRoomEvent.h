/*
 * Passes room callbacks on to the broadcast delegate through tell, with result codes and enums
 * turned into the facade's own types on the way. Settings take a longer path: a save writes four
 * known values to the user defaults before the delegate hears of it, and a query for the video
 * size is answered from a stored quality and the camera's orientation.
 */
#pragma once

#include "kit/facade/diagnosis/OVDiagnosisInfo.h"
#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IRoomEvent.h"
#include "platform/core/Files.h"

/// Passes on what happens in the room, chooses the size of the own video, and keeps what a
/// diagnosis report needs.
class OVRoomEvent final : public EventSink<IRoomEvent, &OVBroadcastManager::broadcastDelegate> {
    using Defaults = platform::UserDefaults;
    using Text = const std::string&;

public:
    using EventSink::EventSink;

    void OnRoomConnect(bool launched) override {
        using enum OVBroadcastConnectResult;
        tell(&Delegate::didReceiveBroadcastConnectResult, launched ? Success : LaunchFailed);
    }
    void OnUpgrade(Text downloadUrl) override {
        tell(&Delegate::upgradedAppDownLoadUrl, downloadUrl);
    }
    // A code outside the known range reaches the delegate as UnknownError, not as a raw number.
    void OnRoomJoin(int result, UserId me, bool failover) override {
        tell(&Delegate::didReceiveBroadcastJoinResult, OVConverter::convertFromJoinResult(result),
             me, failover);
    }
    // The cast checks nothing, so the numbers of the two enums have to agree.
    void OnRoomLeave(RoomLeaveReason reason) override {
        tell(&Delegate::didSelfLeaveBroadcastFor, OVBroadcastLeaveReason(reason));
    }
    void OnRoomReconnecting() override { tell(&Delegate::broadcastManagerWillStartReconnect); }
    void OnNetworkReport(uint8_t level) override { tell(&Delegate::networkStatus, level); }
    void OnRoomLock(bool locked) override { tell(&Delegate::didSetLocked, locked); }
    void OnRoomStatus(STATE state) override { tell(&Delegate::didSetStatus, state); }
    void OnRoomRecordStatus(STATE state) override { tell(&Delegate::didSetRecordingStatus, state); }
    void OnRoomData(Text key, int64_t value) override {
        tell(&Delegate::didReceiveBroadcastInfoKey, key, value);
    }
    void OnUserJoin(const UserInfo& user) override { tell(&Delegate::didReceiveOtherUser, user); }
    void OnUserUpdate(const UserInfo& user, UserUpdateKind kind) override {
        tell(&Delegate::didUpdateUserInfo, user, OVUserUpdateFlag(kind));
    }
    void OnUserLeave(UserId user) override { tell(&Delegate::didLoseOtherUser, user); }
    void OnHandUp(UserId user, Text extra) override { tell(&Delegate::handUpUser, user, extra); }
    void OnHandDown(UserId user) override { tell(&Delegate::handDownUser, user); }
    void OnBroadcastMessage(Text message) override { tell(&Delegate::broadcastMessage, message); }
    void OnRollcall(int seconds) override {
        tell(&Delegate::checkinRequestCountingDownFrom, seconds);
    }
    void OnRollcallAck(UserId user) override { tell(&Delegate::checkinRequestResponsedUser, user); }
    void OnLottery(int type, Text winners) override {
        tell(&Delegate::lotteryActionType, OVLotteryAction(type), winners);
    }
    void OnRoomSendLog() override { OVDiagnosisInfo::shareInstance().ReportDiagonse(); }

    // The delegate gets a copy as int, so it can watch a query but not change the answer. Keys
    // other than the two sizes leave value as the caller set it.
    int OnSettingQueryNumber(Text key, uint32_t& value) override {
        if (key == "save.video.width") value = captureSize().width();
        if (key == "save.video.height") value = captureSize().height();
        tell(&Delegate::querySettingsInfoKeyNumberValue, key, int(value));
        return 1;
    }
    int OnSettingQueryString(Text key, std::string& value) override {
        // Kept so that an answer the delegate changed can be told from one it left alone.
        const QString before = OVConverter::text(value);
        QString answer = before;
        if (auto* told = delegate())
            told->querySettingsInfoKeyStrValue(manager_, OVConverter::text(key), answer);
        // Writing back an untouched answer could lose data: bytes that aren't UTF-8 become a null
        // QString, which would come back as an empty string.
        if (answer != before) value = answer.toStdString();
        return 1;
    }
    int OnSettingSaveNumber(Text key, int value) override {
        if (key == myIdKey) Defaults::set("MyID", value);
        if (key == "site.id") Defaults::set("SiteID", value);
        tell(&Delegate::saveSettingsInfoKeyNumberValue, key, value);
        return 0;
    }
    int OnSettingSaveString(Text key, Text value) override {
        const QString text = OVConverter::text(value);
        // The id can also arrive as text. toLongLong yields 0 for text that isn't a whole number,
        // and that 0 is then stored.
        if (key == myIdKey) Defaults::set("MyID", text.toLongLong());
        if (key == "web.api.url") Defaults::set("WebApiUrl", text);
        if (key == "training.class.id") Defaults::set("ClassID", text);
        tell(&Delegate::saveSettingsInfoKeyStrValue, key, text);
        return 0;
    }

private:
    static constexpr std::string_view myIdKey = "training.user.my.id";

    // highD is settled first and gives 480 by 640 whichever way the camera is held. Otherwise a
    // landscape camera gives 352 by 288, unless the quality is standardD, which stays at 288 by
    // 352 like portrait. With an empty quality the orientation alone decides.
    QSize captureSize() const {
        const QString quality = Defaults::value("graphicsQualityTypeStr").toString();
        if (quality == "highD") return {480, 640};
        const bool isWide = manager_.cameraLandScape() && quality != "standardD";
        return isWide ? QSize(352, 288) : QSize(288, 352);
    }
};
