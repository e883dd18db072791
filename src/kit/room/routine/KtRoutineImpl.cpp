/*
 * Binds the routine interface to the parts that do the work and makes the object behind it. A call
 * enters at an override, reaches the room, the meeting behind the room or one module through the
 * short private accessors, and comes back with that part's answer. Events travel the other way,
 * from RoutineCore to the sinks that the Set functions store here. Modules are made on first use,
 * so the first operation that needs a module also creates it. The accessors assert the main
 * thread, so operations that go through them belong there.
 */
#include "kit/base/thread/CThreadManager.h"
#include "kit/room/audio/ModuleAudio.h"
#include "kit/room/broadcast/ModuleBC.h"
#include "kit/room/chat/ModuleChat.h"
#include "kit/room/config/Config.h"
#include "kit/room/desktop/ModuleAs.h"
#include "kit/room/doc/ModuleDoc.h"
#include "kit/room/files/ModuleFt.h"
#include "kit/room/lod/ModuleLod.h"
#include "kit/room/module/Texts.h"
#include "kit/room/qa/ModuleQa.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"
#include "kit/room/vote/ModuleVote.h"

namespace {

/// Hands each operation to the room or to a module.
class KtRoutineImpl final : public RoutineCore {
    using Text = const std::string&;
    using enum ControlOp;

public:
    // The base builds configuration, launch parser and room. No module exists yet when this
    // returns.
    explicit KtRoutineImpl(RoutineEngines engines) : RoutineCore(std::move(engines)) {}
    // Must run here and not in the base destructor: while this body runs, virtual calls still
    // reach the overrides of this class, but once it is over they no longer do.
    ~KtRoutineImpl() override { DestroyModules(); }

    // Replaces the whole set of overrides by a copy, without merging: a later call drops what an
    // earlier one set. Null leaves the present overrides as they are.
    void SetConfigExtra(const ConfigOverride* values) override {
        if (values) GetConfig().overrides = *values;
    }

    // The pointer's type selects the slot, so each setter touches only its own sink. Null is
    // allowed: Get then returns the slot's do-nothing object, and callers need no check. The
    // routine does not own the sink, so its owner must unset it here or release the routine before
    // destroying it.
    void SetChatEvent(IChatEvent* sink) override { sinks_.Set(sink); }
    void SetRoomEvent(IRoomEvent* sink) override { sinks_.Set(sink); }
    void SetDocEvent(IDocEvent* sink) override { sinks_.Set(sink); }
    void SetAudioEvent(IAudioEvent* sink) override { sinks_.Set(sink); }
    void SetLodEvent(ILodEvent* sink) override { sinks_.Set(sink); }
    void SetVideoEvent(IVideoEvent* sink) override { sinks_.Set(sink); }
    void SetVoteEvent(IVoteEvent* sink) override { sinks_.Set(sink); }
    void SetFtEvent(IFtEvent* sink) override { sinks_.Set(sink); }
    void SetAsEvent(IAsEvent* sink) override { sinks_.Set(sink); }
    void SetQaEvent(IQaEvent* sink) override { sinks_.Set(sink); }
    void SetHongbaoEvent(IHongbaoEvent* sink) override { sinks_.Set(sink); }

    // The meeting answers with a result code. Only RESULT_OK becomes true, so the caller learns
    // that a call failed but not why.
    bool RoomLock(bool lock) override { return Meeting().LockRoom(lock) == RESULT_OK; }
    bool RoomPublish(STATE state) override {
        // The address in the log tells apart the lines of several routines in one process.
        logInfo("KtRoutineImpl::RoomPublish, STATE = ", state, " this=", this);
        return GetRoom().Publish(state);
    }
    uint32_t RoomGetRunningTime() override { return GetRoom().GetRunningTime(); }
    bool RoomRecord(STATE state) override { return GetRoom().Record(state); }
    bool RoomSetData(Text key, int64_t value) override {
        logInfo("KtRoutineImpl::RoomSetData, key = ", key, ", val = ", value, " this=", this);
        return Meeting().SetRoomDataInt(key, value) == RESULT_OK;
    }

