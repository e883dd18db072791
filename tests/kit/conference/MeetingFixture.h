/*
 * Sets up a meeting of user 1 against a scripted server and turns the callbacks into short lines
 * of text that tests can compare. The fixture's helpers play the server's side: each accept helper
 * takes a request of the client and sends the answer, and letIn strings them together up to the
 * open session. The callbacks arrive at MeetingUser, which notes them in order and then runs an
 * optional hook. The clock is held from the constructor on, so tests move it themselves to let a
 * wait run out.
 */
#pragma once

#include <sstream>

#include "ScriptedServer.h"
#include "kit/conference/meeting/IMeeting.h"
#include "kit/conference/messages/CVmPduBase.h"

using Events = std::vector<std::string>;

/// The layers above a meeting: writes down all that it hears, and registers in every session.
class MeetingUser : public IMeetingSink, public IMeetingSessionSink, public IFileBlockSink {
public:
    /// What has happened since the last call.
    Events heard() {
        // Lets pending work finish first, or events still on their way would turn up in the next
        // call.
        KitClock::settle();
        return std::exchange(events_, {});
    }

    // Runs inside the callback, after the event has been noted, and may leave or even destroy the
    // meeting there.
    std::function<void()> onEvent;
    // Counted, so that the session can still be called after the meeting has left or is destroyed.
    // Null until a session is announced.
    CSmartPointerT<IMeetingSession> session;
    // Set when a registration is confirmed and not cleared by a later "unregistered".
    IFileBlock* files = nullptr;

private:
    using Change = UserChange<UserId>;
    using Text = const std::string&;

    // Joins the words with single spaces: "hi" from user 2 to everyone on channel 7 reads "to all
    // 2 7 hi". The event is stored before the hook runs, as the hook may destroy the meeting.
    void note(const char* what, const auto&... values) {
        std::ostringstream line;
        line << what;
        ((line << ' ' << printable(values)), ...);
        events_.push_back(line.str());
        if (onEvent) onEvent();
    }
    // Takes the values that the two overloads below do not match; those win for their own types
    // because they are not templates.
    static const auto& printable(const auto& value) { return value; }
    static uint64_t printable(UserId user) { return toNumber(user); }
    // A change to user 1 made by user 2 reads "1 by 2".
    static std::string printable(Change change) {
        return std::to_string(toNumber(change.user)) + " by " + std::to_string(toNumber(change.by));
    }

    void OnJoinConfirm(int result, const std::vector<MeetingResource>&) override {
        note("joined", result);
    }
    void OnLeaveConfirm(int reason) override { note("left", reason); }
    void OnLeaveIndication(int reason) override { note("out", reason); }
    // A user may speak for himself, and user 0 and UNLISTED_USER for anybody. Sender 2 about user
    // 1 gets false.
    bool HasSay(UserId sender, UserId user) const override {
        return sender == user || sender == UserId{} || sender == UNLISTED_USER;
    }
    void OnRoster(const std::vector<RosterUpdateItem>& changes) override {
        std::string list;
        // The action's number picks the sign, so Add, Remove and Modify must be 0, 1 and 2. Two
        // added users give "+1+2".
        for (const auto& [action, user] : changes)
            list += "+-~"[static_cast<int>(action)] + std::to_string(toNumber(user.userId));
        note("roster", list);
    }
    void OnSessionIndication(uint16_t type, IMeetingSession* announced, bool) override {
        // The session is kept and registered in before the event is noted, so the registration is
        // under way even where the hook then leaves.
        session = announced;
        session->Register(this, this);
        note("session", type);
    }
    void OnUpdateRoomData(const std::vector<MeetingResourceUpdate>& updates) override {
        // Only the first update is written down, and the list may not be empty.
        note("resource", updates[0].resource.description, updates[0].resource.owner);
    }
    void OnUserRole(Change change, uint32_t role) override { note("role", change, role); }
    void OnUserPriviledge(Change change, uint64_t bits) override { note("may", change, bits); }
    void OnStatus(Change change, uint32_t status) override { note("status", change, status); }
    void OnOrder(Change change, uint64_t order) override { note("order", change, order); }
    void OnEjectUser(Change change) override { note("eject", change); }
    void OnEjectUserEx(Change change, uint32_t value) override { note("eject", change, value); }
    void OnRoomLock(UserId by, bool locked) override { note("lock", by, locked); }
    void OnUnicast(SendFlags, UserId sender, std::string_view bytes) override {
        note("to me", sender, bytes);
    }
    void OnBroadcastData(SendFlags, UserId sender, uint32_t to, std::string_view bytes) override {
        note("to all", sender, to, bytes);
    }
    void OnPublish(uint32_t state, UserId by) override { note("publish", state, by); }
    void OnRecord(uint32_t state, UserId by, Text id, Text url) override {
        // The id and the url run together without a space.
        note("record", state, by, id + url);
    }
    void OnSetUserData(Text key, Text value) override { note("text", key, value); }
    void OnSetUserData(Text key, int64_t value) override { note("number", key, value); }
    void OnTokenResponse(int result, const MeetingToken& token) override {
        note("my token", result, token.name);
    }
    void OnTokenListNotify(UserId owner, const MeetingToken& token) override {
        note("token", owner, token.name);
    }
    void OnBroadConfig(Text text, bool) override {
        // An empty text is left out, so that tests without settings need not expect it.
        if (!text.empty()) note("config", text);
    }
    void OnBroadMsgEx(Text text) override { note("message", text); }
    void OnNetworkReport(int level) override { note("network", level); }
    void OnTelSysStatus(bool available) override { note("telephone", available); }
    void OnTelCallStatus(Text number, uint32_t status, uint32_t call) override {
        note("call", number, status, call);
    }

