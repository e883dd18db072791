/*
 * Runs a LiveServer inside the test and lets clients join it over sockets, talk, share files and
 * lose their connections. The fixture holds the clock, so a test has to move time itself with
 * pass, passUntil or settle before it looks at an answer. Most scenes act through one Participant
 * and read what another one, often a latecomer, has collected in its roster, heard, forMe, blocks,
 * joins and leaves. Where a Participant would be too well behaved, a bare TPUser sends encoded
 * messages instead.
 */
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/module/ModuleBytes.h"
#include "kit/room/qa/QaMessages.h"
#include "kit/room/vote/VoteMessages.h"
#include "local-service/live/LiveServer.h"

#include <zlib.h>

#include <filesystem>
#include <fstream>

#include "kit/conference/messages/CVmPduBase.h"
#include "local-service/live/UdpDetour.h"
#include "support/kit/KitTest.h"
#include "support/kit/Participant.h"
#include "support/kit/TPPeer.h"
#include "support/kit/WireSamples.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Key;
using Step = local::LiveServer::Step;

// These numbers index a Participant's sessions. In the raw messages further down the same session
// is addressed as 0x15 plus its number.
constexpr uint16_t audio = 1, video = 2, docs = 3, chat = 4, qa = 5, vote = 6, files = 8,
                   broadcast = 16;

// The length is also the seed, so a second call with the same length gives the same bytes and a
// test need not keep what it sent. Another length gives other contents, not just a longer string.
std::string sample(size_t length) {
    std::string bytes(length, 0);
    std::ranges::generate(bytes, std::minstd_rand(length));
    return bytes;
}

class LiveClass : public KitTest {
protected:
    LiveClass() { KitClock::hold(); }

    // RESULT_OK from join only says that the attempt has begun, and a join that is refused later
    // returns it too. Being in the room takes time to pass.
    static void enter(Participant& who) {
        EXPECT_EQ(who.join(), RESULT_OK);
        EXPECT_TRUE(KitClock::passUntil([&] { return who.isIn(); }));
    }
    void enterBoth() {
        enter(teacher_);
        enter(student_);
    }

    /// They see each other, exchange session data and a file, lose the server, and do it again.
    void goThroughAClass(Participant& teacher, Participant& student) {
        // The second round uses the same participants after the server was lost, so anything left
        // over from the first would show up here.
        for (const uint32_t round : {0, 1}) {
            SCOPED_TRACE(round);
            enter(teacher);
            enter(student);
            ASSERT_TRUE(KitClock::passUntil([&] { return teacher.roster.size() == 2; }));
            EXPECT_EQ(teacher.roster[student.id].name, "user 2");
            EXPECT_THAT(student.roster, ElementsAre(Key(teacher.id), Key(student.id)));

            std::vector<std::string> said;
            // Lengths run from 160 to 16000 bytes, 808,000 in all. The string is kept in said
            // before it is sent, so order and contents can both be compared.
            for (size_t i = 1; i <= 100; ++i)
                EXPECT_EQ(teacher[broadcast].sendToAll(said.emplace_back(sample(i * 160))),
                          RESULT_OK);
            ASSERT_TRUE(
                KitClock::passUntil([&] { return student[broadcast].heard.size() == 100; }));
            // Taking the list out leaves it empty for the next round, whose wait counts to 100
            // again. A mismatch prints only a failed condition, not all the bytes.
            EXPECT_TRUE(std::exchange(student[broadcast].heard, {}) == said);
            EXPECT_EQ(student[broadcast].lastSender, teacher.id);
            // Without a second argument of true, sendToAll gives the sender no echo.
            EXPECT_THAT(teacher[broadcast].heard, IsEmpty());

            // The round is part of the id because blocks of the first round stay in the student's
            // map, and the wait below would otherwise end at once.
            const FileBlockId block{7, round};
            // The second that follows lets the request reach the server ahead of the data, so the
            // request has to be kept until the block arrives.
            student[files].fileBlock->RequestCacheData(block, 0, true); // before it is there
            KitClock::pass(1s);
            teacher[files].fileBlock->SendCacheData(block, sample(200000 + round));
            ASSERT_TRUE(KitClock::passUntil([&] { return student[files].blocks.contains(block); }));
            EXPECT_TRUE(student[files].blocks[block] == sample(200000 + round));

            server_.dropAll();
            ASSERT_TRUE(KitClock::passUntil([&] { return !teacher.isIn() && !student.isIn(); }));
        }
        // One successful join for each round and one loss for each dropAll. A lost connection is
        // reported as 8.
        EXPECT_THAT(student.joins, ElementsAre(0, 0));
        EXPECT_THAT(student.leaves, ElementsAre(8, 8));
        // Two people, two rounds and two connections each make 8. The count is exact, so nobody
        // else may join during this scene.
        EXPECT_EQ(server_.acceptedConnections(), 8); // real sockets, two for each join
    }

