/*
 * Drives whole classes through the public calls of the routine against a local server, with a
 * clock that the tests advance, and compares what each participant was told with short event
 * strings such as "join 0 2 0" or "chat 0". A test usually lets teacher and student enter, makes
 * some calls, lets messages arrive with deliver() or KitClock, and then reads the news, which also
 * empties them for the next check. Participants made directly from a server address stand for
 * other clients: they see the raw messages and can send ones that the routine itself would not.
 * Both fixtures are run once for each entry of the server list.
 */
#include <filesystem>
#include <fstream>

#include "kit/room/module/SessionType.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"
#include "support/kit/RoomTest.h"
#include "support/kit/WireSamples.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::MatchesRegex;
using testing::Not;
using testing::StartsWith;
using Step = local::LiveServer::Step;

using Room = RoomTest<>;

// Whatever is set before the third one enters has to reach him as state, since he saw none of the
// messages that set it.
TEST_P(Room, ALatecomerFindsTheClassAsItIs) {
    setSettings(R"(<broadcast enable="true" automode="1"/><record automode="2"/>)");
    enterBoth();
    // These 12 seconds are the only ones in which the class runs before the pause, and they are
    // what the running time is checked against below.
    KitClock::pass(12s);
    EXPECT_THAT(student.news(), ElementsAre("status 1", "record 1"));
    EXPECT_TRUE(teacher->RoomPublish(STATE_PAUSED));
    // Publishing the state that already holds is refused, so a repeated call returns false.
    EXPECT_FALSE(teacher->RoomPublish(STATE_PAUSED));
    KitClock::pass(30s);
    EXPECT_TRUE(teacher->RoomPublish(STATE_RUNNING));
    EXPECT_TRUE(teacher->RoomSetData("mode", -3));
    EXPECT_TRUE(teacher->RoomSetWebLayout(2));
    EXPECT_TRUE(teacher->RoomGetToken(7));
    EXPECT_TRUE(teacher->RoomGrantRole2(studentId));
    EXPECT_TRUE(student->RoomHandUp(""));
    deliver();
    // A name can be changed by its owner only: the teacher's attempt fails, and the latecomer
    // later sees "joseph" rather than "dunce".
    EXPECT_FALSE(teacher->RoomModifyUser(studentId, "dunce", ""));
    EXPECT_TRUE(student->RoomModifyUser(studentId, "joseph", ""));
    deliver();

    enterLatecomer();
    // IsSupersetOf ignores order and further events, because the order in which the state arrives
    // on entering is not part of the promise.
    EXPECT_THAT(latecomer.news(),
                IsSupersetOf({"join 0 3 0", "user teacher", "user joseph", "hand up 2", "status 1",
                              "record 1", "data mode -3"}));
    // The 30 paused seconds must not count: 12 are expected, not 42, with 2 seconds of tolerance
    // for the time that entering and delivering take.
    EXPECT_NEAR(latecomer->RoomGetRunningTime(), 12, 2);
    EXPECT_EQ(latecomer->GetUser(studentId)->role, 10u);
    EXPECT_EQ(latecomer->GetUserTable().GetUsers().size(), 3u);
    EXPECT_EQ(latecomer->RoomDetectToken(), 7u);
    EXPECT_EQ(latecomer.webLayout, 2);
    EXPECT_EQ(student.webLayout, 2);
}

TEST_P(Room, TheTeacherControlsAStudentAndNotTheOtherWayRound) {
    enterBoth();
    student->RoomHandUp("");
    EXPECT_FALSE(student->RoomHandUp(""));
    student->RoomOpenUserMic(teacherId);
    student->RoomOpenUserCamera(teacherId);
    // Only the raised hand arrives. The student's requests for the teacher's microphone and camera
    // leave no trace, and the refused second hand up sends nothing either.
    EXPECT_THAT(news(teacher), ElementsAre("hand up 2"));
    EXPECT_FALSE(teacher.sound.isRecording());

    teacher->RoomOpenUserMic(studentId);
    teacher->RoomSetUserChatEnabled(studentId, false);
    teacher->RoomHandDown(true);
    teacher->RoomSetUserFlag(studentId, true);
    // The angle brackets must survive the XML in which a notice travels, so the text has to arrive
    // exactly as it was given.
    EXPECT_TRUE(teacher->RoomSendPublicMsg("a <break>", false));
    // Nobody with the id 9 is in the room, so the call has to say so instead of sending a command
    // into the void.
    EXPECT_FALSE(teacher->RoomOpenUserMic(UserId{9}));
    EXPECT_THAT(news(student), IsSupersetOf({"chat 0", "hand down 2", "notice a <break>"}));
    // Compares the whole status word, 0x80 + 0x04 + 0x02 + 0x01, so a bit left over from the
    // raised hand would fail here as much as a missing one.
    EXPECT_EQ(teacher->GetUser(studentId)->status, 0x87u);
    EXPECT_GT(teacher->GetUser(studentId)->order, 0u);

    teacher->RoomCloseUserMic(EVERYONE);
    deliver();
    EXPECT_FALSE(student.sound.isRecording());
}

