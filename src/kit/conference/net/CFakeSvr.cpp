#include "kit/conference/net/CFakeSvr.h"

#include "kit/conference/messages/ModuleMessage.h"
#include "kit/conference/net/CArmNet.h"

namespace {

constexpr uint32_t serverChannel = 0x10000000;
constexpr uint16_t audioSession = 1;
constexpr uint16_t documentSession = 3;

CDataPackage takeFirst(std::deque<CDataPackage>& queue) {
    CDataPackage first = std::move(queue.front());
    queue.pop_front();
    return first;
}

} // namespace

CFakeSvr::CFakeSvr(CArmNet& owner, bool command) : owner_(&owner), command_(command) {
    logInfo("CFakeSvr::CFakeSvr this=", this);
}

CFakeSvr::~CFakeSvr() { logInfo("CFakeSvr::~CFakeSvr this=", this); }

int CFakeSvr::Connect(const CNetAddress&, const std::string&) {
    return timer_.Schedule(this, 500ms);
}

void CFakeSvr::Close() {
    owner_ = nullptr;
    timer_.Cancel();
}

int CFakeSvr::SendData(CDataPackage& package, SendFlags flags) {
    if (hasAny(flags, SendFlags::Reliable)) echoes_.push_back(package.DuplicatePackage());
    if (kindOf(flags) == SendFlags::Command) requests_.push_back(package.DuplicatePackage());
    return RESULT_OK;
}

void CFakeSvr::OnTimer(CTimerWrapper*) {
    const CSmartPointerT self(this);
    if (!std::exchange(ready_, true)) owner_->OnTransportReady(RESULT_OK, command_, false);
    while (owner_ && !requests_.empty()) {
        CDataPackage request = takeFirst(requests_);
        if (!OnRecvData(request)) return;
    }
    // What is sent in answer to an echo comes back in the next tick.
    for (CDataPackage& echo : std::exchange(echoes_, {}))
        if (owner_) owner_->OnReceive(echo, command_);
}

template <class Message>
void CFakeSvr::Deliver(const Message& message) {
    CDataPackage package;
    if (owner_ && CVmPduBase::Encode(message, package) == RESULT_OK)
        owner_->OnReceive(package, command_);
}

/// Sends the answer back the way that the request came.
template <class Request, class Message>
void CFakeSvr::Answer(const Request& request, Message answer) {
    answer.srcId = NodeId{request.channel};
    answer.channel = toNumber(request.srcId);
    Deliver(answer);
}

/// False once the participant has left: the rest of the tick is dropped.
bool CFakeSvr::OnRecvData(CDataPackage& package) {
    CVmPduBase pdu;
    if (const int result = CVmPduBase::DecodePdu(package, pdu); result != RESULT_OK) {
        logWarn("CFakeSvr::OnRecvData, can't decode the data,rv =", result, " this=", this);
        return true;
    }
    if (!AnswerConference(pdu) && !AnswerRoom(pdu)) AnswerSession(pdu);
    return !pdu.As<CVmSvrLeaveConfRqst>();
}

bool CFakeSvr::AnswerConference(const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrJoinConfRqst&) { HandleJoin(); },
        [&](const CVmSvrLeaveConfRqst& m) { Answer(m, CVmSvrLeaveConfRspn{.nodeId = m.srcId}); },
        [&](const CVmSvrBindDataChannRqst&) { Deliver(CVmSvrBindDataChannRspn{}); },
        [&](const CVmSvrMcuJoinChannRqst& m) {
            Deliver(CVmSvrMcuJoinChannRspn{m.joinedChannel, toNumber(m.userId), RESULT_OK});
        },
        [&](const CVmSvrCreateRoomRqst& m) {
            AddRoomChannels();
            for (const ResourceItem& item : m.resources)
                roomChannels_.push_back(WithNewChannel(item));
            const uint32_t room = NewRoom();
            Answer(m, CVmSvrCreateRoomRspn{.owner = m.owner,
                                           .roomId = room,
                                           .roomChannel = room,
                                           .resources = roomChannels_});
        },
        [&](const CVmSvrDestoryRoomRqst& m) {
            roomChannels_.clear();
            Answer(m, CVmSvrDestoryRoomRspn{.nodeId = m.nodeId, .roomId = m.roomId});
        });
}

void CFakeSvr::HandleJoin() {
    const ResourceItem confChannel = NewChannel("GEN_CONF_DEF_CHANN");
    const uint32_t room = NewRoom();
    AddRoomChannels();
    Deliver(CVmSvrJoinConfRspn{.nodeId = NodeId{0x400100},
                               .leaveChannel = serverChannel,
                               .roomControlChannel = serverChannel,
                               .roomId = room,
                               .roomChannel = room,
                               .servers = {"127.0.0.1:1110"},
                               .confResources = {confChannel},
                               .roomResources = roomChannels_});
}