    // Declared before the participants because they take their addresses from it when they are
    // built. It is also destroyed after them.
    local::LiveServer server_;
    // One joins by URL and the other by bare address, so both forms are used in the scenes with
    // these two.
    Participant teacher_{1, Participant::organizer, server_.albUrl()};
    Participant student_{2, Participant::attendee, server_.albAddress()};
};

TEST_F(LiveClass, RunsOverTcp) {
    server_.setSettings(R"(<conf><audio codec="3"/></conf>)");
    goThroughAClass(teacher_, student_);
    EXPECT_EQ(teacher_.settings, R"(<conf><audio codec="3"/></conf>)");
    EXPECT_EQ(student_.settings, teacher_.settings);
}

TEST_F(LiveClass, RunsOverUdpThatLosesDatagrams) {
    // Optional because the detour has to be built and destroyed inside onNetwork rather than where
    // the scope begins and ends.
    std::optional<UdpDetour> detour;
    onNetwork([&] { detour.emplace(server_.serverAddress()); });
    // Two participants of its own go through the detour. The fixture's pair never joins here,
    // which keeps the connection count at 8.
    Participant teacher(1, Participant::organizer, detour->entry.url("tcp"), false);
    Participant student(2, Participant::attendee, detour->entry.url("tcp"), false);
    goThroughAClass(teacher, student);
    // Shows that datagrams really were lost. Without this the scene could pass over a path that
    // dropped nothing.
    EXPECT_GT(detour->lost, 100);
    onNetwork([&] { detour.reset(); });
}

TEST_F(LiveClass, GoesOnAtAnotherServerWhichIsSentTheFilesAgain) {
    enterBoth();
    // The handle arrives with the server's answer, so it may be read only after time has settled.
    teacher_[docs].fileBlock->AllocFileHandle(1);
    KitClock::settle();
    const FileBlockId page{teacher_[docs].fileHandle, 0};
    // The only time the test sends this block. After the move nothing here sends it again, so the
    // teacher's client must do so by itself for the student to get it.
    teacher_[docs].fileBlock->SendCacheData(page, sample(50000));
    KitClock::pass(1s);

    server_.failOver();
    server_.serveBlocksByHttp();
    KitClock::settle();
    enterBoth();
    // The second entry is the failover code and not 0, so a joined client cannot be told by 0
    // alone.
    EXPECT_THAT(teacher_.joins, ElementsAre(0, CONF_RESULT_FAILOVER));
    KitClock::pass(1s);
    student_[docs].fileBlock->RequestCacheData(page, 0, false);
    KitClock::pass(1s);
    EXPECT_TRUE(student_[docs].blocks[page] == sample(50000));
}