// The second argument of RoomSendPublicMsg decides whether a notice outlives the moment: true
// keeps it for those who enter later, false tells only those present.
TEST_P(Room, AnAnnouncementThatIsKeptReachesWhoeverComesLaterOnce) {
    enterBoth();
    teacher->RoomSendPublicMsg("now", false);
    teacher->RoomSendPublicMsg("exam on Monday", true);
    teacher->RoomSendPublicMsg("bring pens", true);
    EXPECT_THAT(news(student),
                ElementsAre("notice now", "notice exam on Monday", "notice bring pens"));
    student->RoomSendPublicMsg("no exam", true); // once he has left, nobody would know him
    for (const char* piece : {"march", "waltz"}) teacher->AudioPlayMusic("", piece, true, "");
    deliver();
    student->RoomLeave(false);
    deliver();

    enterLatecomer();
    auto heard = latecomer.news();
    // Entering brings other events too, so all but the notices are dropped; ElementsAre then
    // proves that each kept one comes exactly once and in the order it was sent.
    std::erase_if(heard, [](const std::string& event) { return !event.starts_with("notice"); });
    EXPECT_THAT(heard, ElementsAre("notice exam on Monday", "notice bring pens"));

    Participant browser(4, ROLE_WEB_ATTENDEE, server.albUrl());
    enter(browser);
    // Two kept notices and one piece of music make three: "waltz" has replaced "march" instead of
    // being stored beside it.
    ASSERT_EQ(browser.heard.size(), 3u);
    EXPECT_THAT(browser.heard.back(), HasSubstr("waltz"));
    EXPECT_TRUE(teacher->AudioStopMusic());
    deliver();
    Participant another(5, ROLE_WEB_ATTENDEE, server.albUrl());
    enter(another);
    // With the music stopped, only the two notices are left for whoever enters now.
    EXPECT_EQ(another.heard.size(), 2u);
}

// Sends commands straight through a participant's meeting, past the checks that his own routine
// would make, so that only the receiving side and the server can turn them down.
class SayInTheRoom : public Room {
protected:
    static constexpr SendFlags text = SendFlags::Command | SendFlags::Xml;

    static std::string command(const std::string& op) { // for the student
        // The byte after op starts the id of the user meant, lowest byte first: 02 00 00 00 is the
        // student.
        return bytesOf("01 03 10 " + op + " 02 00 00 00 00 00 00 00 00 00 00 00 00 00");
    }
    void tellStudent(Participant& who, const std::string& bytes,
                     SendFlags flags = SendFlags::Command) {
        who.meeting->SendToUser(studentId, flags, bytes);
    }
    void askForDevicesAndLogs(Participant& who) {
        // Op 01 and op 03 ask for the student's devices, and the message after the loop asks for
        // his log. If he obeys, his sound records and he reports "camera 320 240 10" and "send
        // log".
        for (const char* op : {"01", "03"}) tellStudent(who, command(op));
        tellStudent(who, bytesOf("01 04 10 04 00 00 00 00"));
    }
    /// What anybody may do whom the server lets.
    void lead(Participant& who) {
        tellStudent(who, command("06"));
        tellStudent(who, R"(<ems type="rollCall" timeout="9"/>)", text);
        tellStudent(who, R"(<ems type="publicMsg">no exam</ems>)", text | SendFlags::Kept);
        // An answer to a roll call in the student's name, although somebody else sends it; a
        // teacher who believes it reports "present 2".
        who.meeting->SendToUser(teacherId, text, R"(<ems type="rollCall2Ack" senderId="2"/>)");
        // Has to come last, because an ejected student would no longer receive the other messages.
        who.meeting->EjectUser(studentId);
    }
};

