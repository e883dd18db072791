/*
 * Puts a teacher and a student, and often a latecomer, into one class on a test server and checks
 * what a module call by one of them brings about at the others. Each person writes callbacks into
 * plain fields. A call is followed by deliver() or by passing time on KitClock before these fields
 * are read, and they are often emptied so that only later events count. Bare participants send
 * handmade messages through their own sessions, to show which senders a client believes. The
 * suites run once for each of the servers.
 */
#include <zlib.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <list>

#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/room/broadcast/ModuleBC.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/desktop/AsMessages.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/events/IAsEvent.h"
#include "kit/room/events/IAudioEvent.h"
#include "kit/room/events/IFtEvent.h"
#include "kit/room/events/IQaEvent.h"
#include "kit/room/files/FtMessages.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/qa/QaMessages.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/vote/VoteMessages.h"
#include "kit/room/vote/VoteXml.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/RoomTest.h"
#include "support/media/Speech.h"

namespace {

using std::to_string;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

/// Somebody in the class, who notes what his modules tell him.
struct Person : Attendee, IQaEvent, IVoteEvent, IFtEvent, IAsEvent, IAudioEvent {
    // In the order of the callbacks. Tests compare the whole list, so an event too many fails them
    // as well.
    std::vector<std::string> heard;
    std::vector<std::string> asked;      // votes
    std::vector<std::string> microphone; // what became of it
    // The question and the vote as the latest callback gave them; earlier states are overwritten.
    CQaQuestion question;
    CVoteGroup vote;
    // The handle of the file offered last, or 0 once one was withdrawn.
    uint32_t file = 0;
    // Shared by sending and receiving; 1 means the file is through.
    float filePart = 0;
    // The latest frame. Tests empty it and then wait until it fills, which proves that a new one
    // came.
    std::vector<uint8_t> picture;

    // Each module has its own sink, and one that isn't set here would leave its callbacks unheard.
    Person() {
        routine->SetQaEvent(this);
        routine->SetVoteEvent(this);
        routine->SetFtEvent(this);
        routine->SetAsEvent(this);
        routine->SetAudioEvent(this);
    }
    // The routine belongs to the base class and would outlive the vectors of this one. It has to
    // go first, so that no callback during its end reaches members that are gone.
    ~Person() override { routine.reset(); }

    void OnChatPublic(const UserInfo& from, const std::string& text, const std::string&) override {
        heard.push_back(from.name + " to all " + text);
    }
    void OnChatPrivate(const UserInfo& from, const std::string& text, const std::string&) override {
        heard.push_back(from.name + " to me " + text);
    }
    void OnChatPanelist(const UserInfo& from, const std::string& text,
                        const std::string&) override {
        heard.push_back(from.name + " to staff " + text);
    }
    void OnLottery(int type, const std::string& winners) override {
        // No blank is put before the winners: " joe" gives "lottery 2 joe" and "me" gives "lottery
        // 2me".
        heard.push_back("lottery " + to_string(type) + winners);
    }
    void OnQaQuestion(const CQaQuestion& changed, QaQuestionStatus status) override {
        question = changed;
        heard.push_back("question " + to_string(status));
    }

    // A vote that is merely added changes the copy but doesn't enter the list of those the person
    // was asked to answer.
    void OnVoteAdd(const CVoteGroup& group, UserId) override { vote = group; }
    void OnVotePublish(const CVoteGroup& group, UserId) override {
        vote = group;
        asked.push_back(group.id);
    }
    void OnVotePublishResult(const CVoteGroup& group, UserId) override { vote = group; }
    void OnVoteSubmit(const CVoteGroup& group, UserId) override { vote = group; }
    void OnCardPublish(CardType, const std::vector<CardItem>& items, int timeout) override {
        // Names the second option, so a card needs at least two or at() throws.
        heard.push_back("card " + items.at(1).text + ' ' + to_string(timeout));
    }
    void OnCardResultPublish(CardType, uint32_t,
                             const std::vector<CardItemResult>& items) override {
        // One entry for each option, in the order of the card.
        for (const auto& [count, correct] : items)
            heard.push_back(to_string(count) + (correct ? " right" : " wrong"));
    }
    void OnCardEnd() override { heard.emplace_back("card end"); }

    void OnFtFile(uint32_t handle, const std::string&, uint32_t, UserId) override { file = handle; }
    void OnFtFileRemoved(uint32_t) override { file = 0; }
    void OnFtSendProgress(uint32_t, float part) override { filePart = part; }
    void OnFtReceiveProgress(uint32_t, float part, float) override { filePart = part; }

    void OnAsBegin(UserId sharer) override {
        heard.push_back("share " + to_string(toNumber(sharer)));
    }
    void OnAsEnd() override { heard.emplace_back("share end"); }
    void OnAsData(std::span<const uint8_t> bytes, int, int) override {
        picture.assign(bytes.begin(), bytes.end());
    }
    bool OnAsCaptureFrame(std::string& screen, int& width, int& height) override {
        width = 321;
        height = 241;
        // Three bytes for each pixel, all of the same grey. Both sides are odd, and what arrives
        // is 320 by 240.
        screen.assign(321 * 241 * 3, 100);
        return true;
    }

    void OnMicAvailable(bool available) override {
        microphone.emplace_back(available ? "there" : "missing");
    }
    void OnMicActivated() override { microphone.emplace_back("open"); }
    void OnMicInactivated() override { microphone.emplace_back("closed"); }
    void OnUserSpeakerLevel(int level, UserId user) override {
        // Level 0 is silence and leaves no note, so an empty list means that nobody was heard.
        if (level > 0) heard.push_back("voice " + to_string(toNumber(user)));
    }
};

class Modules : public RoomTest<Person> {
protected:
    // Teacher and student are inside before a test body begins. Whoever needs settings for the
    // class beforehand can't use this fixture.
    Modules() { enterBoth(); }