    void OnRegisterConfirm(int result, const std::vector<MeetingResource>&,
                           IFileBlock* fileBlock) override {
        files = fileBlock;
        note("registered", result);
    }
    void OnUnRegister(int) override { note("unregistered"); }
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override {
        // The session's callbacks share the wording of the room's, so an event does not tell which
        // of the two it came from.
        OnUpdateRoomData(updates);
    }
    void OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) override {
        OnUnicast(flags, sender, bytes);
    }
    void OnUserData(SendFlags flags, UserId sender, uint32_t to, std::string_view bytes) override {
        OnBroadcastData(flags, sender, to, bytes);
    }
    void OnChannelSubscribe(bool none, uint32_t channel) override {
        // The flag means that nobody watches, so true gives "unwatched".
        note(none ? "unwatched" : "watched", channel);
    }
    void OnAllocFileHandle(uint32_t first, uint32_t count) override {
        note("handles", first, count);
    }
    void OnSendCacheData(FileBlockId block, int) override { note("stored", block.blockId); }
    void OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) override {
        note("block", block.blockId, *bytes);
    }

    Events events_;
};

/// User 1 and a server that is played step by step. User 2 is in the room too.
class MeetingFixture : public KitTest {
protected:
    static constexpr uint16_t sessionType = 3;
    static constexpr NodeId myNode{0x400115}, otherNode{0x400215};
    // An id in the session is the node's number plus the session type: 0x400115 + 3 = 0x400118.
    static constexpr uint32_t me = toNumber(myNode), meInSession = me + sessionType;
    static constexpr NodeId otherInSession{toNumber(otherNode) + sessionType};
    static constexpr uint32_t roomId = 0x400000, roomChannel = 2, sessionChannel = 7;
    static constexpr uint32_t roomServer = 0x500115, sessionServer = 0x500203;

    MeetingFixture() { KitClock::hold(); }
    // The server and the user still exist here, since members are destroyed only after this body.
    // The meeting holds the address of the user as its sink.
    ~MeetingFixture() override { destroy(); }

    /// Without an address of a load balancer, the server is joined directly.
    void create(const std::string& albAddress = {}) {
        meeting = CreateMeeting(false, !albAddress.empty());
        const MeetingLaunchInfo launch{
            .confId = "c1",
            .serviceType = 7,
            .userId = UserId{1},
            .albAddress = albAddress.empty() ? server.url() : albAddress};
        // A failed ASSERT leaves only this helper; the test itself goes on.
        ASSERT_EQ(meeting->Init(launch, {}, {.userId = UserId{1}}, &user), RESULT_OK);
    }
    // The member is cleared before the call, so whatever runs during the destruction already finds
    // no meeting.
    void destroy() { DestroyMeeting(std::exchange(meeting, nullptr)); }
    int join() { return meeting->Join(8, false); }

