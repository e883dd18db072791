/*
 * Attends the sample class as a student would and checks what reaches the screen and the ear:
 * slides, strokes, chat, answers, camera, desktop and voice. SampleClasses plays the lesson and
 * its cast on a LiveServer, while Student joins through a Routine and notes its events. Time is
 * held, so tests jump along the lesson with skipTo and then let the effects arrive. Pictures also
 * need real time for the codecs, which watchUntil gives them.
 */
#include "kit/base/files/WholeFile.h"
#include "kit/room/Routine.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/events/IAsEvent.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IDocEvent.h"
#include "kit/room/events/IQaEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "kit/room/qa/CQaQuestion.h"
#include "kit/room/users/UserMgr.h"
#include "local-service/live/LiveServer.h"
#include "local-service/live/class/Lesson.h"
#include "local-service/live/class/SampleClasses.h"
#include "support/kit/KitTest.h"
#include "support/media/Speech.h"

namespace {

using local::SampleClasses;
using std::to_string;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;

using Bytes = std::vector<uint8_t>;

/// Whether a picture is what FFmpeg makes of the drawing, a few shades apart.
bool shows(const Bytes& seen, const std::string& drawing, const std::string& format) {
    // Each drawing is rendered once and kept under its name alone, so one drawing must be asked
    // for in one format only.
    static std::map<std::string, std::string> drawn;
    std::string& sent = drawn[drawing];
    if (sent.empty())
        sent = outputOf("rsvg-convert " + quoted(CLASS_DRAWINGS "/" + drawing) +
                        " | ffmpeg -v error -i - -f rawvideo -pix_fmt " + format + " -");
    // An empty or differently sized picture counts as not shown. It also keeps the loop below
    // within both buffers.
    if (seen.size() != sent.size()) return false;
    size_t sum = 0;
    for (size_t i = 0; i < seen.size(); ++i)
        sum += std::abs(seen[i] - static_cast<uint8_t>(sent[i]));
    // The average difference must stay under 5 levels a byte: for 1000 bytes the sum has to be
    // below 5000.
    return sum < 5 * seen.size();
}

/// Lets up to four seconds pass. The codecs' threads take real time, of which each step has more.
bool watchUntil(const std::function<bool()>& condition) {
    // The pause grows by half from 2 ms and stops short of 5 s, which makes 20 steps of 200 ms,
    // the four seconds named above. Fast codecs are noticed early and slow ones still get their
    // time.
    for (auto pause = 2000us; pause < 5s; pause = pause * 3 / 2) {
        KitClock::pass(200ms);
        std::this_thread::sleep_for(pause);
        // Delivers what the codecs' threads have posted during the sleep, before the condition
        // looks at it.
        KitClock::settle();
        if (condition()) return true;
    }
    return false;
}

struct Student : IRoomEvent,
                 IDocEvent,
                 IVideoEvent,
                 IAsEvent,
                 IChatEvent,
                 IQaEvent,
                 CTimerWrapperSink {
    Student(const local::LiveServer& server, uint64_t id) {
        // The sinks are set before connecting, so no event of the join is missed.
        routine->SetRoomEvent(this);
        routine->SetDocEvent(this);
        routine->SetVideoEvent(this);
        routine->SetAsEvent(this);
        routine->SetChatEvent(this);
        routine->SetQaEvent(this);
        routine->ConnectWithKeyValue(
            local::launchText(server, "maths", UserId{id}, "小雨", ROLE_ATTENDEE));
        routine->RoomJoin();
        ear.Schedule(this, 20ms);
    }

    // Returns only what is heard during the given time. The timer adds a fiftieth of a second
    // every 20 ms, so 2 s give about 2 * soundRate samples.
    Sound listen(CTimeValueWrapper time) {
        heard.clear();
        KitClock::pass(time);
        return heard;
    }
    // Slides are numbered from 1 and pages from 0. A number out of range throws.
    const KtPage& slide(int number) { return routine->DocGetCurrent()->pages.at(number - 1); }
    Bytes takeFace() {
        std::scoped_lock lock(faceLock);
        // Leaves nothing behind, so the next picture taken must have been drawn since.
        return std::exchange(lastFace, {});
    }

    void OnTimer(CTimerWrapper*) override {
        std::ranges::copy(sound.hear(soundRate / 50), std::back_inserter(heard));
    }
    void OnRoomStatus(STATE state) override { onAir = state == STATE_RUNNING; }
    void OnDocGotoPage(uint32_t, uint32_t page, int step) override {
        place = to_string(page) + '.' + to_string(step);
    }
    void OnDocPageReady(uint32_t, const KtPage& page) override { slides[page.id] = *page.bytes; }
    void OnVideoUserJoin(const UserInfo& user) override { routine->VideoDisplay(user.id); }
    void OnVideoActive(const UserInfo& user, bool active) override {
        mainVideo = active ? user.name : "";
    }
    void OnRenderVideo(UserId, const VideoRenderFormat&, std::span<const uint8_t> bytes) override {
        std::scoped_lock lock(faceLock);
        lastFace.assign(bytes.begin(), bytes.end());
    }
    void OnAsData(std::span<const uint8_t> bytes, int, int) override {
        desktop.assign(bytes.begin(), bytes.end());
    }
    void OnAsEnd() override { desktop.clear(); }
    void OnChatPublic(const UserInfo& from, const std::string& text, const std::string&) override {
        chat.push_back(from.name + ": " + text);
    }
    void OnChatPrivate(const UserInfo& from, const std::string& text, const std::string&) override {
        chat.push_back(from.name + " to me: " + text);
    }
    void OnQaQuestion(const CQaQuestion& question, QaQuestionStatus) override {
        answers = question.answers.size();
    }

    bool onAir = false;
    std::string place; // "page.step"
    std::map<uint32_t, std::string> slides;
    std::string mainVideo;
    std::mutex faceLock;
    Bytes lastFace;
    Bytes desktop;
    std::vector<std::string> chat;
    size_t answers = 0;
    Sound heard;
    HandSound sound;
    CTimerWrapper ear;
    // Declared last and so destroyed first: its callbacks use the members above, and its audio
    // engine uses sound, so they must outlive it.
    RoutinePtr routine = CreateRoutine({.audio = [this] { return CreateAudioEngine(sound); },
                                        .video = [] { return CreateVideoEngine(); }});
};

class SampleClass : public KitTest {
protected:
    SampleClass() { KitClock::hold(); }

