#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kit/room/events/IRoomEvent.h"
#include "kit/room/events/IVoteEvent.h"

class IAsEvent;
class IAudioEvent;
class IChatEvent;
class IDocEvent;
class IFtEvent;
class IHongbaoEvent;
class ILodEvent;
class IQaEvent;
class IVideoEvent;
class UserMgr;
struct ConfigOverride;
struct CVoteResultItem;
struct KtAnnoBase;
struct KtDocument;
struct KtPage;
struct LodMediaSettings;

struct IdcName {
    std::string id;
    std::string name;

    bool operator==(const IdcName&) const = default;
};

/// How a video is coded.
struct VideoParam {
    int width = 0;
    int height = 0;
    int frameRate = 0;
    int sendLevel = 0;

    bool operator==(const VideoParam&) const = default;
};

/// One participant's way into a live class (see Routine.h), on the main thread.
///
/// An operation answers whether it was accepted; what comes of it reaches the sinks. A sink may
/// call the routine, and release it, from inside any call. What it is handed is there for the
/// length of the call.
class IRoutine {
public:
    /// The launch code names a web service that has the launch text. Both end in OnRoomConnect.
    virtual bool ConnectWithLaunchCode(const std::string& code) = 0;
    virtual bool ConnectWithKeyValue(const std::string& launchText) = 0;
    virtual void SetConfigExtra(const ConfigOverride* values) = 0;
    /// False, and nothing changes, while joining or joined.
    virtual bool RoomJoin() = 0;
    /// OnRoomLeave follows when I was in; a join or rejoin just ends.
    virtual bool RoomLeave(bool endClass) = 0;

    // Sinks aren't owned. Null takes one away.
    virtual void SetChatEvent(IChatEvent* sink) = 0;
    virtual void SetRoomEvent(IRoomEvent* sink) = 0;
    virtual void SetDocEvent(IDocEvent* sink) = 0;
    virtual void SetAudioEvent(IAudioEvent* sink) = 0;
    virtual void SetLodEvent(ILodEvent* sink) = 0;
    virtual void SetVideoEvent(IVideoEvent* sink) = 0;
    virtual void SetVoteEvent(IVoteEvent* sink) = 0;
    virtual void SetFtEvent(IFtEvent* sink) = 0;
    virtual void SetAsEvent(IAsEvent* sink) = 0;
    virtual void SetQaEvent(IQaEvent* sink) = 0;
    virtual void SetHongbaoEvent(IHongbaoEvent* sink) = 0;

    virtual bool RoomLock(bool lock) = 0;
    virtual bool RoomPublish(STATE state) = 0;
    virtual uint32_t RoomGetRunningTime() = 0; // seconds, without the pauses
    virtual bool RoomRecord(STATE state) = 0;
    virtual bool RoomSetData(const std::string& key, int64_t value) = 0;

    virtual bool RoomOpenUserMic(UserId user) = 0;
    virtual bool RoomCloseUserMic(UserId user) = 0; // or EVERYONE
    virtual bool RoomOpenUserCamera(UserId user) = 0;
    virtual bool RoomCloseUserCamera(UserId user) = 0;
    virtual bool RoomSetUserFlag(UserId user, bool toTop) = 0;
    virtual bool RoomSetUserChatEnabled(UserId user, bool enabled) = 0;
    virtual bool RoomEjectUser(UserId user, bool withReason) = 0;
    /// Asks an attendee in a browser to use the client.
    virtual bool RoomControlUser8(UserId user) = 0;
    /// Invites an attendee in a browser to speak, or ends that.
    virtual bool RoomInviteWebUser(UserId user, bool close) = 0;
    virtual bool RoomGrantRole1(UserId user) = 0; // ROLE_ORGANIZER
    virtual bool RoomGrantRole2(UserId user) = 0; // ROLE_PRESENTER
    /// Everybody changes only the own record.
    virtual bool RoomModifyUser(UserId user, const std::string& name, const std::string& extra) = 0;

    virtual bool RoomHandUp(const std::string& extra) = 0; // the text isn't sent
    virtual bool RoomHandDown(bool everyone) = 0;
    virtual bool RoomRollcall(int seconds) = 0;
    virtual bool RoomRollcallAck() = 0;
    virtual bool RoomSaveRollcallResult() = 0;

