/*
 * Follows the video channels of the class, which are meeting resources, and ties them to the
 * engine, the camera and the sink. Registration sends the known resources through
 * DoUpdateResource, the path of later updates too, to WhenNewVideo and WhenLostVideo, which keep
 * sources_ in step. A user's record may come later than his video, so unannounced_ and
 * pendingDisplay_ hold notices back until OnUserRecordArrived. Commands of other participants
 * enter through OnData and can change the active user or my own encoding. Losing the registration
 * empties these stores, but remembers that the camera was on.
 */
#include "kit/room/video/ModuleVideo.h"

#include <cstring>

#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/room/config/Config.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

// For example, 15 frames at 640 x 480 are 0x0F2801E0: 0x0F, then 0x280, then 0x1E0.
constexpr uint16_t limitsResource = 1; // frame rate, width and height in 8, 12 and 12 bits
constexpr uint16_t activeResource = 15;
constexpr uint16_t syncResource = 20; // a byte for on or off, then the channels
constexpr UserId activeResourceOwner{0xFFFFFFFF};

/// The user whose video has this resource as its channel.
std::optional<UserId> senderOf(const MeetingResource& resource) {
    // The description decides, not the type. Played media count as LOD_USER whoever owns the
    // resource; a description that fits neither form is no video and gets passed over.
    if (resource.description == "V_LIVE_ON_DEMAND") return LOD_USER;
    if (resource.description.starts_with("VIDEO_")) return resource.owner;
    return std::nullopt;
}

} // namespace

void ModuleVideo::SetFeature(const ConferenceSettings& settings) {
    feature_ = settings.video;
    // Does nothing while there is no engine, which is why OnRegisterConfirm sets it again from
    // feature_.
    engine_.SetAutoAdjust(feature_.autoFps != 0);
}

void ModuleVideo::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                    IFileBlock* fileBlock) {
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    logInfo("ModuleVideo::OnRegisterConfirm, isReady = ", IsReady(),
            ", server failover = ", IsFailover(), " this=", this);
    if (IsReady()) {
        // Taken and cleared in one step, so one wish opens the camera once. When the registration
        // fails, the wish stays for the next one.
        const bool open = std::exchange(openAfterRegister_, false);
        if (!engine_.InitEngine(routine_.Me().id))
            logError("ModuleVideo::OnRegisterConfirm: m_video.InitEngine this=", this);
        // These settings must follow InitEngine: without an engine the setters drop their values
        // silently.
        engine_.SetAutoAdjust(feature_.autoFps != 0);
        if (!logo_.empty()) engine_.SetLogo(logo_);
        engine_.SetSrcId(GetMyNodeId());

        // WhenNewVideo removes a channel of mine that nobody here has asked for. After an
        // interruption my channel may be among the resources below, and Resuming lets it through.
        request_ = cameraInterrupted_ ? Request::Resuming : Request::None;
        cameraInterrupted_ = false;
        // The sync resource names channels, so it comes after them.
        for (const MeetingResource& resource : std::vector(GetResources().GetAll()))
            if (resource.type != syncResource) DoUpdateResource({UpdateAction::Add, resource});
        // Still Resuming means that the resources didn't settle it. The permission ends here, so
        // that a channel made later in my name isn't taken for the resumed one.
        if (request_ == Request::Resuming) request_ = Request::None;
        WhenVideoSyncChanged();
        ShareLimits();
        // Comes last, when the engine, the known channels and the limits are in place.
        if (open) {
            logInfo("ModuleVideo::OnRegisterConfirm, auto open camera this=", this);
            OpenCamera();
        }
    }
    // Outside the condition, so the sink learns of a failed registration as well.
    routine_.Sink<IVideoEvent>()->OnVideoJoinConfirm(IsReady());
}

// The first to arrive sets the limits for the class from his own configuration. Whoever finds them
// already set takes them over into his.
void ModuleVideo::ShareLimits() {
    ConferenceSettings::Video& video = routine_.GetConfig().settings.video;
    if (const std::optional<uint32_t> limits = GetResources().GetValue(limitsResource)) {
        video.maxFps = *limits >> 24;
        video.maxWidth = *limits >> 12 & 0xFFF;
        video.maxHeight = *limits & 0xFFF;
        return;
    }
    MeetingResource limits;
    limits.type = limitsResource;
    limits.value = uint32_t{video.maxFps} << 24 | uint32_t{video.maxWidth} << 12 | video.maxHeight;
    // Kept locally only when the meeting has accepted the update, so that GetValue doesn't find
    // limits that the others never got.
    if (routine_.GetRoom().GetMeeting().UpdateResource({{UpdateAction::Add, limits}}) == RESULT_OK)
        GetResources().Add(limits);
}

