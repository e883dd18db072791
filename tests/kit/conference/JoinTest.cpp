/*
 * Takes a meeting through joining, leaving, losing its connection and choosing a server, against
 * scripted servers that answer step by step. The tests start a join, answer the client's requests
 * through the helpers of MeetingFixture, move the held clock past the waits and compare the events
 * that the user has heard. The accept helpers take a request before they answer it, so they must
 * be called in the order in which the client asks. ServerChoice puts a load balancer in front,
 * whose answers decide which server gets the join.
 */
#include <cstring>

#include "MeetingFixture.h"
#include "kit/conference/messages/AlbMessages.h"

using testing::IsEmpty;

class Join : public MeetingFixture {};

TEST_F(Join, LeavesAndComesBack) {
    enter();
    EXPECT_EQ(meeting->GetServerTime(), 70000);
    // A join while already in is refused and must leave the roster alone, which finding user 2 on
    // the next line shows.
    EXPECT_EQ(join(), RESULT_NOT_INITIALIZED);
    EXPECT_EQ(meeting->SetUserRole(2, UserId{2}), RESULT_OK) << "the second join forgot the users";

    EXPECT_EQ(meeting->Leave(true), RESULT_OK);
    EXPECT_TRUE(server.takeOne<CVmSvrLeaveConfRqst>().closeConference);
    // An answer that names another node does not end the leave; the one for confNode does.
    server.send(CVmSvrLeaveConfRspn{.nodeId = otherNode});
    EXPECT_THAT(user.heard(), IsEmpty());
    server.send(CVmSvrLeaveConfRspn{.nodeId = confNode});
    EXPECT_EQ(user.heard(), (Events{"unregistered", "left 0"}));
    // The user's counted pointer keeps the session object alive after the leave, but its calls are
    // refused.
    EXPECT_EQ(user.session->SendData(7, SendFlags::Command, "x", false), RESULT_NOT_AVAILABLE);
    EXPECT_EQ(meeting->LockRoom(true), RESULT_NOT_AVAILABLE);

    enter();
}

TEST_F(Join, EndsWithOneReportWhereverItFailsAndWorksTheNextTime) {
    // Each case is what happens after a join and what the user then hears. Until the server
    // accepts the join, a failure comes as "joined" with its code; afterwards it comes as "out",
    // even before the room has answered. A refusal by the room itself differs: 30 is told as
    // "joined 30", and the second join, left unanswered, ends with "out 8".
    const std::pair<std::function<void()>, Events> cases[] = {
        {[] {}, {"joined 8"}},
        {[&] { acceptJoin(); }, {"out 8"}},
        {[&] { acceptJoin(), acceptBind(); }, {"out 8"}},
        {[&] { acceptJoin(), acceptInRoom(); }, {"joined 0", "out 8"}},
        {[&] { acceptJoin(), acceptBind(), acceptInRoom(30), KitClock::pass(31s), join(); },
         {"joined 30", "out 8"}},
        {[&] { acceptJoin(), acceptBind(1); }, {"out 8"}},
        {[&] { server.takeOne<CVmSvrJoinConfRqst>(), server.dropConnections(); }, {"joined 8"}},
        {[&] {
             server.takeOne<CVmSvrJoinConfRqst>();
             server.send(CVmSvrJoinConfRspn{.result = 14});
         },
         {"joined 14"}},
        {[&] { letIn(), user.heard(), server.send(CVmSvrConfCloseNotify{.reason = 12}); },
         {"unregistered", "out 12"}},
        {[&] { letIn(), user.heard(), meeting->Leave(false); }, {"unregistered", "left 0"}},
    };
    create();
    for (const auto& [play, reports] : cases) {
        ASSERT_EQ(join(), RESULT_OK);
        play();
        // Longer than the meeting waits for an answer, so the cases that end in silence have
        // failed by now.
        KitClock::pass(31s);
        EXPECT_EQ(user.heard(), reports);
        server.dropConnections();
    }
    enter();
}

TEST_F(Join, GivesUpAfterThreeDataConnections) {
    create();
    join();
    // The join's own connection must stand before the server refuses new ones, so that only the
    // data connection after acceptJoin fails.
    KitClock::settle();
    server.refuseConnections();
    acceptJoin();
    KitClock::pass(1900ms);
    EXPECT_THAT(user.heard(), IsEmpty());
    KitClock::pass(200ms);
    EXPECT_EQ(user.heard(), Events{"out 7"});

    // Now the first connection is refused too. Join still returns OK, and the failure reaches the
    // sink as "joined", because no join was accepted.
    EXPECT_EQ(join(), RESULT_OK);
    EXPECT_EQ(user.heard(), Events{"joined 7"});
}