    /// How loud the student hears the teacher's tone.
    int speak() { return speakTo(student); }
    // Speaks 30 packets of 960 samples and returns the highest sample heard. A packet lasts 60 ms,
    // which makes 16000 samples a second, and one wave takes 48 samples, so the tone has about 333
    // Hz. The maximum over all packets allows for the delay until the first one is played. Silence
    // gives exactly 0.
    int speakTo(Person& listener) {
        std::vector<int16_t> tone(960);
        for (size_t i = 0; i < tone.size(); ++i)
            tone[i] = static_cast<int16_t>(9000 * std::sin(i * M_PI / 24));
        int loudest = 0;
        for (int packet = 0; packet < 30; ++packet) {
            teacher.sound.speak(tone);
            // Time has to pass between speaking and hearing, or the packet wouldn't have travelled
            // yet.
            KitClock::pass(60ms);
            for (const int16_t sample : listener.sound.hear(960))
                loudest = std::max<int>(loudest, sample);
        }
        return loudest;
    }
};

TEST_P(Modules, ChatReachesThoseForWhomItIsMeant) {
    // The line feed comes out as a br tag, and the characters that would end a CDATA section
    // survive.
    EXPECT_TRUE(teacher->ChatSendToPublic("a\nb]]>c", ""));
    EXPECT_TRUE(teacher->ChatSendToUser("psst", "", UserId{2}));
    deliver();
    // Nobody else is on the staff, so this succeeds and is heard by no one, not even by the
    // student.
    EXPECT_TRUE(teacher->ChatSendToPanelist("secret", ""));
    EXPECT_TRUE(student->ChatSendToPanelist("help", ""));
    // There is no user 9, and a private message to nobody is refused.
    EXPECT_FALSE(student->ChatSendToUser("anybody?", "", UserId{9}));
    EXPECT_TRUE(teacher->LotteryEnd(" joe"));
    deliver();
    // Of all that was said before, only the public line is handed on to someone who comes later.
    enterLatecomer();

    const std::string toAll = "teacher to all <span>a<br>b]]>c</span>";
    EXPECT_THAT(student.heard,
                ElementsAre(toAll, "teacher to me <span>psst</span>", "lottery 2 joe"));
    EXPECT_THAT(teacher.heard, ElementsAre("joe to staff <span>help</span>"));
    EXPECT_THAT(latecomer.heard, ElementsAre(toAll));
}

TEST_P(Modules, WhatIsSentReachesTheOthersHoweverLongItIs) {
    for (const size_t length : {30'000, 65'000, 66'000, 1'000'000}) {
        SCOPED_TRACE(length);
        const std::string text(length, 'a');
        // Each call says whether it sent, and these answers are added up. The student must hear
        // exactly as many events, so nothing reported as sent may get lost and nothing refused may
        // arrive.
        int sent = teacher->ChatSendToPublic(text, "");
        sent += teacher->ChatSendToUser(text, "", studentId);
        deliver();
        sent += teacher->QaAddQuestion(text);
        deliver();
        EXPECT_EQ(std::exchange(student.heard, {}).size(), sent);
        // All three pass at 30,000, two at 65,000 and none at 66,000 or a million.
        EXPECT_EQ(sent, length < 33'000 ? 3 : length < 65'536 ? 2 : 0);
    }
}

TEST_P(Modules, WhoeverComesHearsOfABanForAllFromTheStaff) {
    Participant assistant(4, ROLE_PANELIST, server.albUrl());
    Participant classmate(5, ROLE_ATTENDEE, server.albUrl());
    enter(assistant);
    enter(classmate);
    // The same change comes first from an attendee and then from the staff. Only the second is
    // heeded.
    classmate[SESSION_CHAT].update(UpdateAction::Add, {.type = 26, .value = 0});
    EXPECT_THAT(news(student), IsEmpty());
    assistant[SESSION_CHAT].update(UpdateAction::Add, {.type = 26, .value = 0});
    EXPECT_THAT(news(student), Contains("data chat.mode 0"));
    // After the loss the student enters a second time and must learn of the ban from what the
    // server keeps, as nobody repeats it.
    server.drop(studentId);
    awaitEntry(student, 2);
    EXPECT_THAT(student.news(), Contains("data chat.mode 0"));
}

TEST_P(Modules, AQuestionIsAnsweredAndALatecomerHearsItsHistory) {
    EXPECT_TRUE(student->QaAddQuestion("a\r\nb\tc"));
    deliver();
    // An answer needs a question that is known.
    EXPECT_FALSE(teacher->QaAddAnswer("unknown", "yes"));
    EXPECT_TRUE(teacher->QaAddAnswer(teacher.question.id, "yes"));
    EXPECT_TRUE(teacher->QaNowReplyingByVoice(teacher.question.id, true));
    deliver();
    enterLatecomer();

    // The latecomer gets the same four events in the same order from the history, and the asker
    // hears his own question too.
    for (const Person* person : {&teacher, &student, &latecomer}) {
        EXPECT_THAT(person->heard,
                    ElementsAre("question 0", "question 1", "question 2", "question 7"));
        // Both the line end and the tab come out as two blanks.
        EXPECT_EQ(person->question.content, "a  b  c");
        EXPECT_EQ(person->question.answers.at(0).ownerName, "teacher");
        EXPECT_EQ(person->question.m_bTaggedAudio, QA_VOICE_REPLYING);
    }
}

TEST_P(Modules, AVoteCountsEachUserOnceAndACardShowsItsResult) {
    EXPECT_TRUE(teacher->VoteAddGroup(
        {.id = "g",
         .questions = {
             {.id = "q",
              .type = "single",
              .options = {{.id = "x", .content = "no"}, {.id = "y", .content = "yes"}}}}}));
    EXPECT_TRUE(teacher->VotePublishGroup("g", true));
    deliver();
    EXPECT_TRUE(student.vote.forceAnswer);
    // The student answers twice. Both calls succeed, but he counts once in the total below.
    for (const Person* voter : {&student, &student, &teacher})
        EXPECT_TRUE((*voter)->VoteSubmit("g", {{"q", "y"}}));
    Participant another(4, ROLE_ATTENDEE, server.albUrl()); // his client leaves out who he is
    enter(another);
    // The submission names its user only in the message around it, not in the XML.
    another[SESSION_VOTE].sendToAll(*toBytes(pdu_vote_command{
        VOTE_CMD_FEEDBACK, "g", another.id,
        R"(<module name="vote"><command id="g" type="submit"><question id="q"><item id="y"/>)"
        "</question></command></module>"}));
    deliver();
    // He leaves before the latecomer comes, and his answer still counts.
    another.meeting->Leave(false);
    enterLatecomer();
    EXPECT_THAT(latecomer.vote.users,
                testing::UnorderedElementsAre(teacherId, studentId, another.id));
    EXPECT_TRUE(teacher->VotePublishResultGroup("g"));
    deliver();
    // Student, teacher and the one who left make three answers for "yes", the second option.
    EXPECT_EQ(student.vote.questions.at(0).options.at(1).total, 3u);

    EXPECT_TRUE(teacher->VoteCardPublish(CARD_SINGLE, {{1, "A"}, {2, "B"}}, 30));
    deliver();
    EXPECT_TRUE(student->VoteCardSubmit({1}));
    deliver();
    // The student chose option 1 and option 2 is declared right, which gives "1 wrong" and "0
    // right".
    EXPECT_TRUE(teacher->VoteCardPublishResult({2}));
    EXPECT_TRUE(teacher->VoteCardEnd());
    deliver();
    EXPECT_THAT(student.heard, ElementsAre("card B 30", "1 wrong", "0 right", "card end"));
    // Once the card has ended there is nothing left to answer.
    EXPECT_FALSE(student->VoteCardSubmit({2}));
}

TEST_P(Modules, WhatWasAnsweredIntoADyingConnectionIsAskedAgainAndWhatCountedIsNot) {
    teacher->VoteAddGroup(
        {.id = "g", .questions = {{.id = "q", .type = "text"}, {.id = "r", .type = "text"}}});
    teacher->VotePublishGroup("g", true);
    teacher->VoteCardPublish(CARD_SINGLE, {{1, "A"}, {2, "B"}}, 30);
    // A whole minute goes by before the first answer, and yet the card is asked again later with
    // its full 30.
    KitClock::pass(60s);
    // Answers the vote and the card and comes back, with the connection lost either before the
    // answers or after they were delivered. The notes are emptied before the return, so what they
    // hold afterwards comes from entering again.
    const auto answerAndReturn = [&](bool intoDyingConnection) {
        if (intoDyingConnection) server.drop(studentId);
        // The calls succeed on a lost connection as well, so the answerer can't tell from them
        // that nothing got through.
        EXPECT_TRUE(student->VoteSubmit("g", {{"q", "", "because"}}));
        EXPECT_TRUE(student->VoteCardSubmit({1}));
        if (!intoDyingConnection) deliver();
        student.heard.clear();
        student.asked.clear();
        if (!intoDyingConnection) server.drop(studentId);
        awaitEntry(student, student.entries + 1);
    };
    // The answers never arrived: vote and card are put again, and nobody counts as having
    // answered.
    answerAndReturn(true);
    EXPECT_THAT(student.asked, ElementsAre("g"));
    EXPECT_THAT(student.heard, ElementsAre("card B 30"));
    EXPECT_THAT(student.vote.users, IsEmpty());
    // This time they arrived, so neither is asked again. The student gets his own words back, and
    // one answered question of two is enough for the vote to count as answered.
    answerAndReturn(false);
    EXPECT_THAT(student.asked, IsEmpty());
    EXPECT_THAT(student.heard, IsEmpty());
    EXPECT_THAT(student.vote.users, ElementsAre(studentId));
    EXPECT_EQ(student.vote.questions.at(0).essayAnswer, "because");
    EXPECT_THAT(teacher.vote.users, ElementsAre(studentId));
}

TEST_P(Modules, WhatIsAboutAnOldCardLeavesTheNewOneAlone) {
    Participant assistant(4, ROLE_PANELIST, server.albUrl());
    enter(assistant);
    teacher->VoteCardPublish(CARD_SINGLE, {{1, "A"}, {2, "B"}}, 30);
    deliver();
    pdu_vote_command old;
    // The id of a card isn't returned by the call that publishes it, so it is read from the last
    // message that the assistant heard.
    ASSERT_TRUE(fromBytes(assistant[SESSION_VOTE].heard.back(), old));
    // Replaces the card that is still open, which makes the id read above an old one.
    teacher->VoteCardPublish(CARD_SINGLE, {{1, "C"}, {2, "D"}}, 30);
    deliver();
    student.heard.clear();

    // Sends any command in the name of the assistant, always with the same answer for option 1, so
    // that only the command and the card's id vary.
    const auto tellAll = [&](VoteCommand command, const std::string& card) {
        const std::string answer = R"(<module><command type="submit_card" id=")" + card +
                                   R"("><question><item id="1"/></question></command></module>)";
        assistant[SESSION_VOTE].sendToAll(
            *toBytes(pdu_vote_command{command, card, assistant.id, answer}));
        deliver();
    };
    // He is on the staff and might well end a card, so it is the old id alone that makes these
    // void.
    for (const VoteCommand late :
         {CARD_CMD_SUBMIT, VOTE_CMD_FEEDBACK, CARD_CMD_PUBLISHRESULT, CARD_CMD_FINISH})
        tellAll(late, old.id);
    EXPECT_THAT(student.heard, IsEmpty());
    tellAll(CARD_CMD_SUBMIT, ""); // some peers name no card
    teacher->VoteCardPublishResult({2});
    deliver();
    tellAll(CARD_CMD_FINISH, "");
    EXPECT_THAT(student.heard, ElementsAre("1 wrong", "0 right", "card end"));
}