    // The calls from here to RoomInviteWebUser differ only in the ControlOp they choose; Control
    // takes them all to RoomImpl::ControlUser, where a new operation has to be handled too.
    bool RoomOpenUserMic(UserId user) override { return Control(OpenMic, user); }
    bool RoomCloseUserMic(UserId user) override { return Control(CloseMic, user); }
    bool RoomOpenUserCamera(UserId user) override { return Control(OpenCamera, user); }
    bool RoomCloseUserCamera(UserId user) override { return Control(CloseCamera, user); }
    // The flag works in both directions: true moves the user to the top, false sends ResetOrder
    // instead of doing nothing.
    bool RoomSetUserFlag(UserId user, bool toTop) override {
        return Control(toTop ? MoveToTop : ResetOrder, user);
    }
    bool RoomSetUserChatEnabled(UserId user, bool enabled) override {
        return Control(enabled ? AllowChat : ForbidChat, user);
    }
    // Both choices eject. The flag only selects the operation, and no reason text is passed on
    // from here.
    bool RoomEjectUser(UserId user, bool withReason) override {
        return Control(withReason ? EjectWithReason : Eject, user);
    }
    bool RoomControlUser8(UserId user) override { return Control(UseClient, user); }
    // Mind the sense of the flag: close = false sends the invitation and close = true sends
    // CloseWebAudio.
    bool RoomInviteWebUser(UserId user, bool close) override {
        return Control(close ? CloseWebAudio : InviteWebAudio, user);
    }
    // The number in the name stands for a fixed role: 1 grants ROLE_ORGANIZER here, and 2 grants
    // ROLE_PRESENTER in the next method.
    bool RoomGrantRole1(UserId user) override {
        return GetRoom().GrantUserRole(user, ROLE_ORGANIZER);
    }
    bool RoomGrantRole2(UserId user) override {
        return GetRoom().GrantUserRole(user, ROLE_PRESENTER);
    }
    // Only the name goes through ReplaceSurrogates; extra reaches the room exactly as given.
    bool RoomModifyUser(UserId user, Text name, Text extra) override {
        return GetRoom().ModifyUser(user, ReplaceSurrogates(name), extra);
    }

    bool RoomHandUp(Text) override { return GetRoom().HandUp(); }
    bool RoomHandDown(bool everyone) override { return GetRoom().HandDown(everyone); }
    // This is the asking side. The answer to a rollcall that came in is RoomRollcallAck in
    // RoutineCore, which has a timer to stop as well.
    bool RoomRollcall(int seconds) override { return GetRoom().Rollcall(seconds); }
    bool RoomSaveRollcallResult() override { return GetRoom().SaveRollcallResult(); }

    // Appends to the list and does not clear it: with two entries already there and three
    // configured, the caller ends up with five. The result is true even when none are configured,
    // so look at the list and not at the result. The entries come from the launch data, so they
    // change when a new launch is taken.
    bool GetIDCList(std::vector<IdcName>& list) override {
        for (const IdcEntry& idc : GetConfig().launch.meeting.idcs)
            list.push_back({idc.id, idc.name});
        return true;
    }
    bool GetCurrentIDC(std::string& id) override {
        Meeting().GetIDC(id);
        return true;
    }
    // Takes an id, not a display name; GetIDCList delivers the two together.
    bool SetCurrentIDC(Text id) override { return Meeting().SetISPNet(id) == RESULT_OK; }

    uint64_t RoomDetectToken() override { return GetRoom().DetectToken(); }
    bool RoomGetToken(uint8_t value) override { return GetRoom().GetToken(value); }
    bool RoomReleaseToken() override { return GetRoom().ReleaseToken(); }

