/*
 * Lets a module use one session by user ids while the session below works with node ids. Requests
 * check open_, translate where a user is involved and go to session_; events arrive through the
 * sink interface given to Init and go on to sink_ or fileSink_, if set. A user's node id in the
 * session differs from his id in the room, so translation takes two steps: the meeting's user
 * table, then the session's own numbering. Register must come before any event can reach the
 * module, and Close ends the exchange for good.
 */
#include "kit/conference/meeting/CSimpleSession.h"

#include "kit/conference/common/PackageBytes.h"
#include "kit/conference/meeting/CSimpleConfWrapper.h"

namespace {

// As the default argument is evaluated at the call, the assertion names the request that came
// while the session was closed.
int noSession(std::source_location where = std::source_location::current()) {
    return assertFailed("m_session.Get()", RESULT_NOT_AVAILABLE, where);
}

} // namespace

CSimpleSession::CSimpleSession(uint16_t type, CSmartPointerT<IVMSession> session,
                               CSimpleConfWrapper& meeting)
    : type_(type), session_(std::move(session)), meeting_(&meeting) {
    // Comes last, when all members are set, because the session may call back from now on. If Init
    // fails, open_ turns false: every request to the session is then refused, and Close has
    // nothing to undo.
    open_ = session_->Init(this) == RESULT_OK;
}

void CSimpleSession::Close() {
    meeting_ = nullptr;
    // Close is reached from the meeting, from OnUnregister and from the destructor. The exchange
    // lets only the first call take this object out of the session as its sink. The module's sinks
    // stay set, since OnUnregister still has to tell one of them.
    if (open_.exchange(false)) std::ignore = session_->Init(nullptr);
}

int CSimpleSession::Register(IMeetingSessionSink* sink, IFileBlockSink* fileSink) {
    if (!open_) return noSession();
    // The sinks are stored before the request goes out, so that a confirmation finds them in
    // place.
    sink_ = sink;
    fileSink_ = fileSink;
    return session_->Register();
}

void CSimpleSession::Detach() {
    // Only the sinks go. The session stays open and still takes requests, while its events end at
    // the null checks.
    sink_ = nullptr;
    fileSink_ = nullptr;
}

int CSimpleSession::UpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    // Checked before open_, so an empty list succeeds even on a closed session.
    if (updates.empty()) return RESULT_OK;
    if (!open_) return noSession();
    std::vector<ResourceUpdateItem> items = meeting_->GetUsers().ToWire(updates);
    // ToWire gives owners by their room ids, but this session needs its own, so they are replaced
    // in place. An owner of 0 means none and must stay 0.
    for (auto& [action, item] : items)
        if (item.owner != NodeId{}) item.owner = session_->GetUserChannelId(item.owner);
    return session_->UpdateResource(items);
}

int CSimpleSession::SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                             bool reliable) {
    // Other threads may call this, so it reads only the atomic open_ and the constant session_,
    // and never meeting_, which Close sets to null.
    if (!open_) return noSession();
    return session_->SendData(destination, flags, CDataPackage::Copy(bytes), reliable);
}

int CSimpleSession::SendToGroup(Group group, SendFlags flags, std::string_view bytes,
                                bool reliable) {
    // Both ids are 0 until OnRegisterConfirm has stored them.
    return SendData(group == Group::Session ? groupId_ : rootServerId_, flags, bytes, reliable);
}

int CSimpleSession::Unicast(UserId user, SendFlags flags, std::string_view bytes) {
    if (!open_) return noSession();
    // meeting_ can be used without a check here because open_ was tested above, and both change on
    // the main thread.
    const NodeId node = meeting_->GetUsers().NodeOf(user);
    const NodeId inSession = session_->GetUserChannelId(node);
    logInfo("CSimpleSession::Unicast,llGlobalUserID=", user, ", dwUserID=", node,
            ", dwInSession=", inSession, " this=", this);
    // Checked after the log line, so that a failed lookup shows up there with a node id of 0.
    if (node == NodeId{}) return RESULT_FAILURE;
    return SendData(toNumber(inSession), flags, bytes, false);
}

int CSimpleSession::SetSessionData(const std::string& key, const std::string& value) {
    return open_ ? session_->SetSessionData(key, value) : noSession();
}

int CSimpleSession::SetSessionDataInt(const std::string& key, uint64_t value) {
    return open_ ? session_->SetSessionDataInt(key, value) : noSession();
}

int CSimpleSession::SetToken(const MeetingToken& token, bool clientOwner) {
    return open_ ? session_->SetToken(token, clientOwner) : noSession();
}

UserId CSimpleSession::FindUser(NodeId node) const {
    // The module may hold the session after Close and still ask. It then gets 0, as for a node
    // that nobody has had.
    return meeting_ ? meeting_->GetUsers().UserOf(node) : UserId{};
}

int CSimpleSession::AllocFileHandle(uint32_t count) {
    return open_ ? session_->AllocFileHandle(count) : noSession();
}

int CSimpleSession::SendCacheData(FileBlockId block, std::string_view bytes) {
    return open_ ? session_->SendCacheData(block, CDataPackage::Copy(bytes)) : noSession();
}

int CSimpleSession::SetFirstCacheData(FileBlockId block) {
    return open_ ? session_->SetFirstCacheData(block) : noSession();
}