// A plain attendee tries to raise himself in three ways and then sends the commands of the staff;
// none may have an effect until the teacher grants him the role.
TEST_P(SayInTheRoom, AListedParticipantHasNoneUntilHeIsOfTheStaff) {
    enterBoth();
    Participant cheat(4, ROLE_ATTENDEE, server.albUrl());
    enter(cheat);
    cheat.meeting->UpdateMyInfo({.userId = cheat.id, .role = 7, .privilege = 0xFF});
    cheat.meeting->SetUserRole(7, cheat.id);
    // Reaches the student's room behind the public interface, to hand it a role change that names
    // the cheat himself as the one who made it.
    IMeetingSink& room = static_cast<RoutineCore&>(*student.routine).GetRoom();
    room.OnUserRole({.user = cheat.id, .by = cheat.id}, 7); // as another server might tell it
    deliver();
    askForDevicesAndLogs(cheat);
    cheat.meeting->SetUserStatus(STATUS_CHAT_FORBIDDEN, studentId);
    cheat.meeting->SetUserSort(9, teacherId);
    lead(cheat);
    EXPECT_THAT(news(student), IsEmpty());
    EXPECT_THAT(news(teacher), IsEmpty());
    // The microphone has no event in these expectations, so the sound device itself is asked.
    EXPECT_FALSE(student.sound.isRecording());
    EXPECT_EQ(student->GetUser(cheat.id)->role, 8u);
    EXPECT_EQ(student->GetUser(teacherId)->order, 0u);
    // Somebody who enters afterwards gets his picture from the server, so this shows that the
    // claimed role wasn't stored there either.
    enterLatecomer();
    EXPECT_EQ(latecomer->GetUser(cheat.id)->role, 8u);

    teacher->RoomGrantRole2(cheat.id);
    deliver();
    // The same messages as before now work, which proves that they were well formed and that only
    // the role had stood in their way.
    askForDevicesAndLogs(cheat);
    EXPECT_THAT(news(student), IsSupersetOf({"camera 320 240 10", "send log"}));
    EXPECT_TRUE(student.sound.isRecording());
}

// The launch text claims all rights with UserPri=255, but the rights come from the settings of the
// room and the role.
TEST_P(SayInTheRoom, NobodyHasTheRightsThatHeClaims) {
    setSettings(R"(<globalpriviledge><priviledge bit="3"><role type="8" granted="true"/>
                   </priviledge></globalpriviledge>)");
    enterBoth();
    // Joins by hand instead of with the usual helper, because the launch text needs the extra
    // line.
    latecomer->ConnectWithKeyValue(launchText("ann", 3, ROLE_ATTENDEE) + "\nUserPri=255");
    EXPECT_TRUE(latecomer->RoomJoin());
    awaitEntry(latecomer, 1);
    forget();
    // The settings grant role 8 only bit 3, and 1 << 3 is 8; a believed claim would show 255.
    EXPECT_EQ(student->GetUser(UserId{3})->privilege, 8u);
    latecomer->RoomSetUserChatEnabled(studentId, false);
    latecomer->RoomEjectUser(studentId, false);
    EXPECT_THAT(news(student), IsEmpty());
}

TEST_P(SayInTheRoom, WhoeverHidesHasItButForDevicesAndLogs) {
    enterBoth();
    Participant assistant(4, ROLE_PANELIST, server.albUrl());
    enter(assistant);
    // Leaving frees the assistant's id before the hidden one enters, and his return afterwards
    // makes the two compete for it.
    assistant.meeting->Leave(false);
    deliver();
    Participant hidden(5, ROLE_PANELIST, server.albUrl());
    enter(hidden, true); // some servers give him the assistant's id
    EXPECT_EQ(assistant.join(), RESULT_OK);
    deliver();
    forget();

    // Opening a device or sending logs needs a sender whom the student can find in his list, and a
    // hidden one isn't there.
    askForDevicesAndLogs(hidden);
    EXPECT_THAT(news(student), IsEmpty());
    EXPECT_FALSE(student.sound.isRecording());
    lead(hidden);
    // The rest is accepted on the word of the server, which let the hidden one in as a panelist:
    // "roll call 9" carries the timeout of lead(), and "leave 1" is the ejection.
    EXPECT_THAT(news(student),
                IsSupersetOf({"chat 0", "roll call 9", "notice no exam", "leave 1"}));
    EXPECT_THAT(teacher.news(), Contains("present 2"));
}