    bool RoomSetWebLayout(int layout) override { return GetRoom().SetWebLayout(layout); }
    bool RoomSetFakeUserBaseQuantity(uint32_t quantity) override {
        return GetRoom().SetFakeUserBaseQuantity(quantity);
    }
    uint32_t RoomGetFakeUserBaseQuantity() override { return GetRoom().GetFakeUserBaseQuantity(); }
    bool RoomPushUserQuantity2Web(bool push) override {
        return GetRoom().PushUserQuantity2Web(push);
    }
    bool RoomPushUserList2Web(bool push) override { return GetRoom().PushUserList2Web(push); }
    bool RoomSendPublicMsg(Text text, bool keep) override {
        return GetRoom().SendPublicMsg(text, keep);
    }
    bool RoomCallPhone(Text number) override { return GetRoom().CallPhone(number); }
    bool RoomCancelCallPhone(Text number) override { return GetRoom().CancelCallPhone(number); }

    const KtDocument* DocOpen(Text fileName) override { return Doc().OpenDoc(fileName); }
    // Nothing has to be prepared, so this succeeds without touching the document module. The work
    // starts with the pages in DocTranslateData and closes with DocTranslateEnd.
    bool DocTranslateBegin(uint32_t) override { return true; }
    bool DocTranslateData(uint32_t docId, const KtPage& page) override {
        return Doc().DocTranslataData(docId, page);
    }
    bool DocTranslateEnd(uint32_t docId, bool success) override {
        return Doc().DocTranslateEnd(docId, success);
    }
    // Unlike its neighbours this one goes to the room, which uploads the file; the document module
    // is not asked.
    bool DocRemoteOpen(Text fileName) override { return GetRoom().UploadDocument(fileName); }
    bool DocOpenByName(Text name, bool flag) override { return Doc().OpenDocByName(name, flag); }
    // When the page turn is shared, a key frame is requested before the document module turns the
    // page. A local turn skips that, and so does not create the video module merely to change a
    // page.
    bool DocGotoPage(uint32_t docId, uint32_t pageId, bool syncToOthers) override {
        if (syncToOthers) Video().RequestKeyFrame(false);
        return Doc().GotoPage(docId, pageId, syncToOthers);
    }
    bool DocGotoAnimation(uint32_t docId, uint32_t pageId, int step, bool syncToOthers) override {
        return Doc().GotoAnimation(docId, pageId, step, syncToOthers);
    }
    bool DocSaveToServer(uint32_t docId) override { return Doc().NofityDocSaveOnServer(docId); }
    bool DocClose(uint32_t docId, bool flag) override { return Doc().CloseDoc(docId, flag); }
    // The annotation travels as a non-const reference, so the module may write to the caller's
    // object. Removal takes it const and cannot.
    bool DocAddAnno(uint32_t docId, uint32_t pageId, KtAnnoBase& anno) override {
        return Doc().AddAnno(docId, pageId, anno);
    }
    bool DocRemoveAnno(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno) override {
        return Doc().RemoveAnno(docId, pageId, anno);
    }
    bool DocRemoveAllAnno(uint32_t docId, uint32_t pageId) override {
        return Doc().RemoveAllAnno(docId, pageId);
    }
    const KtDocument* DocGetCurrent() override { return Doc().GetCurrentDoc(); }

    // The three chat calls share SendChat and differ in receiver and kind. Only the private one
    // names a user; the other two both pass EVERYONE, so the kind alone separates panelists from
    // the public.
    bool ChatSendToUser(Text text, Text richText, UserId user) override {
        return Chat().SendChat(text, richText, user, ModuleChat::Kind::Private);
    }
    bool ChatSendToPanelist(Text text, Text richText) override {
        return Chat().SendChat(text, richText, EVERYONE, ModuleChat::Kind::Panelist);
    }
    bool ChatSendToPublic(Text text, Text richText) override {
        return Chat().SendChat(text, richText, EVERYONE, ModuleChat::Kind::Public);
    }