TEST_F(Join, AsksARoomThatRefusedAgain) {
    create();
    join();
    acceptJoin(), acceptBind(), acceptInRoom(30);
    // No acceptJoin follows: after a refusal by the room, the second join asks only the room
    // again.
    EXPECT_EQ(join(), RESULT_OK);
    acceptInRoom();
    EXPECT_EQ(user.heard(), (Events{"joined 30", "joined 0"}));
}

TEST_F(Join, RegistersInASessionUntilThatAnswers) {
    create();
    join();
    acceptJoin(), acceptBind(), acceptInRoom();
    sendRoster();
    announceSession();
    server.takeOne<CVmSvrSessRegistRqst>();
    // The first request stays unanswered for 31 seconds, so acceptInSession takes a repeated one.
    KitClock::pass(31s);
    acceptInSession();
    // The first request is answered too, after all.
    server.send(CVmSvrSessRegisterRspn{
        .channel = me, .userId = NodeId{meInSession}, .sessionType = sessionType});
    KitClock::pass(31s);
    EXPECT_THAT(server.take<CVmSvrSessRegistRqst>(), IsEmpty());
    EXPECT_EQ(user.heard(), (Events{"joined 0", "roster +1+2", "session 3", "registered 0"}));
}

TEST_F(Join, TellsAFailoverAndLocksTheRoomAgain) {
    enter();
    meeting->LockRoom(true);
    server.dropConnections();
    EXPECT_EQ(user.heard(), (Events{"unregistered", "out 8"}));

    join();
    // The server hands out a new node on the way back, and acceptInRoom checks that the room
    // request carries it.
    confNode = NodeId{0x400300};
    // After a lost connection the request has the top bit of confFlags set. The token is now 2
    // instead of 1, and the user hears 4096 although the room answers 0.
    EXPECT_TRUE(acceptJoin(2).confFlags & 0x80000000);
    acceptInRoom();
    EXPECT_EQ(user.heard(), Events{"joined 4096"});
    EXPECT_TRUE(server.takeOne<CVmSvrRoomLockRqst>().lock);
}

TEST_F(Join, SetsTheClockOnlyByQuickAnswers) {
    enter();
    const uint32_t asked = server.takeOne<CVmSvrRealtimeStampSyncCheck>().tick;
    KitClock::pass(1s);
    // The answer took 1000 ms, and half of that is added: 5000 + 500 = 5500.
    server.send(CVmSvrRealtimeStampSyncSet{.rootTime = 5000, .tick = asked});
    EXPECT_EQ(server.takeOne<CVmSvrRealtimeStampSyncCheck>().timeStamp, 5500);
    // A tick two lower makes the round trip look like 1002 ms, which is too slow, so 9000 is
    // ignored and the stamp stays.
    server.send(CVmSvrRealtimeStampSyncSet{.rootTime = 9000, .tick = asked - 2});
    EXPECT_EQ(server.takeOne<CVmSvrRealtimeStampSyncCheck>().timeStamp, 5500);
}

TEST_F(Join, HoldsWhatComesTooEarly) {
    create();
    join();
    acceptJoin(), acceptBind();
    announceSession();
    sendRoster();
    server.send(CVmSvrSessAppData{otherInSession, sessionChannel, {}, CDataPackage::Copy("hi")});
    acceptInRoom();
    EXPECT_EQ(user.heard(), (Events{"joined 0", "roster +1+2"}));
    // The roster is told right after the join, the session only later, and the data has to wait
    // until the user is registered in the session.
    KitClock::pass(1s);
    acceptInSession();
    EXPECT_EQ(user.heard(), (Events{"session 3", "registered 0", "to all 2 7 hi"}));
}