// A derived fixture doesn't inherit the instantiation of its base, so its tests need one of their
// own to run at all.
INSTANTIATE_TEST_SUITE_P(On, SayInTheRoom, servers, serverName);

TEST_P(Room, WhoLeftWhileTheConnectionWasLostIsNoLongerListed) {
    enterBoth();
    enterLatecomer();
    // Keeps the student from getting back in before the latecomer has left, so that he misses the
    // message about it and has to learn it from the new list.
    server.stall(local::LiveServer::Step::Join);
    server.drop(studentId);
    latecomer->RoomLeave(false);
    KitClock::pass(3s);
    server.recover();
    // Counts from the entries so far, since the first entry must not satisfy the wait.
    awaitEntry(student, student.entries + 1);
    EXPECT_FALSE(student->GetUser(latecomer->GetUserTable().Me().id));
    EXPECT_TRUE(student->GetUser(teacherId));
}

// Pins the exact bytes and XML, because a change that both ends of this code shared would go
// unnoticed between two routines and still break other clients.
TEST_P(Room, CommandsAreWrittenAndReadAsOtherClientsDo) {
    enterBoth();
    Participant client(4, ROLE_PANELIST, server.albUrl());
    Participant browser(5, ROLE_WEB_ATTENDEE, server.albUrl());
    enter(client);
    enter(browser);
    // The same call takes two forms: the panelist gets a binary command holding his id, 04 00 00
    // 00, and the browser gets a muteChat element. The command to everyone reaches both in the
    // same bytes.
    teacher->RoomSetUserChatEnabled(client.id, false);
    teacher->RoomSetUserChatEnabled(browser.id, false);
    teacher->RoomCloseUserMic(EVERYONE);
    deliver();
    const std::string toAll = bytesOf("01 01 10 02 00 00 00 00 00 00 00 00 00 00");
    EXPECT_THAT(
        client.heard,
        ElementsAre(bytesOf("01 03 10 06 04 00 00 00 00 00 00 00 00 00 00 00 00 00"), toAll));
    EXPECT_THAT(browser.heard, ElementsAre("<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n"
                                           "<ems type=\"muteChat\" on=\"1\" />\n",
                                           toAll));

    // The open microphone is the witness for the messages below: the first has the op that closes
    // microphones, but names another node, so it must stay open.
    student->AudioMicOpen();
    for (const char* message :
         {"01 01 10 02 15 77 77 00 00 00 00 00 00 00", // a node that nobody is
          "01 04 10 02 03 00 00 00 'ann'", "01 04 10 02 03 00 00 00 'joe'",
          "01 04 10 04 FF FF FF 7F"})
        client.meeting->SendToUser(studentId, SendFlags::Command, bytesOf(message));
    // Only the last of the four messages may show; the two with a name in them have to pass
    // without an event.
    EXPECT_THAT(news(student), ElementsAre("send log"));
    EXPECT_TRUE(student.sound.isRecording());
}

TEST_P(Room, ARollCallNotesWhoAnswersInTime) {
    enterBoth();
    enterLatecomer();
    // Sits in as another client, to see how the announcement and the saved result look on the
    // wire.
    Participant assistant(4, ROLE_PANELIST, server.albUrl());
    enter(assistant);
    EXPECT_TRUE(teacher->RoomRollcall(30));
    // Only one roll call can run at a time; the last line of the test shows that the next may
    // start once this one is over.
    EXPECT_FALSE(teacher->RoomRollcall(30));
    EXPECT_THAT(news(student), ElementsAre("roll call 30"));
    EXPECT_TRUE(student->RoomRollcallAck());
    // One second more than the timeout of 30, so that the latecomer, who says nothing, counts as
    // absent.
    KitClock::pass(31s);

    EXPECT_THAT(teacher.news(), ElementsAre("present 2"));
    // The mask 0x600 cuts out the two bits of the roll call: 0x200 stands for one who answered,
    // 0x600 for one who didn't.
    EXPECT_EQ(teacher->GetUser(studentId)->status & 0x600, 0x200u);
    EXPECT_EQ(teacher->GetUser(UserId{3})->status & 0x600, 0x600u);
    EXPECT_TRUE(teacher->RoomSaveRollcallResult());
    KitClock::pass(35s);
    // The dot at the end of the pattern stands for the one character that follows the tag, since
    // MatchesRegex has to match the whole message.
    EXPECT_THAT(assistant.heard.at(0),
                MatchesRegex(R"(<ems type="rollCall2" senderId="1" )"
                             R"(senderName="teacher" timeout="30" time="[0-9]+" />.)"));
    EXPECT_THAT(assistant.heard.at(1), StartsWith(bytesOf("01 02 10")));
    // The result lists those asked by id, with status 1 for Joe, who answered, and 0 for Ann, who
    // didn't.
    EXPECT_THAT(assistant.heard.at(1),
                HasSubstr("<user id=\"2\" status=\"1\">joe</user>\n"
                          "    <user id=\"3\" status=\"0\">ann</user>\n</rollcall>"));
    EXPECT_TRUE(teacher->RoomRollcall(30));
}

