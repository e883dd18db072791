/*
 * Checks what happens inside an open session: how server messages become events, how users are
 * tied to their nodes, how data and voice are sent, and how files go up and down in blocks. Room
 * enters the meeting in its constructor, so its tests start registered and with an empty list of
 * events. They then send messages as the server or call the meeting, the session or the file
 * interface, and look at the events heard and the requests that reach the server. Files adds short
 * forms for playing and listing the pieces of a block.
 */
#include <thread>

#include "MeetingFixture.h"
#include "kit/conference/messages/RoomModuleMessages.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitLog.h"

using testing::IsEmpty;

class Room : public MeetingFixture {
protected:
    Room() { enter(); }

    static CVmRoomAppDataBase broadcast(const std::string& text) {
        // One message inside another: the text is encoded as a room module message, whose bytes
        // are the payload of the outer one.
        const auto bytes = encoded<CVmRoomModulePduBase>(CVmRoomModuleBroadmsgNotify{text});
        return {{}, me, CDataPackage::Copy(bytes)};
    }
};

TEST_F(Room, TellsWhoDidWhatToWhom) {
    const auto bytes = [](const auto& message) { return encoded<CVmPduBase>(message); };
    // No roster names the stranger, so his data counts as coming from UNLISTED_USER. Data from
    // theServer, roomServer or sessionServer counts as coming from user 0.
    const NodeId other = otherNode, stranger{0x400915}, theServer{0x15};
    const std::string unlisted = std::to_string(toNumber(UNLISTED_USER));
    // Rows without events include messages about an unknown node, for channel 99, about another
    // user's token and for room 5, which is not this one. The two network rows sit on either side
    // of a limit: 262144 gives 20 and 262143 gives 80.
    const std::pair<std::string, Events> cases[] = {
        {bytes(CVmSvrSetUserRoleRoomRspn{other, me, {}, myNode, 4}), {"role 1 by 2 4"}},
        {bytes(CVmSvrSetUserRoleRoomRspn{other, me, {}, stranger, 4}), {}},
        {bytes(CVmSvrSetUserPriRoomRspn{other, me, myNode, 5}), {"may 1 by 2 5"}},
        {bytes(CVmUserStatusRoomRspn{other, me, myNode, 6}), {"status 1 by 2 6"}},
        {bytes(CVmSvrSetUserSortRoomRspn{{}, me, other, myNode, 7}), {"order 1 by 2 7"}},
        {bytes(CVmRoomEjectUserRqst{other, me, myNode}), {"eject 1 by 2"}},
        {bytes(CVmSvrRoomEjectUser_rqst{other, me, myNode, 0, 8}), {"eject 1 by 2 8"}},
        {bytes(CVmSvrRoomLockRspn{other, roomChannel, true}), {"lock 2 1"}},
        {bytes(CVmSvrRoomLockRspn{other, 99, true}), {}},
        {bytes(CVmSvrRoomPublish_Rspn{{}, me, other, 0, 1}), {"publish 1 2"}},
        {bytes(CVmSvrRoomRecord_Rspn{{}, me, other, 2}), {}},
        {bytes(CVmSvrRoomRecord_Status{{}, me, 2, "a"}),
         {"record 2 0 0cc175b9c0f1b6a831c399e269772661a"}},
        {bytes(CVmSvrRoomToken_Rspn{{}, me, "t", "", true, 3, myNode}), {"my token 3 t"}},
        {bytes(CVmSvrRoomToken_Rspn{{}, me, "t", "", true, 3, other}), {}},
        {bytes(CVmSvrSessToken_Rspn{{}, meInSession, otherInSession, 0, "t"}), {"token 2 t"}},
        {bytes(CVmSvrRoomUserDataListNotify{{}, me, {{"roomuserdata_value_n", "-4"}, {"k", "v"}}}),
         {"number n -4", "text k v"}},
        {bytes(CVmSvrRoomappData{other, me, {}, CDataPackage::Copy("x")}), {"to me 2 x"}},
        {bytes(CVmSvrRoomappData{stranger, 2, {}, CDataPackage::Copy("x")}),
         {"to all " + unlisted + " 2 x"}},
        {bytes(CVmSvrRoomappData{theServer, 2, {}, CDataPackage::Copy("x")}), {"to all 0 2 x"}},
        {bytes(CVmSvrRoomappData{NodeId{roomServer}, 2, {}, CDataPackage::Copy("x")}),
         {"to all 0 2 x"}},
        {bytes(CVmSvrSessAppData{NodeId{sessionServer}, 7, {}, CDataPackage::Copy("x")}),
         {"to all 0 7 x"}},
        {bytes(broadcast("<broadmessage/>")), {"message <broadmessage/>"}},
        {bytes(broadcast("<conf/>")), {"config <conf/>"}},
        {bytes(CVmSvrRoomTeleCallFailver{{}, me, 1, "555", 2}), {"call 555 1 2"}},
        {bytes(CVmSvrMcuBWReport{262144, 0xFFFF}), {"network 20"}},
        {bytes(CVmSvrMcuBWReport{262143, 0xFFFF}), {"network 80"}},
        {bytes(CVmSvrRegisterRoomRspn{.roomId = 5}), {}},
        {bytes(CVmRoomSvrDestorySessRspn{{}, me, 0, sessionType}), {"unregistered"}},
        {bytes(CVmSvrSessAppData{otherInSession, sessionChannel}), {}},
    };
    // The order of the rows matters at the end: one destroys the session, and the session message
    // after it must go unheard.
    for (const auto& [message, events] : cases) {
        server.sendBytes(message);
        EXPECT_EQ(user.heard(), events);
    }
}