TEST_P(Modules, AnOfferedFileIsSavedWholeUntilItIsWithdrawn) {
    // The process id keeps test runs that go on side by side from sharing the file.
    const std::string path = testing::TempDir() + "offered-" + to_string(getpid());
    // Each piece is the length so far, so a block that is missing, doubled or misplaced changes
    // the text.
    std::string content;
    while (content.size() < 150'000) content += to_string(content.size());
    // The stream is a temporary and closes at the end of this line, so the file is complete before
    // it is offered.
    std::ofstream(path) << content;

    // A directory can't be offered.
    EXPECT_FALSE(teacher->FtSendFile(testing::TempDir()));
    EXPECT_TRUE(teacher->FtSendFile(path));
    // The original is deleted only after it is sent. From then on the student's copy can come from
    // nowhere but the class.
    EXPECT_TRUE(KitClock::passUntil([&] { return teacher.filePart == 1; }));
    std::filesystem::remove(path);
    EXPECT_TRUE(student->FtSaveFile(student.file, path));
    EXPECT_TRUE(KitClock::passUntil([&] { return student.filePart == 1; }));
    std::ifstream saved(path);
    // Compared as a truth value, so a failure doesn't print 150,000 characters.
    EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(saved), {}) == content);

    // Called by the owner for his own file, this takes the offer back.
    EXPECT_TRUE(teacher->FtRequest(teacher.file));
    // Kept because the withdrawal sets the field to 0, and the old handle must then be refused.
    const uint32_t handle = student.file;
    deliver();
    EXPECT_EQ(student.file, 0u);
    EXPECT_FALSE(student->FtSaveFile(handle, path));
    std::filesystem::remove(path);
}

TEST_P(Modules, ASharedDesktopIsSeenAlsoByALatecomerUntilTheStaffAsksForItsEnd) {
    EXPECT_TRUE(teacher->AsBegin(false));
    ASSERT_TRUE(KitClock::passUntil([&] { return !student.picture.empty(); }));
    EXPECT_EQ(student.picture.size(), 320u * 240 * 3);
    // The picture is compressed with loss, so the grey needn't come back exactly.
    EXPECT_NEAR(student.picture[1000], 100, 8);
    enterLatecomer();
    KitClock::pass(5s); // far less than between two key frames that nobody asks for
    EXPECT_FALSE(latecomer.picture.empty());

    // The call succeeds, but a request by an attendee leaves the teacher's share running. With the
    // role granted below the same call ends it for all.
    EXPECT_TRUE(student->AsEnd());
    deliver();
    EXPECT_THAT(teacher.heard, ElementsAre("share 1"));
    teacher->RoomGrantRole2(studentId);
    deliver();
    EXPECT_TRUE(student->AsEnd());
    deliver();
    for (const Person* person : {&teacher, &student})
        EXPECT_THAT(person->heard, ElementsAre("share 1", "share end"));
    // For the latecomer only the order counts; the sharer's number isn't checked.
    EXPECT_THAT(latecomer.heard, ElementsAre(testing::StartsWith("share "), "share end"));
}

