/*
 * Checks the queue of lesson downloads: whose turn it is, when a failed lesson is tried again, and
 * what is left after a pause, a restart or a change of student. Tests on Downloading fetch files
 * from the local service and look at the folder they land in. Tests on Queue put in a host of
 * their own, whose loaders move only when the test calls progressed, finished or failed on them.
 * That host notes what was started or resumed, and statuses() gives the state of the lessons as
 * numbers, so most expectations compare two short strings.
 */
#include <sys/resource.h>

#include <QDir>
#include <csignal>

#include "api/client/UserDataCenter.h"
#include "platform/partners/Partners.h"
#include "support/NoFreeFiles.h"
#include "support/WaitFor.h"
#include "video/VideoTest.h"

using platform::Reach;

namespace {

void setNetwork(Reach reach) { platform::Reachability::shared().set(reach); }

/// A host whose downloads go on only by hand.
class HandHost : public platform::LessonHost {
public:
    struct Loader : platform::LessonDownloader {
        Loader(HandHost& host, QString id) : host(host), id(std::move(id)) {}
        // Takes the loader off the list even if it was never paused, so that running keeps no
        // dangling pointer. This uses the host, which therefore has to outlive its loaders.
        ~Loader() override { pause(); }
        void setTimeout(std::chrono::seconds) override {}
        void start() override { run("start "); }
        void resume() override { run("resume "); }
        void pause() override { host.running.removeAll(this); }
        void cancel() override { pause(); }
        // 10 << 20 is 10 MiB, which the list shows as 10.0M.
        qint64 remoteFileSize() const override { return 10 << 20; }
        // Checked before the loader is added, so a second download at the same time fails the test
        // at the moment it starts.
        void run(const QString& how) {
            EXPECT_TRUE(host.running.isEmpty()) << "one at a time";
            host.running << this;
            host.steps << how + id;
        }
        HandHost& host;
        QString id;
    };

    Request requestPlayInfo(const Account&, const QString&, std::chrono::seconds,
                            std::function<void(const PlayInfo&)>) override {
        // The callback is never called, so with this host no play information arrives.
        return {};
    }
    std::unique_ptr<platform::LessonDownloader> downloader(const Account&, const QString& id,
                                                           const QString&) override {
        return std::make_unique<Loader>(*this, id);
    }
    // Empties the notes as it reads them: each call tells only what has happened since the one
    // before.
    std::string taken() { return hands::joined(std::exchange(steps, {})); }

    // Not owned: downloader() hands the loaders to its caller.
    QList<Loader*> running;
    QStringList steps;
};

class Downloading : public VideoTest {
protected:
    // With an empty list it stops after the tap on the study page, and the caller can press the
    // numbers itself.
    App& choose(const QStringList& numbers) {
        study().tap(QPointF(308, 304));
        for (const auto& number : numbers) app.tap(number);
        return app;
    }
    // In the expected strings 0 is waiting for its turn, 2 is loading, 3 is paused and 4 is
    // finished.
    std::string statuses() const {
        QStringList all;
        for (const auto& item : store.allDownloadingItems())
            all << QString::number(item->videoDownloadStatus);
        return hands::joined(all);
    }
    static QStringList files() {
        // QDir sorts by name, so the result does not depend on which lesson was finished first.
        return QDir(platform::documentsFolder() + "/video_1001").entryList(QDir::Files);
    }
};

/// Three lessons in the queue, seen on the list of unfinished downloads.
class Queue : public Downloading {
protected:
    Queue() {
        // host is already set, as members are initialised before this body. It has to be in place
        // before choose(), because the first chosen lesson starts at once.
        platform::Partners::shared().lessons.reset(host);
        choose({"1", "2", "3"}).open(routes::CachedCourses{}).tap("正在缓存");
        EXPECT_EQ(host->taken(), "start C1");
    }
    // Call it only while something is running, since at(0) is out of range on an empty list. Ask
    // anew after each finish or failure, because the next lesson may have taken the place.
    HandHost::Loader& running() { return *host->running.at(0); }