TEST_F(LiveClass, ATroubledJoinIsReportedOnceAndTheNextOneWorks) {
    // With an answer the step is refused with that code; without one it is stalled. The two lists
    // are what the client must have reported 40 s later. A join refused with 14 gives joins {14},
    // a stalled one gives joins {8}, and trouble at the bind shows up as leaves {8}, whatever the
    // server answered.
    const struct {
        Step step;
        std::optional<int> answer;
        std::vector<int> joins, leaves;
    } cases[] = {
        {Step::Ping, 5, {5}, {}},   {Step::Ping, {}, {}, {}}, // it goes on asking
        {Step::Join, 14, {14}, {}}, {Step::Join, {}, {8}, {}},      {Step::Bind, 1, {}, {8}},
        {Step::Bind, {}, {}, {8}},  {Step::Register, 17, {17}, {}}, {Step::Register, {}, {}, {8}},
    };
    for (const auto& [step, answer, joins, leaves] : cases) {
        SCOPED_TRACE(testing::Message() << int(step) << " answered " << answer.value_or(-1));
        // A new participant for each case, so its lists start empty.
        Participant student(3, Participant::attendee, server_.albUrl());
        if (answer) server_.refuse(step, *answer);
        else server_.stall(step);
        EXPECT_EQ(student.join(), RESULT_OK);
        KitClock::pass(40s);
        // The room may be entered before the bind fails, or not.
        if (step == Step::Bind) student.joins.clear();
        EXPECT_EQ(student.joins, joins);
        EXPECT_EQ(student.leaves, leaves);

        // The attempt is ended before the server recovers. A stalled ping is still being repeated
        // and could otherwise get through on its own. Joining again with the same object then
        // shows that the trouble left nothing behind.
        student.meeting->Leave(false);
        KitClock::settle();
        server_.recover();
        enter(student);
    }
}

TEST_F(LiveClass, ALatecomerFindsTheRoomAsItIs) {
    enter(teacher_);
    teacher_.meeting->Publish(1, 0);
    teacher_.meeting->SetRoomData("topic", "limits");
    teacher_.meeting->SetUserStatus(0x20, teacher_.id);
    teacher_[chat].session->SetSessionData("mode", "quiet");
    teacher_[chat].session->SetToken({"pen"}, true);
    teacher_[chat].update(UpdateAction::Add, {.type = 26, .description = "mode", .value = 1});
    // Added with 1 and changed to 3: the latecomer must find 3, the present value and not the
    // first one.
    teacher_[chat].update(UpdateAction::Modify, {.type = 26, .description = "mode", .value = 3});
    KitClock::pass(25s);
    enter(student_);

    EXPECT_EQ(student_.published, 1u);
    EXPECT_EQ(student_.data["topic"], "limits");
    EXPECT_EQ(student_.roster[teacher_.id].status, 0x20u);
    EXPECT_EQ(student_[chat].data["mode"], "quiet");
    EXPECT_EQ(student_[chat].resources["mode"].value, 3u);
    EXPECT_EQ(student_[chat].tokenOwners["pen"], teacher_.id);
    KitClock::pass(15s);
    // The room's time counts from its beginning and not from this student's entry: 25 s before he
    // came and 15 s since are 40,000 ms.
    EXPECT_NEAR(student_.meeting->GetServerTime(), 40000, 100);

    student_[chat].session->SetToken({"pen"}, true);
    // The first request must be answered while the teacher still holds the token, or both would
    // succeed. Dropping her frees it, so the second one does.
    KitClock::settle();
    server_.drop(teacher_.id);
    student_[chat].session->SetToken({"pen"}, true);
    KitClock::settle();
    EXPECT_THAT(student_[chat].tokenResults, ElementsAre(RESULT_ALREADY_EXISTS, RESULT_OK));
    EXPECT_THAT(student_.roster, ElementsAre(Key(student_.id)));
}

