/*
 * Ties a room module to its meeting session, from registration to release. Init registers the
 * module, OnRegisterConfirm makes it ready and loads its resources, and DropSession undoes both on
 * unregistering, on a new Init and on destruction. In between, incoming data is handed to the
 * derived class through OnData, while sends, resource updates and file block calls are passed to
 * the session. Without a session or file block those calls report failure instead of crashing.
 */
#include "kit/room/module/ModuleBase.h"

#include "kit/base/thread/CThreadManager.h"

namespace {

constexpr std::string_view defaultChannelName = "GEN_SESS_DEF_CHANN_A";

} // namespace

ModuleBase::ModuleBase(RoutineCore& routine, IFileBlockSink* fileSink)
    : routine_(routine),
      fileSink_(fileSink),
      mainThread_(CThreadManager::Instance()->GetMainThread()),
      resources_([this](const std::vector<MeetingResourceUpdate>& updates) {
          // Until registration is confirmed, changes made through the resource table are answered
          // with a failure and don't reach the session.
          return IsReady() ? session_->UpdateResource(updates) : RESULT_FAILURE;
      }) {}

ModuleBase::~ModuleBase() { DropSession(); }

bool ModuleBase::Init(IMeetingSession* session) {
    if (!session) return false;
    // Held before DropSession, because the argument may be the very session that is about to be
    // released. It also keeps the session alive if a callback during Register drops it.
    const CSmartPointerT<IMeetingSession> held = session;
    DropSession();
    // Set before Register, so that a callback from inside it finds the session in place. A true
    // result means that the request was taken; readiness comes with OnRegisterConfirm.
    session_ = held;
    const int result = held->Register(this, fileSink_);
    logInfo("ModuleBase::Init: pSession=", session, ", result=", result, " this=", this);
    return result == RESULT_OK;
}

UserId ModuleBase::FindUser(NodeId node) const {
    return session_ ? session_->FindUser(node) : UserId{};
}

NodeId ModuleBase::GetMyNodeId() const { return session_ ? session_->GetMyUserId() : NodeId{}; }

void ModuleBase::OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                                   IFileBlock* fileBlock) {
    logInfo("ModuleBase::OnRegisterConfirm: nResult=", result, ", nResource=", resources.size(),
            " this=", this);
    // The failover bit can accompany any result, so it is noted and then masked out: a result with
    // just that bit set counts as success.
    failover_ = result & CONF_RESULT_FAILOVER;
    if ((result & ~CONF_RESULT_FAILOVER) == RESULT_OK) {
        registered_ = true;
        fileBlock_ = fileBlock;
        // The resources go in before the channel is looked up among them. After a failed
        // registration the module keeps its session but stays unregistered.
        for (const MeetingResource& resource : resources) resources_.Add(resource);
        defaultChannel_ = resources_.FindChannel(defaultChannelName);
    }
    logInfo("ModuleBase::OnRegisterConfirm: m_defChan4All=", defaultChannel_, " this=", this);
}

void ModuleBase::OnUnRegister(int) { DropSession(); }

void ModuleBase::OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    resources_.Apply(updates);
    // Looked up anew after each update, since the update may have added or removed the channel.
    defaultChannel_ = resources_.FindChannel(defaultChannelName);
}

void ModuleBase::OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) {
    OnData(flags, sender, bytes);
}

// Data for one user and data for the session end in the same OnData; the extra number is dropped.
void ModuleBase::OnUserData(SendFlags flags, UserId sender, uint32_t, std::string_view bytes) {
    OnData(flags, sender, bytes);
}

int ModuleBase::SendData(uint32_t channel, SendFlags flags, std::string_view bytes, bool reliable) {
    if (!mainThread_->IsCurrent()) {
        // The bytes are copied, because the caller's buffer may be gone when the work runs.
        // RESULT_OK then says just that the send was queued, and its real result is lost.
        PostToMain([this, channel, flags, copy = std::string(bytes), reliable] {
            SendData(channel, flags, copy, reliable);
        });
        return RESULT_OK;
    }
    return session_ ? session_->SendData(channel, flags, bytes, reliable) : RESULT_FAILURE;
}

