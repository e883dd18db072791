/*
 * Joins the messages of the included headers into one family with a 16-bit type, and names the
 * WirePdu built on it CVmPduBase. The member list ties it together: a struct that is only declared
 * in one of the headers doesn't belong to the family until it is listed. An extended message
 * stands beside its base under a number of its own, as CVmSvrLeaveConfRspnEx with 124 does beside
 * CVmSvrLeaveConfRspn with 113. Messages that are read and dropped are listed too, which makes
 * their numbers part of the family like the others.
 */
#pragma once

#include "kit/base/core/WireFamily.h"
#include "kit/conference/messages/CacheMessages.h"
#include "kit/conference/messages/ConferenceMessages.h"
#include "kit/conference/messages/IgnoredMessages.h"
#include "kit/conference/messages/RoomMessages.h"
#include "kit/conference/messages/SessionMessages.h"
#include "kit/conference/messages/TelephoneMessages.h"

/// What a client and its conference server say to each other, one message in each unit of their
/// transports. Most begin with their sender and the channel by which they find their receiver.
struct ConferenceFamily {
    using Header = WireHeader<uint16_t, 10>;
    using Members = WireMembers<
        // The conference
        CVmSvrJoinConfRqst, CVmSvrJoinConfRspn, CVmSvrLeaveConfRqst, CVmSvrLeaveConfRspn,
        CVmSvrCreateRoomRqst, CVmSvrCreateRoomRspn, CVmSvrDestoryRoomRqst, CVmSvrDestoryRoomRspn,
        CVmSvrConfCloseNotify, CVmSvrBindDataChannRqst, CVmSvrBindDataChannRspn,
        CVmSvrLeaveConfRspnEx, CVmSvrRealtimeStampSyncCheck, CVmSvrRealtimeStampSyncSet,
        CVmSvrConfEndTimeChangeNotify, CVmCreateRoomNotify, CVmUserReconnectNotify,
        CVmSvrMcuJoinChannRqst, CVmSvrMcuJoinChannRspn, CVmSvrMcuLeaveChannRqst,
        CVmSvrMcuLeaveChannRspn, CVmSvrMcuBWReport,
        // The room
        CVmSvrRegisterRoomRqst, CVmSvrRegisterRoomRspn, CVmSvrUnRegisterRoomRqst,
        CVmSvrUnRegisterRoomRspn, CVmRosterNotifyRoom, CVmSvrRoomRosterApplyRq,
        CVmSvrSetUserRoleRoomRqst, CVmSvrSetUserRoleRoomRspn, CVmSvrSetUserPriRoomRqst,
        CVmSvrSetUserPriRoomRspn, CVmUserStatusRoomRqst, CVmUserStatusRoomRspn,
        CVmSvrSetUserSortRoomRqst, CVmSvrSetUserSortRoomRspn, CVmSvrRoomRoleNotify,
        CVmUpdateResourceRoomRqst, CVmUpdateResourceRoomRspn, CVmSvrRoomCreateSessRqst,
        CVmSvrRoomCreateSessRspn, CVmSvrRoomDestorySessRqst, CVmRoomSvrDestorySessRspn,
        CVmSvrRoomCreateSessNotify, CVmSvrRoomLockRqst, CVmSvrRoomLockRspn, CVmRoomEjectUserRqst,
        CVmSvrRoomEjectUserRspn, CVmSvrRoomEjectUser_rqst, CVmSvrRoomShutUp_rqst,
        CVmSvrRoomShutUp_Notify, CVmSvrRoomappData, CVmRoomAppDataBase, CVmSvrRoomPublish_Rqst,
        CVmSvrRoomPublish_Rspn, CVmSvrRoomRecord_Rqst, CVmSvrRoomRecord_Rspn,
        CVmSvrRoomRecord_Status, CVmSvrRoomToken_Rqst, CVmSvrRoomToken_Rspn,
        CVmSvrRoomTokenListNotify, CVmSvrRoomUserData_Rqst, CVmSvrRoomUserData_Rspn,
        CVmSvrRoomUserDataListNotify, CVmSvrRoomInviteTeleUser, CVmSvrRoomTeleStatusNotify,
        CVmSvrRoomTeleCallFailver, CVmSvrRoomCancelInviteTeleUser,
        // Sessions
        CVmSvrSessRegistRqst, CVmSvrSessRegisterRspn, CVmSvrSessUnRegisterRqst,
        CVmSvrSessUnRegisterRspn, CVmSvrSessAppData, CVmSvrSessUpdateResourceRqst,
        CVmSvrSessUpdateResourceRspn, CVmSvrQueryUserIdRqst, CVmSvrQueryUserIdRspn,
        CVmSvrSessionVideoSubChangNotify, CVmSvrSessToken_Rqst, CVmSvrSessToken_Rspn,
        CVmSvrSessTokenListNotify, CVmSvrSessUserData_Rqst, CVmSvrSessUserData_Rspn,
        CVmSvrSessUserDataListNotify, CVmSvrSpeakerChannNumNotify, CVmSvrSessAFHandleRqst,
        CVmSvrSessAFHandleRspn, CVmSvrSessSendCacheData, CVmSvrCancelCacheDataRqst,
        CVmSvrRequestCacheDataRqst, CVmSvrCancelRequestCacheDataRqst, CVmSvrSessSendCacheDataRspn,
        CVmSvrRequestCacheDataRspn, CVmSvrCacheDataQueryRqst, CVmSvrRequestCacheDataRqstEx,
        CVmSvrRequestCacheDataRspnEx,
        // Read and dropped
        CVmSvrBindDataChannRqstEx, CVmSvrMcuClientSystemInfoReport, CVmSvrMcuClientBandwidthReport,
        CVmSvrMcuJoinConfRqst, CVmSvrMcuJoinConfRspn, CVmSvrMcuJoinRoomRqst, CVmSvrMcuJoinRoomRspn,
        CVmSvrMcuJoinSessionRqst, CVmSvrMcuJoinSessionRspn, CVmSvrMcuRosterDuplicateNotify,
        CVmSvrConfCloseNotifyConfirm, CVmSvrSendFirstCacheDataRqst, CVmSvrCacheDataQueryRspn,
        CVmSvrSessAudioDataPush, CVmSvrSessRootUserAudioDataPush, CVmSvrSessVideoDataPush,
        CVmMcuConnectRqst, CVmMcuConnectRspn, CVmMcuBindDataRqst, CVmMcuBindDataRspn,
        CVmMcuIndexNotify, CVmMcuUserNumNotify, CVmMcuLicenseUpdateNotify, CVmMcuConnectRqstEx,
        CVmSvrMcuNodeDetachRqst, CVmSvrMcuNodeDetachRspn, CVmSvrMcuConfStatusAn,
        CVmSvrMcuRoomSessQuery, CVmSvrMcuRoomSessQueryRspn, CVmSvrMcurRoomSessQueryUserIdRqst,
        CVmSvrMcuRoomSessOwnerIdNotify, CVmMcuBindDataRqstEx, CVmMcuConfInfoSync,
        CVmSvrMcuConfStatusRq, CVmMcuConnectRspnEx, CVmSvrMcuNodeJLChannNotify,
        CVmSvrMcuConfStatusNotify, CVmSvrMcuVideoSubChangNotify, CVmSvrMcuSpeakerChannUserNumNotify,
        CVmSvrMcuConfReOpenNotify, CVmSvrMcuDummyKeepAliveNotify, CVmSvrMcuDummyKeepAliveNotifyRspn,
        CVmSvrMcuIPDISABLENotify, CVmSvrMcuJoinChannRqstEx>;
    // Only the factory text is given, so the other rules keep their defaults. A failure code isn't
    // set for the family as a whole: messages such as CVmSvrJoinConfRqst and
    // CVmSvrBindDataChannRqst carry a failure constant of their own, RESULT_WRONG_STATE. The
    // factory is a plain string, so the compiler doesn't check it against a function when
    // something is renamed.
    static constexpr WireRules rules{.factory = "CVmPduBase::DecodePdu"};
};

// Keeps the files that include this header from each instantiating the template for more than a
// hundred message types. CVmPduBase.cpp supplies the instantiation and has to be linked in, or the
// members that aren't inline stay unresolved. The line must follow the complete ConferenceFamily
// and name the same type as the definition there.
extern template class WirePdu<ConferenceFamily>;
using CVmPduBase = WirePdu<ConferenceFamily>;