    // Microphone and mute calls go through the module, while speaker switching and volumes go
    // straight to its engine. Code added to the module's own methods therefore does not see the
    // latter.
    bool AudioMicOpen() override { return Audio().MicOpen(); }
    bool AudioMicClose() override { return Audio().MicClose(); }
    bool AudioSpeakerOpen() override { return Audio().GetEngine().StartSpeaker(); }
    bool AudioSpeakerClose() override { return Audio().GetEngine().StopSpeaker(); }
    bool AudioMuteMic(bool mute) override { return Audio().MuteMic(mute); }
    bool AudioIsMicMuted() override { return Audio().IsMicMuted(); }
    bool AudioMuteSpeaker(bool mute) override { return Audio().MuteSpeaker(mute); }
    bool AudioIsSpeakerMuted() override { return Audio().IsSpeakerMuted(); }
    uint16_t AudioGetMicVolume() override { return Audio().GetEngine().GetMicVolume(); }
    bool AudioSetMicVolume(uint16_t volume) override {
        return Audio().GetEngine().SetMicVolume(volume);
    }
    uint16_t AudioGetSpeakerVolume() override { return Audio().GetEngine().GetSpeakerVolume(); }
    bool AudioSetSpeakerVolume(uint16_t volume) override {
        return Audio().GetEngine().SetSpeakerVolume(volume);
    }
    // The engine starts first, and the room is told only after that worked, so a file that cannot
    // be played is never announced. With announce = false the music plays, the room hears nothing
    // of it and musicName is not used. The second text goes to the engine together with the file.
    bool AudioPlayMusic(Text file, Text musicName, bool announce, Text second) override {
        if (!Audio().GetEngine().PlayMusic(file, second)) return false;
        if (announce) GetRoom().PlayMusic(musicName);
        return true;
    }
    // The room is told in every case, also when the music was started without an announcement or
    // when nothing is playing. The result is that of the engine alone.
    bool AudioStopMusic() override {
        GetRoom().StopMusic();
        return Audio().GetEngine().StopMusic();
    }

    bool LodPlay(Text itemId, uint32_t startTime, uint32_t loopCount) override {
        return Lod().PlayLod(itemId, startTime, loopCount);
    }
    bool LodSkip(Text itemId, uint32_t time) override { return Lod().SkipLod(itemId, time); }
    bool LodStop(Text itemId) override { return Lod().StopLod(itemId); }
    bool LodPause(Text itemId) override { return Lod().PauseLod(itemId); }
    bool LodAddItemByUrl(Text name, Text url) override { return Lod().AddLocalItem(name, url); }
    bool LodRemoveItem(Text itemId) override { return Lod().RemoveLodItem(itemId); }
    // The settings come back by value. Changing them has no effect until they are handed to
    // LodSetFeature, so read, modify and set the whole structure to keep the other fields.
    LodMediaSettings LodGetFeature() override { return Lod().GetFeature(); }
    bool LodSetFeature(const LodMediaSettings& settings) override {
        return Lod().SetLodFeature(settings);
    }

    bool VoteAddGroup(const CVoteGroup& group) override { return Vote().AddGroup(group); }
    bool VoteDelGroup(Text id) override { return Vote().DelGroup(id); }
    bool VotePublishGroup(Text id, bool forceAnswer) override {
        return Vote().PublishGroup(id, forceAnswer);
    }
    bool VotePublishResultGroup(Text id) override { return Vote().PublishResultGroup(id); }
    bool VoteSubmit(Text id, const std::vector<CVoteResultItem>& answers) override {
        return Vote().VoteSubmit(id, answers);
    }
    bool VoteDeadlineGroup(Text id) override { return Vote().DeadlineGroup(id); }
    bool VoteAddThirdURL(Text url) override { return Vote().AddThirdURL(url); }
    bool VoteImport(Text xml) override { return Vote().VoteImport(xml); }
    bool VoteExport(std::string& xml) override { return Vote().VoteExport(xml); }
    // Card calls carry no id, unlike the group calls above. Which card a result, a submission or
    // an end belongs to is up to the vote module's own state, so the order of these calls matters.
    bool VoteCardPublish(CardType type, const std::vector<CardItem>& items, int timeout) override {
        return Vote().CardPublish(type, items, timeout);
    }
    bool VoteCardPublishResult(const std::vector<int>& correctItems) override {
        return Vote().CardPublishResult(correctItems);
    }
    bool VoteCardSubmit(const std::vector<int>& chosenItems) override {
        return Vote().CardSubmit(chosenItems);
    }
    bool VoteCardEnd() override { return Vote().CardEnd(); }