int CSimpleSession::CancelCacheData(uint32_t fileHandle) {
    return open_ ? session_->CancelCacheData(fileHandle) : noSession();
}

int CSimpleSession::RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) {
    return open_ ? session_->RequestCacheData(block, priority, plainRequest) : noSession();
}

int CSimpleSession::CancelRequestCacheData(uint32_t fileHandle) {
    return open_ ? session_->CancelRequestCacheData(fileHandle) : noSession();
}

int CSimpleSession::ResetFileHandleOwner(uint32_t fileHandle, bool sender) {
    return open_ ? session_->ResetFileHandleOwner(fileHandle, sender) : noSession();
}

void CSimpleSession::OnRegisterConfirm(int result, NodeId me, uint32_t groupId,
                                       const std::vector<ResourceItem>& resources) {
    logInfo("CSimpleSession::OnRegisterConfirm,nResult=", result, ", userid=", me, ", type=", type_,
            " this=", this);
    uint32_t rootServerId = 0;
    // A failover flag doesn't make a success a failure, so it is masked out for the test. The ids
    // are stored only when the root server's id could be read as well.
    if ((result & ~CONF_RESULT_FAILOVER) == RESULT_OK &&
        session_->GetOpt(SESS_OPT_ROOT_SERVER, &rootServerId) == RESULT_OK) {
        me_ = me;
        groupId_ = groupId;
        rootServerId_ = rootServerId;
        // The user table learns both server ids before the sink is told, so they are known by the
        // time the module reacts.
        for (const uint32_t id : {groupId, rootServerId}) meeting_->GetUsers().AddServer(id);
    }
    if (!sink_) return;
    // The sink gets the result with its failover flag intact. IFileBlock is a private base, so
    // this pointer is the module's way to the file requests, and it comes only to those who
    // registered a file sink.
    sink_->OnRegisterConfirm(result, meeting_->GetUsers().FromWire(resources),
                             fileSink_ ? static_cast<IFileBlock*>(this) : nullptr);
}

void CSimpleSession::OnUnregister(int reason) {
    // Closing first means that requests made from inside OnUnRegister are already refused. The
    // sink may also let go of the session there, so nothing may follow that call.
    Close();
    if (sink_) sink_->OnUnRegister(reason);
}

void CSimpleSession::OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) {
    if (sink_ && !updates.empty()) sink_->OnUpdateResource(meeting_->GetUsers().FromWire(updates));
}

void CSimpleSession::OnReceiveData(const DataRoute& route, const CDataPackage& data) {
    if (!sink_) return;
    const PackageBytes bytes(data);
    const UserId sender = meeting_->GetUsers().SenderOf(route.source);
    // Mind the names: OnSessionData gets what was sent to me alone, OnUserData what came on a
    // channel.
    if (route.destination > MAX_CHANNEL_ID) return sink_->OnSessionData(route.flags, sender, bytes);
    sink_->OnUserData(route.flags, sender, route.destination, bytes);
}

void CSimpleSession::OnChannelSubscribe(bool noSubscriber, uint32_t channel) {
    if (sink_) sink_->OnChannelSubscribe(noSubscriber, channel);
}

void CSimpleSession::OnAllocFileHandle(uint32_t firstHandle, uint32_t count) {
    if (fileSink_) fileSink_->OnAllocFileHandle(firstHandle, count);
}

void CSimpleSession::OnSendCacheData(FileBlockId block, int result) {
    if (fileSink_) fileSink_->OnSendCacheData(block, result);
}

void CSimpleSession::OnRequestCacheData(FileBlockId block, const CDataPackage& data) {
    logInfo("CSimpleSession::OnRequestCacheData, dwFileHandle=", block.fileHandle,
            ", dwBlockID=", block.blockId, ",m_pFileSink=", fileSink_, " this=", this);
    // The members are built in the order they stand in, each from the one before, so that order
    // must stay.
    struct Held {
        CDataPackage package;
        PackageBytes bytes{package};
        std::string_view view = bytes;
    };
    // The duplicate keeps the block alive beyond this call, when the caller's package may be gone.
    const std::shared_ptr<Held> held(new Held{data.DuplicatePackage()});
    // The pointer leads to the view but shares ownership of the whole Held, so the sink can keep
    // the bytes as long as it likes.
    if (fileSink_) fileSink_->OnRequestCacheData(block, {held, &held->view});
}

void CSimpleSession::OnSetUserData(const std::string& key, const std::string& value) {
    logInfo("CSimpleSession::OnSetUserData,strKey", key, ",strValue=", value, " this=", this);
    if (sink_) sink_->OnSetUserData(key, value);
}

void CSimpleSession::OnSetUserData(const std::string& key, int64_t value) {
    logInfo("CSimpleSession::OnSetUserData,strKey", key, ",llValue=", value, " this=", this);
    if (sink_) sink_->OnSetUserData(key, value);
}

void CSimpleSession::OnTokenConfirm(int result, const MeetingToken& token) {
    if (sink_) sink_->OnTokenResponse(result, token);
}

// The token names its owner by his id in this session. His id in the room differs from that by as
// much as mine does.
void CSimpleSession::OnTokenNotify(NodeId owner, const MeetingToken& token) {
    if (!sink_) return;
    const NodeId inRoom{toNumber(owner) + toNumber(meeting_->GetMyRoomNode()) - toNumber(me_)};
    sink_->OnTokenListNotify(FindUser(inRoom), token);
}
