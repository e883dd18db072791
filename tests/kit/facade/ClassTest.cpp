
/*
 * Runs a whole class in one process: the facade's `OVBroadcastManager` on one side, a second
 * participant on a bare `IRoutine` on the other, and a local service as the server between them.
 * `Application` and `Peer` turn callbacks into short strings in `heard`; a test acts on one side
 * and waits for the string on the other. Waiting means calling `pass()`, directly or through
 * `hears()`, because it drives both held clocks and the pending events. The manager is one shared
 * object, which the fixture invalidates after each test.
 */
#include "kit/facade-base/OVDocument.h"
#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/events/OVRoomEvent.h"
#include "kit/facade/video/OVCameraEngine.h"
#include "kit/facade/views/OVDocView.h"
#include "kit/media/MediaEngines.h"
#include "kit/room/Routine.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/events/IAsEvent.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IDocEvent.h"
#include "kit/room/events/IQaEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "kit/room/qa/CQaQuestion.h"
#include "kit/room/vote/CVoteGroup.h"
#include "local-service/http/Service.h"
#include "local-service/live/LiveServer.h"
#include "platform/core/Files.h"
#include "support/Hands.h"
#include "support/Slides.h"
#include "support/kit/HandSound.h"
#include "support/kit/KitTest.h"

namespace {

using Manager = OVBroadcastManager;
using platform::Clock;
using testing::IsEmpty;

// Has to equal the `GlobalUserID` that `peerEnters()` writes into the connect text, since frames
// and events are matched by it.
constexpr UserId peerId{77};

/// Notes what the facade tells, and joins when it may.
struct Application : platform::Living,
                     OVBroadcastDelegate,
                     OVBroadcastVideoDelegate,
                     OVBroadcastAudioDelegate,
                     OVBroadcastDesktopShareDelegate,
                     OVBroadcastDocumentDelegate,
                     OVBroadcastChatDelegate,
                     OVBroadcastQaDelegate,
                     OVBroadcastInvestigationDelegate {
    std::vector<std::string> heard;
    // Runs after each noted event, inside the manager's own callback, so a test can call back into
    // the manager at exactly that point.
    std::function<void()> onEvent;
    qint64 me = 0;
    bool mayCapture = false;
    OVVideoFrame frame;
    QImage desktop;
    OVQuestion question;
    OVInvestigation vote;

    void listen(Manager& manager) {
        manager.setBroadcastDelegate(this);
        manager.setVideoDelegate(this);
        manager.setAudioDelegate(this);
        manager.setDesktopShareDelegate(this);
        manager.setDocumentDelegate(this);
        manager.setChatDelegate(this);
        manager.setQaDelegate(this);
        manager.setInvestigationDelegate(this);
    }
    void note(const QString& event) {
        heard.push_back(event.toStdString());
        // Calls a copy, because the callback may assign `onEvent` and would otherwise destroy
        // itself while it is running.
        if (auto callback = onEvent) callback();
    }
    // Enums and booleans are written as their number: a successful connect is noted as "connect
    // 0", a ready document module as "documents 1".
    void note(const QString& event, auto number) {
        note(event + ' ' + QString::number(qint64(number)));
    }

    void didReceiveBroadcastConnectResult(Manager& manager,
                                          OVBroadcastConnectResult result) override {
        note("connect", result);
        // The event is noted first, so an `onEvent` that invalidates the manager has already run
        // when `join()` is called; joining has to cope with that.
        if (result == OVBroadcastConnectResult::Success) manager.join();
    }
    void didReceiveBroadcastJoinResult(Manager&, OVBroadcastJoinResult result, qint64 self,
                                       bool) override {
        // Stored before the event is noted, so that code reacting to "join 0" already finds the
        // new id.
        me = self;
        note("join", result);
    }
    void didSelfLeaveBroadcastFor(Manager&, OVBroadcastLeaveReason reason) override {
        note("leave", reason);
    }
    void broadcastManagerWillStartReconnect(Manager&) override { note("reconnect"); }
    void didSetStatus(Manager&, OVBroadcastStatus status) override { note("status", status); }
    void didReceiveBroadcastInfoKey(Manager&, const QString& key, qint64 value) override {
        note(key, value);
    }
    void didReceiveOtherUser(Manager&, const OVUserInfo& user) override {
        note("user " + user.userName, user.role);
    }
    void checkinRequestCountingDownFrom(Manager&, qint64 seconds) override {
        note("roll call", seconds);
    }
    void querySettingsInfoKeyStrValue(Manager&, const QString& key, QString&) override {
        note(key);
    }

    void didReceiveVideoModuleInitResult(Manager&, bool ready) override { note("video", ready); }
    void didUserJoinVideo(Manager& manager, const OVUserInfo& user) override {
        // Asks for the video of whoever joins; `renderVideoFrame()` then keeps the peer's frames
        // and drops the others.
        manager.displayVideo(user.userID);
    }
    void renderVideoFrame(Manager&, qint64 user, const OVVideoFrame& next) override {
        if (user == qint64(peerId)) frame = next;
    }
    bool handlesCaptureVideo() const override { return mayCapture; }
    void broadcastManagerDidStartCaptureVideo(Manager&) override { note("capture"); }

    void broadcastManagerDidActivateSpeaker(Manager&) override { note("speaker"); }
    void didActivateDesktopShare(Manager&, qint64 user) override { note("share", user); }
    void renderDesktopShareFrame(Manager&, const QImage& image) override { desktop = image; }
    void didReceiveDocModuleInitResult(Manager&, bool ready) override { note("documents", ready); }
    void didFinishLoadingPage(Manager&, const OVDocPage& page, quint32) override {
        note("page", page.pageID);
    }

    void didReceivePublicMessage(Manager&, const OVChatMessage& message,
                                 const OVUserInfo& from) override {
        note(from.userName + ": " + message.text() + '|' + message.richText());
    }
    void didReceivePrivateMessage(Manager&, const OVChatMessage& message,
                                  const OVUserInfo&) override {
        note("private: " + message.text());
    }
    void didSetChattingEnabled(Manager&, bool enabled) override { note("may chat", enabled); }
    void didSetQaEnabled(Manager&, bool enabled, bool dispatch, bool publish) override {
        // Packs the three flags into decimal digits: enabled and dispatch without publish gives
        // 100 + 10 + 0, noted as "qa 110".
        note("qa", enabled * 100 + dispatch * 10 + publish);
    }
    void questionUpdatesOnStatus(Manager&, const OVQuestion& changed, OVQuestionStatus) override {
        question = changed;
    }
    void didPublishInvestigation(Manager&, const OVInvestigation& published) override {
        vote = published;
    }
    void didOnCardPublish(Manager&, const QMap<QString, QString>& items, OVCardType type) override {
        note("card " + items["2"], type);
    }
};

/// The other person in the class, on a routine of her own.
struct Peer : IRoomEvent, IChatEvent, IQaEvent, IVoteEvent, IAsEvent, IVideoEvent, IDocEvent {
    std::vector<std::string> heard;
    // Null unless capture is running: set when it starts, taken away again when it stops. Tests
    // push their frames into it.
    IVideoDataSink* camera = nullptr;
    std::atomic<int> framesSeen = 0;
    RoutinePtr routine;