TEST_F(LiveClass, ALatecomerIsToldWhatTheModulesHaveSaid) {
    const auto document = [](uint32_t id) {
        KtDocument opened;
        opened.id = id;
        return *encodeDocument(opened);
    };
    enter(teacher_);
    const std::string first = document(1), second = document(2),
                      stroke = bytesOf("01 0308 0000000000000000 02000000"),
                      page = bytesOf("01 0302 02 02000000 05000000 00000000");
    // Seven messages go out and the latecomer is to hear three: second, stroke and page, in the
    // order they were sent. The others must not be repeated to him.
    for (const std::string& message : {first, second, bytesOf("01 0308 0000000000000000 01000000"),
                                       bytesOf("01 0302 02 02000000 04000000 00000000"), stroke,
                                       page, bytesOf("01 0302 01 01000000 00000000 00000000")})
        teacher_[docs].sendToAll(message);
    teacher_[chat].sendToAll("<a/>");
    teacher_[qa].ask(*toBytes(pdu_qa_question{{.content = "why"}}));
    KitClock::settle();
    // The question is sent without a serial and comes back to its asker with serial 1, so the
    // server numbers it.
    const std::string question = *toBytes(pdu_qa_question{{.content = "why", .serial = 1}});
    EXPECT_THAT(teacher_[qa].heard, ElementsAre(question));

    enter(student_);
    // Questions are not sent to a latecomer unasked. He asks for them, and the answer goes to
    // forMe, since it is meant for him alone.
    student_[qa].ask(bytesOf("01 0905 00000000"));
    student_[docs].ask(bytesOf("01 0502 00000000"));
    KitClock::settle();
    EXPECT_THAT(student_[docs].heard, ElementsAre(second, stroke, page));
    EXPECT_THAT(student_[docs].forMe, ElementsAre(testing::StartsWith(bytesOf("01 0502"))));
    ASSERT_EQ(student_[qa].forMe.size(), 1u);
    // The compressed history starts after the first 11 bytes of the answer.
    const std::string packed = student_[qa].forMe[0].substr(11);
    std::string history(question.size(), 0);
    uLongf length = history.size();
    uncompress(reinterpret_cast<Bytef*>(history.data()), &length,
               reinterpret_cast<const Bytef*>(packed.data()), packed.size());
    EXPECT_EQ(history, question);

    KitClock::pass(25s);
    teacher_[chat].sendToAll("<b/>"); // which a connection that has died silently takes as well
    KitClock::settle();
    server_.drop(student_.id);
    KitClock::settle();
    enter(student_);
    // One history for each entry: the first was sent when only <a/> had been said, the second
    // after the drop and with both messages. The list is not emptied in between.
    EXPECT_THAT(student_[chat].forMe,
                ElementsAre(bytesOf("01 0301 0100 01000000 0400 3c612f3e"),
                            bytesOf("01 0301 0200 01000000 0400 3c612f3e 02000000 0400 3c622f3e")));
}

TEST_F(LiveClass, PagesComeAsFastAsTheConnectionTakesThemAndHoldUpNobody) {
    enterBoth();
    // A bare connection plays the publisher, so blocks can be sent with a handle and session of
    // the test's choosing.
    TPUser publisher;
    CNetAddress address;
    address.Set(server_.serverAddress());
    publisher.connect(CONNECTION_TP_TCP, address);
    KitClock::settle();
    publisher.send(encoded<CVmPduBase>(CVmSvrJoinConfRqst{.confId = Participant::confId}));

    // One page is 14,680,064 bytes and the six together are 88,080,384. Each is filled with its
    // own letter, so page 3 is all 'd'.
    constexpr uint32_t pages = 6, size = 14 << 20; // more than a connection keeps for a slow peer
    for (uint32_t page = 0; page < pages; ++page) {
        publisher.send(encoded<CVmPduBase>(
            CVmSvrSessSendCacheData{.userId = NodeId{0x15 + docs},
                                    .fileHandle = 9,
                                    .blockId = page,
                                    .blockLength = size,
                                    .data = CDataPackage::Copy(std::string(size, 'a' + page))}));
        KitClock::settle();
    }
    // Starts at the full count, so the check below fails if the chat message never arrives or
    // arrives after the last page. The callback notes how many pages were there when it came.
    size_t pagesBefore = pages;
    student_[chat].onData = [&] { pagesBefore = student_[docs].blocks.size(); };
    for (uint32_t page = 0; page < pages; ++page)
        student_[docs].fileBlock->RequestCacheData({9, page}, 1, true);
    // Sent after all the pages were requested, yet it has to overtake at least one of them.
    teacher_[chat].sendToAll("<a/>");
    ASSERT_TRUE(KitClock::passUntil([&] { return student_[docs].blocks.size() == pages; }));
    EXPECT_TRUE((student_[docs].blocks[{9, 3}] == std::string(size, 'd')));
    EXPECT_LT(pagesBefore, pages);
    EXPECT_THAT(student_.leaves, IsEmpty());
}