bool CFakeSvr::AnswerRoom(const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrRegisterRoomRqst& m) {
            Answer(m, CVmSvrRegisterRoomRspn{
                          .userId = NewNode(), .roomId = m.roomId, .resources = roomChannels_});
        },
        [&](const CVmSvrSetUserRoleRoomRqst& m) {
            Answer(m, CVmSvrSetUserRoleRoomRspn{
                          .requesterId = m.srcId, .userId = m.userId, .role = m.role});
        },
        [&](const CVmSvrSetUserPriRoomRqst& m) {
            Answer(m, CVmSvrSetUserPriRoomRspn{.userId = m.userId, .privilege = m.privilege});
        },
        [&](const CVmUserStatusRoomRqst& m) {
            Answer(m, CVmUserStatusRoomRspn{.userId = m.userId, .status = m.status});
        },
        [&](const CVmUpdateResourceRoomRqst& m) {
            CVmUpdateResourceRoomRspn answer;
            for (const auto& [action, item] : m.updates)
                if (action == UpdateAction::Add && item.type == RESOURCE_CHANNEL)
                    answer.updates.push_back({action, WithNewChannel(item)});
            Answer(m, std::move(answer));
        },
        [&](const CVmSvrRoomCreateSessRqst& m) { HandleCreateSession(m); },
        [&](const CVmSvrRoomDestorySessRqst& m) {
            sessions_.erase(m.sessionType);
            Answer(m, CVmRoomSvrDestorySessRspn{.sessionType = m.sessionType, .reason = m.reason});
        });
}

void CFakeSvr::HandleCreateSession(const CVmSvrRoomCreateSessRqst& request) {
    ResourceList& channels = sessions_[request.sessionType];
    channels = {NewChannel("GEN_SESS_DEF_CHANN_A")};
    if (request.sessionType == audioSession) channels.push_back(NewChannel("VOIP_SPEAKER"));
    for (const ResourceItem& item : request.resources)
        if (item.type == RESOURCE_CHANNEL) channels.push_back(WithNewChannel(item));
    Answer(request, CVmSvrRoomCreateSessRspn{.value = toNumber(NewNode()),
                                             .svrId = request.sessionType,
                                             .rootSvrId = request.sessionType,
                                             .sessionType = request.sessionType,
                                             .resources = channels});
}

bool CFakeSvr::AnswerSession(const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrSessRegistRqst& m) {
            const auto session = sessions_.find(m.channel);
            Answer(m,
                   CVmSvrSessRegisterRspn{
                       .userId = NewNode(),
                       .groupId = m.channel,
                       .sessionType = static_cast<uint16_t>(m.channel),
                       .resources = session == sessions_.end() ? ResourceList() : session->second});
        },
        [&](const CVmSvrSessUnRegisterRqst& m) {
            Answer(m, CVmSvrSessUnRegisterRspn{.reason = m.reason});
        },
        [&](const CVmSvrSessAppData& m) { HandleAppData(m); },
        [&](const CVmSvrSessUpdateResourceRqst& m) { HandleSessionResources(m); },
        [&](const CVmSvrSessAFHandleRqst& m) {
            const uint32_t first = std::exchange(fileHandles_, fileHandles_ + m.count);
            Answer(m, CVmSvrSessAFHandleRspn{.firstHandle = first, .count = m.count});
        });
}

// The document module asks for its file handles inside its own data.
void CFakeSvr::HandleAppData(const CVmSvrSessAppData& message) {
    using HandlePdu = ModulePdu<pdu_file_handle>;
    if (message.channel != documentSession || !sessions_.contains(documentSession)) return;
    CDataPackage payload = message.data.DuplicatePackage();
    if (HandlePdu request; HandlePdu::DecodePdu(payload, request) != RESULT_OK) return;

    documentHandles_ = documentHandles_ % 254 + 1;
    CVmSvrSessAppData answer{.flags = SendFlags::Command};
    const pdu_file_handle handle{GetTickCount() * 256 + documentHandles_};
    if (HandlePdu::Encode(handle, answer.data) == RESULT_OK) Answer(message, std::move(answer));
}

void CFakeSvr::HandleSessionResources(const CVmSvrSessUpdateResourceRqst& request) {
    CVmSvrSessUpdateResourceRspn answer{.updates = request.updates};
    std::optional<uint32_t> video;
    for (auto& [action, item] : answer.updates) {
        if (action != UpdateAction::Add || (item.type != RESOURCE_CHANNEL && item.type != 2))
            continue;
        item = WithNewChannel(item);
        if (item.description.find("VIDEO_") != std::string::npos) video = item.value;
    }
    Answer(request, std::move(answer));
    if (video) Deliver(CVmSvrSessionVideoSubChangNotify{*video, toNumber(request.srcId), true});
}

// Three of the four names stand for one channel.
void CFakeSvr::AddRoomChannels() {
    const ResourceItem shared = NewChannel("GEN_ROOM_DEF_CHANN_GET_A");
    roomChannels_.push_back(shared);
    roomChannels_.push_back(NewChannel("GEN_ROOM_DEF_CHANN_GET_V"));
    for (const char* name : {"GEN_ROOM_DEF_CHANN_A_SVR", "GEN_ROOM_DEF_CHANN_A"}) {
        roomChannels_.push_back(NewChannel(name));
        roomChannels_.back().value = shared.value;
    }
}

ResourceItem CFakeSvr::WithNewChannel(ResourceItem item) {
    item.value = channels_++ % 1024;
    return item;
}

ResourceItem CFakeSvr::NewChannel(std::string name) {
    return WithNewChannel({.type = RESOURCE_CHANNEL, .description = std::move(name)});
}
