/*
 * Keeps the list of playable items and the state of the one that plays. An order for another
 * participant's local item is sent to the room as a command, and other orders go to client_, which
 * talks to the server. Item state changes when the server's confirmations come back through OnData
 * and client_ into the sink methods, not when an order is given. The items that the site offers
 * follow the settings and are published as resources once the module is registered.
 */
#include "kit/room/lod/ModuleLod.h"

#include <algorithm>

#include "kit/room/config/ConferenceSettings.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

namespace {

constexpr uint16_t playingResource = 16;
constexpr uint16_t itemResource = 33;

MeetingResourceUpdate itemUpdate(UpdateAction action, const std::string& id) {
    return {action, {.type = itemResource, .description = {}, .text = id}};
}

} // namespace

// Rebuilds the offered ids from the sources whose codec matches the audio codec. Before
// registration they are just stored, and OnRegisterConfirm publishes them.
void ModuleLod::SetFeature(const ConferenceSettings& settings) {
    sourceIds_.clear();
    const auto take = [&](const auto& sources) {
        for (const auto& source : sources)
            if (source.codecType == settings.audio.codec) sourceIds_.push_back(makeLodId(source));
    };
    take(settings.lod.sources);
    take(settings.lod.relays);
    if (IsReady()) UpdateLodResource();
}

void ModuleLod::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                  IFileBlock* fileBlock) {
    // Comes first, because it sets the registration state and loads the resources that are looked
    // up below.
    ModuleBase::OnRegisterConfirm(result, resources, fileBlock);
    if (IsReady()) {
        // Created when missing and otherwise left alone, so that someone who joins during playback
        // doesn't reset it to 0.
        if (!GetResources().Find(playingResource)) GetResources().SetValue(playingResource, 0);
        UpdateLodResource();
    }
    routine_.Sink<ILodEvent>()->OnLodReady(IsReady());
}

void ModuleLod::OnUnRegister(int reason) {
    ModuleBase::OnUnRegister(reason);
    // StartLiveOnDemand sends nothing for an id that the client still holds as playing, so without
    // this stop the replay in ExceptionRollback would have no effect. A paused item is not marked,
    // and current_ stays set for the replay.
    if (current_ && !paused_) {
        StopLod(current_->id, current_->position); // sends nothing, but the client forgets it
        interrupted_ = true;
    }
    playState_ = PlayState::Stopped;
    // Walks a copy, since the sink may change the list from inside the call. The items stay in
    // items_, where UpdateLodResource finds them after a rejoin.
    for (const Item& item : std::vector(items_))
        if (item->type != LOD_LOCAL) routine_.Sink<ILodEvent>()->OnLodResourceRemove(item->id);
}

void ModuleLod::OnNewClass() {
    // Nothing of the last class may be resumed in the new one. The items themselves stay.
    current_ = nullptr;
    paused_ = interrupted_ = false;
}

void ModuleLod::UpdateLodResource() {
    std::vector<MeetingResourceUpdate> offered;
    for (const std::string& id : sourceIds_) {
        if (!FindExactly(id)) AddLodItem(id);
        offered.push_back(itemUpdate(UpdateAction::Add, id));
    }
    UpdateResource(offered);

    // DeleteItem erases from items_, so the loop runs over a copy, which also keeps each item
    // alive until the sink has heard of it. Local items don't come from the settings and are
    // passed over.
    for (const Item& item : std::vector(items_)) {
        if (item->type == LOD_LOCAL || std::ranges::count(sourceIds_, item->id) > 0) continue;
        UpdateResource({itemUpdate(UpdateAction::Remove, item->id)});
        DeleteItem(item);
        routine_.Sink<ILodEvent>()->OnLodResourceRemove(item->id);
    }
}

// Doesn't look for duplicates: callers search for the id first.
ModuleLod::Item ModuleLod::AddLodItem(const std::string& id) {
    const LodId parsed = ParseLodId(id);
    return items_.emplace_back(std::make_shared<LodItem>(LodItem{parsed.type, id, parsed.name}));
}

// Needs a pointer of the caller's own, not a reference into items_, because item is read again
// after the erase.
void ModuleLod::DeleteItem(const Item& item) {
    std::erase(items_, item);
    if (current_ == item) current_ = nullptr;
}

ModuleLod::Item ModuleLod::FindExactly(const std::string& id) const {
    const auto found = std::ranges::find(items_, id, &LodItem::id);
    return found == items_.end() ? nullptr : *found;
}