// An answer must count whether the teacher who collects it or the student who gives it was cut off
// when it was given.
TEST_P(Room, WhoWasPresentIsSoWhoeverLostTheConnectionMeanwhile) {
    enterBoth();
    for (const UserId lost : {teacherId, studentId}) {
        EXPECT_TRUE(teacher->RoomRollcall(30));
        deliver();
        // Throws away what was told so far, so that "present 2" from the first round can't pass
        // for that of the second.
        teacher.news();
        server.drop(lost);
        if (lost == teacherId) KitClock::pass(1s); // he hasn't come back yet
        student->RoomRollcallAck();
        // Each round cuts off somebody else, so it is the second entry for both of them.
        awaitEntry(lost == teacherId ? teacher : student, 2);
        EXPECT_THAT(teacher.news(), Contains("present 2"));
        // Outlasts the 30 seconds of the roll call; otherwise the next round couldn't start one.
        KitClock::pass(70s);
    }
}

TEST_P(Room, AHandThatWentDownWithTheConnectionIsSaidToBeDown) {
    enterBoth();
    student->RoomHandUp("");
    EXPECT_THAT(news(student), Contains("hand up 2"));
    server.drop(studentId);
    awaitEntry(student, 2);
    EXPECT_THAT(student.news(), Contains("hand down 2"));
    // Raising a hand that is already up returns false, so true shows that the routine itself also
    // takes it to be down.
    EXPECT_TRUE(student->RoomHandUp(""));
}

TEST_P(Room, ALeaveIsToldOnceAndTheRoutineCanJoinAgain) {
    enterBoth();
    // Pairs each way out with the reason that the student must be told. The teacher's own leave
    // stands last, because the ways before it need him in the room.
    const std::pair<std::function<void()>, const char*> ways[] = {
        {[&] { teacher->RoomEjectUser(studentId, false); }, "leave 1"},
        {[&] { student->RoomLeave(false); }, "leave 0"},
        {[&] { teacher->RoomEjectUser(studentId, true); }, "leave 4"},
        {[&] { teacher->RoomLeave(true); }, "leave 3"}};
    for (const auto& [leave, told] : ways) {
        leave();
        KitClock::pass(10s);
        auto heard = student.news();
        std::erase_if(heard, [](const std::string& event) { return event.starts_with("gone"); });
        // ElementsAre allows exactly one event, so a leave reported both by the call and by the
        // server would fail.
        EXPECT_THAT(heard, ElementsAre(told));
        EXPECT_FALSE(student->ChatSendToPublic("still here?", ""));
        // Enters with the same routine and the same id, so anything left over from the last visit,
        // such as a raised hand, would show in the next lines.
        enter(student, "joe", 2);
        EXPECT_TRUE(student->RoomHandUp(""));
        EXPECT_THAT(news(student), Contains("hand up 2"));
    }
}

TEST_P(Room, ABanFromTheChatOutlastsALostConnectionUnlessItWasLiftedAndEndsWithTheVisit) {
    setSettings(R"(<audio enable="false"/><video enable="false"/>)");
    enterBoth();
    // The lifted ban comes first, so the second round starts without one and "chat 0" is news
    // again; it also ends with the ban in force, which the part after the loop needs.
    for (const bool isLifted : {true, false}) {
        teacher->RoomSetUserChatEnabled(studentId, false);
        EXPECT_THAT(news(student), Contains("chat 0"));
        server.drop(studentId);
        // Lifted while the student is away: he can't hear the message and has to be told "chat 1"
        // when he is back.
        if (isLifted) teacher->RoomSetUserChatEnabled(studentId, true);
        awaitEntry(student, student.entries + 1);
        EXPECT_THAT(student.news(), Contains(isLifted ? "chat 1" : "chat 0"));
        EXPECT_EQ(!(teacher->GetUser(studentId)->status & STATUS_CHAT_FORBIDDEN), isLifted);
    }
    // Leaving on purpose ends the visit, unlike a lost connection, so the ban must be gone for him
    // and in the teacher's list.
    student->RoomLeave(false);
    forget();
    enter(student, "joe", 2);
    EXPECT_THAT(student.news(), Not(Contains(StartsWith("chat"))));
    EXPECT_FALSE(teacher->GetUser(studentId)->status & STATUS_CHAT_FORBIDDEN);
}