    virtual bool GetIDCList(std::vector<IdcName>& list) = 0; // appends
    virtual bool GetCurrentIDC(std::string& id) = 0;
    virtual bool SetCurrentIDC(const std::string& id) = 0;

    virtual uint64_t RoomDetectToken() = 0;
    virtual bool RoomGetToken(uint8_t value) = 0;
    virtual bool RoomReleaseToken() = 0;

    virtual bool RoomSetWebLayout(int layout) = 0;
    virtual bool RoomSetFakeUserBaseQuantity(uint32_t quantity) = 0;
    virtual uint32_t RoomGetFakeUserBaseQuantity() = 0;
    virtual bool RoomPushUserQuantity2Web(bool push) = 0;
    virtual bool RoomPushUserList2Web(bool push) = 0;
    /// A message that is kept also reaches those who come later.
    virtual bool RoomSendPublicMsg(const std::string& text, bool keep) = 0;
    virtual bool RoomCallPhone(const std::string& number) = 0;
    virtual bool RoomCancelCallPhone(const std::string& number) = 0;

    /// Begins a document of my own: DocTranslateData adds its pages, DocTranslateEnd shows it to
    /// the room. None while another is begun, or before the server has granted an id.
    virtual const KtDocument* DocOpen(const std::string& fileName) = 0;
    virtual bool DocTranslateBegin(uint32_t docId) = 0;
    /// Takes the page's id, size, bit count, texts, animation configuration and bytes.
    virtual bool DocTranslateData(uint32_t docId, const KtPage& page) = 0;
    virtual bool DocTranslateEnd(uint32_t docId, bool success) = 0;
    /// Uploads a file for the server to convert.
    virtual bool DocRemoteOpen(const std::string& fileName) = 0;
    virtual bool DocOpenByName(const std::string& name, bool flag) = 0;
    virtual bool DocGotoPage(uint32_t docId, uint32_t pageId, bool syncToOthers) = 0;
    virtual bool DocGotoAnimation(uint32_t docId, uint32_t pageId, int step, bool syncToOthers) = 0;
    virtual bool DocSaveToServer(uint32_t docId) = 0;
    virtual bool DocClose(uint32_t docId, bool flag) = 0;
    /// Writes the id, the owner and the place into the annotation, and keeps a copy.
    virtual bool DocAddAnno(uint32_t docId, uint32_t pageId, KtAnnoBase& anno) = 0;
    virtual bool DocRemoveAnno(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) = 0;
    virtual bool DocRemoveAllAnno(uint32_t docId, uint32_t pageId) = 0;
    virtual const KtDocument* DocGetCurrent() = 0;

    virtual bool ChatSendToUser(const std::string& text, const std::string& richText,
                                UserId user) = 0;
    virtual bool ChatSendToPanelist(const std::string& text, const std::string& richText) = 0;
    virtual bool ChatSendToPublic(const std::string& text, const std::string& richText) = 0;

    virtual bool AudioMicOpen() = 0;
    virtual bool AudioMicClose() = 0;
    virtual bool AudioSpeakerOpen() = 0;
    virtual bool AudioSpeakerClose() = 0;
    virtual bool AudioMuteMic(bool mute) = 0;
    virtual bool AudioIsMicMuted() = 0;
    virtual bool AudioMuteSpeaker(bool mute) = 0;
    virtual bool AudioIsSpeakerMuted() = 0;
    virtual uint16_t AudioGetMicVolume() = 0;
    virtual bool AudioSetMicVolume(uint16_t volume) = 0;
    virtual uint16_t AudioGetSpeakerVolume() = 0;
    virtual bool AudioSetSpeakerVolume(uint16_t volume) = 0;
    virtual bool AudioPlayMusic(const std::string& file, const std::string& musicName,
                                bool announce, const std::string& second) = 0;
    virtual bool AudioStopMusic() = 0;

    virtual bool LodPlay(const std::string& itemId, uint32_t startTime, uint32_t loopCount) = 0;
    virtual bool LodSkip(const std::string& itemId, uint32_t time) = 0;
    virtual bool LodStop(const std::string& itemId) = 0;
    virtual bool LodPause(const std::string& itemId) = 0;
    virtual bool LodAddItemByUrl(const std::string& name, const std::string& url) = 0;
    virtual bool LodRemoveItem(const std::string& itemId) = 0;
    virtual LodMediaSettings LodGetFeature() = 0;
    virtual bool LodSetFeature(const LodMediaSettings& settings) = 0;