// Runs on the calling thread, where SendData would move to the main one. It needs a session but,
// unlike SendToGroup, no confirmed registration.
int ModuleBase::SendToUser(UserId user, SendFlags flags, std::string_view bytes) {
    return session_ ? session_->Unicast(user, flags, bytes) : RESULT_FAILURE;
}

bool ModuleBase::SendToGroup(SendFlags flags, std::string_view bytes, bool reliable) {
    return IsReady() && session_->SendToGroup(IMeetingSession::Group::RootServer, flags, bytes,
                                              reliable) == RESULT_OK;
}

bool ModuleBase::UpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    return session_ && session_->UpdateResource(updates) == RESULT_OK;
}

bool ModuleBase::AddChannel(const std::string& name, UserId owner) {
    return UpdateChannel(UpdateAction::Add, 0, name, owner);
}

bool ModuleBase::RemoveChannel(uint32_t channel) {
    return UpdateChannel(UpdateAction::Remove, channel);
}

bool ModuleBase::JoinChannel(uint32_t channel) {
    return UpdateChannel(UpdateAction::JoinChannel, channel);
}

bool ModuleBase::LeaveChannel(uint32_t channel) {
    return UpdateChannel(UpdateAction::LeaveChannel, channel);
}

bool ModuleBase::UpdateChannel(UpdateAction action, uint32_t channel, const std::string& name,
                               UserId owner) {
    // Adding, removing, joining and leaving all become one update of this shape. True means that
    // the session accepted the request.
    return UpdateResource({{action, {RESOURCE_CHANNEL, name, owner, channel, {}}}});
}

bool ModuleBase::AllocFileHandle(uint32_t count) {
    // The file block arrives with a successful registration and goes with the session, so this and
    // the calls below return false outside that time.
    return fileBlock_ && fileBlock_->AllocFileHandle(count) == RESULT_OK;
}

bool ModuleBase::SendCacheData(FileBlockId block, std::string_view bytes) {
    return fileBlock_ && fileBlock_->SendCacheData(block, bytes) == RESULT_OK;
}

bool ModuleBase::SetFirstCacheData(FileBlockId block) {
    return fileBlock_ && fileBlock_->SetFirstCacheData(block) == RESULT_OK;
}

bool ModuleBase::CancelCacheData(uint32_t fileHandle) {
    return fileBlock_ && fileBlock_->CancelCacheData(fileHandle) == RESULT_OK;
}

bool ModuleBase::RequestCacheData(FileBlockId block, uint8_t priority) {
    logInfo("ModuleBase::RequestCacheData: dwFileHanle=", block.fileHandle,
            ", dwBlockHandle=", block.blockId, ", bSwf=1 this=", this);
    // The block may come inside the call, and whoever hears of it may leave the room.
    const CSmartPointerT<IMeetingSession> held = session_;
    return fileBlock_ && fileBlock_->RequestCacheData(block, priority, true) == RESULT_OK;
}

bool ModuleBase::CancelRequestCacheData(uint32_t fileHandle) {
    return fileBlock_ && fileBlock_->CancelRequestCacheData(fileHandle) == RESULT_OK;
}

bool ModuleBase::ResetFileHandleOwner(uint32_t fileHandle, bool sender) {
    return fileBlock_ && fileBlock_->ResetFileHandleOwner(fileHandle, sender) == RESULT_OK;
}

void ModuleBase::PostToMain(std::function<void()> work) {
    // The weak pointer lets work that is still queued when the module is destroyed fall through
    // without touching it. It guards the moment before the work starts, not the time while it
    // runs, so the module should be destroyed on the main thread.
    mainThread_->GetMsgQueue()->Post([life = std::weak_ptr(life_), work = std::move(work)] {
        if (!life.expired()) work();
    });
}

void ModuleBase::DropSession() {
    // The state is reset before Detach, so that a callback from inside it finds the module already
    // unregistered.
    registered_ = false;
    fileBlock_ = nullptr;
    defaultChannel_ = 0;
    resources_.Clear();
    // Moving the pointer out first keeps the session alive through Detach and leaves nothing to
    // detach for a nested or second call.
    if (const auto session = std::move(session_)) session->Detach();
}