TEST_F(Join, SurvivesASinkThatLeavesOrGoesInAnyCall) {
    for (const bool destroys : {false, true}) {
        // A full round has ten events: four from letIn, two texts, two tokens and the two of the
        // dropped connection.
        for (int call = 1; call <= 10; ++call) {
            int calls = 0;
            user.onEvent = [&] {
                if (++calls != call) return;
                meeting->Leave(false);
                if (!destroys) return;
                destroy();
                // Releases the user's hold on the session, perhaps while that session is still in
                // the call that led here.
                user.session = nullptr;
            };
            create();
            join();
            try {
                letIn();
                server.send(CVmSvrSessUserDataListNotify{{}, meInSession, {{"a", ""}, {"b", ""}}});
                server.send(CVmSvrRoomTokenListNotify{{}, me, {{"a"}, {"b"}}});
            } catch (const std::runtime_error&) { // the client has stopped asking
            }
            server.dropConnections();
            // After a destroy nothing more may be heard, which also means that Leave may not call
            // back before it returns. Without a destroy, the leave adds events of its own.
            EXPECT_TRUE(destroys ? calls == call : calls >= call) << calls << " " << call;
            // Must come before calls goes out of scope, since the hook refers to it.
            destroy();
        }
    }
}

// Before the join is answered and in the open session, on each of the client's channels.
TEST_F(Join, SurvivesEveryMessageInEveryState) {
    create();
    for (const uint16_t type : CVmPduBase::GetKinds().GetTypes()) {
        const std::string sample = wireSamples<ConferenceFamily>(type).front().bytes;
        for (const bool open : {false, true}) {
            join();
            open ? letIn() : void(server.takeOne<CVmSvrJoinConfRqst>());
            server.sendBytes(sample.substr(0, sample.size() / 2));
            for (const uint32_t to : {me, meInSession}) {
                std::string bytes = sample;
                // Bytes 6 to 9 are overwritten with the receiver's id, so that the message is sent
                // to the room id and then to the session id. Shorter samples go out unchanged.
                if (bytes.size() >= 10) std::memcpy(&bytes[6], &to, 4);
                server.sendBytes(bytes);
            }
            server.dropConnections();
        }
    }
    user.heard();
    enter();
}

// Joins through a load balancer in the constructor, so each test begins with a ping request to be
// answered. The answers name centre 5 and host 9, which later requests repeat as "5" or "5_9".
class ServerChoice : public MeetingFixture {
protected:
    ServerChoice() {
        create(alb.url());
        join();
    }

    const CAlbUserPingCreateRequest& answerPing(const std::string& url, int result = 0,
                                                const std::string& setting = {}) {
        const auto& request = alb.takeOne<CAlbUserPingCreateRequest>();
        CAlbPingResponseEx answer{{result, url, "tcp://top:1"}};
        answer.ipOwner = 1;
        answer.idcId = "5";
        answer.hostId = "9";
        answer.setting = setting;
        alb.send(answer);
        return request;
    }

    ScriptedServer<CAlbPingBase> alb;
};

TEST_F(ServerChoice, JoinsWithTheSettingsButKeepsTheFirstCodec) {
    const auto setting = [](std::string seats, std::string codec) {
        return "<conf><license site='9' conf='" + seats + "'/><time end='900'/><audio codec='" +
               codec + "'/></conf>";
    };
    EXPECT_FALSE(answerPing(server.url(), 0, setting("200", "3")).failover);
    const auto& request = acceptJoin();
    EXPECT_EQ(request.topServer, "top:1");
    EXPECT_EQ(request.endTime, 900);
    EXPECT_EQ(request.confFlags, 0x20);
    EXPECT_EQ(user.heard(), Events{"config " + setting("200", "3")});

    server.dropConnections();
    join();
    // The new settings count except for the codec: 300 seats replace 200, but codec 3 stays
    // although 4 is offered.
    EXPECT_TRUE(answerPing(server.url(), 0, setting("300", "4")).failover);
    const auto& again = server.takeOne<CVmSvrJoinConfRqst>();
    EXPECT_EQ(again.confSeats, 300);
    EXPECT_EQ(again.confResources.at(0).value, 3);
}