    bool VideoOpenCamera() override { return Video().OpenCamera(); }
    bool VideoCloseCamera() override { return Video().CloseCamera(); }
    bool VideoDisplay(UserId user) override { return Video().DisplayVideo(user); }
    bool VideoUndisplay(UserId user) override { return Video().UndisplayVideo(user); }
    bool VideoActive(UserId user, bool active) override { return Video().Active(user, active); }
    bool VideoSetAutoSync(bool on) override { return Video().SetAutoSync(on); }
    // Passes on the module's number unchanged; it is not a bool like the results of the
    // neighbouring calls.
    uint8_t VideoSendParam(UserId user, const VideoParam& param) override {
        return Video().SendVideoParam(user, param);
    }
    bool VideoGetParam(UserId user, VideoParam& param) override {
        return Video().GetVideoParam(user, param);
    }

    bool FtSaveFile(uint32_t handle, Text path) override { return Files().SaveFile(handle, path); }
    bool FtSendFile(Text path) override { return Files().SendFile(path); }
    // Counterpart of FtSaveFile: it ends the saving of the file with this handle and does not
    // concern FtSendFile, which gives out no handle.
    bool FtCancel(uint32_t handle) override { return Files().CancelSave(handle); }
    bool FtRequest(uint32_t handle) override { return Files().RemoveFile(handle); }
    bool FtRequest2(uint32_t handle) override { return Files().RemoveFile(handle); }

    bool AsBegin(bool flag) override { return GetModule<ModuleAs>().AsBegin(flag); }
    bool AsEnd() override { return GetModule<ModuleAs>().AsEnd(); }
    void AsForceKeyFrame() override { GetModule<ModuleAs>().ForceKeyFrame(); }

    bool QaAddQuestion(Text text) override { return Qa().AddQuestion(text); }
    bool QaAddAnswer(Text id, Text text) override { return Qa().AddAnswer(id, text); }
    bool QaPublish(Text id, bool publish) override { return Qa().Publish(id, publish); }
    bool QaPush2Panelist(Text id) override { return Qa().Push2Panelist(id); }
    bool QaAssign2Panelist(Text id, UserId user) override { return Qa().Assign2Panelist(id, user); }
    bool QaSetReplyByVoice(Text id, bool byVoice) override {
        return Qa().SetReplyByVoice(id, byVoice);
    }
    bool QaNowReplyingByVoice(Text id, bool replying) override {
        return Qa().NowReplyingByVoice(id, replying);
    }
    bool QaNowReplyingByText(Text id, uint32_t duration) override {
        return Qa().NowReplyingByText(id, duration);
    }
    // Three bools in a row: a swapped pair still compiles, so keep this order in step with
    // ModuleQa::SetState.
    bool QaSetState(bool autoPush, bool autoPublish, bool enabled) override {
        return Qa().SetState(autoPush, autoPublish, enabled);
    }

    const UserInfo* GetUser(UserId user) override { return GetUserTable().FindUser(user); }
    // A reference to the room's own table and not a snapshot, so its content follows the room. It
    // must not be kept beyond the routine, which owns the room.
    const UserMgr& GetUserTable() override { return GetRoom().GetUsers(); }
    bool LoadPrivilege(Text xml) override { return GetRoom().GetPrivileges().Load(xml); }