    std::unique_ptr<Student> attend(uint64_t id) {
        classes.open("maths");
        auto student = std::make_unique<Student>(server, id);
        // The first place shows that the document has arrived, so slides can be looked at from
        // here on.
        EXPECT_TRUE(KitClock::passUntil([&] { return !student->place.empty(); }));
        student->routine->AudioSpeakerOpen();
        return student;
    }

    void skipTo(std::chrono::seconds time) {
        classes.skipTo("maths", time);
        // Checks after a skip therefore see the lesson two seconds past the time asked for: 96 s
        // is looked at as 98 s.
        KitClock::pass(2s);
    }

    static void expectPictureAndSound(Student& student) {
        EXPECT_GT(loudness(student.listen(2s)), 500);
        // Throws away a face drawn before this check, which would otherwise pass for a present
        // one.
        student.takeFace();
        EXPECT_TRUE(
            watchUntil([&] { return shows(student.takeFace(), "teacher.svg", "yuvj420p"); }));
        EXPECT_EQ(student.mainVideo, "方老师");
    }

    const local::live::Lesson lesson = local::live::Lesson::load();
    // Must come before classes, which are built on it and destroyed before it.
    local::LiveServer server;
    SampleClasses classes{server};
};

TEST_F(SampleClass, BeginsWithTheFirstSlideAndTheTeacherSeenAndHeard) {
    const auto student = attend(1);
    const Sound heard = student->listen(3s);

    // The piece of the lesson from 0.2 s to 2 s is compared with 3 s of heard sound, which is
    // longer and so leaves room for delay.
    EXPECT_GT(likeness(Sound(&lesson.voice[soundRate / 5], &lesson.voice[2 * soundRate]), heard),
              0.5);
    expectPictureAndSound(*student);
    EXPECT_TRUE(student->onAir);
    EXPECT_EQ(student->place, "1.0");
    EXPECT_EQ(student->slides[1], readWholeFile(SAMPLE_SLIDES "/page1.swf"));
    std::vector<std::string> names;
    for (const UserInfo* user : student->routine->GetUserTable().GetUsers())
        names.push_back(user->name);
    EXPECT_THAT(names, ElementsAre("小雨", "方老师", "李明", "王芳", "张伟", "助教"));
}

TEST_F(SampleClass, GoesThroughSlidesAndDesktopAndRoundAgain) {
    const auto student = attend(1);
    skipTo(96s);
    EXPECT_EQ(student->place, "5.3");
    EXPECT_EQ(student->slides[5], readWholeFile(SAMPLE_SLIDES "/page5.swf"));
    for (const int drawnOn : {2, 3, 5}) EXPECT_EQ(student->slide(drawnOn).annos.GetCount(), 1);
    EXPECT_THAT(student->chat, IsSupersetOf({"李明: <span>老师晚上好!</span>",
                                             "助教: <span>下一页的例题就是一个反例</span>"}));

    skipTo(132s);
    EXPECT_TRUE(watchUntil([&] { return shows(student->desktop, "desktop.svg", "rgb24"); }));

    // By 141 s the lesson has begun again, so the desktop is gone and the first slide is back.
    skipTo(139s);
    EXPECT_THAT(student->desktop, IsEmpty());
    EXPECT_EQ(student->place, "1.0");
    expectPictureAndSound(*student);
    skipTo(20s);
    EXPECT_EQ(student->place, "2.0");
    EXPECT_EQ(student->slide(2).annos.GetCount(), 0);

    // In the second round slide 2 has lost its stroke, while slide 3, not yet reached again, keeps
    // the one from the first. The server's record for latecomers must agree with that.
    const auto late = attend(2);
    EXPECT_EQ(late->slide(2).annos.GetCount(), 0);
    EXPECT_EQ(late->slide(3).annos.GetCount(), 1);
}

TEST_F(SampleClass, AnswersAStudentButNotItsOwnCast) {
    const auto student = attend(1);
    student->routine->ChatSendToPublic("这一步为什么可以换", "");
    student->routine->ChatSendToUser("谢谢", "", SampleClasses::teacher);
    student->routine->QaAddQuestion("什么时候用洛必达法则");
    KitClock::pass(8s);

    EXPECT_THAT(student->chat,
                ElementsAre(HasSubstr("方老师: <span>@小雨 问得好"),
                            HasSubstr("方老师 to me: <span>收到"), HasSubstr("李明")));
    EXPECT_EQ(student->answers, 1);

    // On coming back the teacher may be told of the earlier messages once more, and she must not
    // answer them a second time.
    server.drop(SampleClasses::teacher);
    KitClock::pass(8s);
    EXPECT_THAT(student->chat, Contains(HasSubstr("问得好")).Times(1))
        << "told again as she is back";
}

TEST_F(SampleClass, ALatecomerFindsItAsItStands) {
    // Someone has to be there first, so that the class is under way when the second student comes.
    const auto first = attend(1);
    skipTo(56s);
    const auto late = attend(2);
    KitClock::pass(500ms);

    EXPECT_EQ(late->place, "3.2");
    EXPECT_EQ(late->slides[3], readWholeFile(SAMPLE_SLIDES "/page3.swf"));
    EXPECT_EQ(late->slide(3).annos.GetCount(), 1);
    EXPECT_THAT(late->chat, Contains(HasSubstr("王芳")));
    EXPECT_TRUE(late->onAir);
    skipTo(60s);
    expectPictureAndSound(*late);
}

TEST_F(SampleClass, GoesOnAfterALostConnectionAndOnAnotherServer) {
    const auto student = attend(1);
    for (const auto& [trouble, time, place] : {std::tuple(&local::LiveServer::dropAll, 20s, "2.0"),
                                               {&local::LiveServer::failOver, 40s, "3.0"}}) {
        SCOPED_TRACE(place);
        (server.*trouble)();
        KitClock::pass(5s);
        // The test opens the speaker again after the loss but does not join again: the routine has
        // to do that by itself.
        student->routine->AudioSpeakerOpen();
        skipTo(time);
        EXPECT_EQ(student->place, place);
        expectPictureAndSound(*student);
        // The student and the five of the cast, with nobody missing or counted twice after coming
        // back.
        EXPECT_EQ(server.roster("maths").size(), 6);
    }
}

TEST_F(SampleClass, EndsWhenNobodyAttendsAndBeginsAnewForTheNextStudent) {
    EXPECT_FALSE(classes.isBusy());
    auto student = attend(1);
    skipTo(20s);
    student.reset();
    // The class does not stop at once when its last student goes, so over five minutes are allowed
    // for it.
    EXPECT_TRUE(KitClock::passUntil([&] { return !classes.isBusy(); }, 310s));
    EXPECT_THAT(server.roster("maths"), IsEmpty());

    // The same student returns and must get the beginning, not the place near 20 s where he left.
    student = attend(1);
    EXPECT_EQ(student->place, "1.0");
    expectPictureAndSound(*student);
}

} // namespace