TEST_F(ServerChoice, AsksAgainUntilItIsRefusedOrTheUserLeaves) {
    // The pause depends on the result and on repetition: 500 ms after the first 81, 1000 ms after
    // the second, 3000 ms after a 3. Looking one millisecond early pins it down.
    for (const auto& [result, pause] : {std::pair(81, 500ms), {81, 1000ms}, {3, 3000ms}}) {
        answerPing({}, result);
        KitClock::pass(pause - 1ms);
        EXPECT_THAT(alb.take<CAlbUserPingCreateRequest>(), IsEmpty());
        KitClock::pass(1ms);
    }
    alb.takeOne<CAlbUserPingCreateRequest>();
    // An unreadable answer does not end the join: the balancer is asked again within 30 seconds,
    // and only the 15 ends it.
    alb.sendBytes("nonsense");
    KitClock::pass(30s);
    answerPing({}, 15);
    EXPECT_EQ(user.heard(), Events{"joined 15"});

    join();
    answerPing({}, 3);
    meeting->Leave(false);
    // Neither the changed line nor the end of the 3000 ms pause may revive the join.
    meeting->SetISPNet("");
    KitClock::pass(4s);
    EXPECT_THAT(alb.take<CAlbUserPingCreateRequest>(), IsEmpty());
}

TEST_F(ServerChoice, AChangeOfTheLineDoesNotResumeAJoinThatWasGivenUp) {
    answerPing(server.url());
    server.takeOne<CVmSvrJoinConfRqst>();
    meeting->Leave(false);
    meeting->SetISPNet("");
    KitClock::pass(4s);
    EXPECT_THAT(server.take<CVmSvrJoinConfRqst>(), IsEmpty());
}

TEST_F(ServerChoice, AvoidsAHostThatWasNamedThreeTimes) {
    // Host 9 is named in each answer. The second and third requests give only centre 5; after the
    // third answer, the fourth adds the host.
    for (const char* asked : {"", "5", "5", "5_9"}) {
        EXPECT_EQ(answerPing(server.url()).idc, asked);
        server.dropConnections();
        join();
    }
}

TEST_F(ServerChoice, TimesCentresWhenTheLoadBalancerAsksForIt) {
    alb.takeOne<CAlbUserPingCreateRequest>();
    // Only the second notice has a url to time, and the next request names its centre, 7.
    alb.send(CAlbPingInfo{R"(<pinginfo><ping idc="6" ipowner="1"/></pinginfo>)"});
    alb.send(CAlbPingInfo{R"(<pinginfo><ping idc="7" ipowner="1" url="http://a/"/></pinginfo>)"});
    EXPECT_EQ(alb.takeOne<CAlbUserPingCreateRequest>().idc, "7");

    // Where none of the offered servers answers the probe, the first is taken.
    CAlbPingResponseEx answer{{0, server.url()}};
    answer.otherServers = R"(<other svr="tcp://127.0.0.3:1" idcid="8" filename="probe"/>)";
    alb.send(answer);
    KitClock::pass(15s);
    EXPECT_EQ(server.take<CVmSvrJoinConfRqst>().size(), 1);
}

TEST_F(ServerChoice, FollowsReconnectNotices) {
    answerPing(server.url());
    // Kind 1 gives only a host, so centre 5 is kept and "17" is asked for as "5+17". Kind 3 gives
    // both, and "6_18" becomes "6+18".
    for (const auto& [kind, target, asked] : {std::tuple(1u, "17", "5+17"), {3u, "6_18", "6+18"}}) {
        letIn();
        user.heard();
        // A notice for user 2 is ignored, and so is one that names host 9, where the client
        // already is.
        server.send(CVmUserReconnectNotify{.userId = UserId{2}});
        server.send(CVmUserReconnectNotify{.userId = UserId{1}, .kind = 1, .target = "9"});
        EXPECT_THAT(user.heard(), IsEmpty());
        server.send(CVmUserReconnectNotify{.userId = UserId{1}, .kind = kind, .target = target});
        EXPECT_EQ(user.heard(), (Events{"unregistered", "out 8"}));
        join();
        EXPECT_EQ(answerPing(server.url()).idc, asked);
    }

    letIn();
    user.heard();
    ScriptedServer<CVmPduBase> next;
    // Kind 2 asks the balancer while the session goes on. The first answer names the present
    // server and changes nothing; the second names another, and only then is the session given up.
    for (const std::string& url : {server.url(), next.url()}) {
        EXPECT_THAT(user.heard(), IsEmpty());
        server.send(CVmUserReconnectNotify{.userId = UserId{1}, .kind = 2});
        EXPECT_EQ(answerPing(url).idc, "5_9");
    }
    EXPECT_EQ(user.heard(), (Events{"unregistered", "out 8"}));
    // The new server is remembered: the join reaches it without another answer from the balancer.
    join();
    EXPECT_EQ(next.take<CVmSvrJoinConfRqst>().size(), 1);
}