TEST_F(Room, KnowsUsersAcrossTheirNodes) {
    using enum UpdateAction;
    const NodeId back{0x800115}, third{0x800215};
    // User 2 gets a second node before the first is removed, so he never leaves; only user 3 is
    // news.
    server.send(CVmRosterNotifyRoom{
        {}, me, {entry(Add, back, 2), entry(Remove, otherNode, 2), entry(Add, third, 3)}});
    EXPECT_EQ(user.heard(), Events{"roster +3"});
    EXPECT_EQ(user.session->Unicast(UserId{2}, SendFlags::Command, "x"), RESULT_OK);
    // What is sent to user 2 goes to the node he has now: 0x800115 + 3 = 0x800118.
    EXPECT_EQ(server.takeOne<CVmSvrSessAppData>().channel, toNumber(back) + sessionType);

    // Takes away the nodes under 0x800000 at once, here those of users 2 and 3.
    server.send(CVmRosterNotifyRoom{{}, me, {entry(RemoveServer, NodeId{0x800000}, 0)}});
    EXPECT_EQ(user.heard(), Events{"roster -2-3"});
    // The session still knows whose node it was, while calls on a user who has gone fail.
    EXPECT_EQ(user.session->FindUser(third), UserId{3});
    EXPECT_EQ(meeting->SetUserStatus(1, UserId{3}), RESULT_NOT_FOUND);
    EXPECT_EQ(meeting->EjectUser(UserId{3}), RESULT_FAILURE);
}

TEST_F(Room, AMemberTellsOfHimselfOnlyWhatMakesHimNobodyElse) {
    using enum UpdateAction;
    const NodeId accomplice{0x400915};
    // User 2 claims to be user 1, then brings in another node as himself and as user 3, and last
    // adds his own node again.
    for (const auto& forged : {entry(Modify, otherNode, 1), entry(Modify, accomplice, 2),
                               entry(Add, accomplice, 3), entry(Add, otherNode, 2)})
        server.send(CVmRosterNotifyRoom{otherNode, me, {forged}});
    EXPECT_EQ(user.session->FindUser(otherNode), UserId{2});
    EXPECT_EQ(user.session->FindUser(accomplice), UserId{});
    server.send(CVmRosterNotifyRoom{otherNode, me, {entry(Modify, otherNode, 2)}});
    EXPECT_EQ(user.heard().back(), "roster ~2");
}

TEST_F(Room, InvitesByNumberAndLogsNone) {
    UserId id{};
    const auto log = logOf([&] {
        // Without its leading zeros nothing is left of this number.
        EXPECT_EQ(meeting->InvitePhone("000", id, ""), RESULT_FAILURE);
        EXPECT_EQ(meeting->InvitePhone("0086 139-12345678", id, ""), RESULT_OK);
    });
    EXPECT_THAT(log, testing::HasSubstr("InvitePhone"));
    EXPECT_THAT(log, Not(testing::HasSubstr("12345678")));
    // The leading 00, the space and the dash are dropped. The name sent below keeps them, but
    // hides four digits.
    EXPECT_EQ(id, UserId{8613912345678});
    EXPECT_EQ(server.takeOne<CVmSvrRoomInviteTeleUser>().userName, "0086 139-****5678");
}

