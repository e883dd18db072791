/*
 * Brings the general events of a room to the main delegate: connection, joining and leaving,
 * users, roll calls and lotteries. It also answers the room's questions about settings and stores
 * a few of the saved ones in the user defaults before the delegate hears of them. Sending the log
 * is the one event that goes to the diagnosis and not to the delegate. Setting queries return 1
 * and saves return 0.
 */
#include "kit/facade/events/OVRoomEvent.h"

#include "kit/facade/diagnosis/OVDiagnosisInfo.h"
#include "kit/facade/models/OVConverter.h"
#include "platform/core/Files.h"

using namespace OVConverter;
using Delegate = OVBroadcastDelegate;

namespace {

using platform::UserDefaults;

// Shared by the number and the string form of saving, which both write the same stored value.
constexpr std::string_view myIdKey = "training.user.my.id";

// "highD" gives 480 by 640 however the camera is held. Otherwise only a landscape camera whose
// quality isn't "standardD" gets 352 by 288; "standardD" stays at 288 by 352 even in landscape.
QSize captureSize(bool landscape) {
    const QString quality = UserDefaults::value("graphicsQualityTypeStr").toString();
    if (quality == "highD") return {480, 640};
    return landscape && quality != "standardD" ? QSize(352, 288) : QSize(288, 352);
}

} // namespace

void OVRoomEvent::OnRoomConnect(bool launched) {
    tell(&Delegate::didReceiveBroadcastConnectResult,
         launched ? OVBroadcastConnectResult::Success : OVBroadcastConnectResult::LaunchFailed);
}

void OVRoomEvent::OnUpgrade(const std::string& downloadUrl) {
    tell(&Delegate::upgradedAppDownLoadUrl, text(downloadUrl));
}

void OVRoomEvent::OnRoomJoin(int result, UserId me, bool failover) {
    tell(&Delegate::didReceiveBroadcastJoinResult, convertFromJoinResult(result), userID(me),
         failover);
}

void OVRoomEvent::OnRoomLeave(RoomLeaveReason reason) {
    // Carried over by number, so the facade's reasons must have the same values as the room's.
    tell(&Delegate::didSelfLeaveBroadcastFor, OVBroadcastLeaveReason(reason));
}

void OVRoomEvent::OnRoomReconnecting() { tell(&Delegate::broadcastManagerWillStartReconnect); }

void OVRoomEvent::OnNetworkReport(uint8_t level) { tell(&Delegate::networkStatus, level); }

void OVRoomEvent::OnRoomLock(bool locked) { tell(&Delegate::didSetLocked, locked); }

void OVRoomEvent::OnRoomStatus(STATE state) {
    tell(&Delegate::didSetStatus, convertFromSTATE(state));
}

void OVRoomEvent::OnRoomRecordStatus(STATE state) {
    tell(&Delegate::didSetRecordingStatus, convertFromSTATE(state));
}

void OVRoomEvent::OnRoomData(const std::string& key, int64_t value) {
    tell(&Delegate::didReceiveBroadcastInfoKey, text(key), value);
}

void OVRoomEvent::OnUserJoin(const UserInfo& user) {
    tell(&Delegate::didReceiveOtherUser, convertFromUserInfo(user));
}

void OVRoomEvent::OnUserUpdate(const UserInfo& user, UserUpdateKind kind) {
    // The kind is cast and not looked up, which ties OVUserUpdateFlag to the values of
    // UserUpdateKind.
    tell(&Delegate::didUpdateUserInfo, convertFromUserInfo(user), OVUserUpdateFlag(kind));
}

// Just the id is told; a delegate that wants the name must have kept it from the user's joining.
void OVRoomEvent::OnUserLeave(UserId user) { tell(&Delegate::didLoseOtherUser, userID(user)); }

void OVRoomEvent::OnHandUp(UserId user, const std::string& extra) {
    tell(&Delegate::handUpUser, userID(user), text(extra));
}

void OVRoomEvent::OnHandDown(UserId user) { tell(&Delegate::handDownUser, userID(user)); }

void OVRoomEvent::OnBroadcastMessage(const std::string& message) {
    tell(&Delegate::broadcastMessage, text(message));
}

void OVRoomEvent::OnRollcall(int seconds) {
    tell(&Delegate::checkinRequestCountingDownFrom, seconds);
}

void OVRoomEvent::OnRollcallAck(UserId user) {
    tell(&Delegate::checkinRequestResponsedUser, userID(user));
}

void OVRoomEvent::OnLottery(int type, const std::string& winners) {
    tell(&Delegate::lotteryActionType, OVLotteryAction(type), text(winners));
}

void OVRoomEvent::OnRoomSendLog() { OVDiagnosisInfo::shareInstance().ReportDiagonse(); }

int OVRoomEvent::OnSettingQueryNumber(const std::string& key, uint32_t& value) {
    // Width and height are asked for separately, and each answer is worked out from the quality
    // and camera position of that moment. For any other key the caller's value stays as it came.
    if (key == "save.video.width") value = captureSize(manager_.cameraLandScape()).width();
    if (key == "save.video.height") value = captureSize(manager_.cameraLandScape()).height();
    // The delegate gets a copy as an int. Nothing of the sink is used after this call, since it
    // may be gone by then.
    tell(&Delegate::querySettingsInfoKeyNumberValue, text(key), int(value));
    return 1;
}

int OVRoomEvent::OnSettingQueryString(const std::string& key, std::string& value) {
    const QString before = text(value);
    QString answer = before;
    tell(&Delegate::querySettingsInfoKeyStrValue, text(key), answer);
    if (answer != before) value = answer.toStdString();
    return 1;
}

int OVRoomEvent::OnSettingSaveNumber(const std::string& key, int value) {
    // Stored before telling, so the delegate already finds the new value in the user defaults.
    if (key == myIdKey) UserDefaults::set("MyID", value);
    if (key == "site.id") UserDefaults::set("SiteID", value);
    tell(&Delegate::saveSettingsInfoKeyNumberValue, text(key), value);
    return 0;
}

int OVRoomEvent::OnSettingSaveString(const std::string& key, const std::string& value) {
    // The id may also arrive as text, which has room for ids beyond the range of int. Text that
    // isn't a number is stored as 0, the result of a failed toLongLong.
    if (key == myIdKey) UserDefaults::set("MyID", text(value).toLongLong());
    if (key == "web.api.url") UserDefaults::set("WebApiUrl", text(value));
    if (key == "training.class.id") UserDefaults::set("ClassID", text(value));
    // Keys that aren't stored above are passed on just the same, so the delegate hears of each
    // saved string.
    tell(&Delegate::saveSettingsInfoKeyStrValue, text(key), text(value));
    return 0;
}