TEST_P(Room, AJoinThatKnowsNoServerIsRefusedAndBarsNoLaterOne) {
    EXPECT_FALSE(student->RoomJoin());
    // Names a class but no server, which is still too little to join.
    student->ConnectWithKeyValue("ConfID=class-7");
    EXPECT_FALSE(student->RoomJoin());
    enter(student, "joe", 2);
}

TEST_P(Room, ASecondLaunchDuringTheClassWaitsForTheNextJoin) {
    enterBoth();
    // The new launch data, with id 7, are accepted and told as "connect 1", but the running visit
    // goes on as user 2, so the teacher can still eject him under that id.
    student->ConnectWithKeyValue(launchText("joe", 7, ROLE_ATTENDEE));
    EXPECT_FALSE(student->RoomJoin());
    teacher->RoomEjectUser(studentId, false);
    EXPECT_THAT(news(student), ElementsAre("connect 1", "leave 1"));

    teacher->RoomLock(true);
    deliver();
    EXPECT_TRUE(student->RoomJoin());
    KitClock::pass(5s);
    // The locked room refuses him with result 2, and the 7 shows that this join used the second
    // launch.
    EXPECT_THAT(student.news(), ElementsAre("join 2 7 0"));
}

TEST_P(Room, GoesOnAfterTheServerWasLostOrReplaced) {
    enterBoth();
    teacher->RoomPublish(STATE_RUNNING);
    forget();
    for (const bool replaced : {false, true}) {
        // Taken before the server goes down, so that only an entry after the loss ends the wait.
        const int entries = student.entries + 1;
        replaced ? server.failOver() : server.dropAll();
        awaitEntry(teacher, entries);
        awaitEntry(student, entries);
        KitClock::pass(3s);
        EXPECT_TRUE(teacher->RoomSendPublicMsg("back", false));

        const auto heard = news(student);
        // The last number of the join event is 1 only when another server took over; a return to
        // the same one gives 0.
        EXPECT_THAT(heard, IsSupersetOf({"reconnecting", replaced ? "join 0 2 1" : "join 0 2 0",
                                         "status 1", "notice back"}));
        // A lost connection that is being restored must not look like the end of the class to the
        // application.
        EXPECT_THAT(heard, Not(Contains(StartsWith("leave"))));
    }
}

// Stops the server at one step after another and leaves there, because an attempt still under way
// could otherwise finish later and put the student back.
TEST_P(Room, NobodyIsPutBackWhoLeftDuringAJoinOrARejoin) {
    const auto leaveForGood = [&] {
        EXPECT_TRUE(student->RoomLeave(false));
        server.recover();
        student.news();
        // Long enough for a forgotten attempt or timer to reach the server, which answers again by
        // now. The teacher never enters here, so the roster has to be empty.
        KitClock::pass(40s);
        // A subset, because "leave 0" may have been told before the news were emptied above.
        EXPECT_THAT(student.news(), testing::IsSubsetOf({"leave 0"}));
        EXPECT_THAT(server.roster(Participant::confId), IsEmpty());
    };
    for (const Step step : {Step::Ping, Step::Join, Step::Bind, Step::Register, Step::Session}) {
        SCOPED_TRACE(static_cast<int>(step));
        server.stall(step);
        student->ConnectWithKeyValue(launchText("joe", 2, ROLE_ATTENDEE));
        EXPECT_TRUE(student->RoomJoin());
        KitClock::pass(1500ms);
        leaveForGood();

        enter(student, "joe", 2);
        server.stall(step);
        server.dropAll();
        // The drop is noticed only after a while, and leaving before that would test an ordinary
        // leave instead of one during a rejoin.
        ASSERT_TRUE(KitClock::passUntil([&] { return student.events.back() == "reconnecting"; }));
        if (step != Step::Session) KitClock::pass(3500ms); // else before the next try
        leaveForGood();
    }
}