    virtual bool VoteAddGroup(const CVoteGroup& group) = 0;
    virtual bool VoteDelGroup(const std::string& id) = 0;
    virtual bool VotePublishGroup(const std::string& id, bool forceAnswer) = 0;
    virtual bool VotePublishResultGroup(const std::string& id) = 0;
    virtual bool VoteSubmit(const std::string& id, const std::vector<CVoteResultItem>& answers) = 0;
    virtual bool VoteDeadlineGroup(const std::string& id) = 0;
    virtual bool VoteAddThirdURL(const std::string& url) = 0;
    virtual bool VoteImport(const std::string& xml) = 0;
    virtual bool VoteExport(std::string& xml) = 0;
    virtual bool VoteCardPublish(CardType type, const std::vector<CardItem>& items,
                                 int timeout) = 0;
    virtual bool VoteCardPublishResult(const std::vector<int>& correctItems) = 0;
    virtual bool VoteCardSubmit(const std::vector<int>& chosenItems) = 0;
    virtual bool VoteCardEnd() = 0;

    virtual bool VideoOpenCamera() = 0;
    virtual bool VideoCloseCamera() = 0;
    virtual bool VideoDisplay(UserId user) = 0;
    virtual bool VideoUndisplay(UserId user) = 0;
    /// Makes the user's the main video of the room.
    virtual bool VideoActive(UserId user, bool active) = 0;
    /// Has the others see the videos that I see.
    virtual bool VideoSetAutoSync(bool on) = 0;
    virtual uint8_t VideoSendParam(UserId user, const VideoParam& param) = 0; // 0 when sent
    virtual bool VideoGetParam(UserId user, VideoParam& param) = 0;

    virtual bool FtSaveFile(uint32_t handle, const std::string& path) = 0;
    virtual bool FtSendFile(const std::string& path) = 0;
    virtual bool FtCancel(uint32_t handle) = 0; // stops saving the file here
    // FtRequest and FtRequest2 both withdraw the file from the room.
    virtual bool FtRequest(uint32_t handle) = 0;
    virtual bool FtRequest2(uint32_t handle) = 0;

    virtual bool AsBegin(bool flag) = 0;
    virtual bool AsEnd() = 0;
    virtual void AsForceKeyFrame() = 0;

    virtual bool QaAddQuestion(const std::string& text) = 0;
    virtual bool QaAddAnswer(const std::string& questionId, const std::string& text) = 0;
    virtual bool QaPublish(const std::string& questionId, bool publish) = 0;
    virtual bool QaPush2Panelist(const std::string& questionId) = 0;
    virtual bool QaAssign2Panelist(const std::string& questionId, UserId user) = 0;
    virtual bool QaSetReplyByVoice(const std::string& questionId, bool byVoice) = 0;
    virtual bool QaNowReplyingByVoice(const std::string& questionId, bool replying) = 0;
    virtual bool QaNowReplyingByText(const std::string& questionId, uint32_t duration) = 0;
    virtual bool QaSetState(bool autoPush, bool autoPublish, bool enabled) = 0;

    /// The record stays until the next heartbeat. Null for a user who isn't in the class.
    virtual const UserInfo* GetUser(UserId user) = 0;
    virtual const UserMgr& GetUserTable() = 0;
    virtual bool LoadPrivilege(const std::string& xml) = 0;

    virtual bool LotteryBegin() = 0;
    virtual bool LotteryEnd(const std::string& winners) = 0;
    virtual bool LotteryCancel() = 0;

    // The two that create answer the new packet's id, or an empty one.
    virtual std::string HongbaoCreate(uint32_t sum, uint32_t count, uint32_t timeLimit, bool type,
                                      const std::string& comment) = 0;
    virtual std::string HongbaoCreateForUser(uint32_t sum, uint32_t timeLimit, UserId receiver,
                                             const std::string& receiverName,
                                             const std::string& comment) = 0;
    virtual bool HongbaoGrab(const std::string& id) = 0;
    virtual bool HongbaoQueryGrabLog(const std::string& id) = 0;
    virtual bool HongbaoQueryList() = 0;
    virtual bool HongbaoQuerySelfGrabList() = 0;
    virtual bool HongbaoQueryBalance() = 0;

    /// Only RoutinePtr and RoutineRelease call this, see Routine.h.
    virtual void Release() = 0;

protected:
    virtual ~IRoutine() = default;
};