TEST_F(Room, SessionLimitsBurstsAndKeepsUnwatchedVideo) {
    const auto video = SendFlags::KeyFrame;
    const auto send = [&](SendFlags flags) { return user.session->SendData(9, flags, "v", false); };
    // Three key frames pass and the fourth is turned away, while a command and a frame marked
    // Exempt still go. The braces fix the order of the calls, and the five zeros match the five
    // messages counted below.
    EXPECT_THAT((std::array{send(video), send(video), send(video), send(video),
                            send(SendFlags::Command), send(video | SendFlags::Exempt)}),
                testing::ElementsAre(0, 0, 0, RESULT_NO_ROOM, 0, 0));
    EXPECT_EQ(server.take<CVmSvrSessAppData>().size(), 5);
    KitClock::pass(5ms);

    ResourceItem mine = channel("VIDEO_1", 9);
    mine.owner = NodeId{meInSession};
    server.send(CVmSvrSessUpdateResourceRspn{{}, meInSession, {{UpdateAction::Add, mine}}});
    // Nobody watches the client's own channel yet: the call succeeds, but nothing is sent until
    // the server reports a watcher.
    EXPECT_EQ(send(video), RESULT_OK);
    EXPECT_THAT(server.take<CVmSvrSessAppData>(), IsEmpty());
    server.send(CVmSvrSessionVideoSubChangNotify{9, meInSession, true});
    EXPECT_EQ(user.heard(), (Events{"unwatched 9", "resource VIDEO_1 1", "watched 9"}));
    EXPECT_EQ(send(video), RESULT_OK);
    server.takeOne<CVmSvrSessAppData>();
}

TEST_F(Room, SessionTakesVoiceFromAnotherThreadWhileTheMeetingGoes) {
    // Copies the counted pointer, so the session lives at least as long as a thread that speaks.
    const auto speak = [session = user.session] {
        for (int i = 0; i < 20; ++i) session->SendData(7, SendFlags::Voice, "a", false);
    };
    // All 20 arrive: voice is marked Exempt on the way out and so escapes the limit on bursts.
    std::thread(speak).join();
    const auto voice = server.take<CVmSvrSessAppData>();
    ASSERT_EQ(voice.size(), 20);
    EXPECT_EQ(voice[0]->flags, SendFlags::Voice | SendFlags::Exempt);

    // Speaks while another thread destroys the meeting. The jthread is joined when the test ends.
    std::jthread microphone(speak);
    std::thread([&] { destroy(); }).join();
    KitClock::settle();
    EXPECT_EQ(user.session->FindUser(otherNode), UserId{});
}

class Files : public Room {
protected:
    // Lists the pieces sent since the last call, each as block@offset+length.
    Events pieces() {
        Events list;
        for (const auto* piece : server.take<CVmSvrSessSendCacheData>())
            list.push_back(std::to_string(piece->blockId) + '@' + std::to_string(piece->offset) +
                           '+' + std::to_string(piece->data.GetPackageLength()));
        return list;
    }
    void confirm(uint32_t block, uint32_t to = meInSession) {
        server.send(CVmSvrSessSendCacheDataRspn{{}, to, 1, block, 0});
    }
    // Plays one piece of block {1, 0}. The default total of 6 fits "abcdef".
    void deliver(uint32_t position, const char* bytes, uint32_t total = 6, int result = 0) {
        server.send(CVmSvrRequestCacheDataRspn{
            {}, meInSession, 1, 0, position, total, result, 2, CDataPackage::Copy(bytes)});
    }
};

TEST_F(Files, GoUpInPacedPiecesOneBlockAtATime) {
    // Three pieces of 16384 bytes and a rest of 24575, which is one byte short of one and a half
    // pieces and goes out whole.
    user.files->SendCacheData({1, 0}, std::string(3 * 16384 + 24575, 'a'));
    user.files->SendCacheData({1, 1}, "");
    user.files->SendCacheData({1, 2}, "bb");
    user.files->SetFirstCacheData({1, 2});
    // Three pieces go at once, and the fourth waits for the clock.
    EXPECT_EQ(pieces(), (Events{"0@0+16384", "0@16384+16384", "0@32768+16384"}));
    KitClock::pass(200ms);
    EXPECT_EQ(pieces(), Events{"0@49152+24575"});

    // Block 0 stays unconfirmed, so the client asks after it and holds the other blocks back.
    KitClock::pass(20400ms);
    EXPECT_EQ(server.takeOne<CVmSvrCacheDataQueryRqst>().blockId, 0);
    confirm(0);
    // SetFirstCacheData has put block 2 before block 1. The empty block 1 then still goes out, as
    // one piece of no bytes.
    EXPECT_EQ(pieces(), Events{"2@0+2"});
    confirm(2);
    EXPECT_EQ(pieces(), Events{"1@0+0"});
    // Block 1 was sent but not confirmed, so it is not reported.
    EXPECT_EQ(user.heard(), (Events{"stored 0", "stored 2"}));
}