    // The three lottery calls are one broadcast with different commands. Only End carries winners;
    // the other two rely on the default of that argument.
    bool LotteryBegin() override {
        return GetModule<ModuleBC>().SendLottery(LotteryCommand::Begin);
    }
    bool LotteryEnd(Text winners) override {
        return GetModule<ModuleBC>().SendLottery(LotteryCommand::End, winners);
    }
    bool LotteryCancel() override {
        return GetModule<ModuleBC>().SendLottery(LotteryCommand::Cancel);
    }

    std::string HongbaoCreate(uint32_t sum, uint32_t count, uint32_t timeLimit, bool type,
                              Text comment) override {
        std::string id;
        // The lambda captures the arguments and id by reference, and id is read right after the
        // call. AskHongbao must therefore run it before returning and must not store it for later.
        const bool sent = GetRoom().AskHongbao([&](IHongBao& service) {
            return service.CreateHongbao(sum, count, timeLimit, type, comment, id);
        });
        // The id counts only if the request was sent. Otherwise whatever the service wrote into it
        // is dropped.
        return sent ? id : "";
    }
    std::string HongbaoCreateForUser(uint32_t sum, uint32_t timeLimit, UserId receiver,
                                     Text receiverName, Text comment) override {
        std::string id;
        const bool sent = GetRoom().AskHongbao([&](IHongBao& service) {
            return service.CreateHongbaoToUser(sum, timeLimit, receiver, receiverName, comment, id);
        });
        return sent ? id : "";
    }
    bool HongbaoGrab(Text id) override {
        return GetRoom().AskHongbao([&](IHongBao& service) { return service.GrabHongbao(id); });
    }
    bool HongbaoQueryGrabLog(Text id) override {
        return GetRoom().AskHongbao(
            [&](IHongBao& service) { return service.QueryHongbaoGrabLog(id); });
    }
    // A query without arguments needs no lambda: the member pointer is called on the service
    // itself. The result tells whether the request succeeded and carries no list or balance.
    bool HongbaoQueryList() override { return GetRoom().AskHongbao(&IHongBao::QueryHongbaoList); }
    bool HongbaoQuerySelfGrabList() override {
        return GetRoom().AskHongbao(&IHongBao::QuerySelfGrabList);
    }
    bool HongbaoQueryBalance() override { return GetRoom().AskHongbao(&IHongBao::QueryBalance); }

private:
    // GetRoom asserts the main thread, so everything that goes through Meeting or Control inherits
    // that rule.
    IMeeting& Meeting() { return GetRoom().GetMeeting(); }
    bool Control(ControlOp op, UserId user) { return GetRoom().ControlUser(op, user); }

    // Each accessor looks its module up anew and makes it if needed. Do not store the reference:
    // the modules end in DestroyModules, before the rest of the routine.
    ModuleAudio& Audio() { return GetModule<ModuleAudio>(); }
    ModuleChat& Chat() { return GetModule<ModuleChat>(); }
    ModuleDoc& Doc() { return GetModule<ModuleDoc>(); }
    ModuleFt& Files() { return GetModule<ModuleFt>(); }
    ModuleLod& Lod() { return GetModule<ModuleLod>(); }
    ModuleQa& Qa() { return GetModule<ModuleQa>(); }
    ModuleVideo& Video() { return GetModule<ModuleVideo>(); }
    ModuleVote& Vote() { return GetModule<ModuleVote>(); }
};

} // namespace

RoutinePtr CreateRoutine(RoutineEngines engines) {
    // Tested before anything is built, since the routine's parts need the thread manager for their
    // timers. On failure the engines, taken by value, go with the parameter, and the caller must
    // expect null.
    if (!CThreadManager::Instance()) return nullptr;
    return RoutinePtr(new KtRoutineImpl(std::move(engines)));
}