    IRoutine* operator->() const { return routine.get(); }

    void OnDocJoinConfirm(bool) override { heard.emplace_back("documents"); }
    void OnDocPageReady(uint32_t, const KtPage& page) override { heard.push_back(page.titleText); }
    void OnDocAnnoAdd(uint32_t, uint32_t, const KtAnnoBase&) override {
        heard.emplace_back("drawn");
    }
    void OnDocAnnoRemove(uint32_t, uint32_t, int64_t) override { heard.emplace_back("wiped"); }
    void OnRoomStatus(STATE state) override { heard.push_back("status " + std::to_string(state)); }
    void OnRoomLeave(RoomLeaveReason reason) override {
        heard.push_back("leave " + std::to_string(reason));
    }
    void OnUserLeave(UserId) override { heard.emplace_back("gone"); }
    void OnHandUp(UserId, const std::string&) override { heard.emplace_back("hand"); }
    void OnRollcallAck(UserId) override { heard.emplace_back("present"); }
    void OnChatPublic(const UserInfo&, const std::string& text, const std::string&) override {
        heard.push_back(text);
    }
    void OnVoteSubmit(const CVoteGroup& vote, UserId) override {
        // Notes how many users have picked the first option of the first question, not which
        // option was sent. `at()` throws if the vote has no question or option.
        heard.push_back("chosen " +
                        std::to_string(vote.questions.at(0).options.at(0).users.size()));
    }
    void OnCardSubmit(UserId, const std::vector<int>& chosen) override {
        heard.push_back("card " + std::to_string(chosen.at(0)));
    }