ModuleLod::Item ModuleLod::FindItem(const std::string& idOrUrl) const {
    // The whole id wins over a url. Relay ids parse to an empty url, so without the check for
    // empty an empty argument would find the first relay.
    if (Item item = FindExactly(idOrUrl); item || idOrUrl.empty()) return item;
    for (const Item& item : items_)
        if (ParseLodId(item->id).url == idOrUrl) return item;
    return nullptr;
}

ModuleLod::Item ModuleLod::Current(const std::string& id) const {
    return current_ && current_->id == id ? current_ : nullptr;
}

bool ModuleLod::IsOthersLocal(const std::string& id) const {
    const LodId parsed = ParseLodId(id);
    return parsed.type == LOD_LOCAL && parsed.owner != routine_.Me().id;
}

bool ModuleLod::AddLocalItem(const std::string& name, const std::string& url) {
    const std::string id = makeLodId(routine_.Me().id, name, url);
    if (FindExactly(id)) return false;
    const Item item = AddLodItem(id);
    // A "*" in the url shifts the split: name "a" with url "x*y" parses as "a*x". The given name
    // is put back.
    item->name = name;
    routine_.Sink<ILodEvent>()->OnLodResourceAdd(*item);
    return true;
}

bool ModuleLod::RemoveLodItem(const std::string& id) {
    const Item item = FindItem(id);
    // An unknown item counts as removed.
    if (!item) return true;
    DeleteItem(item);
    routine_.Sink<ILodEvent>()->OnLodResourceRemove(item->id);
    return true;
}

bool ModuleLod::SetLodFeature(const LodMediaSettings& settings) {
    if (settings.width > 0) media_.width = settings.width;
    if (settings.height > 0) media_.height = settings.height;
    if (settings.fps > 0) media_.fps = settings.fps;
    media_.mediaFlag = settings.mediaFlag;
    return true;
}

bool ModuleLod::PlayLod(const std::string& id, uint32_t startTime, uint32_t loopCount) {
    const Item item = FindItem(id);
    if (!item) return false;
    item->loopCount = loopCount;
    // A paused item of mine or of the server goes on from its stored position: paused at 30000, it
    // starts there whatever startTime says. A full stop stores 0, so the next play starts at the
    // beginning.
    const uint32_t time = IsOthersLocal(item->id) ? startTime : item->position;
    return Order({LodCommand::Code::Play, item->id, time, loopCount});
}

bool ModuleLod::SkipLod(const std::string& id, uint32_t time) {
    return Current(id) && Order({LodCommand::Code::Skip, id, time, current_->loopCount});
}

bool ModuleLod::PauseLod(const std::string& id) {
    // A pause is a stop that carries the position, and the confirmation tells them apart by it. At
    // position 0 a pause therefore ends as a stop.
    return Current(id) && StopLod(id, current_->position);
}

bool ModuleLod::StopLod(const std::string& id, uint32_t played) {
    return Current(id) && Order({LodCommand::Code::Stop, id, played, current_->loopCount});
}

// A local item is played by the one who has it.
bool ModuleLod::Order(const LodCommand& command) {
    // The command goes to everyone, and OnCommand drops it on machines that don't own the item.
    // True then means that it was sent, not that the owner plays.
    return IsOthersLocal(command.itemId) ? IsReady() && SendToAll(command) : Carry(command);
}

bool ModuleLod::Carry(const LodCommand& command) {
    const auto& [code, id, time, loopCount] = command;
    const bool local = ParseLodId(id).type == LOD_LOCAL;
    switch (code) {
        case LodCommand::Code::Play:
            return client_.StartLiveOnDemand(id, time, local, loopCount) == RESULT_OK;
        case LodCommand::Code::Stop:
            return client_.StopLiveOnDemand(id, time, local) == RESULT_OK;
        case LodCommand::Code::Skip:
            return client_.SkipLiveOnDemand(id, time, local) == RESULT_OK;
        default:
            return false;
    }
}

void ModuleLod::OnData(SendFlags, UserId sender, std::string_view bytes) {
    const UserMgr& users = routine_.GetUserTable();
    const bool isCommand = decodeModulePdu<LodPdu>(bytes).Dispatch([&](const LodCommand& command) {
        // A command from a sender without a say ends here too, since isCommand tells what the
        // message was and not whether it was carried out. It never reaches client_.
        if (users.HasSay(sender, ParseLodId(command.itemId).owner)) OnCommand(command);
    });
    if (!isCommand && users.HasSay(sender)) client_.ReceivedData(bytes);
}