TEST_F(Files, StopAtACancelAndStartOverUnderTheNewOwner) {
    user.files->SendCacheData({2, 9}, std::string(200000, 'a'));
    user.files->CancelCacheData(2);
    KitClock::pass(1s);
    // The cancel stops the block after its first three pieces.
    EXPECT_EQ(pieces().size(), 3);

    user.files->SendCacheData({1, 0}, "a");
    confirm(0);
    user.files->SendCacheData({1, 1}, std::string(200000, 'a'));
    server.dropConnections();
    join();
    KitClock::pass(1s);
    // The client returns with another token and as 0x800118. Block 0 goes up again although it was
    // confirmed, and block 1 starts over at offset 0.
    letIn(2, NodeId{0x800118});
    EXPECT_EQ(server.takeOne<CVmSvrSessSendCacheData>().userId, NodeId{0x800118});
    confirm(0, 0x800118);
    EXPECT_EQ(pieces().at(0), "1@0+16384");
}

TEST_F(Files, ComeDownWholeWhateverIsRepeatedOrLies) {
    user.files->RequestCacheData({1, 0}, 5, true);
    server.takeOne<CVmSvrRequestCacheDataRqst>();
    // Neither a failed answer nor one with a huge total ends the request.
    deliver(0, "", 0, 11);
    deliver(0, "ab", 0xFFFFFFFF);
    deliver(0, "ab"), deliver(4, "??"), deliver(2, "cd"), deliver(2, "cd"), deliver(0, "ab");
    // 4 + 3 = 7 goes beyond the total of 6, so nothing of this piece is taken.
    deliver(4, "efg");
    EXPECT_THAT(user.heard(), IsEmpty());
    deliver(4, "ef"), deliver(0, "ab");
    // Answered from the bytes already there, without another piece from the server.
    user.files->RequestCacheData({1, 0}, 5, true);
    EXPECT_EQ(user.heard(), (Events{"block 0 abcdef", "block 0 abcdef"}));
}

TEST_F(Files, NearTheShownOneAreFetchedInTheirTurn) {
    for (const uint32_t block : {30, 14, 11}) user.files->RequestCacheData({1, block}, 7, true);
    // Block 10 is asked for first, and its neighbour 11 is raised from 7 to 0. Block 14 keeps its
    // 7, and 30 has no turn within the 20 seconds.
    user.files->RequestCacheData({1, 10}, 0, true);
    KitClock::pass(20s);
    std::vector<std::pair<int, int>> asked;
    for (const auto* request : server.take<CVmSvrRequestCacheDataRqst>())
        asked.emplace_back(request->blockId, request->priority);
    EXPECT_EQ(asked, (decltype(asked){{10, 0}, {11, 0}, {14, 7}}));
}

TEST_F(Files, ThatWereAskedForAreAskedForAgainAfterAReturn) {
    // One of the 20 is delivered, so 19 are asked for again.
    for (uint32_t block = 0; block < 20; ++block) user.files->RequestCacheData({1, block}, 1, true);
    deliver(0, "abcdef");
    server.dropConnections();
    join();
    letIn();
    EXPECT_EQ(server.take<CVmSvrRequestCacheDataRqst>().size(), 19);
}

TEST_F(Files, AreDownloadedFromTheLatestAddressUntilThatWorks) {
    // The first download gets a 404, so a second is needed, and that one must go to the address
    // sent last.
    HttpPeer web({{reply("", "", "404 Not Found")}, {reply("page")}});
    // With false, the answer to the request brings an address to download from instead of the
    // bytes.
    user.files->RequestCacheData({1, 0}, 0, false);
    server.takeOne<CVmSvrRequestCacheDataRqstEx>();
    for (const char* path : {"/old", "/new"})
        server.send(CVmSvrRequestCacheDataRspnEx{{}, meInSession, 1, 0, web.url(path)});
    Events heard;
    // The events are kept from inside the condition, because each call of heard empties the list.
    EXPECT_TRUE(beatUntil([&] { return skipPause(), !(heard = user.heard()).empty(); }));
    EXPECT_EQ(heard, Events{"block 0 page"});
    EXPECT_THAT(web.requests().back(), testing::StartsWith("GET /new "));
}
