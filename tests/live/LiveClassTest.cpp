/*
 * Plays whole visits to a live class: the app with its screens on one side, a local server and
 * site on the other, and a host who joins through the kit as another participant. Tests steer the
 * server, the site and the network state, let the app's time pass and read the result from texts,
 * toasts, pictures and the server's roster. Time in the app is simulated, but video coding takes
 * real time, so pictures are awaited by repeated looks. A student has to be in the roster before a
 * host can address her. Some tests call the panel or chat view directly, to get an order of events
 * that a server would hardly produce on demand.
 */
#include <gmock/gmock.h>

#include "api/client/UserDataCenter.h"
#include "app/routes/LiveRoutes.h"
#include "app/routes/VideoRoutes.h"
#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/views/OVDocView.h"
#include "kit/facade/views/OVVideoView.h"
#include "kit/media/MediaEngines.h"
#include "kit/room/Routine.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IVideoEvent.h"
#include "live/chat/ChatMarkup.h"
#include "live/chat/ChatView.h"
#include "live/room/LXVideoLiveChatViewController.h"
#include "live/room/LivePanels.h"
#include "local-service/live/LiveServer.h"
#include "local-service/live/class/SampleClasses.h"
#include "local-service/site/LiveSite.h"
#include "platform/net/Reachability.h"
#include "platform/view/screens/Dialogs.h"
#include "support/App.h"
#include "support/kit/HandSound.h"

namespace {

using platform::Reach;
using platform::Reachability;

const QString room = "1040106";
// The server keeps classes under an id derived from the room number, so the two must be changed
// together.
const std::string conference = local::liveClassId(room).toStdString();
const QString access = "/training/site/accessInfo";
const QString mayBeLost = "连接中断，您刚才发送的消息可能没有送达";
const QString connectionError = "无法进入直播间，请稍后再试";

// Searches depth first, a view before those below it, and returns the first of the type or null.
// The tests also use the null to see that the class's screen is gone.
template <class V>
V* findView(ui::View* view = ui::Window::shared().rootView()) {
    if (auto* found = dynamic_cast<V*>(view)) return found;
    for (auto* below : view->subviews()) {
        if (auto* found = findView<V>(below)) return found;
    }
    return nullptr;
}

bool isColourful(ui::View* view) {
    // Shrinking to 16 by 16 leaves 256 pixels to look at. More than 4 colours among them tell a
    // real picture from a plain ground with a sign on it.
    const QImage picture = view->snapshot(1).scaled(16, 16);
    QSet<QRgb> colours;
    for (int pixel = 0; pixel < 256; ++pixel) colours << picture.pixel(pixel % 16, pixel / 16);
    return colours.size() > 4;
}

/// The organizer of a class in which nothing happens but what a test lets him do. His camera sees
/// one shade of grey.
struct Host : IChatEvent, IVideoEvent {
    void OnChatPublic(const UserInfo&, const std::string&, const std::string& richText) override {
        heard << QString::fromStdString(richText);
    }

    int OnGetCaptureDeviceCount() override { return 1; }
    bool OnGetCaptureDevice(int, std::string& name, std::string& id) override {
        // One front camera is offered under the same name and id.
        name = id = "front";
        return true;
    }
    bool OnStartCapture(IVideoDataSink* sink, const std::string&, int, int, int) override {
        // The sink is kept only between start and stop; without it film does nothing.
        camera = sink;
        return true;
    }
    bool OnStopCapture() override {
        camera = nullptr;
        return true;
    }
    void film() const {
        const VideoCaptureParam format{
            .Width = 320, .Height = 240, .colorFormat = int(ColorFormat::Yuv420)};
        // A planar picture of 320 by 240 takes 320 * 240 * 3 / 2 = 115,200 bytes. With 128 in all
        // three planes it has no colour and a medium brightness, which seesHost looks for.
        if (camera) camera->OnVideoData(format, std::vector<uint8_t>(320 * 240 * 3 / 2, 128));
    }

    QStringList heard;
    IVideoDataSink* camera = nullptr;
    // Declared last and therefore destroyed first, while the members that its callbacks write to
    // still exist.
    RoutinePtr routine =
        CreateRoutine({.audio = RoutineEngines::OfProcess().audio, .video = CreateVideoEngine});
};

struct LiveClass : testing::Test {
    // Puts the class's screen on top and lets 2 seconds pass, which is enough to get in when
    // nothing is stalled or refused.
    void enter(const ClassEntry& entry = {room, "123456"}) {
        const auto screen = std::make_shared<LXVideoLiveChatViewController>(entry);
        screen->hidesTabBarWhenPushed = true;
        app.screen()->pushView(screen);
        app.pass(2s);
    }
    void leave() {
        // Takes away whatever screen is on top. With a lesson above the class it is the lesson
        // that goes.
        app.screen()->popView();
        app.pass(2s);
    }
    IRoutine& hostJoins(uint32_t role = ROLE_ORGANIZER) {
        // A second call destroys the former host along with his routine, so references returned
        // before are dead from then on.
        return joins(host.emplace(), hostId, role);
    }
    // The host is registered as the target of chat and video events before connecting, so that
    // none is missed. He must outlive his routine's use of him. Joining comes a second after
    // connecting, since the connection has to stand first.
    IRoutine& joins(Host& who, UserId id, uint32_t role) {
        auto& routine = *who.routine;
        routine.SetChatEvent(&who);
        routine.SetVideoEvent(&who);
        routine.ConnectWithKeyValue(
            local::launchText(app.service().live(), conference, id, "王老师", role));
        app.pass(1s);
        routine.RoomJoin();
        app.pass(2s);
        return routine;
    }
    void hostSays(const std::string& text) {
        // The text is put between the tags as it is, so brackets in it would count as markup.
        host->routine->ChatSendToPublic("<span>" + text + "</span>", "<SPAN>" + text + "</SPAN>");
    }
    void say(const QString& text) {
        app.type("说点什么吧", text);
        hands::press(Qt::Key_Return);
        app.pass(1s);
    }