    bool OnAsCaptureFrame(std::string& screen, int& width, int& height) override {
        width = 320;
        height = 240;
        screen.clear();
        // Three bytes per pixel, 230,400 in all. They give blue 50, green 50 and red 200, the
        // values that the desktop test looks for at the other end.
        for (int pixel = 0; pixel < width * height; ++pixel) screen += "\x32\x32\xC8"; // B, G, R
        return true;
    }
    int OnGetCaptureDeviceCount() override { return 1; }
    bool OnGetCaptureDevice(int, std::string& name, std::string& id) override {
        name = id = "hand";
        return true;
    }
    bool OnStartCapture(IVideoDataSink* sink, const std::string&, int, int, int) override {
        camera = sink;
        return true;
    }
    // Returns true if a camera was running and forgets it in the same step, so a second stop
    // returns false.
    bool OnStopCapture() override { return std::exchange(camera, nullptr); }
    void OnVideoUserJoin(const UserInfo& user) override {
        // She skips her own video, so that what is rendered for her comes from the other side.
        if (user.id != peerId) routine->VideoDisplay(user.id);
    }
    void OnRenderVideo(UserId user, const VideoRenderFormat&, std::span<const uint8_t>) override {
        // Adds one for a frame of somebody else and zero for her own.
        framesSeen += user != peerId;
    }
};

class Class : public KitTest {
protected:
    // The clocks are held and the modules switched on before anyone connects, so both sides enter
    // a class with the same settings.
    Class() {
        Clock::hold(QDateTime::currentDateTime());
        KitClock::hold();
        site.live().setSettings(
            R"(<conf><audio enable="true"/><video enable="true"/><doc enable="true"/>
            <chat enable="true"/><qa enable="true"/><vote enable="true"/><as enable="true"/></conf>)");
    }
    ~Class() override {
        // The manager outlives the fixture and must let go of this session before `app` is
        // destroyed. The last three seconds let work still under way finish while the members it
        // may use exist.
        manager.invalidate();
        peer.routine.reset();
        pass(3s);
    }