TEST_P(Modules, ASharedDesktopGoesOnWhenAnAssistantOnlyAnnouncesHisOwnAndEndsOnHisWord) {
    Participant assistant(4, ROLE_PANELIST, server.albUrl());
    enter(assistant);
    EXPECT_TRUE(teacher->AsBegin(false));
    ASSERT_TRUE(KitClock::passUntil([&] { return !student.picture.empty(); }));
    const auto tellStudent = [&](AsCommand command) {
        assistant[SESSION_AS].session->Unicast(studentId, SendFlags::ModuleData,
                                               *toBytes(pdu_as_command{command}));
        deliver();
        // Emptied after the command has arrived, so a picture seen later was decoded in spite of
        // it.
        student.picture.clear();
    };
    // The announcement isn't followed by any pictures, so those that still come are the teacher's.
    tellStudent(AS_CMD_BEGIN);
    EXPECT_TRUE(KitClock::passUntil([&] { return !student.picture.empty(); }));
    teacher->AsBegin(false);
    tellStudent(AS_CMD_END);
    EXPECT_EQ(student.heard.back(), "share end");
}

TEST_P(Modules, TheTeacherIsHeardUnlessHeIsMuted) {
    EXPECT_TRUE(student->AudioSpeakerOpen());
    EXPECT_TRUE(teacher->AudioMicOpen());
    // Muting comes after opening, so it must silence a microphone that already runs.
    EXPECT_TRUE(teacher->AudioMuteMic(true));
    EXPECT_EQ(speak(), 0);
    EXPECT_THAT(student.heard, IsEmpty());

    EXPECT_TRUE(teacher->AudioMuteMic(false));
    // The tone has a peak of 9000; the bound only asks that it clearly gets through.
    EXPECT_GT(speak(), 500);
    EXPECT_THAT(student.heard, Contains("voice 1"));
}

TEST_P(Modules, ASpeakerThatWasMutedBeforeTheClassIsMutedInIt) {
    // There is no class yet when he mutes, so the wish must be kept until the speaker opens.
    latecomer->AudioMuteSpeaker(true);
    enterLatecomer();
    latecomer->AudioSpeakerOpen();
    teacher->AudioMicOpen();
    EXPECT_EQ(speakTo(latecomer), 0);
    latecomer->AudioMuteSpeaker(false);
    EXPECT_GT(speakTo(latecomer), 500);
}

TEST_P(Modules, WhoeverIsAskedOrToldAboutADeviceMayOpenItAtOnce) {
    struct : Person {
        // Opens every device from inside a callback, so the routine is called again before the
        // call that led here has returned. This must work even from the questions about settings,
        // which may come while something else is being set up.
        int open() {
            routine->AudioSpeakerOpen();
            routine->AudioMicOpen();
            routine->VideoOpenCamera();
            routine->VideoDisplay(teacherId);
            return 1;
        }
        int OnSettingQueryString(const std::string&, std::string&) override { return open(); }
        int OnSettingSaveString(const std::string&, const std::string&) override { return open(); }
        void OnMicAvailable(bool) override { open(); }
    } eager;
    enter(eager, "ann", 3);
    // The microphone comes, goes and comes back. A second each time gives the routine the chance
    // to notice.
    for (const bool isThere : {true, false, true}) {
        eager.sound.hasMicrophone = isThere;
        KitClock::pass(1s);
    }
    EXPECT_TRUE(eager.sound.isPlaying());
    EXPECT_TRUE(eager.sound.isRecording());
}

TEST_P(Modules, TwoWhoSpeakAtOnceAreBothHeard) {
    enterLatecomer();
    latecomer->AudioSpeakerOpen();
    const Sound question = spokenSentence("Where does the second term come from?");
    const Sound answer = spokenSentence("It is what remains of the series.");
    teacher->AudioMicOpen();
    student->AudioMicOpen();
    deliver();

    constexpr size_t block = 960;
    Sound heard;
    // Says nothing once less than a whole block is left, so the shorter sentence simply ends while
    // the other goes on.
    const auto say = [](Person& person, const Sound& sentence, size_t at) {
        if (at + block <= sentence.size())
            person.sound.speak(std::span(sentence).subspan(at, block));
    };
    // Goes on for half a second after the longer sentence, because what is heard lags behind what
    // is said.
    for (size_t at = 0; at < std::max(question.size(), answer.size()) + soundRate / 2;
         at += block) {
        say(teacher, answer, at);
        say(student, question, at);
        KitClock::pass(60ms);
        std::ranges::copy(latecomer.sound.hear(block), std::back_inserter(heard));
    }
    // Both sentences are looked for in the same recording, so one voice that drowned the other
    // would fail here.
    EXPECT_GT(likeness(question, heard), 0.4);
    EXPECT_GT(likeness(answer, heard), 0.4);
    EXPECT_THAT(latecomer.heard, testing::IsSupersetOf({"voice 1", "voice 2"}));
}

TEST_P(Modules, GoOnAfterTheServerWasLostOrReplaced) {
    student->AudioSpeakerOpen();
    student->QaAddQuestion("old");
    deliver();
    // The question from before the first loss has to be known by this id in both rounds.
    const std::string old = teacher.question.id;
    for (const bool replaced : {false, true}) {
        SCOPED_TRACE(replaced);
        // Microphone, share and the chat ban are set anew in each round, so the loss always meets
        // them in use.
        teacher->AudioMicOpen();
        teacher->AsBegin(false);
        teacher->RoomSetUserChatEnabled(studentId, false);
        deliver();
        // Both have entered equally often, so the student's count serves for the teacher as well.
        const int entries = student.entries + 1;
        replaced ? server.failOver() : server.dropAll();
        awaitEntry(teacher, entries);
        awaitEntry(student, entries);
        // A share doesn't survive the loss, and its own sharer is told so too. It has to be begun
        // again below.
        for (Person* person : {&teacher, &student})
            EXPECT_THAT(std::exchange(person->heard, {}), Contains("share end"));
        // The teacher's list must show the student's microphone again, though the student did
        // nothing about it.
        EXPECT_EQ(teacher->GetUser(studentId)->status & STATUS_HAS_MIC, STATUS_HAS_MIC);
        teacher->RoomSetUserChatEnabled(studentId, true);
        EXPECT_THAT(news(student), Contains("chat 1"));

        EXPECT_TRUE(teacher->QaPublish(old, true));
        EXPECT_TRUE(teacher->ChatSendToPublic("back", ""));
        // The number differs in each round, so an event from the round before can't satisfy the
        // checks.
        EXPECT_TRUE(student->QaAddQuestion(to_string(entries)));
        EXPECT_TRUE(teacher->VoteAddGroup({.id = to_string(entries)}));
        // Nobody opens a device again here: the microphone and the speaker must have come back by
        // themselves.
        EXPECT_GT(speak(), 500);
        EXPECT_THAT(student.heard, Contains("teacher to all <span>back</span>"));
        EXPECT_EQ(teacher.question.content, to_string(entries));
        EXPECT_EQ(student.vote.id, to_string(entries));

        student.picture.clear();
        EXPECT_TRUE(teacher->AsBegin(false));
        EXPECT_TRUE(KitClock::passUntil([&] { return !student.picture.empty(); }));
    }
}