    // Asks the server, not the screen, whether the signed-in student is in the class. It finds her
    // by name, so it is empty for a guest or under a changed name, and may be dereferenced only
    // while she is in.
    std::optional<UserId> student() {
        for (const auto& user : app.service().live().roster(conference)) {
            if (user.name == "小雨") return user.userId;
        }
        return {};
    }
    /// What the kit has a limit for comes within a minute.
    void passSeconds(const std::function<bool()>& until) {
        // The condition is looked at before each second, so nothing passes if it holds already,
        // and at most 60 seconds do.
        for (int second = 0; second < 60 && !until(); ++second) app.pass(1s);
        EXPECT_TRUE(until());
    }
    /// The coders take real time.
    void awaitTeacher() {
        auto* video = findView<OVVideoView>();
        const QImage before = video->snapshot(1);
        // Waits until the picture differs from the one at the start, so it suits a teacher who
        // moves but not the host's even grey.
        app.until([&] { return video->movieGLView() && video->snapshot(1) != before; });
        EXPECT_TRUE(isColourful(video));
    }
    // A line in the list ends with a blank, which tells it from the same words still standing in
    // the input field.
    bool lists(const QString& text) const { return app.shows(text + " "); }
    // Needs the class's screen to be there, as the view found is used without a check for null.
    static bool waits() { return ui::isBusy(findView<LXOVSwitchView>()->backImageView()); }

    /// Who is seen at the middle of the big place.
    static bool seesHost() {
        // The middle of a place 375 wide and 210 high. The grey may range from 119 to 137, as
        // coding and drawing shift it a little.
        const QColor middle = findView<OVVideoView>()->snapshot(1).pixelColor(187, 105);
        return middle.saturation() < 20 && std::abs(middle.value() - 128) < 10;
    }
    void awaitHost() {
        app.until([this] {
            // A new picture goes out with each look, since a single one may be sent before the
            // viewer is ready for it.
            host->film();
            return seesHost();
        });
    }