    // Moves both clocks in steps of 20 ms and lets pending events run after each one, so an answer
    // is handled near the time it is due and not after one big jump. A time that is no multiple of
    // 20 ms is rounded up: 30 ms passes as 40.
    static void pass(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= 20ms) {
            Clock::advance(20ms);
            KitClock::pass(20ms);
            hands::settle();
        }
    }
    // Gives up after 1500 beats of 20 ms, which is 30 s of held time. The condition is tried
    // before each beat and once more for the result, so one with side effects runs many times.
    static bool passUntil(const std::function<bool()>& condition) {
        for (int beat = 0; beat < 1500 && !condition(); ++beat) pass(20ms);
        return condition();
    }
    // Searches all that was heard since the list was last cleared. An event from earlier in the
    // test therefore counts at once; clear `heard` first when a repetition is meant.
    static testing::AssertionResult hears(auto& who, const std::string& event) {
        if (passUntil([&] { return std::ranges::count(who.heard, event); }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "only " << testing::PrintToString(who.heard);
    }

    void connect() {
        app.listen(manager);
        // True means only that the attempt has begun. Whether it succeeds is told later through
        // the delegate, as the wrong password in the student's test shows.
        EXPECT_TRUE(manager.connectBroadcastWithConnectInfo(info));
    }
    void enter() {
        connect();
        // Joining is left to `app`, which does so on a successful connect. The documents are
        // waited for, and a further second lets the remaining events of the entry arrive.
        EXPECT_TRUE(hears(app, "documents 1"));
        pass(1s);
    }
    // Brings the peer in without the facade. Her handlers are set before connecting so that no
    // early event is missed, and the connect text holds one key per line. The class is named
    // directly as class-7, the one that the site gives for room 7, so both sides meet there.
    void peerEnters(uint32_t role = ROLE_ORGANIZER | ROLE_PRESENTER) {
        peer.routine = CreateRoutine({.audio = [this] { return CreateAudioEngine(sound); },
                                      .video = [] { return CreateVideoEngine(); }});
        peer->SetRoomEvent(&peer);
        peer->SetChatEvent(&peer);
        peer->SetQaEvent(&peer);
        peer->SetVoteEvent(&peer);
        peer->SetAsEvent(&peer);
        peer->SetVideoEvent(&peer);
        peer->SetDocEvent(&peer);
        peer->ConnectWithKeyValue(
            "ALBAddress=" + site.live().albUrl() +
            "\nConfID=class-7\nNeedPing=1\nUserName=Wang\nGlobalUserID=77\nUserRole=" +
            std::to_string(role) + '\n');
        // Called without waiting for the connect result, unlike the facade's side, which joins
        // from its callback.
        peer->RoomJoin();
        EXPECT_TRUE(hears(peer, "documents"));
        pass(1s);
    }

    // Declared before `peer`, whose audio engine is built on it, so it is destroyed later. `site`
    // likewise precedes `info`, which takes its address.
    HandSound sound;
    local::Service site;
    OVConnectInfo info{.domain = site.address(),
                       .roomNumber = "7",
                       .serviceType = OVServiceType::Training,
                       .nickName = "小雨"};
    Manager& manager = Manager::sharedBroadcastManager();
    Application app;
    Peer peer;
};

TEST_F(Class, TheLateAnswerForAClassThatWasLeftDoesNotReachTheNext) {
    info.webcastID = "class-6"; // one request fewer, so its answer is the first
    connect();
    // No time has passed yet, so the first attempt is still under way when the second begins. Its
    // late answer must neither enter class-6 nor produce another "connect 0".
    manager.invalidate();
    info.webcastID.clear();
    enter();

    EXPECT_THAT(site.live().roster("class-6"), IsEmpty());
    EXPECT_EQ(site.live().roster("class-7").size(), 1);
    EXPECT_EQ(std::ranges::count(app.heard, "connect 0"), 1);
}

TEST_F(Class, AStudentEntersTakesPartAndLeaves) {
    // Nothing is connected yet, so joining is refused, and so is connecting with neither a room
    // number nor a webcast id.
    EXPECT_FALSE(manager.join());
    EXPECT_FALSE(manager.connectBroadcastWithConnectInfo({.domain = info.domain, .webcastID = ""}));
    info.watchPassword = "wrong";
    connect();
    // The failed attempt needs no `invalidate()` before the next one; the same manager simply
    // connects again with the right password.
    EXPECT_TRUE(hears(app, "connect 4"));

    info.watchPassword = "right";
    peerEnters();
    enter();
    EXPECT_THAT(app.heard,
                testing::IsSupersetOf({"connect 0", "join 0", "user Wang 1", "speaker"}));
    EXPECT_EQ(platform::UserDefaults::value("MyID"), app.me);
    EXPECT_EQ(manager.getIDCArray().value(0).Name, "本机");

    peer->RoomPublish(STATE_RUNNING);
    peer->RoomSetData("chat.mode", 1);
    peer->RoomRollcall(30);
    peer->RoomSetUserChatEnabled(UserId(app.me), false);
    for (const char* event : {"status 1", "chat.mode 1", "roll call 30", "may chat 0"})
        EXPECT_TRUE(hears(app, event));
    manager.checkin();
    EXPECT_TRUE(hears(peer, "present"));
    manager.handUp({});
    EXPECT_TRUE(hears(peer, "hand"));

    // The manager is invalidated with no time in between, yet the peer must still learn that the
    // student has gone.
    manager.leaveAndShouldTerminateBroadcast(false);
    manager.invalidate();
    EXPECT_TRUE(hears(peer, "gone"));
}

TEST_F(Class, ChatQuestionsAndVotesGoBothWays) {
    peerEnters();
    enter();
    OVChatMessage message;
    message.setText("老师好");
    EXPECT_TRUE(manager.sendMessageToPublic(message));
    EXPECT_TRUE(hears(peer, "<span>老师好</span>"));
    // The plain text loses everything up to the closing tag, then the remaining tag, and `&amp;`
    // is decoded, which leaves "a&b". The rich text keeps its tags and has only its `&nbsp;`
    // replaced.
    peer->ChatSendToPublic("1</span><SPAN>a&amp;b", "<SPAN>a&nbsp;b</SPAN>");
    peer->ChatSendToUser("psst", "", UserId(app.me));
    EXPECT_TRUE(hears(app, "Wang: a&b|<SPAN>a b</SPAN>"));
    EXPECT_TRUE(hears(app, "private: psst"));

    peer->QaSetState(true, false, true);
    // The peer's third argument arrives as dispatch and her second as publish, hence 110 and not
    // 101.
    EXPECT_TRUE(hears(app, "qa 110"));
    manager.askQuestion("为什么");
    // The answer needs the id of the question, which `app.question` holds only after the question
    // has come back through the delegate.
    pass(1s);
    peer->QaAddAnswer(app.question.questionID.toStdString(), "因为");
    pass(1s);
    // `value(0)` yields an empty answer when none has arrived, so the comparison fails instead of
    // reading past the end of the list.
    EXPECT_EQ(app.question.questionContent + app.question.answers.value(0).answerContent,
              "为什么因为");

    peer->VoteAddGroup(
        {.id = "v", .questions = {{.id = "q", .type = "single", .options = {{.id = "o"}}}}});
    pass(1s);
    peer->VotePublishGroup("v", false);
    pass(1s);
    // Maps question id to option id. The group's id comes from the published vote, so publishing
    // has to have reached the application first.
    EXPECT_TRUE(manager.submitInvestigation(app.vote.ID, {{"q", "o"}}));
    EXPECT_TRUE(hears(peer, "chosen 1"));

    // "card B 2" consists of the text of item 2 and the card's type. The "card 2" that the peer
    // hears below is the number of the chosen item.
    peer->VoteCardPublish(CARD_MULTI, {{1, "A"}, {2, "B"}}, 0);
    EXPECT_TRUE(hears(app, "card B 2"));
    manager.cardSubmit({2});
    EXPECT_TRUE(hears(peer, "card 2"));
}

TEST_F(Class, TheTeacherAndHerDesktopAreSeen) {
    peerEnters();
    enter();
    peer->VideoOpenCamera();
    // One 352 by 288 frame in planar 4:2:0: 101,376 luma bytes and half as many for colour,
    // 152,064 in all, each one 128.
    const std::vector<uint8_t> grey(352 * 288 * 3 / 2, 128);
    ASSERT_TRUE(passUntil([&] {
        // Offers a frame on every beat, since the sink appears only when capture starts and a
        // picture may need several beats to come through.
        if (peer.camera) peer.camera->OnVideoData({352, 288, 12}, grey);
        return app.frame.isWhole();
    }));
    // Half the bytes lead to the start of the middle row and half a width to its centre: for 352
    // by 288, 50,688 + 176. The cast matters where `char` is signed, because 128 would read as
    // -128.
    EXPECT_NEAR(uchar(app.frame.luma.at(app.frame.luma.size() / 2 + app.frame.size.width() / 2)),
                128, 3);

    peer->AsBegin(false);
    EXPECT_TRUE(hears(app, "share 77"));
    ASSERT_TRUE(passUntil([&] { return !app.desktop.isNull(); }));
    EXPECT_NEAR(app.desktop.pixelColor(100, 100).red(), 200, 10);
    EXPECT_NEAR(app.desktop.pixelColor(100, 100).blue(), 50, 10);
}

TEST_F(Class, ATeacherPresentsThroughTheFacade) {
    info.loginName = info.loginPassword = "teacher";
    enter();
    peerEnters(ROLE_ATTENDEE);
    ui::Window::shared().show();
    auto* view = ui::Window::shared().addOverlay<OVDocView>(&app, QRectF(0, 0, 320, 240));
    manager.setDocumentView(view);
    manager.setStatus(OVBroadcastStatus::Paused);
    EXPECT_TRUE(hears(peer, "status 3"));

    const quint32 docId = manager.publishDocOpen("极限.ppt");
    // Stops the test here, because every document call below needs a valid id.
    ASSERT_NE(docId, Manager::noDocument);
    manager.publishDocTranslataData(docId,
                                    {.pageWidth = 960,
                                     .pageHeight = 720,
                                     .titleText = "封面",
                                     .data = QByteArray::fromStdString(sampleSlide("page1.swf"))});
    manager.publishDocTranslateEnd(docId, true);
    manager.publishDocGotoPage(docId, 0, true);
    EXPECT_TRUE(hears(peer, "封面"));
    OVAnnoLine line;
    line.endPoint = {960, 0};
    EXPECT_TRUE(manager.publishDocAddAnnotation(docId, 0, line));
    EXPECT_TRUE(hears(peer, "drawn"));
    // The same object is handed over for the removal, so `line` has to carry whatever identifies
    // the annotation on the page.
    EXPECT_TRUE(manager.publishDocRemoveAnnotation(docId, 0, line));
    EXPECT_TRUE(hears(peer, "wiped"));
    KtAnnoLine theirs; // only those of others are reported
    // A line across the middle of the 960 by 720 page. The view shows it at a third of that size,
    // so y = 360 lands on 120 and the width of 12 becomes 4 pixels, enough to cover the pixel
    // tested.
    theirs.box = {0, 360, 960, 360};
    theirs.lineSize = 12;
    theirs.color = 0x00FF00;
    EXPECT_TRUE(peer->DocAddAnno(docId, 0, theirs));
    pass(2s);
    EXPECT_EQ(view->snapshot(1).pixelColor(160, 120), Qt::green);
    EXPECT_EQ(manager.publishDocGetCurrentDoc()->docName, "极限.ppt");

    manager.activateCamera();
    pass(1s);
    // As long as the delegate answers false to `handlesCaptureVideo()`, activating the camera
    // gives no session. Once it answers true, switching the camera starts the capture.
    EXPECT_FALSE(OVCameraEngine::shareInstance().mySession());
    app.mayCapture = true;
    manager.switchToBackCamera(false, true);
    EXPECT_TRUE(hears(app, "capture"));
    EXPECT_TRUE(passUntil([&] { return peer.framesSeen > 0; }));

    manager.ejectUser(qint64(peerId));
    EXPECT_TRUE(hears(peer, "leave 1"));
    manager.invalidate();
    EXPECT_FALSE(manager.avsession->isRunning());
}

TEST_F(Class, ALostConnectionComesBackAndAnEjectionIsTold) {
    peerEnters();
    enter();
    // Without this the "join 0" of the first entry would satisfy the wait below before the
    // connection has come back.
    app.heard.clear();
    site.live().drop(UserId(app.me));
    EXPECT_TRUE(hears(app, "reconnect"));
    EXPECT_TRUE(hears(app, "join 0"));
    pass(2s);

    peer->RoomEjectUser(UserId(app.me), false);
    EXPECT_TRUE(hears(app, "leave 1"));
}

TEST_F(Class, ADelegateMayInvalidateAtAnyEventAndBeginAgainInTheSameCall) {
    peerEnters();
    enter();
    // One undisturbed entry tells how many events there are to interrupt; the loop then
    // invalidates at the first, the second and so on, with the peer staying in the class.
    const size_t events = app.heard.size();
    for (size_t last = 1; last <= events; ++last) {
        manager.invalidate();
        app.heard.clear();
        app.onEvent = [&] {
            if (app.heard.size() == last) manager.invalidate();
        };
        connect();
        // The result is ignored, since a run may bring fewer events than the first. The 300 ms
        // after it give a straggler time to show up and break the limit.
        passUntil([&] { return app.heard.size() >= last; });
        pass(300ms);
        EXPECT_LE(app.heard.size(), last);
    }

    app.heard.clear();
    app.onEvent = [&] {
        if (app.heard.back() != "join 0") return;
        // Removed before connecting again; otherwise the second "join 0" would start a third
        // attempt, and so on without end.
        app.onEvent = {};
        manager.invalidate();
        connect();
    };
    enter();
    EXPECT_EQ(std::ranges::count(app.heard, "join 0"), 2);
}

TEST_F(Class, AConnectThatEndsAfterInvalidateIsHeardByNobody) {
    connect();
    manager.invalidate();
    pass(3s);
    EXPECT_THAT(app.heard, IsEmpty());
    EXPECT_THAT(site.live().roster("class-7"), IsEmpty());
}

TEST_F(Class, TheOwnVideoHasTheSizeOfTheChosenQualityOrOfTheOrientation) {
    // Asks the event handler directly, with no connection: the sizes depend on the stored quality
    // and on the orientation last given to the manager.
    OVRoomEvent events(manager);
    // A named quality decides alone: "highD" stays 480 by 640 although landscape is set. With an
    // empty one the orientation chooses between 352 by 288 and 288 by 352. The `u` suffix makes
    // the expected pair the same type as `size`.
    for (const auto& [quality, landscape, width, height] : {std::tuple{"highD", true, 480u, 640u},
                                                            {"standardD", true, 288, 352},
                                                            {"", true, 352, 288},
                                                            {"", false, 288, 352}}) {
        platform::UserDefaults::set("graphicsQualityTypeStr", quality);
        manager.switchToBackCamera(false, landscape);
        std::pair<uint32_t, uint32_t> size;
        events.OnSettingQueryNumber("save.video.width", size.first);
        events.OnSettingQueryNumber("save.video.height", size.second);
        EXPECT_EQ(size, std::pair(width, height)) << quality;
    }
}

} // namespace