// Any callback may destroy the routine that is making it, so the code must not touch its own
// members after such a call unless it has checked that it still exists.
TEST_P(Room, TheRoutineMayBeReleasedOrLeaveInsideAnyCallback) {
    enter(teacher, "teacher", 1, ROLE_STAFF);
    // The document, page, camera and running class exist so that the guest gets each kind of event
    // listed below.
    const uint32_t doc = teacher->DocOpen("slides")->id;
    KtPage page;
    page.bytes = share("picture");
    teacher->DocTranslateData(doc, page);
    teacher->DocTranslateEnd(doc, true);
    teacher->DocGotoPage(doc, 0, true);
    teacher->VideoOpenCamera();
    teacher->RoomPublish(STATE_RUNNING);

    for (const bool release : {true, false}) {
        for (const std::string moment : {"connect", "join", "user", "status", "open", "ready",
                                         "page", "video 1", "camera", "reconnecting"}) {
            SCOPED_TRACE(moment);
            Attendee guest;
            // The number of events up to the chosen moment; 0 also means that the moment hasn't
            // come yet.
            size_t heard = 0;
            guest.onEvent = [&](const std::string& event) {
                if (heard > 0) return;
                if (event.starts_with(moment)) {
                    heard = guest.events.size();
                    release ? guest.routine.reset() : void(guest->RoomLeave(false));
                } else if (event.starts_with("camera")) {
                    // Forces the loss that "reconnecting" needs. For the moment "camera" the
                    // branch above has already taken the event.
                    server.drop(studentId);
                }
            };
            if (moment == "camera" || moment == "reconnecting") guest->VideoOpenCamera();
            guest->ConnectWithKeyValue(launchText("joe", 2, ROLE_ATTENDEE));
            // At "connect" the routine may already have been released inside the call above, so it
            // must not be used again.
            if (heard == 0) guest->RoomJoin();
            ASSERT_TRUE(KitClock::passUntil([&] { return heard > 0; }));
            KitClock::pass(5s);
            EXPECT_FALSE(guest.camera);
            // A released routine has to stay silent; one that only left may still report that.
            EXPECT_TRUE(!release || guest.events.size() == heard);
            // Only the teacher may remain, so the guest has to disappear from the server as well,
            // even when his routine is gone.
            EXPECT_TRUE(KitClock::passUntil(
                [&] { return server.roster(Participant::confId).size() == 1; }));
        }
    }
}

TEST_P(Room, TheApplicationsRoutineIsANewOneRightAfterItsRelease) {
    student.onEvent = [&](const std::string& event) {
        // Compares the whole event, so the swap happens once, in the middle of the join callback
        // of the routine that is being released.
        if (event != "join 0 2 0") return;
        RoutineRelease();
        RoutineActivateSpeaker(); // takes over the engine of the one that goes
        RoutineInstance()->SetRoomEvent(&latecomer);
        RoutineInstance()->SetLodEvent(&latecomer);
        RoutineInstance()->ConnectWithKeyValue(launchText("ann", 3, ROLE_ATTENDEE));
        RoutineInstance()->RoomJoin();
    };
    RoutineInstance()->SetRoomEvent(&student);
    RoutineInstance()->ConnectWithKeyValue(launchText("joe", 2, ROLE_ATTENDEE));
    RoutineInstance()->RoomJoin();
    awaitEntry(latecomer, 1);
    // Nothing may reach the old listener after the release, not even a leave.
    EXPECT_THAT(student.news(), ElementsAre("connect 1", "join 0 2 0"));
    RoutineRelease();
    // A second release finds nothing to release and must do no harm.
    RoutineRelease();
}