    static ResourceItem channel(const char* name, uint32_t id) {
        return {.type = RESOURCE_CHANNEL, .description = name, .value = id};
    }
    static RosterUpdateItem entry(UpdateAction action, NodeId node, uint64_t id) {
        return {action, {.nodeId = node, .userId = UserId{id}}};
    }

    // Answers with the present confNode, which acceptInRoom then expects as the sender. The root
    // time of 70000 is what GetServerTime shows. Tests of a return pass 2 as the token in place of
    // 1.
    const CVmSvrJoinConfRqst& acceptJoin(uint32_t token = 1) {
        const auto& request = server.takeOne<CVmSvrJoinConfRqst>();
        server.send(
            CVmSvrJoinConfRspn{.nodeId = confNode,
                               .roomId = roomId,
                               .roomChannel = roomServer,
                               .confResources = {{.type = RESOURCE_ROOT_TIME, .value = 70000}},
                               .roomResources = {{.type = RESOURCE_TOKEN, .value = token}}});
        return request;
    }
    // A result of 1 makes the client give the meeting up with "out 8".
    void acceptBind(int result = 0) {
        server.takeOne<CVmSvrBindDataChannRqst>();
        server.send(CVmSvrBindDataChannRspn{.result = result});
    }
    // The client asks as confNode and is myNode from this answer on. The answer also brings the
    // room's default channel, 2.
    void acceptInRoom(int result = 0) {
        EXPECT_EQ(server.takeOne<CVmSvrRegisterRoomRqst>().srcId, confNode);
        server.send(CVmSvrRegisterRoomRspn{
            .userId = myNode,
            .roomId = roomId,
            .result = result,
            .resources = {channel("gen_room_def_chann_a_svr", roomChannel)}});
    }
    void sendRoster() {
        // No sender is set, unlike in the roster messages that a member sends himself.
        server.send(CVmRosterNotifyRoom{.channel = me,
                                        .entries = {entry(UpdateAction::Add, myNode, 1),
                                                    entry(UpdateAction::Add, otherNode, 2)}});
    }
    void announceSession() {
        server.send(CVmSvrRoomCreateSessNotify{
            .channel = me,
            .sessions = {{.svrId = sessionServer, .rootSvrId = 51, .sessionType = sessionType}}});
    }
    // Works only after announceSession, because the announcement is what makes MeetingUser
    // register. The answer still goes to the room id, me; the parameter is the id that the client
    // gets in the session.
    void acceptInSession(NodeId as = NodeId{meInSession}) {
        server.takeOne<CVmSvrSessRegistRqst>();
        server.send(
            CVmSvrSessRegisterRspn{.channel = me,
                                   .userId = as,
                                   .groupId = 52,
                                   .sessionType = sessionType,
                                   .resources = {channel("GEN_SESS_DEF_CHANN_A", sessionChannel)}});
    }

    /// From the join request to the open session.
    void letIn(uint32_t token = 1, NodeId inSession = NodeId{meInSession}) {
        acceptJoin(token);
        acceptBind();
        acceptInRoom();
        sendRoster();
        announceSession();
        acceptInSession(inSession);
    }
    void enter() {
        // Keeps an existing meeting, so that tests can enter again after a leave or a failure.
        if (!meeting) create();
        ASSERT_EQ(join(), RESULT_OK);
        letIn();
        // Compared as a whole, so events from before must have been fetched, or this fails.
        ASSERT_EQ(user.heard(), (Events{"joined 0", "roster +1+2", "session 3", "registered 0"}));
    }

    ScriptedServer<CVmPduBase> server;
    MeetingUser user;
    IMeeting* meeting = nullptr;
    NodeId confNode{0x400100}; // mine, until I have one in the room
};