void ModuleVideo::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    sources_.Clear();
    unannounced_.clear();
    pendingDisplay_.clear();
    request_ = Request::None;
    activeUser_ = {};
    // With no channel of my own the camera was off, and there is nothing to resume.
    if (myChannel_ == 0) return;
    // Read by the next OnRegisterConfirm, which then lets my channel start the camera again.
    cameraInterrupted_ = true;
    StopCamera();
    routine_.Sink<IVideoEvent>()->OnVideoUserQuit(routine_.Me().id);
}

void ModuleVideo::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    // The base class goes first, because WhenVideoSyncChanged reads the stored resource and not
    // the update.
    ModuleBase::OnUpdateResource(updates);
    for (const MeetingResourceUpdate& update : updates) DoUpdateResource(update);
}

void ModuleVideo::DoUpdateResource(const MeetingResourceUpdate& update) {
    const auto& [action, resource] = update;
    logInfo("ModuleVideo::DoUpdateResource: action=", action, ", type=", resource.type,
            " , chan id=", resource.value, ", owner id=", resource.owner,
            ", desc=", resource.description, " this=", this);
    // Must come before the session check and the sender: this resource belongs to no single video,
    // and its text is fetched from the store.
    if (resource.type == syncResource) return WhenVideoSyncChanged();
    const std::optional<UserId> sender = senderOf(resource);
    if (!sender || !HasSession()) return;
    if (action == UpdateAction::Add) WhenNewVideo(*sender, resource.value);
    if (action == UpdateAction::Remove) WhenLostVideo(*sender, resource.value);
}

// Played media have no entry in the user table, so a record with the media role is made up for
// them. The result is a copy, since that record lives only in this call.
std::optional<UserInfo> ModuleVideo::RecordOf(UserId user) const {
    UserInfo media;
    media.id = LOD_USER;
    media.role = ROLE_MEDIA;
    const UserInfo* record = user == LOD_USER ? &media : routine_.GetUser(user);
    return record ? std::optional(*record) : std::nullopt;
}

void ModuleVideo::WhenNewVideo(UserId user, uint32_t channel) {
    logInfo("ModuleVideo::WhenNewVideo, user id: ", user, ", chan id: ", channel,
            ", active id: ", GetResources().GetNumber(activeResource), " this=", this);
    // Anybody can make a channel in my name: that must not switch my camera on.
    if (user == routine_.Me().id && request_ == Request::None) {
        RemoveChannel(channel);
        return;
    }
    // Entered before the sink is told: if it answers OnVideoUserJoin by calling DisplayVideo, that
    // has to find the channel.
    sources_.AddVideo(user, channel);
    // My own video is announced only when the camera has started.
    if (user == routine_.Me().id && !StartCamera(channel)) return;
    if (const auto record = RecordOf(user))
        return routine_.Sink<IVideoEvent>()->OnVideoUserJoin(*record);
    // Without a record there is nothing to announce yet. OnUserRecordArrived makes up for it,
    // once, however often the channel was added.
    unannounced_.insert(user);
}

void ModuleVideo::WhenLostVideo(UserId user, uint32_t channel) {
    logInfo("ModuleVideo::WhenLostVideo, user id: ", user, ", chan id: ", channel, " this=", this);
    // The resource may no longer name an owner who has left.
    if (const UserId known = sources_.GetUserIdByChanId(channel); known != UserId{}) user = known;
    LeaveChannel(channel);
    sources_.RemoveVideo(user);
    // A record that arrives from now on must not announce a video that is gone.
    unannounced_.erase(user);
    pendingDisplay_.erase(user);
    engine_.StopRender(user);
    // Compares channels, not users: with my camera on channel 12, the loss of a channel 15 in my
    // name leaves it running.
    if (channel == myChannel_) StopCamera();
    routine_.Sink<IVideoEvent>()->OnVideoUserQuit(user);
}

// Sends what was held back for want of the record. The join goes before the display, so the sink
// knows of the video before it hears that it is shown.
void ModuleVideo::OnUserRecordArrived(const UserInfo& user) {
    const bool displayed = pendingDisplay_.erase(user.id);
    if (unannounced_.erase(user.id)) routine_.Sink<IVideoEvent>()->OnVideoUserJoin(user);
    if (displayed) routine_.Sink<IVideoEvent>()->OnVideoDisplay(user);
}