TEST_F(LiveClass, AnAttendeeRulesNothingAndTakesNothingAway) {
    enterBoth();
    const std::string slides = *encodeDocument({.pages = {{}}, .id = 1, .name = "slides"}),
                      page = *toBytes(DocCommand{PD_CMD_ACTIVE, 1});
    teacher_[docs].sendToAll(slides);
    teacher_[docs].sendToAll(page);
    teacher_[docs].fileBlock->SendCacheData({1, 0}, "limits");
    teacher_[video].update(UpdateAction::Add, {RESOURCE_CHANNEL, "VIDEO_1", teacher_.id, 0});
    KitClock::settle();

    // From here the student tries to change what the teacher has set up. The results are read
    // later through a newcomer, who sees what the server kept and not what the student's own
    // client believes.
    student_[docs].fileBlock->SendCacheData({1, 0}, "nonsense");
    KitClock::settle();
    student_[docs].fileBlock->CancelCacheData(1);
    student_.meeting->Publish(1, 0);
    student_.meeting->LockRoom(true);
    student_.meeting->SetRoomData("topic", "none");
    student_.meeting->SetUserStatus(0x80, teacher_.id);
    student_.meeting->EjectUser(teacher_.id);
    student_[chat].update(UpdateAction::Add, {.type = 26, .description = "mode", .value = 0});
    student_[audio].update(UpdateAction::Add, {RESOURCE_CHANNEL, "A_LIVE_ON_DEMAND"});
    student_[video].update(UpdateAction::Remove, student_[video].resources["VIDEO_1"]);
    KitClock::settle();
    student_[docs].sendToAll(*encodeDocument({.pages = {{}}, .id = 2, .name = "cover"}));
    student_[docs].sendToAll(*toBytes(DocCommand{PD_CMD_ACTIVE, 2}));
    student_[docs].sendToAll(*toBytes(DocCommand{PD_CMD_CLOSED, 1}));
    // His own id under another's name. The vote below does it the other way round and names user 1
    // in its contents while user 2 sends it.
    UserInfo liar;
    liar.id = student_.id;
    liar.name = "teacher";
    student_[chat].sendToAll(chatXml(liar, true, "", ""), true);
    student_[vote].sendToAll(*toBytes(pdu_vote_command{
        VOTE_CMD_FEEDBACK, "g", student_.id, R"(<module><command userid="1"/></module>)"}));
    KitClock::settle();

    Participant late(3, Participant::attendee, server_.albUrl());
    late.join(true);
    EXPECT_TRUE(KitClock::passUntil([&] { return late.isIn(); }));
    EXPECT_TRUE(teacher_.roster.contains(late.id)) << "only the staff may hide";
    EXPECT_FALSE(teacher_.ejected);
    EXPECT_EQ(late.published, 0u);
    EXPECT_THAT(late.data, IsEmpty());
    EXPECT_EQ(late.roster[teacher_.id].status, 0u);
    EXPECT_FALSE(late[chat].resources.contains("mode"));
    EXPECT_THAT(late[chat].forMe, IsEmpty()) << "in the teacher's name";
    EXPECT_THAT(late[vote].heard, IsEmpty()) << "in the teacher's name";
    // Channel 0 means there is no such resource. The student's audio channel was not made, while
    // the teacher's video channel has survived his attempt to remove it.
    EXPECT_EQ(late[audio].channel("A_LIVE_ON_DEMAND"), 0u);
    EXPECT_NE(late[video].channel("VIDEO_1"), 0u);
    EXPECT_THAT(late[docs].heard, testing::IsSupersetOf({slides, page}));
    // The teacher's two messages and one more, so two of the student's three were dropped. Which
    // one is left is not checked.
    EXPECT_EQ(late[docs].heard.size(), 3u);
    late[docs].fileBlock->RequestCacheData({1, 0}, 0, true);
    KitClock::settle();
    EXPECT_EQ((late[docs].blocks[{1, 0}]), "limits");
}