void ModuleLod::OnCommand(const LodCommand& command) {
    if (command.code == LodCommand::Code::PlayFailed)
        return routine_.Sink<ILodEvent>()->OnLodPlayFailed(command.itemId);

    // An id names a path on this machine: only those that I have offered are taken.
    const Item item = FindExactly(command.itemId);
    if (!item || item->type != LOD_LOCAL || IsOthersLocal(item->id)) return;
    // A play is ignored while something plays here; stop and skip still pass.
    if (command.code != LodCommand::Code::Play || playState_ != PlayState::Playing) Carry(command);
}

int ModuleLod::SendLiveOnDemandData(const CDataPackage& package, SendFlags flags) {
    // A failure must not be RESULT_OK, or StartLiveOnDemand would take the unsent file for
    // playing.
    return SendToGroup(flags, package.FlattenPackage()) ? RESULT_OK : -1;
}

void ModuleLod::OnStartLiveOnDemandConfirm(int result, const std::string& url, uint32_t total,
                                           uint32_t loopCount, uint32_t start) {
    if (result != 0) return routine_.Sink<ILodEvent>()->OnLodPlayFailed(url);
    if (routine_.Me().HasRole(ROLE_ORGANIZER)) GetResources().SetValue(playingResource, 1);
    current_ = FindItem(url);
    // Another's local item is unknown here until it plays, so it is added on the spot. Other
    // unknown ids are not, and then nothing becomes current.
    if (!current_ && IsOthersLocal(url)) current_ = AddLodItem(url);
    const Item item = current_;
    if (!item) return;

    item->totalTimeStamp = total;
    item->position = start;
    item->loopCount = loopCount;
    paused_ = false;
    playState_ = PlayState::Playing;
    routine_.Sink<ILodEvent>()->OnLodPlay(*item);
}

void ModuleLod::OnStopLiveOnDemandConfirm(int, const std::string& url, uint32_t played,
                                          uint32_t total) {
    if (url.empty()) return ExceptionRollback();
    GetResources().SetValue(playingResource, 0);
    // With an item current, a stop for a different one is ignored. With none, the answer goes on,
    // so that a newcomer learns of a paused item.
    if (current_ && current_->id != url) return;

    Item item = FindItem(url);
    // A confirmation can't add a local item of mine, whose id names a path on this machine.
    const bool mine = ParseLodId(url).type == LOD_LOCAL && !IsOthersLocal(url);
    if (!item && mine) return;
    if (!item) item = AddLodItem(url);
    item->totalTimeStamp = total;
    item->position = played;
    // The time played decides: 0 is a stop, 30000 a pause at 30 seconds. A paused item stays
    // current, so that it can still be stopped or skipped.
    paused_ = played != 0;
    playState_ = paused_ ? PlayState::Paused : PlayState::Stopped;
    current_ = paused_ ? item : nullptr;
    if (paused_) return routine_.Sink<ILodEvent>()->OnLodPause(*item);
    // Another's local item is listed just while it is played or paused. The local pointer keeps it
    // alive for the sink call.
    if (IsOthersLocal(item->id)) DeleteItem(item);
    routine_.Sink<ILodEvent>()->OnLodStop(*item);
}

// Plays an interrupted item on, when the server tells me after a rejoin that it plays nothing.
void ModuleLod::ExceptionRollback() {
    logWarn("ModuleLod::ExceptionRollback: m_bException=", interrupted_,
            ", m_pCurItem=", current_.get(), " this=", this);
    if (!routine_.Me().HasRole(ROLE_STAFF) || !interrupted_ || !current_) return;
    // Cleared before the play, so that a second empty confirmation doesn't start the item again.
    interrupted_ = false;
    PlayLod(current_->id, current_->position, current_->loopCount);
}

void ModuleLod::OnSkipLiveOnDemandConfirm(int, const std::string& url, uint32_t time) {
    const Item item = Current(url);
    if (!item) return;
    item->position = time;
    paused_ = false;
    routine_.Sink<ILodEvent>()->OnLodSkip(*item);
}

void ModuleLod::OnFileInit(int result, const std::string& url, uint32_t) {
    // The answer carries a bare url, which FindItem matches against the url part of the ids.
    if (const Item item = FindItem(url); item && result == 0)
        routine_.Sink<ILodEvent>()->OnLodResourceAdd(*item);
}

void ModuleLod::OnLiveOnDemandStatus(const std::string& url, uint32_t position) {
    const Item item = Current(url);
    if (!item) return;
    // This position is what PauseLod sends and where an interrupted item goes on.
    item->position = position;
    routine_.Sink<ILodEvent>()->OnLodPosition(*item);
}