bool ModuleVideo::DisplayVideo(UserId user) {
    logInfo("ModuleVideo::DisplayVideo, id: ", user, " this=", this);
    if (user != routine_.Me().id) {
        const uint32_t channel = sources_.GetChanIdByUserId(user);
        if (channel == 0) {
            logError("ModuleVideo::DisplayVideo err, can not find chan id wiht user id: ", user,
                     " this=", this);
            return false;
        }
        if (!JoinChannel(channel)) {
            logError("ModuleVideo::DisplayVideo, SubscribeVideo err, dwChanID=", channel,
                     " this=", this);
            return false;
        }
        // SetAutoSync later collects the channels to be shared by this mark.
        sources_.SetSubcribeInfo(user, true);
    }
    // The renderer is bound before the sink hears of the display, also when that notice has to
    // wait for the record.
    engine_.StartRender(user);
    if (const auto record = RecordOf(user)) {
        routine_.Sink<IVideoEvent>()->OnVideoDisplay(*record);
    } else {
        pendingDisplay_.insert(user);
    }
    return true;
}

// Carries on when the channel is unknown or can't be left, so that the renderer and a waiting
// notice go in any case. The subscription mark is cleared only when the channel was left.
bool ModuleVideo::UndisplayVideo(UserId user) {
    logInfo("ModuleVideo::UndisplayVideo, user id: ", user, " this=", this);
    if (user != routine_.Me().id) {
        const uint32_t channel = sources_.GetChanIdByUserId(user);
        if (channel == 0) {
            logWarn("ModuleVideo::UndisplayVideo, can not find video chan this=", this);
        } else if (LeaveChannel(channel)) {
            sources_.SetSubcribeInfo(user, false);
        }
    }
    pendingDisplay_.erase(user);
    engine_.StopRender(user);
    routine_.Sink<IVideoEvent>()->OnVideoUndisplay(user);
    return true;
}

// A nonzero result of Encode is returned as the error, and nothing is sent.
template <class Message>
int ModuleVideo::SendCommand(const Message& message) {
    CDataPackage package;
    if (const int result = CVmAvModulePduBase::Encode(message, package)) return result;
    return SendData(GetDefaultChannel(), SendFlags::Command, package.FlattenPackage(), true);
}

bool ModuleVideo::Active(UserId user, bool active) {
    logInfo("ModuleVideo::Active, userid: ", user, ", active: ", active, " this=", this);
    const uint32_t channel = sources_.GetChanIdByUserId(user);
    if (channel == 0) {
        logWarn("ModuleVideo::Active, can not find video chan this=", this);
        return false;
    }
    SendCommand(CVmAvModuleAvActiveNotify_rqst{channel, active, 1});
    SendCommand(CVmAvModuleAvActiveNotify_rqst{channel, active, 0});
    // Leaves the active user, or 0, in the class. WhenActiveChange falls back on it when a notice
    // names a channel that isn't in sources_.
    GetResources().SetNumber(activeResource, active ? toNumber(user) : 0, activeResourceOwner);
    // Switching off doesn't clear activeUser_: the notice for it would then no longer match in
    // WhenActiveChange, and the sink wouldn't be told.
    if (active) activeUser_ = user;
    return true;
}

void ModuleVideo::WhenActiveChange(uint32_t channel, bool active) {
    logInfo("ModuleVideo::WhenActiveChange, chan id: ", channel, ", active: ", active,
            " this=", this);
    if (channel == 0) return;
    UserId user = sources_.GetUserIdByChanId(channel);
    // A latecomer is told again what was said once: the user may have another channel by now.
    if (user == UserId{}) user = UserId{GetResources().GetNumber(activeResource)};
    // Notices can overlap. When A was active and B has taken over, a late switching off of A must
    // not clear B.
    if (!active && user != activeUser_) return;
    activeUser_ = active ? user : UserId{};
    // Viewers who turn to my video now can't start decoding before a key frame.
    if (activeUser_ == routine_.Me().id) RequestKeyFrame(false);
    // The sink gets a copy, which stays whole even if its handler changes the user table.
    if (const UserInfo* record = routine_.GetUser(user))
        routine_.Sink<IVideoEvent>()->OnVideoActive(UserInfo(*record), active);
}

// Writes one byte for the state, then four for each subscribed channel: on with two channels is 9
// bytes, off is 1. The channels are in the byte order of the machine, and WhenVideoSyncChanged
// reads them back the same way.
bool ModuleVideo::SetAutoSync(bool on) {
    std::string value(1, on);
    for (const UserId user : on ? sources_.GetSubscribeVideo() : std::vector<UserId>()) {
        const uint32_t channel = sources_.GetChanIdByUserId(user);
        value.append(reinterpret_cast<const char*>(&channel), sizeof channel);
    }
    if (reportedSync_) reportedSync_ = on; // my own change is no news to me
    return GetResources().SetText(syncResource, value);
}