// Packs messages with zlib as a history carries them. The buffer first has the largest size that
// packing may need; compress then sets the length to what it used, and the rest is cut off. The
// length that travels along is that of the unpacked text.
pdu_qa_history historyOf(const std::string& messages) {
    uLongf length = compressBound(messages.size());
    std::string packed(length, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &length, asBytes(messages).data(),
             messages.size());
    return {static_cast<uint32_t>(messages.size()), packed.substr(0, length)};
}

TEST_P(Modules, NobodyWhoIsListedSpeaksForTheServerAndNobodyWritesAsAnother) {
    teacher->VoteAddGroup({.id = "g"});
    teacher->AsBegin(false);
    student->QaAddQuestion("why?");
    deliver();
    student.heard.clear();

    // The listed one goes first. He must not manage to end the share, or there would be none left
    // for the hidden one to end.
    for (const bool hidden : {false, true}) {
        SCOPED_TRACE(hidden);
        Participant cheat(4, hidden ? ROLE_PANELIST : ROLE_ATTENDEE, server.albUrl());
        enter(cheat, hidden);
        const auto tellStudent = [&](SessionType module, const auto& message) {
            cheat[module].session->Unicast(studentId, SendFlags::Command, *toBytes(message));
        };
        // Names the teacher as its author, although somebody else will send it.
        const std::string line = chatXml(*teacher->GetUser(teacherId), true, "no exam", "");
        tellStudent(SESSION_CHAT, pdu_chat_cache{{{1, line}}});
        tellStudent(SESSION_QA, historyOf(*toBytes(pdu_qa_question{{.id = "q"}})));
        tellStudent(SESSION_QA,
                    pdu_qa_answer{{student.question}, {"a", "because", "teacher", teacherId}});
        // User 99 isn't in the class, so nothing but the message itself vouches for the name.
        tellStudent(SESSION_QA,
                    pdu_qa_question{{.id = "n", .ownerName = "teacher", .ownerId = UserId{99}}});
        tellStudent(SESSION_AS, pdu_as_command{AS_CMD_END});
        tellStudent(SESSION_VOTE,
                    pdu_vote_command{VOTE_CMD_FEEDBACK, "g", teacherId,
                                     EncodeSubmitXml({0, "", teacherId, ""}, {.id = "g"})});
        tellStudent(SESSION_BROADCAST, pdu_bc_lottery{LotteryCommand::End, "me"});
        deliver();
        // The same line goes out once more as ordinary chat, to the student alone and to the whole
        // channel. There the connection shows who sent it.
        cheat[SESSION_CHAT].session->Unicast(studentId, CHAT_SEND_FLAGS, line);
        cheat[SESSION_CHAT].session->SendData(cheat[SESSION_CHAT].channel(), CHAT_SEND_FLAGS, line,
                                              false);
        cheat[SESSION_CHAT].session->Unicast(
            teacherId, CHAT_SEND_FLAGS,
            chatXml(*teacher->GetUser(studentId), false, "a classmate's", ""));
        // Claims a video channel for the student, who must not start his camera because of it.
        cheat[SESSION_VIDEO].update(UpdateAction::Add, {RESOURCE_CHANNEL, "VIDEO_2", studentId});
        deliver();

        EXPECT_THAT(teacher.heard, Not(Contains(HasSubstr("joe to me"))));
        EXPECT_FALSE(student.camera);
        // Neither the answer nor the question posed in the teacher's name may put that name on a
        // question.
        EXPECT_NE(student.question.ownerName, "teacher");
        // Whoever hides may be a server that hands on what it has kept.
        const std::vector<std::string> ofAServer{"teacher to all <span>no exam</span>", "share end",
                                                 "lottery 2me", "question 0", "question 0"};
        // Of all his messages only the two chat lines are shown, and under his own number instead
        // of the name he gave.
        const std::vector<std::string> underHisOwnName{"user 4 to me <span>no exam</span>",
                                                       "user 4 to all <span>no exam</span>"};
        EXPECT_THAT(std::exchange(student.heard, {}),
                    testing::UnorderedElementsAreArray(hidden ? ofAServer : underHisOwnName));
        // The vote in the teacher's name counts once from the hidden sender and not at all from
        // the listed one.
        EXPECT_EQ(student.vote.users.size(), hidden);
    }
}

TEST_P(Modules, WhoeverSitsAtABrowserIsHeardThroughItsServer) {
    const UserId guest{5};
    // The guest exists only in the server's list and has no connection of his own, so others have
    // to speak for him.
    server.addVisitors(Participant::confId,
                       {{.userId = guest, .role = ROLE_WEB_ATTENDEE, .name = "guest"}});
    teacher->VoteAddGroup({.id = "g"});
    Participant webServer(6, ROLE_PANELIST, server.albUrl());
    // Enters hidden, which is what lets his messages stand for another user.
    enter(webServer, true);
    const auto tellTeacher = [&](SessionType module, const auto& message) {
        webServer[module].session->Unicast(teacherId, SendFlags::Command, *toBytes(message));
    };
    webServer[SESSION_CHAT].session->Unicast(teacherId, CHAT_SEND_FLAGS,
                                             chatXml(*teacher->GetUser(guest), false, "hello", ""));
    tellTeacher(SESSION_QA, pdu_qa_question{{.id = "q", .content = "why?", .ownerId = guest}});
    tellTeacher(SESSION_VOTE, pdu_vote_command{VOTE_CMD_FEEDBACK, "g", guest,
                                               EncodeSubmitXml({0, "", guest, ""}, {.id = "g"})});
    // An answer to the roll call also names its user in the text, here 5, and not by the
    // connection it came from.
    webServer.meeting->SendToUser(teacherId, SendFlags::Command | SendFlags::Xml,
                                  R"(<ems type="rollCall2Ack" senderId="5"/>)");
    deliver();
    EXPECT_THAT(teacher.heard, ElementsAre("guest to me <span>hello</span>", "question 0"));
    EXPECT_THAT(teacher.vote.users, ElementsAre(guest));
    EXPECT_THAT(teacher.news(), Contains("present 5"));
}