TEST_F(LiveClass, DataReachesThoseItIsFor) {
    enterBoth();
    teacher_[chat].sendToAll("all", true);
    teacher_[chat].session->Unicast(student_.id, SendFlags::Command, "you");
    // He listens on VOIP_LISTEN while the teacher speaks on VOIP_SPEAKER, so the server has to
    // carry the voice from one channel to the other.
    student_[audio].update(UpdateAction::JoinChannel, student_[audio].resources["VOIP_LISTEN"]);
    teacher_[video].update(UpdateAction::Add, {RESOURCE_CHANNEL, "VIDEO_1", teacher_.id, 0});
    // The student's client must know VIDEO_1 before he joins it. Looked up too early, the map
    // would give an empty resource.
    KitClock::settle();
    student_[video].update(UpdateAction::JoinChannel, student_[video].resources["VIDEO_1"]);
    KitClock::settle();
    teacher_[audio].session->SendData(teacher_[audio].channel("VOIP_SPEAKER"), SendFlags::Voice,
                                      "voice", false);
    teacher_[video].session->SendData(teacher_[video].channel("VIDEO_1"), SendFlags::KeyFrame,
                                      "picture", false);
    KitClock::settle();

    EXPECT_THAT(teacher_[chat].heard, ElementsAre("all"));
    EXPECT_THAT(student_[chat].heard, ElementsAre("all"));
    EXPECT_THAT(student_[chat].forMe, ElementsAre("you"));
    EXPECT_THAT(student_[audio].heard, ElementsAre("voice"));
    EXPECT_THAT(student_[video].heard, ElementsAre("picture"));

    student_.meeting->Leave(false);
    KitClock::settle();
    // Nobody watches when the channel is made, then the student joins it, then he leaves the room.
    EXPECT_THAT(teacher_[video].watched, ElementsAre(false, true, false));
    enter(student_);
    teacher_.meeting->Leave(false);
    KitClock::settle();
    EXPECT_EQ(student_[video].channel("VIDEO_1"), 0u);
}

TEST_F(LiveClass, ItsOrganizerLocksEjectsAndCloses) {
    enterBoth();
    teacher_.meeting->SetUserRole(4, student_.id);
    teacher_.meeting->EjectUser(student_.id);
    teacher_.meeting->LockRoom(true);
    KitClock::settle();
    EXPECT_EQ(student_.roster[student_.id].role, 4u);
    // Ejection is only announced to him. It does not end his connection, as his one leave is the
    // 12 that follows when the room closes.
    EXPECT_TRUE(student_.ejected);

    Participant late(3, Participant::attendee, server_.albUrl());
    late.join();
    KitClock::pass(1s);
    EXPECT_THAT(late.joins, ElementsAre(15));

    // The same user from a second place. The lock does not keep the organizer out, and the earlier
    // connection is ended with 10.
    Participant elsewhere(1, Participant::organizer, server_.albUrl());
    enter(elsewhere);
    EXPECT_THAT(teacher_.leaves, ElementsAre(10));
    // With true the room is closed for everybody, whereas Leave(false) in the other scenes takes
    // out only the caller.
    elsewhere.meeting->Leave(true);
    KitClock::settle();
    EXPECT_THAT(student_.leaves, ElementsAre(12));
    EXPECT_THAT(server_.roster(Participant::confId), IsEmpty());
}