TEST_P(Room, RedPacketsAndUploadsWorkOnceInside) {
    // Nobody has entered yet, so there is no account to ask about.
    EXPECT_FALSE(student->HongbaoQueryBalance());
    enterBoth();
    const std::string packet = teacher->HongbaoCreate(100, 1, 60, false, "well done");
    IMeetingSink& room = static_cast<RoutineCore&>(*student.routine).GetRoom();
    // Two broadcasts in one text, the first of them empty: reading must go on to the second and
    // yield exactly one event.
    room.OnBroadMsgEx(R"(<?xml version="1.0"?><broadmessage/><broadmessage><hongbao type="create">
        <username>teacher</username><comment>well done</comment></hongbao></broadmessage>)");
    EXPECT_THAT(news(student), ElementsAre("packet teacher well done"));
    EXPECT_TRUE(student->HongbaoGrab(packet));
    // The packet holds 100 in a single share, so the first to grab it gets all of it.
    EXPECT_THAT(news(student), ElementsAre("grabbed 1 100"));
    EXPECT_TRUE(student->HongbaoQueryList());
    EXPECT_THAT(news(student), ElementsAre("listed 1 well done " + packet));
    EXPECT_TRUE(student->HongbaoQueryGrabLog(packet));
    EXPECT_THAT(news(student), ElementsAre("grabbed by 2 " + packet));
    EXPECT_TRUE(student->HongbaoQuerySelfGrabList());
    EXPECT_TRUE(teacher->HongbaoQuerySelfGrabList());
    EXPECT_THAT(news(student), ElementsAre("own grabs 1"));
    EXPECT_THAT(news(teacher), Contains("own grabs 0"));

    // The process id keeps test runs at the same time from sharing one file.
    const std::string name = "lesson-" + std::to_string(getpid());
    // The stream is a temporary and closes at the end of the statement, so the text is on disk
    // before the upload reads it.
    std::ofstream(testing::TempDir() + name) << "limits";
    EXPECT_TRUE(teacher->DocRemoteOpen(testing::TempDir() + name));
    EXPECT_TRUE(KitClock::passUntil([&] { return server.uploaded(name) == "limits"; }));
    std::filesystem::remove(testing::TempDir() + name);
}

TEST_P(Room, AMediaFileIsPlayedByItsOwnerAndOnlyIfHeOffersIt) {
    setSettings(R"(<lod enable="true"><record><name>film</name><url>f.mp4</url></record>
                   <record codecType="5"><url>other codec</url></record></lod>)");
    enterBoth();
    // Listed in the settings, but with codecType 5, so it can't be played.
    EXPECT_FALSE(teacher->LodPlay("other codec", 0, 1));
    EXPECT_TRUE(teacher->LodPlay("f.mp4", 0, 1));
    // A medium is known by source, owner, name and address, joined with asterisks; one from the
    // settings has the owner -1.
    const std::string film = "server*-1*film*f.mp4";
    const std::string mediaUser = std::to_string(toNumber(LOD_USER));
    EXPECT_THAT(news(student), ElementsAre("video " + mediaUser, "play film"));
    EXPECT_TRUE(teacher->LodSkip(film, 5000));
    deliver();
    EXPECT_TRUE(teacher->LodPause(film));
    // The pause carries the position of the skip, 5000, so that the student stops at the same
    // place.
    EXPECT_THAT(news(student), ElementsAre("skip 5000", "video gone " + mediaUser, "pause 5000"));
    EXPECT_TRUE(teacher->LodStop(film));

    Participant classmate(4, ROLE_ATTENDEE, server.albUrl());
    Participant assistant(5, ROLE_PANELIST, server.albUrl());
    enter(classmate);
    enter(assistant);
    EXPECT_TRUE(student->LodAddItemByUrl("song", "s"));
    // The 0E 00 before the text is its length, lowest byte first: 'local*2*song*s' has 14
    // characters.
    const std::string order = bytesOf("01 01 0E 01 0E 00 'local*2*song*s' 00 00 00 00 01 00 00 00");
    classmate[SESSION_LOD].session->Unicast(studentId, SendFlags::Command, order);
    // Comes from the staff, but names the address x, which the student never offered; the order
    // before it named the right one but came from a classmate. Both must be ignored.
    assistant[SESSION_LOD].sendToAll(
        bytesOf("01 01 0E 01 0E 00 'local*2*song*x' 00 00 00 00 01 00 00 00"));
    EXPECT_THAT(news(student), IsEmpty());
    // The right sender and an offered medium together: now the student plays it, and the teacher
    // hears of it.
    assistant[SESSION_LOD].sendToAll(order);
    EXPECT_THAT(news(teacher), Contains("play song"));
    EXPECT_TRUE(teacher->LodStop("local*2*song*s"));
    EXPECT_THAT(news(student), Contains("stop song"));
}

INSTANTIATE_TEST_SUITE_P(On, Room, servers, serverName);

} // namespace