TEST_P(Modules, NobodyChangesWhatAnotherHasGivenTheClass) {
    const std::string path = testing::TempDir() + "given-" + to_string(getpid());
    std::ofstream(path) << std::string(100'000, 'x');
    teacher->FtSendFile(path);
    teacher->VoteAddGroup({.id = "g", .questions = {{.id = "q"}}});
    teacher->VoteCardPublish(CARD_SINGLE, {{1, "A"}, {2, "B"}}, 30);
    teacher->QaAddQuestion("why?");
    // The document is translated and on a page before it is drawn on, so the messages below meet
    // one that is in full use.
    const uint32_t slides = teacher->DocOpen("slides")->id;
    teacher->DocTranslateData(slides, {});
    teacher->DocTranslateEnd(slides, true);
    teacher->DocGotoPage(slides, 0, true);
    KtAnnoCircle circle;
    EXPECT_TRUE(teacher->DocAddAnno(slides, 0, circle));
    deliver();
    teacher->QaPush2Panelist(student.question.id);
    teacher->QaAddAnswer(student.question.id, "because");
    deliver();
    student.heard.clear();
    // File and question are copied before the other begins, because callbacks could change the
    // fields that the messages are built from.
    const uint32_t file = student.file;
    const CQaQuestion question = student.question;

    Participant cheat(4, ROLE_ATTENDEE, server.albUrl());
    enter(cheat);
    const auto tellStudent = [&](SessionType module, const auto& message) {
        cheat[module].session->Unicast(studentId, SendFlags::Command, *toBytes(message));
        deliver();
    };
    // Uses the handle of the teacher's file for an offer of his own, which must not replace it.
    tellStudent(SESSION_FT, pdu_ft_offer{file, "another", "", cheat.id, 3});
    tellStudent(SESSION_FT, pdu_ft_withdraw{file});
    tellStudent(SESSION_AS, pdu_as_command{AS_CMD_BEGIN}); // which would hide the teacher
    for (const VoteCommand command : {VOTE_CMD_FINISH, VOTE_CMD_DEL, CARD_CMD_FINISH})
        tellStudent(SESSION_VOTE, pdu_vote_command{command, "g", cheat.id});
    tellStudent(SESSION_QA, pdu_qa_command{QA_CMD_UNPUBLISH, question.serial, question.id});
    // Repeats the real question, so only its sender can be the reason to ignore it.
    tellStudent(SESSION_QA, pdu_qa_publish{{question}});
    tellStudent(SESSION_QA, pdu_qa_question{{.id = question.id, .ownerId = cheat.id}});
    tellStudent(SESSION_QA,
                pdu_qa_answer{{question}, {question.answers.at(0).id, "no", "", cheat.id}});
    for (const DocCommandCode code : {PD_CMD_ACTIVE, PD_CMD_CLOSED})
        tellStudent(SESSION_DOC, DocCommand{code, slides});
    KtAnnoCleaner wiper;
    wiper.docId = slides;
    // Tries to wipe both with the id 0 and with that of the circle the teacher drew.
    for (const int64_t drawing : {int64_t{0}, circle.id}) {
        wiper.removedId = drawing;
        cheat[SESSION_DOC].session->Unicast(studentId, SendFlags::Command, *encodeAnno(wiper));
    }
    // This document names the teacher as its owner, but comes over another's connection and never
    // opens.
    KtDocument posing;
    posing.id = 77;
    posing.owner = teacherId;
    cheat[SESSION_DOC].session->Unicast(studentId, SendFlags::Command, *encodeDocument(posing));
    // Under his own name he may bring a document, and it is opened. Making it the active one or
    // stepping through it is then not his to decide.
    KtDocument cover{.pages = {{}}, .id = 78, .name = "cover", .owner = cheat.id};
    cheat[SESSION_DOC].session->Unicast(studentId, SendFlags::Command, *encodeDocument(cover));
    for (const DocCommandCode code : {PD_CMD_ACTIVE, PD_CMD_ANISTEP})
        tellStudent(SESSION_DOC, DocCommand{code, cover.id});

    EXPECT_THAT(student.heard, IsEmpty());
    EXPECT_THAT(student.news(), ElementsAre("open cover"));
    // Vote and file are still there and usable, which shows that the messages changed nothing
    // silently either.
    EXPECT_TRUE(student->VoteSubmit("g", {{"q", "y"}}));
    EXPECT_EQ(student.vote.id, "g");
    EXPECT_TRUE(student->FtSaveFile(file, path));
    EXPECT_TRUE(KitClock::passUntil([&] { return student.filePart == 1; }));
    EXPECT_EQ(std::filesystem::file_size(path), 100'000u);
    std::filesystem::remove(path);
}

TEST_P(Modules, WhoSpeaksIsHeardAmongAnyNumberOfOpenMicrophones) {
    student->AudioSpeakerOpen();
    // A list never moves its elements. Each person has handed out its own address for callbacks,
    // so a vector that grows wouldn't do.
    std::list<Person> quiet;
    // Six open microphones, all before the teacher's.
    for (int id = 10; id < 16; ++id) {
        enter(quiet.emplace_back(), "quiet", id);
        quiet.back()->AudioMicOpen();
    }
    const Sound noise = tone(100, 960, 1500);
    const auto hum = [&] {
        for (Person& one : quiet) one.sound.speak(noise);
        KitClock::pass(60ms);
    };
    // For 20 packets, or 1.2 seconds, only the six are heard, so the teacher comes last to a class
    // in which all of them already sound.
    for (int packet = 0; packet < 20; ++packet) hum();
    teacher->AudioMicOpen();
    deliver();

    const Sound words = tone(300, 960);
    for (int packet = 0; packet < 20; ++packet) {
        teacher.sound.speak(words);
        hum();
        // The samples aren't needed; taking them keeps the student's playback going.
        student.sound.hear(960);
    }
    EXPECT_THAT(student.heard, Contains("voice 1"));
}

TEST_P(Modules, NobodyIsHeardOrSeenAsAnother) {
    student->AudioSpeakerOpen();
    teacher->AudioMicOpen();
    teacher->AsBegin(false);
    Participant cheat(4, ROLE_ATTENDEE, server.albUrl());
    enter(cheat);
    // Joining the channels lets him record the teacher's real packets, which are later sent again
    // over his own connection.
    auto& listens = cheat[SESSION_AUDIO];
    listens.update(UpdateAction::JoinChannel, listens.resources["VOIP_LISTEN"]);
    auto& watches = cheat[SESSION_AS];
    watches.update(UpdateAction::JoinChannel, watches.resources["APPSHARE"]);
    EXPECT_GT(speak(), 500);
    teacher->AudioMicClose();
    // The teacher's own last packets must be played before the notes are emptied, or they would
    // look like the repeated ones.
    KitClock::pass(5s);
    student.heard.clear();

    // Of the 30 packets spoken enough must have been recorded, or the silence below would prove
    // nothing.
    ASSERT_GT(listens.heard.size(), 20u);
    for (const std::string& packet : listens.heard) {
        listens.session->Unicast(studentId, SendFlags::Voice, packet);
        KitClock::pass(60ms);
        student.sound.hear(960);
    }
    EXPECT_THAT(student.heard, IsEmpty());

    // The sharer himself also gets the false announcement, and must go on sending.
    for (const UserId other : {studentId, teacherId})
        watches.session->Unicast(other, SendFlags::ModuleData,
                                 *toBytes(pdu_as_command{AS_CMD_BEGIN}));
    const pdu_as_info black{.width = 64, .height = 64};
    watches.session->Unicast(studentId, SendFlags::VideoFormat,
                             *toBytes(black)); // would end the decoder
    deliver();
    // Only a picture decoded after the false messages counts as proof that the share goes on.
    student.picture.clear();
    EXPECT_TRUE(KitClock::passUntil([&] { return !student.picture.empty(); }));
    EXPECT_THAT(student.heard, IsEmpty());
}

// Repeats another's voice packets just as in the test before, but from someone who isn't in the
// list. From him the student takes them as the teacher's.
TEST_P(Modules, AServerThatNobodyKnowsHandsOnVoicesAndSaysWhoseVideoIsTheMainOne) {
    student->AudioSpeakerOpen();
    teacher->AudioMicOpen();
    teacher->VideoOpenCamera();
    Participant other(4, ROLE_PANELIST, server.albUrl());
    // Entering hidden is what makes the difference here.
    enter(other, true);
    auto& voices = other[SESSION_AUDIO];
    voices.update(UpdateAction::JoinChannel, voices.resources["VOIP_LISTEN"]);
    speak();
    teacher->AudioMicClose();
    KitClock::pass(5s);
    student.heard.clear();
    for (const std::string& packet : voices.heard) {
        voices.session->Unicast(studentId, SendFlags::Voice, packet);
        KitClock::pass(60ms);
        student.sound.hear(960);
    }
    EXPECT_THAT(student.heard, Contains("voice 1"));

    CDataPackage notice;
    // The notice needs the number of the teacher's video channel, which is found by the owner of
    // the resource.
    for (const auto& [name, resource] : other[SESSION_VIDEO].resources)
        if (resource.owner == teacherId)
            CVmAvModulePduBase::Encode(CVmAvModuleAvActiveNotify_appsvr{resource.value, true},
                                       notice);
    other[SESSION_VIDEO].session->Unicast(studentId, SendFlags::Command, notice.FlattenPackage());
    EXPECT_THAT(news(student), Contains("main 1 1"));
}

TEST_P(Modules, DevicesEndWithTheClassAndTheNextOneStartsAfresh) {
    std::string nextClass = launchText("joe", 2, ROLE_ATTENDEE);
    // Exactly seven characters are replaced, so the class id of the participants has to be that
    // long.
    nextClass.replace(nextClass.find(Participant::confId), 7, "class 2");
    // Leaving oneself, being sent out and the end of the class for everybody must all have the
    // same effect on the devices.
    const std::function<void()> ways[] = {[&] { student->RoomLeave(false); },
                                          [&] { teacher->RoomEjectUser(studentId, false); },
                                          [&] { teacher->RoomLeave(true); }};
    // By reference, because the way is told below by its address within the array.
    for (const auto& leave : ways) {
        student->AudioMicOpen();
        student->VideoOpenCamera();
        // Question and vote are left behind on purpose: neither may turn up in the next class.
        student->QaAddQuestion("old");
        teacher->VoteAddGroup({.id = "old"});
        deliver();
        ASSERT_TRUE(student.sound.isRecording() && student.camera);
        leave();
        if (&leave != ways) deliver(); // who leaves himself needn't wait for the server
        EXPECT_FALSE(student.sound.isRecording() || student.camera);
        KitClock::pass(5s);

        student.heard.clear();
        student->ConnectWithKeyValue(nextClass);
        EXPECT_TRUE(student->RoomJoin());
        awaitEntry(student, student.entries + 1);
        // The export shows what the vote module still holds, even if no callback spoke of it.
        std::string votes;
        student->VoteExport(votes);
        EXPECT_THAT(DecodeVoteXml(votes, true), IsEmpty());
        EXPECT_THAT(student.heard, IsEmpty());
        EXPECT_FALSE(student.sound.isRecording() || student.camera);
        student->RoomLeave(false);
        KitClock::pass(5s);
        // After the last way the teacher has ended the first class, and no further round needs it.
        if (&leave != ways + 2) enter(student, "joe", 2);
    }
}

TEST_P(Modules, AMicrophoneThatComesAndGoesIsFollowed) {
    constexpr uint32_t isThereAndOpen = STATUS_HAS_MIC | STATUS_MIC_OPEN;
    student.sound.hasMicrophone = false;
    // Asked twice, because a missing microphone must be reported at each attempt and not just at
    // the first.
    for (int asked = 0; asked < 2; ++asked) {
        student.microphone.clear();
        EXPECT_FALSE(student->AudioMicOpen());
        EXPECT_THAT(student.microphone, ElementsAre("missing"));
    }
    student.sound.hasMicrophone = true;
    EXPECT_TRUE(student->AudioMicOpen());
    // The first step changes nothing, as the microphone is there already; it must stay open
    // without a further note.
    for (const bool isThere : {true, false, true}) {
        student.sound.hasMicrophone = isThere;
        KitClock::pass(1s);
        // Others must see both bits come and go together, so an open microphone that is pulled out
        // counts as neither there nor open.
        EXPECT_EQ(teacher->GetUser(studentId)->status & isThereAndOpen,
                  isThere ? isThereAndOpen : 0);
    }
    student->AudioMicClose();
    // The first "missing" is from the second attempt. Losing the device closes it before it is
    // reported missing, and its return opens it again unasked.
    EXPECT_THAT(student.microphone, ElementsAre("missing", "there", "open", "closed", "missing",
                                                "there", "open", "closed"));
}

TEST_P(Modules, OnlyWhoOpenedTheMicrophoneHimselfIsHeardAgainAfterALostConnection) {
    for (const bool byTeacher : {true, false}) {
        // The teacher's turn comes first, while the student has not yet opened the microphone
        // himself.
        byTeacher ? teacher->RoomOpenUserMic(studentId) : student->AudioMicOpen();
        deliver();
        EXPECT_TRUE(student.sound.isRecording());
        server.drop(studentId);
        awaitEntry(student, student.entries + 1);
        // What the teacher opened stays closed after the return, while the student's own choice is
        // restored.
        EXPECT_EQ(student.sound.isRecording(), !byTeacher);
    }
}

/// Sends a tone on one channel of speech after the other.
struct Sender : Participant {
    using Participant::Participant;

    /// Whether the tone still sounds when all from before is played.
    bool reaches(Person& person, std::string_view channel) {
        // Overwritten by each packet, so only the loudness at the last one counts. A tone that
        // plays at first and then stops is no success.
        double heard = 0;
        track.engine->StartMic();
        // Twenty packets' worth at once. They are encoded by the sender's own engine and go out
        // one every 60 ms below.
        track.sound.speak(tone(300, 20 * 960));
        const Session& speech = (*this)[SESSION_AUDIO];
        for (const std::string& packet : std::exchange(track.sent, {})) {
            speech.session->SendData(speech.channel(channel), SendFlags::Voice, packet, false);
            KitClock::pass(60ms);
            heard = loudness(person.sound.hear(960));
        }
        return heard > 500;
    }

    Talker track{99};
};

TEST_P(Modules, WhoHasTheWordHearsEachFilmAndIsHeardAfterwards) {
    const std::string film = "A_LIVE_ON_DEMAND";
    Sender sender(4, ROLE_ATTENDEE, server.albUrl());
    enter(sender);
    // The names under which films are played end with the title and the address that they are
    // added with below.
    const std::string films[] = {"local*1*one*1", "local*1*two*2"};
    teacher->LodAddItemByUrl("one", "1");
    teacher->LodAddItemByUrl("two", "2");
    teacher->AudioSpeakerOpen();
    student->AudioSpeakerOpen();
    // The muted student still hears the channel for listeners; with his microphone unmuted he
    // doesn't.
    for (const bool isMuted : {true, false}) {
        student->AudioMuteMic(isMuted);
        EXPECT_EQ(sender.reaches(student, "VOIP_LISTEN"), isMuted) << "speakers have their own";
    }
    teacher->RoomOpenUserMic(studentId);
    deliver();

    // The next film starts either at once or 20 ms after the last, so it meets a change that is
    // still under way. The slow sound device below draws that change out.
    for (const auto pause : {0ms, 20ms}) {
        SCOPED_TRACE(pause.count());
        EXPECT_TRUE(teacher->LodPlay(films[0], 0, 1));
        EXPECT_TRUE(sender.reaches(student, film));
        student.sound.isSlow = true;
        EXPECT_TRUE(teacher->LodStop(films[0]));
        KitClock::pass(pause);
        EXPECT_TRUE(teacher->LodPlay(films[1], 0, 1));
        EXPECT_TRUE(sender.reaches(student, film));

        server.drop(studentId);
        awaitEntry(student, student.entries + 1);
        // After the return the word has to be given and the speaker opened again, as neither is
        // done by itself here.
        teacher->RoomOpenUserMic(studentId);
        student->AudioSpeakerOpen();
        EXPECT_TRUE(sender.reaches(student, film));
        // He has the word, but while a film plays his microphone isn't recorded.
        EXPECT_FALSE(student.sound.isRecording());
        student.sound.isSlow = false;
        EXPECT_TRUE(teacher->LodStop(films[1]));
        KitClock::pass(5s);
        teacher.heard.clear();
        // Nobody opens the microphone again after the film, and yet the student must be heard.
        for (int packet = 0; packet < 20; ++packet) {
            student.sound.speak(tone(300, 960));
            KitClock::pass(60ms);
            teacher.sound.hear(960);
        }
        EXPECT_THAT(teacher.heard, Contains("voice 2"));
    }
}

// The messages in a history are read one after the other up to the first that can't be, and those
// before it still count.
TEST_P(Modules, AHistoryIsReadAsFarAsItIsSound) {
    const std::string asked = *toBytes(pdu_qa_question{{.id = "q"}});
    // The packed data stays valid and only the stated length is wrong. Too small or too large, it
    // makes the whole history void.
    const auto ofLength = [&](uint32_t length) {
        return pdu_qa_history{length, historyOf(asked).data};
    };
    const std::pair<pdu_qa_history, size_t> cases[] = {
        {historyOf(asked + asked), 2},
        {historyOf(asked + "\x01\x04\x05" + asked), 1}, // a notice, whose length isn't known
        {historyOf(asked + asked.substr(0, 9)), 1},
        {ofLength(5), 0},
        {ofLength(1 << 20), 0},
        {ofLength(UINT32_MAX), 0}};
    // Handed straight to the module, which spares a sender. The list of questions isn't reset
    // between the cases, only the notes are.
    ModuleBase& module = *static_cast<RoutineCore&>(*student.routine).GetModule(SESSION_QA);
    for (const auto& [history, questions] : cases) {
        module.OnSessionData(SendFlags::Command, {}, *toBytes(history));
        deliver();
        EXPECT_EQ(std::exchange(student.heard, {}).size(), questions) << history.length;
    }
}

// Repeats each test with every entry of servers, and serverName gives the repetitions their names.
INSTANTIATE_TEST_SUITE_P(On, Modules, servers, serverName);

using ModulesAndTheSite = RoomTest<Person>;

// Uses a fixture that lets nobody in by itself, as the settings with the two addresses must be in
// place before the first one enters.
TEST_P(ModulesAndTheSite, ATemplateBecomesOneVoteForAllAndAnAnswerIsPushed) {
    HttpPeer templates;
    HttpPeer answers;
    const CVoteGroup form{.id = "form", .subject = "How was it?"};
    // Teacher and student each fetch the template, so there is one reply for each.
    for (int asker = 0; asker < 2; ++asker)
        templates.answer({reply(EncodeVoteXml({}, {&form, 1}))});
    answers.answer({reply("")});
    setSettings(R"(<vote enable="true"><record>)" + templates.url("/form") +
                R"(</record></vote><qa enable="true"><pushUrl>)" + answers.url("/qa") +
                "</pushUrl></qa>");
    enter(teacher, "teacher", 1, ROLE_STAFF);
    ASSERT_TRUE(beatUntil([&] { return teacher.vote.subject == form.subject; }));
    // The teacher's vote has to reach the server before the student comes, so that he finds it
    // there when his own template arrives.
    deliver();
    enter(student, "joe", 2);
    ASSERT_TRUE(beatUntil([&] { return templates.requests().size() == 2; }));

    student->QaAddQuestion("why?");
    deliver();
    teacher->QaAddAnswer(teacher.question.id, "because");
    // The answer is pushed over HTTP, apart from the class, so it needs a wait of its own.
    ASSERT_TRUE(beatUntil([&] { return !answers.requests().empty(); }));
    EXPECT_THAT(answers.requests()[0], HasSubstr(R"(uid="1" uname="teacher">because</answer>)"));

    std::string votes;
    student->VoteExport(votes);
    // Two templates were fetched, but the class has one vote. Its id differs from the template's,
    // so the form serves only as a pattern.
    EXPECT_EQ(DecodeVoteXml(votes, true).size(), 1u);
    EXPECT_NE(student.vote.id, form.id);
}

INSTANTIATE_TEST_SUITE_P(On, ModulesAndTheSite, servers, serverName);

} // namespace