TEST_F(LiveClass, OutlivesAMemberWhoSendsRubbish) {
    TPUser rude;
    CNetAddress address;
    address.Set(server_.serverAddress());
    rude.connect(CONNECTION_TP_TCP, address);
    KitClock::settle();
    const auto send = [&](const auto& message) { rude.send(encoded<CVmPduBase>(message)); };
    send(CVmSvrJoinConfRqst{.confId = "another"});

    // Mostly words that mean something: his ids and the server's in some session, small numbers.
    std::minstd_rand random;
    const auto word = [&]() -> uint32_t {
        // Sessions run from 0x15 to 0x2C and small numbers from 0 to 19.
        const uint32_t session = 0x15 + random() % 24, small = random() % 20;
        return std::array{
            0x400100 + session, 0xFFC00000 + session, small, small << 16, 0u, 1u}[random() % 6];
    };
    auto types = CVmPduBase::GetKinds().GetTypes();
    // Leaving would end his membership, and the rounds after it would no longer test a member.
    std::erase(types, CVmSvrLeaveConfRqst::type);
    for (int round = 0; round < 200; ++round) {
        // Registered anew in each round, as the rubbish of the last one may have undone it.
        send(CVmSvrRegisterRoomRqst{});
        for (uint32_t session = 1; session <= 20; ++session)
            send(CVmSvrSessRegistRqst{.rootSvrId = 0x15 + session});
        for (const uint16_t type : types) {
            std::string message = number(type, 2);
            // Between none and eleven words follow the type, so messages are often too short or
            // too long for what they claim to be.
            for (int words = random() % 12; words > 0; --words) message += number(word());
            rude.send(message);
        }
        KitClock::settle();
    }
    EXPECT_THAT(rude.ends, IsEmpty());
    // He was answered all along. Without this, a server that ignored him would pass as well.
    EXPECT_GT(rude.received.size(), 1000u);
    enterBoth();
}

TEST_F(LiveClass, TakesUploads) {
    struct : IUploadServiceSink {
        void OnUploadStatus(const std::string&, UploadStatus status, uint32_t) override {
            // Progress is left out, so each upload adds one entry, its end.
            if (status != UploadStatus::Running) ends.push_back(status);
        }
        std::vector<UploadStatus> ends;
    } sink;
    // The process id keeps test runs on the same machine from sharing a file.
    const std::string name = "slides-" + std::to_string(getpid());
    const auto path = std::filesystem::temp_directory_path() / name;
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before the upload reads it.
    std::ofstream(path) << sample(700000);
    const auto service = teacher_.meeting->CreateUploadService(server_.uploadUrl(), &sink);

    server_.refuse(Step::Upload, 1);
    service->Upload(path, 1, true, "");
    KitClock::pass(1s);
    server_.recover();
    service->Upload(path, 1, true, "");
    EXPECT_TRUE(KitClock::passUntil([&] { return sink.ends.size() == 2; }));

    EXPECT_THAT(sink.ends, ElementsAre(UploadStatus::Failed, UploadStatus::Finished));
    EXPECT_TRUE(server_.uploaded(name) == sample(700000));
    std::filesystem::remove(path);
}

TEST_F(LiveClass, HandsOutEachShareOfARedPacketOnce) {
    struct : IHongBaoSink {
        void OnQueryBalance(int, uint32_t balance) override { amounts.push_back(balance); }
        void OnCreateHongbaoResult(int, const std::string&) override {}
        void OnGrabHongbao(int, const std::string&, uint32_t amount) override {
            amounts.push_back(amount);
        }
        void OnQueryHongbaoList(const std::vector<HongbaoInfo>&) override {}
        void OnQueryHongbaoGrabLog(const std::string&,
                                   const std::vector<HongbaoGrabInfo>&) override {}
        void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>&) override {}
        std::vector<uint32_t> amounts;
    } sink;
    enterBoth();
    // Both share one sink, so its list holds the answers in the order they came.
    const auto giver = teacher_.meeting->GetHongBao(server_.hongbaoUrl(), &sink);
    const auto taker = student_.meeting->GetHongBao(server_.hongbaoUrl(), &sink);
    std::string id;
    giver->CreateHongbao(300, 2, 60, false, "加油 & 上岸", id);
    for (size_t grabs = 1; grabs <= 2; ++grabs) {
        KitClock::settle();
        taker->GrabHongbao(id);
        ASSERT_TRUE(KitClock::passUntil([&] { return sink.amounts.size() == grabs; }, 5s));
    }
    giver->QueryBalance();
    KitClock::settle();
    // 300 in two shares is 150 each. The same taker's second try gets 0 although a share is left,
    // and the giver has 99,700 after paying 300 out of 100,000.
    EXPECT_THAT(sink.amounts, ElementsAre(150, 0, 99700));
}

} // namespace