    HandHost* host = new HandHost;
};

TEST_F(Downloading, ChosenLessonsSurviveARestartPlayWithoutTheServiceAndAreDeleted) {
    // The fourth lesson has no video and is turned down with a message, while the first and the
    // third are queued all the same.
    EXPECT_EQ(choose({"1", "3", "4"}).toast(), "该章节无视频");
    EXPECT_EQ(app.tap("1").toast(), "已在下载列表");
    app.until([this] { return statuses() == "4, 4"; });
    EXPECT_EQ(hands::joined(files()), "C1.pcm, C3.pcm");

    app.service().trouble("", {.refuse = true});
    EXPECT_TRUE(app.restart().open(routes::CachedCourses{}).shows("2个视频"));
    EXPECT_TRUE(app.tap("高数基础").shows("导数"));
    app.tap("求导");
    pressPlay();
    untilPlaying();
    pressBack();
    EXPECT_FALSE(player());

    EXPECT_EQ(app.tap("编辑").tap("删除").toast(), "您还没有选择要删除的视频");
    // The point lies on the row of C1, as only its file is gone afterwards.
    app.tap(QPointF(25, 146)).tap("删除");
    EXPECT_EQ(hands::joined(files()), "C3.pcm");
    EXPECT_TRUE(app.tap("全选").tap("删除").shows("这里什么都没有"));
    app.service().recover();
    app.restart();
    EXPECT_EQ(statuses(), "");
    const auto watched = app.service().requests("/course/video/playvideo").last()["data"];
    EXPECT_TRUE(watched.startsWith(R"([{"7":[{"nextid":"0","nid":"n3")")) << watched.toStdString();
}

TEST_F(Downloading, LessonsThatAreCutGoOnByThemselvesWhereTheyStopped) {
    const auto cut = [] { return files().filter(".part").size(); };
    app.service().trouble("/partner/lesson/download", {.cutAt = 5000});
    // A lesson that was cut goes back to waiting, and its bytes stay in a file ending in .part;
    // the final name appears only with the whole lesson.
    choose({"1", "2"}).until([&] { return cut() == 2 && statuses() == "0, 0"; });
    EXPECT_FALSE(files().contains("C1.pcm"));

    // The last tap pauses the second lesson. So only the first one reaches 4, and the second still
    // has a part on disk when it is deleted.
    app.open(routes::CachedCourses{}).tap("正在缓存").tap("函数");
    app.service().recover();
    app.until([this] { return statuses() == "4, 3"; });
    app.tap("编辑").tap(QPointF(25, 113)).tap("删除");
    EXPECT_EQ(hands::joined(files()), "C1.pcm") << "nor is a part of the other one left";
}

TEST_F(Downloading, AHalfLessonOutlivesTheProgramAndALoginPage) {
    const QString page = "/partner/lesson/download";
    // The size of a file that does not exist is 0, so this can be asked before the download has
    // begun.
    const auto part = [this] { return QFileInfo(*store.lessonPath("C1") + ".part").size(); };
    app.service().trouble(page, {.cutAt = 5000});
    choose({"1"}).until([&] { return part() >= 5000; });
    app.service().recover();
    // A page comes where the bytes of a lesson are expected. It must neither replace the part nor
    // shorten it.
    app.service().answer(page, "<html>welcome to this hotel</html>");
    // Otherwise the wait after the restart would be satisfied by a request from before it.
    app.service().forgetRequests();
    app.restart().until([&] { return !app.service().requests(page).isEmpty(); });
    EXPECT_GE(part(), 5000);

    app.service().recover();
    app.restart().until([this] { return statuses() == "4"; });
    // If-Range asks for the rest only if the file is still the same, and for the whole of it
    // otherwise, so parts of two different files are not joined.
    EXPECT_TRUE(app.service().requests(page).last().headers.contains("if-range"));
}

TEST_F(Downloading, ADownloadOfAnEarlierVersionLearnsFromItsCourseWhichLessonItIs) {
    // Neither record has a cID or an sID. Opening course 7 fills them in for C1, while C2 stays as
    // it is because its courseID is 8.
    store.addItem({.videoId = "C1", .courseID = "7"});
    store.addItem({.videoId = "C2", .courseID = "8"}); // which has that lesson, too
    study();
    EXPECT_EQ(store.item("C1")->cID, "n1");
    EXPECT_EQ(store.item("C1")->sID, "7");
    EXPECT_TRUE(store.item("C2")->cID.isEmpty());
}

TEST_F(Downloading, AStalledDownloadAndAFullDiskHoldUpOnlyTheirLesson) {
    choose({}).service().trouble("/partner/lesson/download", {.delay = 600'000});
    for (const auto* number : {"1", "2"}) {
        const auto* button = app.find(number);
        hands::tap(button->convertTo(nullptr, button->bounds().center()));
    }
    waitFor([&] { return !app.service().requests("/partner/lesson/download").isEmpty(); });
    app.service().recover();
    // A silent download is given up after 20 seconds: at 19 it still counts as loading, and one
    // second later it waits again and the other lesson starts without a further pause.
    platform::Clock::advance(19s);
    EXPECT_EQ(statuses(), "2, 0");
    platform::Clock::advance(1s);
    EXPECT_EQ(statuses(), "0, 2") << "the silence was pause enough";
    app.until([this] { return statuses() == "4, 4"; });

    const auto whole = QFileInfo(*store.lessonPath("C2")).size();
    // A limit on the file size plays the full disk: writing fails beyond half a lesson. Only the
    // soft limit is lowered, so the process may raise it again by itself.
    rlimit room{};
    getrlimit(RLIMIT_FSIZE, &room);
    const rlimit tight{rlim_t(whole / 2), room.rlim_max};
    // By default this signal ends the process; when it is ignored, the write returns an error
    // instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tight);
    AppDelegate::shared().showFinishTips = true;
    app.tap("3").until([this] { return app.toast() == "“求导”下载失败，存储空间不足"; });
    // The limit holds for the whole process, so it is lifted before anything else has to be
    // written.
    setrlimit(RLIMIT_FSIZE, &room);
    EXPECT_FALSE(files().contains("C3.pcm"));

    app.until([this] { return statuses() == "4, 4, 4"; });
    EXPECT_EQ(QFileInfo(*store.lessonPath("C3")).size(), whole);
}

TEST_F(Downloading, AFinishedLessonWhoseFileIsGoneOrDamagedPlaysOnline) {
    choose({"1", "2"}).until([this] { return statuses() == "4, 4"; });
    // Both records still say 4. The missing file is passed over at once, whereas the damaged one
    // first leads to a message and plays online at the next press.
    QFile::remove(*store.lessonPath("C1"));
    QFile::resize(*store.lessonPath("C2"), 100);
    app.screen()->popView();
    app.pass(1s);
    pressPlay();
    untilPlaying();
    EXPECT_FALSE(movie().contentUrl().isLocalFile());

    hands::tap(app.find("函数")->convertTo(nullptr, QPointF(5, 5)));
    untilMovie([this] { return app.toast() == "加载失败, 请重新加载"; });
    pressPlay();
    untilPlaying();
    EXPECT_FALSE(movie().contentUrl().isLocalFile());
}

TEST_F(Downloading, ALessonThatIsShorterThanItSaysIsOverWhereItsHostIsOutOfReach) {
    choose({"5"}).until([this] { return statuses() == "4"; });
    QFile file(*store.lessonPath("C5"));
    file.resize(file.size() * 9 / 10);
    app.screen()->popView();
    // Without play information there is no way to go on online, so the end of the shortened file
    // has to count as the end of the lesson.
    app.pass(1s).service().trouble("/partner/lesson/info", {.refuse = true});
    for (const auto* round : {"at first", "again"}) {
        SCOPED_TRACE(round);
        // Set back in each round, or the second wait would be satisfied by the result of the
        // first.
        store.setWatchState("v5", WatchState::InPart);
        app.tap("微分");
        untilPlaying().tap(onPlayer(280, -20));
        EXPECT_TRUE(movie().contentUrl().isLocalFile());
        untilMovie([this] { return store.watchState("v5") == WatchState::ToTheEnd; });
        EXPECT_FALSE(hasWheel());
    }
}

TEST_F(Queue, ShowsProgressAndGoesOnAfterAPauseAFinishAndAFailure) {
    running().progressed(0.1, 1 << 20);
    app.pass(2s);
    // The speed comes from the difference: 1 MiB more in 2 seconds is 512KB/s.
    running().progressed(0.2, 2 << 20);
    EXPECT_TRUE(app.shows("512KB/s") && app.shows("10.0M"));

    // The first tap pauses C1 and lets C2 start. The second puts C1 back in line, but it does not
    // push C2 aside.
    app.tap("数列").tap("数列");
    EXPECT_EQ(statuses(), "0, 2, 0");
    // running() is C2 here and C3 at the failure below, as a finish starts the next lesson at
    // once. C1 then goes on with resume because it had been started before.
    running().finished();
    EXPECT_EQ(app.toast(), "下载完成，请返回缓存管理查看");
    running().failed(false);
    EXPECT_EQ(app.toast(), "“求导”下载失败，稍后重试");
    app.pass(10s);
    EXPECT_EQ(host->taken(), "start C2, start C3, resume C1");
    EXPECT_EQ(statuses(), "2, 4, 0");

    app.tap("全部暂停");
    EXPECT_TRUE(host->running.isEmpty());
    // Deleting the running lesson passes the turn on: C1 is removed and C2 is finished, so C3
    // resumes.
    app.tap("全部开始").tap("编辑").tap("数列").tap("删除");
    EXPECT_EQ(host->taken(), "resume C1, resume C3");
}

TEST_F(Queue, ALessonThatMovesOnGoesOnAtOnceAndNoMoreThanOnceASecond) {
    app.pass(1s);
    // Both failures follow some progress, yet no time passes between them. The first is resumed at
    // once; the second has to wait for the next second. Neither shows a message.
    for (const bool isFirst : {true, false}) {
        running().progressed(0.1, 1 << 20);
        running().failed(false);
        EXPECT_EQ(app.settle().toast(), QString());
        EXPECT_EQ(host->running.isEmpty(), !isFirst);
    }
    app.pass(1s);
    EXPECT_EQ(host->taken(), "resume C1, resume C1");
}

TEST_F(Queue, TriesEachLessonInItsTurnUntilItIsThere) {
    running().failed(false);
    app.pass(10s);
    // After the first 10 seconds the pause doubles to 20 and 40 and then stays at 60. It belongs
    // to the queue and not to one lesson, for a different lesson has its turn after each wait.
    for (const auto pause : {20s, 40s, 60s, 60s}) {
        running().failed(false);
        EXPECT_EQ(statuses(), "0, 0, 0");
        app.pass(pause / 2);
        EXPECT_TRUE(host->running.isEmpty()) << "hosts are asked ever less often in vain";
        app.pass(pause / 2);
    }
    EXPECT_EQ(host->taken(), "start C2, start C3, resume C1, resume C2, resume C3");
    running().finished();
    // After the last lesson the turn goes back to the first.
    EXPECT_EQ(statuses(), "2, 0, 4");
}

TEST_F(Queue, ATapCountsThoughALessonChangesItsStateMeanwhile) {
    const auto* row = app.find("函数");
    const auto at = row->convertTo(nullptr, row->bounds().center());
    // The failure falls between finger down and finger up. The point is worked out beforehand, so
    // the row is not needed once the list may have changed.
    ui::Window::shared().touchBegan(at);
    running().failed(false);
    app.settle();
    ui::Window::shared().touchEnded(at);
    EXPECT_EQ(statuses(), "0, 3, 0");
}

TEST_F(Queue, HerOwnTriesMakeNoPauseLonger) {
    // Four failures in a row would otherwise lead to a pause of 60 seconds. Starting by hand
    // begins the count anew, so the last one waits only 10.
    for (int tries = 0; tries < 3; ++tries) {
        running().failed(false);
        app.tap("全部暂停").tap("全部开始");
    }
    running().failed(false);
    app.pass(10s);
    EXPECT_FALSE(host->running.isEmpty());
}

TEST_F(Queue, WaitsForWifiAndUsesCellularDataOnlyWhenAllowed) {
    setNetwork(Reach::None);
    running().failed(false);
    EXPECT_EQ(statuses(), "0, 0, 0");
    // Wifi starts the queue at once, without the ten seconds that follow another failure.
    setNetwork(Reach::Wifi);
    EXPECT_EQ(host->taken(), "resume C1");

    setNetwork(Reach::Cellular);
    EXPECT_EQ(app.toast(), "检测到已切换至3G/4G网络，下载均已暂停");
    app.tap("全部开始").tap("取消");
    EXPECT_EQ(statuses(), "3, 3, 3");
    // Once she has agreed for one lesson, starting all of them asks no further question.
    app.tap("函数").tap("确定").tap("全部开始");
    EXPECT_EQ(statuses(), "0, 2, 0");

    // On the way through cellular the downloads are paused once more, so wifi does not start them
    // again as it did when it followed directly on no network.
    setNetwork(Reach::None);
    setNetwork(Reach::Cellular);
    setNetwork(Reach::Wifi);
    EXPECT_EQ(host->taken(), "start C2");
    EXPECT_TRUE(host->running.isEmpty());
}

TEST_F(Queue, AGuestHasNoLessonsAndWatchesNoneForTheStudentBefore) {
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    EXPECT_EQ(statuses(), "");
    EXPECT_TRUE(host->running.isEmpty());
    // Set while nobody is signed in, so it must not turn up in the student's own records below.
    store.setWatchState("v1", WatchState::ToTheEnd);
    EXPECT_FALSE(store.addItem({.videoId = "C5"}));

    app.pass(1s).type("密码", "123456").tap("登录");
    EXPECT_EQ(app.pass(1s).screen()->title(), "正在缓存");
    EXPECT_EQ(statuses(), "2, 0, 0");
    EXPECT_EQ(store.watchState("v1"), WatchState::NotWatched);
}

TEST_F(Queue, KeepsALessonThatWasWholeBeforeItsRecordSaidSo) {
    // A file under the final name counts as a whole lesson whatever its record says, because an
    // unfinished one has the ending .part.
    platform::replaceFile(*store.lessonPath("C1"), "whole");
    app.restart();
    EXPECT_EQ(statuses(), "4, 2, 0");
    EXPECT_EQ(hands::joined(files()), "C1.pcm");
}

TEST_F(Queue, ALessonIsKeptOnceAndACourseGoesAsAWhole) {
    store.addDownloadItem({.videoId = "C1", .name = "again"});
    EXPECT_EQ(app.settle().toast(), "已保存的数据");
    EXPECT_EQ(store.item("C1")->name, "数列");
    store.addDownloadItem({.videoId = "D1", .courseID = "8"});
    // Takes all three lessons of course 7, the running one included, and leaves D1 of course 8.
    store.removeItemsBySID("7");
    EXPECT_TRUE(host->running.isEmpty());
    // With addTime 1 this lesson is listed after D1 and still gets the first turn.
    store.addDownloadItem({.videoId = "C1", .addTime = 1});
    VideoDownload::shared().startDownloadNextItem();
    EXPECT_EQ(host->taken(), "start C1");
    EXPECT_EQ(statuses(), "0, 2");
}

TEST_F(Queue, OutlivesTooManyOpenFiles) {
    app.settle(); // the records are on disk
    store = {};   // as at a start
    {
        // While no file can be opened the records cannot be read. The block gives the files back
        // before the next step.
        const NoFreeFiles none;
        store.getAllDownloadingItems();
    }
    // After a failed read nothing may be added, or a list with this lesson alone could replace the
    // records on disk.
    EXPECT_FALSE(store.addItem({.videoId = "C5"}));
    app.settle().restart();
    EXPECT_EQ(statuses(), "2, 0, 0");
}

TEST_F(Queue, GoesOnOnceItsRecordsCanBeRead) {
    running().finished();
    platform::replaceFile(*store.lessonPath("C1"), "whole");
    app.settle(); // the records are on disk
    const auto records =
        platform::documentsFolder() + "/subject_1001/" + platform::pathComponent("SubjectDB");
    // A folder under the name of the records makes reading them fail, while the real ones are kept
    // beside it under a name ending in ~.
    ASSERT_TRUE(QFile::rename(records, records + "~") && QDir().mkdir(records));
    app.restart();
    host->taken();
    EXPECT_EQ(choose({"1"}).toast(), "下载记录读取失败，请稍后重试");
    EXPECT_EQ(host->taken(), "");

    ASSERT_TRUE(QDir().rmdir(records) && QFile::rename(records + "~", records));
    // The queue reads its records again by itself within ten seconds. It then finds C1 whole and
    // goes on with C2.
    app.pass(10s);
    EXPECT_EQ(host->taken(), "start C2");
    EXPECT_EQ(statuses(), "4, 2, 0");
    EXPECT_EQ(hands::joined(files()), "C1.pcm");
}

TEST_F(Queue, BelongsToItsStudentAndOutlivesTheProcess) {
    app.tap("函数");
    auto& user = UserDataCenter::defaultCenter();
    // Put into a path as it stands, the second name would lead back to the folder of 1001. It must
    // show an empty list like any other student.
    for (const auto* other : {"1002", "../1001"}) {
        user.uid = other;
        AppDelegate::shared().startVideoDownload();
        EXPECT_EQ(statuses(), "");
        EXPECT_TRUE(host->running.isEmpty());
    }
    user.uid = "1001";
    AppDelegate::shared().startVideoDownload();
    running().finished();
    app.restart();
    EXPECT_EQ(statuses(), "4, 3, 2");
    // Neither a change of student nor a restart keeps a loader, so C1 and C3 begin with start and
    // not with resume. C2 is left out because it was paused.
    EXPECT_EQ(host->taken(), "start C1, start C3, start C3");
}

} // namespace