    static constexpr UserId hostId{7};
    App app{{.signedIn = true}};
    // Declared after the app, so the host is gone before the service that he is connected to.
    std::optional<Host> host;
};

TEST_F(LiveClass, ShowsTheTeacherHerSlidesAndHerDesktop) {
    auto& classes = app.service().sampleClasses();
    app.open(routes::LiveCourse{"401"}).tap("正在\n直播").pass(4s);
    auto* video = findView<OVVideoView>();
    auto* slides = findView<OVDocView>();
    EXPECT_FALSE(waits());
    EXPECT_TRUE(platform::ScreenAwake::isWanted());
    awaitTeacher();
    EXPECT_TRUE(isColourful(slides));

    // After the switch the slides take the pinch made in the big place, which the zoom scale
    // shows.
    app.tap("切换");
    const QImage cover = slides->snapshot(1);
    classes.skipTo(conference, 55s);
    app.pass(3s);
    EXPECT_NE(slides->snapshot(1), cover);
    ui::Window::shared().pinch({150, 100}, 2);
    EXPECT_GT(slides->zoomScale(), 1.5);

    // The sample class is moved along its own timetable: by 122 seconds the desktop comes as
    // images, by 139 the teacher's camera is back.
    classes.skipTo(conference, 122s);
    app.until([&] { return video->movieASImageView(); });
    EXPECT_TRUE(isColourful(video));
    classes.skipTo(conference, 139s);
    awaitTeacher();

    leave();
    // Leaving must end both the stay on the server and the wish to keep the screen awake.
    EXPECT_FALSE(student());
    EXPECT_FALSE(platform::ScreenAwake::isWanted());
}

TEST_F(LiveClass, ChatsBothWaysUnlessBanned) {
    enter();
    auto& teacher = hostJoins();
    hostSays("大家好");
    // A private message needs her id from the roster, so she has to be in the class by now.
    teacher.ChatSendToUser("<span>在吗</span>", "<SPAN>在吗</SPAN>", *student());
    say("1<2");
    for (const auto name : {"王老师 :", "王老师对我 :", "小雨 :"})
        EXPECT_TRUE(app.shows(name)) << name;
    EXPECT_TRUE(lists("大家好") && lists("在吗"));
    // Her line stands there once, with its bracket as typed, while the host gets it as an entity.
    EXPECT_EQ(app.texts().count("1<2 "), 1);

    say("  ");
    EXPECT_TRUE(app.shows("发送的内容不能为空"));
    app.tap("确定");

    // Mode 0 bans everybody: she is told so, and her text stays in the field unlisted.
    teacher.RoomSetData("chat.mode", 0);
    app.pass(1s);
    say("甲");
    EXPECT_EQ(app.toast(), "管理员全员禁言中，不能发送");
    EXPECT_TRUE(lists("管理员全员禁言中") && !lists("甲"));

    teacher.RoomSetData("chat.mode", 1);
    teacher.RoomSetUserChatEnabled(*student(), false);
    app.pass(1s);
    hands::press(Qt::Key_Return); // what was refused is still there
    app.pass(1s);
    // Under a ban of her alone the line does appear in her own list, though the host never hears
    // it. Only a ban for all is announced to her.
    EXPECT_TRUE(lists("允许聊天") && lists("甲"));
    EXPECT_EQ(host->heard.filter("1&lt;2").size(), 1);
    EXPECT_THAT(host->heard.filter("甲"), testing::IsEmpty());
}

TEST_F(LiveClass, ListsLongMessagesWholeButNothingThatNobodyCanType) {
    enter();
    hostJoins();
    const QString essay = QString("长").repeated(3000);
    hostSays(essay.toStdString());
    // Far beyond what the input bar accepts, and left out altogether, whereas 3,000 characters are
    // listed whole.
    hostSays(std::string(100'000, 'x'));
    app.pass(1s);
    EXPECT_TRUE(lists(essay));
    EXPECT_THAT(app.texts().filter("xx"), testing::IsEmpty());
    for (const QString sign : {"🏻", "⌚", "\u0301"}) {
        hostSays(sign.repeated(4000).toStdString());
        // Signs that cost much to lay out are cut instead: of 4,000 a line remains with at least
        // 50 in a row but fewer than 1,000 units of text.
        const auto lines = app.pass(1s).texts().filter(sign.repeated(50));
        ASSERT_EQ(lines.size(), 1);
        EXPECT_LT(lines[0].size(), 1000);
    }
}

TEST_F(LiveClass, SaysThatItHasNotBegunAndThatItHasEnded) {
    enter();
    EXPECT_TRUE(app.pass(3s).shows("课程未开始"));

    auto& teacher = hostJoins();
    teacher.RoomPublish(STATE_RUNNING);
    EXPECT_FALSE(app.pass(1s).shows("课程未开始"));

    // Leaving with true ends the class for everyone, unlike the false used where a host merely
    // goes away.
    teacher.RoomLeave(true);
    EXPECT_TRUE(app.pass(5s).shows("课程已结束"));
    EXPECT_FALSE(waits());
    app.open(routes::VideoStudy{"301"}).tap(QPointF{187, 125});
    // The lesson opened above is taken off here. The ended class comes into view again, keeps its
    // notice and isn't joined anew.
    leave();
    EXPECT_TRUE(app.pass(3s).shows("课程已结束"));
    EXPECT_FALSE(student());
    app.tap(QPointF{35, 42}); // the way back needs no search
    EXPECT_FALSE(findView<LXOVSwitchView>());
}

TEST_F(LiveClass, SendsAnEjectedStudentBackEvenFromFullScreen) {
    // Noted before the class is pushed, so that it can be compared with the screen on top after
    // the ejection.
    const auto* home = app.screen();
    auto& teacher = hostJoins();
    for (const bool withReason : {false, true}) {
        enter();
        // The two taps bring the class to full screen, from where the way back has to work as
        // well.
        app.tap(QPointF{150, 30}).tap(QPointF{340, 157});

        teacher.RoomEjectUser(*student(), withReason);
        // The toast is the same with and without the flag for a reason.
        app.until([this] { return app.toast() == "您已被请出直播间"; }).pass(4s);

        EXPECT_EQ(app.screen(), home);
        EXPECT_FALSE(findView<LXOVSwitchView>());
    }
}

TEST_F(LiveClass, TellsTheStudentWhetherSheIsHeard) {
    static HandSound sound; // the process has one engine, which outlives the test
    // Without a microphone the teacher's permission can't take effect, and the student must learn
    // that nobody hears her.
    sound.hasMicrophone = false;
    app.service().sampleClasses();
    auto& teacher = hostJoins();
    enter();
    teacher.RoomOpenUserMic(*student());
    EXPECT_EQ(app.pass(1s).toast(), "没有找到麦克风，老师听不到你说话");
    sound.hasMicrophone = true;
    teacher.RoomOpenUserMic(*student());
    EXPECT_EQ(app.pass(1s).toast(), "麦克风已打开，大家能听到你说话");
    teacher.RoomCloseUserMic(*student());
    EXPECT_EQ(app.pass(1s).toast(), "麦克风已关闭，大家听不到你说话");
    // Four ways for the microphone to be closed without the teacher closing it: a pause, the end
    // of the class, a change to mobile data and a lost connection.
    const std::function<void()> ends[] = {[&] { teacher.RoomPublish(STATE_PAUSED); },
                                          [&] { teacher.RoomPublish(STATE_STOPPED); },
                                          [] { Reachability::shared().set(Reach::Cellular); },
                                          [&] { app.service().live().drop(*student()); }};
    for (const auto& end : ends) {
        // Undoes what the former round did, so that each way starts from a running class over
        // Wi-Fi.
        teacher.RoomPublish(STATE_RUNNING);
        Reachability::shared().set(Reach::Wifi);
        app.pass(2s);
        teacher.RoomOpenUserMic(*student());
        EXPECT_EQ(app.pass(1s).toast(), "麦克风已打开，大家能听到你说话");
        end();
        EXPECT_EQ(app.pass(1s).toast(), "麦克风已关闭，大家听不到你说话");
        EXPECT_FALSE(sound.isRecording());
    }
    // The last round cut the connection. Coming back must not open the microphone again by itself.
    EXPECT_FALSE(app.pass(5s).shows("麦克风已打开，大家能听到你说话"));
    EXPECT_FALSE(sound.isRecording());

    teacher.RoomOpenUserMic(*student());
    app.pass(1s);
    teacher.RoomEjectUser(*student(), false);
    // Being ejected also closes the microphone, but the toast about the ejection must be the one
    // that remains.
    EXPECT_EQ(app.pass(1s).toast(), "您已被请出直播间");
}

TEST_F(LiveClass, FollowsTheNetwork) {
    app.service().sampleClasses();
    Reachability::shared().set(Reach::Cellular);
    enter();
    // Over mobile data nothing starts before she agrees: she isn't in the class and nothing is
    // turning.
    EXPECT_FALSE(student() || waits());
    app.tap("继续观看");
    awaitTeacher();

    app.service().live().drop(*student());
    app.until([this] { return app.toast() == "当前网络不给力，正在尝试重新连接..."; });
    EXPECT_TRUE(waits());
    // The lost connection is made again without a tap.
    app.until([this] { return student() && !waits(); });
    awaitTeacher();

    Reachability::shared().set(Reach::None);
    // With no network and a refusing site, a tap on the retry button gives an error to confirm,
    // and below it the notice of the failed network remains.
    app.service().trouble(access, {.refuse = true});
    EXPECT_TRUE(app.tap("点击重试").shows(connectionError));
    EXPECT_TRUE(app.tap("确定").shows("网络连接失败"));
    app.service().recover();
    Reachability::shared().set(Reach::Wifi);
    // The return of Wi-Fi alone brings the class back, again without a tap.
    app.pass(4s);
    EXPECT_FALSE(app.shows("网络连接失败") || waits());
    awaitTeacher();
}

TEST_F(LiveClass, SaysHowItStandsWithALostConnectionAndComesBack) {
    auto& live = app.service().live();
    app.service().sampleClasses();
    enter();
    awaitTeacher();
    EXPECT_EQ(app.service().requests(access).size(), 1);
    // Tells the panel that an inserted film is shown. The server knows of none, so after the
    // reconnection the teacher must be back in its place.
    findView<LXOVVideoLiveView>()->didDisplayVideo(OVBroadcastManager::sharedBroadcastManager(),
                                                   {.userID = OVUserInfo::insertedMediaID});

    // Joining is held up so that the state between loss and return lasts long enough to be looked
    // at.
    live.stall(local::LiveServer::Step::Join);
    app.type("说点什么吧", "甲");
    hands::press(Qt::Key_Return);
    // No time passes between sending and the loss, so the message is listed but unconfirmed, and
    // the warning appears.
    live.drop(*student());
    app.until([this] { return app.toast() == "当前网络不给力，正在尝试重新连接..."; });
    EXPECT_TRUE(waits());
    EXPECT_TRUE(lists("甲") && lists(mayBeLost));
    say("乙");
    EXPECT_EQ(app.toast(), "消息没有发送出去，请稍后再试");
    // What is typed during the outage is not listed and stays in the field, so that a single
    // Return sends it later.
    EXPECT_TRUE(app.shows("乙") && !lists("乙"));

    live.recover();
    passSeconds([] { return !waits(); });
    awaitTeacher(); // the film has ended meanwhile
    hands::press(Qt::Key_Return);
    EXPECT_TRUE(lists("乙"));

    live.stall(local::LiveServer::Step::Join);
    live.drop(*student());
    // While the reconnection hangs, the way back must still lead out of the class.
    app.until([] { return waits(); }).tap(QPointF{35, 42});
    EXPECT_FALSE(findView<LXOVSwitchView>());
}

TEST_F(LiveClass, WarnsOfAMessageInAConnectionGivenUpUntilTheClassTellsIt) {
    enter();
    say("甲");
    // The change to mobile data gives up the connection before the line is known to have arrived.
    Reachability::shared().set(Reach::Cellular);
    EXPECT_TRUE(lists(mayBeLost));
    // After the new entry the class tells what was said before. Her line is among it, so the
    // warning goes and the line stays.
    EXPECT_FALSE(app.tap("继续观看").pass(2s).shows(mayBeLost + " "));
    EXPECT_TRUE(lists("甲"));
}

TEST_F(LiveClass, WarnsOfTheMessagesThatNeverArrived) {
    const auto comeBack = [this] {
        // A second must pass first, or the loss would not have been noticed yet and the wait would
        // end at once.
        app.pass(1s);
        passSeconds([this] { return student() && !waits(); });
        app.pass(1s);
    };
    auto& live = app.service().live();
    enter();
    say("甲");
    app.type("说点什么吧", "甲");
    // Cut off before Return is pressed, so the second 甲 can't arrive while the first one did. Both
    // read alike, and only one may carry the warning.
    live.drop(*student());
    hands::press(Qt::Key_Return);
    comeBack();
    EXPECT_EQ(app.texts().count("甲 "), 2);
    EXPECT_EQ(app.texts().count(mayBeLost + " "), 1);

    say("甲");
    live.drop(*student());
    comeBack();
    EXPECT_EQ(app.texts().count(mayBeLost + " "), 1) << "the second has arrived, the first not";

    say("乙");
    // Unlike a lost connection, this leaves the new server without what was said before, so it
    // can't vouch for 乙.
    live.failOver();
    comeBack();
    EXPECT_EQ(app.texts().count(mayBeLost + " "), 2) << "nobody knows";
}

TEST_F(LiveClass, ShowsAFilmInPlaceOfTheTeacherWhoeverElseHadACamera) {
    app.service().sampleClasses();
    enter();
    awaitTeacher();
    auto& manager = OVBroadcastManager::sharedBroadcastManager();
    auto* panel = findView<LXOVVideoLiveView>();
    // User 99 was not the one being shown, so his going must not affect the film that comes next.
    panel->didUserQuitVideo(manager, 99);
    panel->didUserJoinVideo(manager, {.userID = OVUserInfo::insertedMediaID});
    app.pass(1s);
    const QImage before = panel->snapshot(1);
    app.pass(2s);
    // The teacher's camera goes on in the class, so an unchanged picture means that hers no longer
    // gets through.
    EXPECT_EQ(panel->snapshot(1), before);
    EXPECT_TRUE(app.pass(5s).shows("已暂停")) << "who comes while it is held gets no picture";
}

TEST_F(LiveClass, ShowsTheTeacherWhenAGuestHasGoneWhoWasTheMainPicture) {
    app.service().sampleClasses();
    enter();
    awaitTeacher();
    auto& guest = hostJoins(ROLE_PRESENTER);
    // The guest is the host under a lesser role, and his grey picture is easily told from the
    // teacher's coloured one.
    guest.VideoOpenCamera();
    app.pass(1s);
    guest.VideoActive(hostId, true);
    awaitHost();
    // Closing and opening the camera doesn't cost him his place as the main picture, neither for
    // those present nor for someone who enters afterwards.
    guest.VideoCloseCamera();
    app.pass(1s);
    guest.VideoOpenCamera();
    awaitHost();
    leave();
    enter();
    awaitHost();

    guest.VideoActive(hostId, false);
    awaitTeacher();
    guest.VideoActive(hostId, true);
    awaitHost();
    // This time the camera stays shut, so the teacher has to take the place, also after a new
    // entry.
    guest.VideoCloseCamera();
    awaitTeacher();
    leave();
    enter();
    awaitTeacher();
}

TEST_F(LiveClass, ShowsTheAssistantAsSoonAsSheLeadsTheClass) {
    app.service().live().setSettings(
        R"(<conf><video enable="true" maxsize="20" maxfps="5"/><chat enable="true"/></conf>)");
    auto& assistant = hostJoins(ROLE_PANELIST);
    assistant.VideoOpenCamera();
    // A second host beside the fixture's own, needed because here teacher and assistant are in the
    // class at once.
    Host teacher;
    joins(teacher, UserId{8}, ROLE_ORGANIZER).RoomPublish(STATE_RUNNING);
    enter();
    // The assistant's camera is open, yet it isn't shown as long as she doesn't lead.
    EXPECT_TRUE(app.pass(5s).shows("没有可以播放的视频"));
    teacher.routine->RoomGrantRole2(hostId);
    awaitHost();
    EXPECT_FALSE(app.shows("没有可以播放的视频"));
}

TEST_F(LiveClass, SaysWhyThereIsNothingToSee) {
    app.service().live().setSettings(
        R"(<conf><video enable="true" maxsize="20" maxfps="5"/><chat enable="true"/></conf>)");
    auto& teacher = hostJoins();
    teacher.RoomPublish(STATE_RUNNING);
    enter();
    EXPECT_TRUE(app.pass(5s).shows("没有可以播放的视频"));
    teacher.VideoOpenCamera();
    awaitHost();
    EXPECT_FALSE(app.shows("没有可以播放的视频"));
    // Nobody films during this wait, so the picture dries up though the camera is still open. It
    // must give way to the notice instead of standing still.
    passSeconds([this] { return app.shows("当前网络不给力，正在尝试重新连接..."); });
    EXPECT_FALSE(seesHost());
    awaitHost();
    teacher.VideoCloseCamera();
    EXPECT_TRUE(app.pass(1s).shows("没有可以播放的视频"));
    EXPECT_FALSE(seesHost());

    // A pause reads the same to everybody. A stopped class has ended for those who were in it, but
    // for someone who enters later it hasn't begun.
    for (const auto& [state, text, textForLatecomer] :
         {std::tuple{STATE_PAUSED, "已暂停", "已暂停"},
          {STATE_STOPPED, "课程已结束", "课程未开始"}}) {
        teacher.RoomPublish(state);
        EXPECT_TRUE(app.pass(1s).shows(text));
        leave();
        enter();
        EXPECT_TRUE(app.pass(5s).shows(textForLatecomer));
        teacher.RoomPublish(STATE_RUNNING);
        EXPECT_FALSE(app.pass(1s).shows(textForLatecomer));
    }
    app.tap(QPointF{35, 42}); // the way back needs no search
    EXPECT_FALSE(findView<LXOVSwitchView>());
}

TEST_F(LiveClass, ShowsTheCameraThatBecameTheMainOneDuringADesktopOrAFilm) {
    app.service().sampleClasses();
    enter();
    awaitTeacher();
    auto& manager = OVBroadcastManager::sharedBroadcastManager();
    auto* panel = findView<LXOVVideoLiveView>();
    const OVUserInfo teacher{.userID = qint64(local::SampleClasses::teacher)};
    const OVUserInfo film{.userID = OVUserInfo::insertedMediaID};

    // The calls come straight to the panel: user 99 is the main one and shares a desktop, and the
    // teacher becomes the main one behind it. When the desktop ends, the teacher must appear and
    // not 99.
    panel->didSetVideo(manager, {.userID = 99}, true);
    panel->didActivateDesktopShare(manager, 99);
    panel->didSetVideo(manager, teacher, true);
    panel->broadcastManagerDidInactivateDesktopShare(manager);
    app.pass(1s);
    awaitTeacher();

    panel->didSetVideo(manager, {.userID = 99}, true);
    // The same with an inserted film in place of the desktop.
    panel->didUserJoinVideo(manager, film);
    panel->didSetVideo(manager, teacher, true);
    panel->didUserQuitVideo(manager, film.userID);
    app.pass(1s);
    awaitTeacher();
}

TEST_F(LiveClass, EndsTheBansOfAVisitWithItAndListsWhatWasSaidOnce) {
    enter();
    auto& teacher = hostJoins();
    hostSays("大家好");
    say("甲");
    teacher.RoomSetUserChatEnabled(*student(), false);
    app.pass(1s);
    say("乙");

    // The change of network ends her visit, and with it the ban. What the host says now falls
    // between two visits.
    Reachability::shared().set(Reach::Cellular);
    hostSays("大家好");
    app.pass(1s).tap("继续观看").pass(2s);
    say("丙");
    // The host has heard 甲 and 丙; 乙 was said under the ban.
    EXPECT_THAT(host->heard.filter(QRegularExpression("[甲乙丙]")), testing::SizeIs(2));
    // One from before the change and one from the gap, which read alike but are two messages.
    EXPECT_EQ(app.texts().count("大家好 "), 2);
    EXPECT_TRUE(app.texts().join("").contains("丙 王老师 :大家好 ")) << "no time: said before";
    EXPECT_EQ(app.texts().count("甲 "), 1);

    Reachability::shared().set(Reach::Wifi);
    app.pass(2s);
    EXPECT_EQ(app.service().requests(access).size(), 3) << "it goes on over Wi-Fi";
    // Host and student, one entry each: her earlier connections have left nobody behind.
    EXPECT_EQ(app.service().live().roster(conference).size(), 2);
    EXPECT_EQ(app.texts().count("丙 "), 1);
}

TEST_F(LiveClass, KnowsHerOwnLinesAlsoWhenHerNameEndsWithABlank) {
    // Her name carries a blank at its end. When the class tells 甲 again it must still be
    // recognised as hers, or it would be listed twice.
    UserDataCenter::defaultCenter().updateUserDataToFileWith({{"uname", "小雨 "}});
    enter();
    say("甲");
    Reachability::shared().set(Reach::Cellular);
    app.tap("继续观看").pass(2s);
    EXPECT_EQ(app.texts().count("甲 "), 1);
}

TEST_F(LiveClass, ListsWhatAClassmateSaidDuringAnOutageAlsoWhenHeRepeatsHimself) {
    enter();
    auto& classmate = hostJoins();
    hostSays("一");
    app.pass(25s);
    app.service().live().stall(local::LiveServer::Step::Join);
    app.service().live().drop(*student());
    app.pass(1s);
    for (const auto text : {"一", "二", "一"}) hostSays(text);
    // The classmate is gone before she returns, so his lines have to be matched without him in the
    // room.
    classmate.RoomLeave(false);
    app.pass(1s);
    app.service().live().recover();
    passSeconds([this] { return lists("二"); });
    // One from before the outage and two from within it. Dropping what looks like a repetition
    // would lose lines here.
    EXPECT_EQ(app.texts().count("一 "), 3);
}

TEST_F(LiveClass, TellsOfABanBelowWhatWasSaidBeforeIt) {
    auto& teacher = hostJoins();
    enter();
    say("甲");
    teacher.RoomSetData("chat.mode", 0);
    // She leaves and enters while the ban lasts, so both her old line and the ban reach her on
    // entry, and their order in the list counts.
    leave();
    enter();
    ASSERT_TRUE(lists("甲")) << "her own, from before she left";
    EXPECT_LT(app.texts().indexOf("甲 "), app.texts().indexOf("管理员全员禁言中 "));
}

TEST_F(LiveClass, ForgetsABanForAllWithTheClassThatHadIt) {
    enter();
    hostJoins().RoomSetData("chat.mode", 0);
    app.pass(1s);
    EXPECT_TRUE(lists("管理员全员禁言中"));
    // The class starts afresh on another server, where no ban was set and the host is absent.
    app.service().live().failOver();
    passSeconds([this] { return student() && !waits(); });
    say("甲");
    EXPECT_TRUE(lists("允许聊天") && lists("甲"));
}

TEST_F(LiveClass, ListsEachLineOnceAlsoWhenTheServerHadThemInAnotherOrder) {
    enter();
    auto& manager = OVBroadcastManager::sharedBroadcastManager();
    auto* chat = findView<ChatView>();
    const auto line = [](const QString& text) {
        OVChatMessage message;
        message.setRichText(chat::chatString(text));
        return message;
    };
    const OVUserInfo ann{.userName = "ann"}, me{.userName = "小雨"};
    say("甲");
    chat->didReceivePublicMessage(manager, line("乙"), ann);

    // From here on the server tells again what was said. It names 乙, 甲, 乙, whereas her list has 甲,
    // 乙: one 乙 is matched with the line she has and the other is new.
    chat->didReceiveChatModuleInitResult(manager, true);
    chat->didReceiveKeptMessage(manager, line("乙"), ann);
    chat->didReceiveKeptMessage(manager, line("甲"), me);
    chat->didReceiveKeptMessage(manager, line("乙"), ann);
    EXPECT_EQ(app.texts().count("甲 "), 1);
    EXPECT_EQ(app.texts().count("乙 "), 2) << "she has said it again meanwhile";

    // A second telling with both 乙 in it must add none, even though an unknown line comes ahead of
    // them.
    chat->didReceiveChatModuleInitResult(manager, true);
    chat->didReceiveKeptMessage(manager, line("丙"), ann); // who wasn't there to be named before
    chat->didReceiveKeptMessage(manager, line("乙"), ann);
    chat->didReceiveKeptMessage(manager, line("乙"), ann);
    EXPECT_EQ(app.texts().count("乙 "), 2);
}

TEST_F(LiveClass, KnowsHerLineAgainThatTheServerHasChanged) {
    enter();
    auto& manager = OVBroadcastManager::sharedBroadcastManager();
    auto* chat = findView<ChatView>();
    const OVUserInfo ann{.userName = "ann"}, me{.userName = "小雨"};
    // What she said, what the server tells, who is named as the speaker and whether that is her
    // line. Blanks may have been merged, emoji replaced or dropped. The same words from another
    // speaker, or other words from her, don't count.
    for (const auto& [said, told, who, isHers] : {std::tuple{"一  二", "一 二", me, true},
                                                  {"三😀", "三[Emoji]", me, true},
                                                  {"四👍🏽！", "四?", me, true},
                                                  {"五【微笑】", "五", me, true},
                                                  {"六", "六", ann, false},
                                                  {"七", "八", me, false}}) {
        app.tap("说点什么吧");
        hands::paste(said);
        hands::press(Qt::Key_Return);
        chat->connectionWasLost();
        EXPECT_TRUE(app.pass(1s).shows(mayBeLost + " "));
        // A new visit has to begin before the kept message is told, so that it is matched against
        // lines of the one before.
        chat->beginVisit();
        chat->didReceiveChatModuleInitResult(manager, true);
        OVChatMessage message;
        message.setRichText("<SPAN>" + QString(told) + "</SPAN>");
        chat->didReceiveKeptMessage(manager, message, who);
        app.pass(1s);
        // The warning goes just when the line was recognised. The two cases that keep it stand
        // last, where a warning left over can't disturb those that expect none.
        EXPECT_NE(lists(mayBeLost), isHers) << said;
    }
}

TEST_F(LiveClass, GoesOnOverMobileDataWhenTheSiteFailsAsWifiFollows) {
    app.service().sampleClasses();
    Reachability::shared().set(Reach::Cellular);
    enter();
    app.tap("继续观看");
    awaitTeacher();
    app.service().trouble(access, {.refuse = true});
    Reachability::shared().set(Reach::Wifi);
    app.pass(2s);
    // The site refuses the way in that the change to Wi-Fi asks for, so the class goes on over the
    // old connection without a word about the failure.
    EXPECT_FALSE(app.shows("网络连接失败") || app.shows(connectionError) || waits());
    awaitTeacher();
}

TEST_F(LiveClass, ThatRefusesIsTriedAgainWithATap) {
    constexpr int locked = 15;
    app.service().live().refuse(local::LiveServer::Step::Join, locked);
    enter();
    EXPECT_TRUE(app.shows(connectionError));
    // A refusal is told once, and confirming it doesn't bring up the notice of a failed network as
    // well.
    EXPECT_FALSE(app.tap("确定").shows("网络连接失败"));
    app.service().live().recover();
    app.tap("点击重试").pass(2s);
    EXPECT_TRUE(student());
    EXPECT_FALSE(app.shows("点击重试") || waits());
}

TEST_F(LiveClass, ComesBackByItselfAlsoAfterATapThatWasInVain) {
    enter();
    app.service().trouble(access, {.refuse = true});
    // The site refuses and the server doesn't answer its first step, so neither a new address nor
    // the old one leads back.
    app.service().live().stall(local::LiveServer::Step::Ping);
    app.service().live().drop(*student());
    passSeconds([this] { return app.shows("点击重试"); });
    EXPECT_TRUE(app.tap("点击重试").shows("点击重试"));

    // Only the server recovers; the site goes on refusing. She returns by the address already
    // known.
    app.service().live().recover();
    passSeconds([this] { return student().has_value(); });
    EXPECT_FALSE(app.shows("点击重试"));
}

TEST_F(LiveClass, AsksTheSiteForAWayToServersThatHaveMoved) {
    enter();
    const auto asked = [this] { return app.service().requests(access).size(); };
    app.service().trouble(access, {.refuse = true});
    app.service().live().stall(local::LiveServer::Step::Ping); // nobody is at the old address
    app.service().live().drop(*student());
    passSeconds([this] { return app.shows("点击重试"); });
    EXPECT_FALSE(app.shows(connectionError)) << "she has tapped on nothing";

    app.service().recover();
    // The first request came from entering, the second is made without a tap once the site answers
    // again.
    passSeconds([&] { return asked() == 2; });
    passSeconds([this] { return app.shows("点击重试"); }); // the site knows no new address yet
    app.pass(20s);
    EXPECT_EQ(asked(), 2) << "the kit's own try may take a minute";
    passSeconds([&] { return asked() == 3; });
    app.service().live().recover();
    passSeconds([this] { return student() && !waits(); });
    EXPECT_FALSE(app.shows("点击重试"));
    app.pass(60s);
    // Back in the class, the asking must stop: a whole minute brings no fourth request.
    EXPECT_EQ(asked(), 3);
}

TEST_F(LiveClass, ThatCannotBeJoinedIsTriedAgain) {
    app.service().live().stall(local::LiveServer::Step::Join);
    enter();
    // Joining hangs without a refusal, so it takes a time limit to end the wait and offer the
    // retry button.
    passSeconds([this] { return app.shows("网络连接失败"); });
    EXPECT_FALSE(waits());
    app.service().live().recover();
    app.tap("点击重试").pass(2s);
    EXPECT_TRUE(student());
    EXPECT_FALSE(app.shows("网络连接失败") || waits());
}

TEST_F(LiveClass, KeepsTheWarningAboutMobileDataWhateverTheSiteAnswers) {
    app.service().trouble(access, {.refuse = true});
    // The screen is pushed here without the 2 seconds that enter lets pass, so the network changes
    // before the site's refusal is dealt with. The late answer must not cover the warning.
    app.screen()->pushView(
        std::make_shared<LXVideoLiveChatViewController>(ClassEntry{room, "123456"}));
    Reachability::shared().set(Reach::Cellular);
    app.pass(2s);
    EXPECT_TRUE(app.shows("继续观看"));
    EXPECT_FALSE(app.shows(connectionError));
    Reachability::shared().set(Reach::Wifi);
}

TEST_F(LiveClass, SaysOnceWhyItCannotBeEntered) {
    // An entry without a room number gets a message of its own, a wrong password the general one.
    const std::pair<ClassEntry, QString> cases[] = {{{"", "1"}, "直播间的信息有误，请联系客服"},
                                                    {{room, "wrong"}, connectionError}};
    for (const auto& [entry, message] : cases) {
        enter(entry);
        EXPECT_TRUE(app.shows(message));
        EXPECT_FALSE(app.tap("确定").shows(message) || waits());
        leave();
    }
}

TEST_F(LiveClass, TriesAgainAfterTheSiteWasAwayOrTalkedRubbish) {
    app.service().trouble(access, {.refuse = true});
    enter();
    EXPECT_FALSE(waits());
    app.service().recover();
    app.service().answer(access, "<html>");
    app.tap("点击重试");
    // An answer that isn't what was asked for may or may not bring a dialog; a dialog has to be
    // closed before the retry button can be tapped.
    if (app.shows("确定")) app.tap("确定");
    app.service().recover();
    app.tap("点击重试").pass(1s);

    EXPECT_TRUE(student());
    EXPECT_FALSE(waits());
}

TEST_F(LiveClass, CanBeLeftAtEveryStepAndEnteredAgain) {
    using enum local::LiveServer::Step;
    app.service().sampleClasses();
    for (const auto step : {Ping, Join, Bind, Register, Session}) {
        app.service().live().stall(step);
        enter();
        // Up to Join the screen has to show that it waits. For the later steps the test doesn't
        // demand it, only that the class can be left.
        EXPECT_TRUE(waits() || step > Join) << int(step);
        leave();
        app.service().live().recover();
    }
    // The screen is destroyed at the end of this statement, just after its view was loaded.
    // Whatever it had begun must neither report an error nor enter the class.
    std::make_shared<LXVideoLiveChatViewController>(ClassEntry{room, "1"})->view();
    EXPECT_FALSE(app.pass(2s).shows(connectionError) || student());

    enter();
    awaitTeacher();
}

TEST_F(LiveClass, IsEnteredAgainAfterALinkHasLedToAnotherOne) {
    enter();
    enter({"2", "123456"});
    // The second class lies over the first, which is left meanwhile and entered again once the
    // second is taken off.
    EXPECT_FALSE(student());
    leave();
    EXPECT_TRUE(student());
}

TEST_F(LiveClass, AGuestDoesNotTakeTheNameOfWhoeverHasSignedOut) {
    UserDataCenter::endSession();
    enter();
    // Someone is in the class, but not under the name of the student who signed out.
    EXPECT_EQ(app.service().live().roster(conference).size(), 1u);
    EXPECT_FALSE(student());
}

TEST_F(LiveClass, IsLeftWhileALessonPlaysOverItOrNobodyIsSignedIn) {
    enter();
    app.open(routes::VideoStudy{"7"}).tap(QPointF{187, 125});
    // This lesson brings up a dialog instead of playing, so the class below it goes on.
    EXPECT_EQ(app.tap("OK").pass(1s).screenName(), "LXVideoStudyViewController");
    EXPECT_TRUE(student());
    leave();
    app.open(routes::VideoStudy{"301"});
    // An open lesson alone doesn't end the stay; only the tap that plays it does. Taking the
    // lesson off leads back into the class.
    EXPECT_TRUE(student());
    app.tap(QPointF{187, 125});
    EXPECT_FALSE(student());
    leave();
    EXPECT_TRUE(student());

    app.open(routes::LiveCourse{"401"});
    UserDataCenter::endSession();
    // Called by hand after the session has ended, so that the app takes note of the new state and
    // leaves the class.
    AppDelegate::shared().addUserLoginStateObserver();
    EXPECT_FALSE(app.pass(2s).shows("看回放"));
    EXPECT_FALSE(student());
    app.type("密码", "123456").tap("登录").pass(3s);
    EXPECT_TRUE(app.shows("看回放"));
    EXPECT_TRUE(student()) << "below the page that is seen";
}

TEST_F(LiveClass, IsLeftWhenAnotherStudentSignsIn) {
    enter();
    EXPECT_TRUE(student());
    // The user changes while the class is open, and the class must not go on under the student who
    // entered it.
    UserDataCenter::defaultCenter().updateUserDataToFileWith({{"uid", "1003"}, {"isdone", 1}});
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(2s);
    EXPECT_FALSE(student());
}

} // namespace
