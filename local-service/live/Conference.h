#pragma once

#include "local-service/live/FileBlocks.h"
#include "local-service/live/Module.h"
#include "local-service/live/Rights.h"
#include "local-service/live/Troubles.h"

namespace local::live {

/// What the conferences of one server share.
struct Premises {
    Troubles troubles;
    Rights rights;
    Manner manner = Manner::Ours;
    std::string blockUrl; // where blocks are fetched by HTTP; empty: nowhere
    uint32_t lastNode = beforeMembers;
    /// Tokens and file handles. They count from the time, to differ from those of an earlier run.
    uint32_t lastNumber = secondsSince1970() % 0x100000 * 0x400;
};

/// One class: its members, its one room, the sessions of the modules, and the channels on which
/// their data is relayed. It believes the members' roles, but neither the rights that they claim
/// nor who they say a message is from.
class Conference final : private CTimerWrapperSink {
public:
    Conference(const std::string& id, Premises& premises);

    /// Answers the request. Gives the new member's node, or none when he isn't let in.
    std::optional<NodeId> join(const CVmSvrJoinConfRqst& request, Connection& connection);
    bool bind(NodeId node, Connection& connection);
    /// Whether the member with this id, who may be another by now, has the connection.
    bool seats(NodeId node, const Connection& connection) const;
    void handle(NodeId from, const CVmPduBase& pdu);
    void serve(NodeId node); // his connection has room again
    void lose(NodeId node);  // his connections are closed
    void close();
    bool isClosed() const { return closed_; }

    void addVisitor(MeetingUserInfo user);
    void broadcastAs(UserId user, ScopeId session, SendFlags flags, const std::string& bytes);
    void disconnect(UserId user);
    std::vector<MeetingUserInfo> roster() const;
    const FileBlocks& blocks() const { return blocks_; }

    // For the modules.
    const Rights& rights() const { return premises_.rights; }
    uint32_t channelOf(ScopeId scope) const { return scopes_.at(scope).channel; }
    uint32_t channelOf(ScopeId scope, std::string_view name) const; // 0 when there is none
    uint32_t newFileHandles(uint32_t count);
    NodeId signature() const; // the server's own
    /// The same for what goes to somebody who has asked.
    NodeId signature(const Member& asker, ScopeId scope, NodeId ours) const;
    void sendToAll(ScopeId session, NodeId sender, std::string_view bytes);
    void update(ScopeId scope, NodeId by, const std::vector<ResourceUpdateItem>& updates);

    /// To those on the message's channel, or to the member whose channel it is.
    template <class Message>
    void relay(const Message& message, const Member* except = nullptr) const {
        SendFlags flags = SendFlags::Command;
        if constexpr (requires { message.flags; }) flags = message.flags;
        CDataPackage package;
        if (CVmPduBase::Encode(message, package) == RESULT_OK)
            relay(message.channel, package, flags, except);
    }

private:
    struct Scope {
        uint32_t channel = 0; // for all
        ResourceList resources;
        std::map<std::string, CTokenInfo> tokens;
        std::map<std::string, std::string> data;
        std::unique_ptr<Module> module;
    };

    // Conference.cpp: members and channels
    bool handleConference(Member& from, const CVmPduBase& pdu);
    Member* find(uint32_t id);
    Member* find(UserId user);
    NodeId newNode();
    Member& admit(MeetingUserInfo user);
    void dismiss(Member& member, int reason);
    void remove(Member& member);
    uint32_t openChannel();
    void subscribe(const Member& member, uint32_t channel, bool on);
    void tellOfAudience(const Member& member, uint32_t channel, bool joined);
    void relay(uint32_t channel, const CDataPackage& package, SendFlags flags,
               const Member* except) const;
    void OnTimer(CTimerWrapper*) override;
    uint32_t rootTime() const { return GetTickCount() - openedAt_; }

    // Room.cpp
    void openRoom();
    bool handleRoom(Member& from, const CVmPduBase& pdu);
    bool handleUserChange(const Member& from, const CVmPduBase& pdu);
    void registerInRoom(Member& member, const CVmSvrRegisterRoomRqst& request);
    void sendRoomState(const Member& to) const;
    void tellRoster(UpdateAction action, const Member& member) const;
    void leaveRoom(Member& member);
    void noteBan(const Member& by, const CDataPackage& data);

    // Sessions.cpp
    void openSession(ScopeId session);
    void closeSession(const Member& by, ScopeId session, int reason);
    bool handleSession(Member& from, const CVmPduBase& pdu);
    void registerInSession(Member& member, ScopeId session);
    void relayData(const Member& from, const CVmSvrSessAppData& data);
    static CSessionInfo describe(ScopeId session);

    // Scopes.cpp: what the room and the sessions have alike
    bool handleScope(const Member& from, const CVmPduBase& pdu);
    bool isIn(const Member& member, ScopeId scope) const;
    uint32_t addChannel(ScopeId scope, const std::string& name, uint32_t channel = 0);
    void enter(Member& member, ScopeId scope);
    void leave(Member& member, ScopeId scope);
    std::optional<ResourceUpdateItem> apply(ScopeId scope, const Member* by,
                                            ResourceUpdateItem update);
    void setToken(const Member& by, ScopeId scope, const CTokenInfo& token);
    void sendTokensAndData(const Member& to, ScopeId scope) const;

    const std::string id_;
    Premises& premises_;
    const uint32_t openedAt_ = GetTickCount();
    const uint32_t failoverToken_ = ++premises_.lastNumber;
    bool closed_ = false;

    std::map<NodeId, Member> members_;
    std::set<UserId> visitors_;
    std::set<UserId> banned_; // from the chat, for the length of their visits
    std::map<uint32_t, std::set<const Member*>> channels_;
    uint32_t lastChannel_ = 0;
    std::map<ScopeId, Scope> scopes_;
    FileBlocks blocks_;

    bool locked_ = false;
    std::optional<CVmSvrRoomPublish_Rspn> published_;
    std::optional<CVmSvrRoomRecord_Rspn> recorded_;

    /// What is to be added to our tick to have that of each member who has asked for the time.
    std::map<NodeId, uint32_t> clockChecks_;
    CTimerWrapper clockTimer_;
};

} // namespace local::live