void ModuleVideo::WhenVideoSyncChanged() {
    const std::string value = GetResources().GetText(syncResource);
    // Nobody has set the resource yet, which is not the same as off.
    if (value.empty()) return;
    const bool on = value[0] != 0;
    logInfo("ModuleVideo::WhenVideoSyncChanged, m_bVideoAutoSync: ", on, " this=", this);
    // Only a switch between on and off is news. A changed list of channels under the same state is
    // not passed on.
    if (on == reportedSync_) return;
    reportedSync_ = on;

    std::vector<UserId> users;
    uint32_t channel = 0;
    // Starts behind the state byte, where the channels aren't aligned, hence memcpy. A cut-off
    // tail is ignored: of 7 bytes, 1 to 4 are read and the last two left. When off, no channel is
    // read.
    for (size_t at = 1; on && at + sizeof channel <= value.size(); at += sizeof channel) {
        std::memcpy(&channel, &value[at], sizeof channel);
        // Channels that have no sender here are left out of the list.
        if (const UserId user = sources_.GetUserIdByChanId(channel); user != UserId{})
            users.push_back(user);
    }
    // Displays that were waiting for a record are no longer announced once the shared list takes
    // over.
    if (on) pendingDisplay_.clear();
    routine_.Sink<IVideoEvent>()->OnVideoSyncChanged(on, users);
}

uint8_t ModuleVideo::SendVideoParam(UserId user, const VideoParam& param) {
    // The frame rate has the low 8 bits and the level those above: level 2 with 15 frames is
    // 0x20F. OnForcedParam takes it apart again.
    const uint32_t packed = static_cast<uint32_t>(param.sendLevel) << 8 | (param.frameRate & 0xFF);
    return static_cast<uint8_t>(SendCommand(CVmAvModuleVideoParamForce{
        sources_.GetChanIdByUserId(user), static_cast<uint16_t>(param.width),
        static_cast<uint16_t>(param.height), packed}));
}

void ModuleVideo::OnForcedParam(const CVmAvModuleVideoParamForce& forced) {
    const VideoParam param{forced.width, forced.height, static_cast<int>(forced.packed & 0xFF),
                           static_cast<int>(forced.packed >> 8)};
    const auto within = [](int value, int most) { return value >= 1 && value <= most; };
    // Video coding commonly stores colour at half the width and height, so odd sizes don't fit.
    const bool codable = param.width % 2 == 0 && param.height % 2 == 0;
    const UserId me = routine_.Me().id;
    // The message names a channel, which must be mine: what others send isn't set here. Values out
    // of range are dropped without an answer.
    if (sources_.GetUserIdByChanId(forced.channelId) == me && codable &&
        within(param.width, 1920) && within(param.height, 1080) && within(param.frameRate, 60))
        engine_.SetVideoParam(me, param);
}

void ModuleVideo::OnData(SendFlags flags, UserId sender, std::string_view bytes) {
    if (kindOf(flags) == SendFlags::Command) return OnCommand(sender, bytes);
    // Played media arrive without a listed sender. They are given LOD_USER, the id under which
    // DisplayVideo binds their renderer.
    const bool isMedia = sender == UserId{} || sender == UNLISTED_USER;
    engine_.OnRecvVideoData(flags, isMedia ? LOD_USER : sender, bytes);
}

void ModuleVideo::OnCommand(UserId sender, std::string_view bytes) {
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    CVmAvModulePduBase pdu;
    if (CVmAvModulePduBase::DecodePdu(package, pdu) != RESULT_OK || pdu.As<CVmAvModulePduEmpty>())
        return logError("Video.ModuleImpl.OnReceiveData: Error to create pdu ! this=", this);

    // Both answers are taken before the dispatch, so they describe the state in which the command
    // arrived, even if its handler changes the active user.
    const bool mineIsActive = activeUser_ == routine_.Me().id;
    const bool hasSay = routine_.GetUserTable().HasSay(sender);
    const auto follow = [&](const auto& notice) {
        if (hasSay) WhenActiveChange(notice.channelId, notice.active);
    };
    pdu.Dispatch(
        [&](const CVmAvModulePduAvBroadNotify& notice) {
            if (notice.broadcasting && mineIsActive) RequestKeyFrame(true);
        },
        [&](const CVmAvModulePduAvRecordNotify& notice) {
            if (notice.recording && mineIsActive) RequestKeyFrame(false);
        },
        [&](const CVmAvModuleAvActiveNotify& notice) { follow(notice); },
        [&](const CVmAvModuleAvActiveNotify_appsvr& notice) { follow(notice); },
        [&](const CVmAvModuleForceKeyFrame&) { RequestKeyFrame(false); },
        [&](const CVmAvModuleVideoParamForce& forced) {
            if (hasSay) OnForcedParam(forced);
        });
}
