/*
 * Tests the platform's basics: clock and timers, signals, property lists and files, settings, disk
 * caches, queues and text. Timer tests hold the clock and move it by hand, so that seconds pass
 * without waiting. File tests work in a temporary home folder, and several provoke real failures
 * through resource limits, used-up descriptors or a blocked background queue. Such a hindrance has
 * to be lifted again before the test waits for background work or checks what was kept.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QSemaphore>
#include <QTemporaryDir>
#include <csignal>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Signal.h"
#include "platform/core/Text.h"
#include "support/NoFreeFiles.h"
#include "support/WaitFor.h"

using namespace platform;

namespace {

struct Owner : Living {};

class ClockTest : public testing::Test {
protected:
    // A round start time makes the seconds shown by Clock::date() equal to the time advanced.
    ClockTest() { Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0))); }
    ~ClockTest() override { Clock::release(); }
};

// In 5 s the beat falls at 2 and 4. At 3, once queues "later", which still comes at 3, and
// "after", due at 4, where the beat was due already and goes first. The timer called stopped is
// also due at 3, but once stops it before its turn.
TEST_F(ClockTest, RunsTimersAtTheirOwnMomentsAndInOrder) {
    QStringList seen;
    Owner owner;
    Timer beat, once, stopped;
    beat.every(2s, [&] { seen << "beat " + Clock::date().toString("s"); });
    once.once(3s, [&] {
        seen << "once";
        after(&owner, 1s, [&] { seen << "after"; });
        later([&] { seen << "later"; });
        stopped.stop();
    });
    stopped.once(3s, [&] { seen << "never"; });
    Clock::advance(5s);
    EXPECT_EQ(seen.join(", "), "beat 2, once, later, beat 4, after");
}

TEST_F(ClockTest, TimersMayDestroyRestartAndOutliveWhatTheyCall) {
    auto timer = std::make_unique<Timer>();
    int runs = 0;
    // The timer destroys itself, and this very callback, so nothing may be touched after the
    // reset.
    timer->every(1s, [&] {
        ++runs;
        timer.reset();
    });
    auto owner = std::make_unique<Owner>();
    // Tied to an owner that dies before the 2 s are over; if it still ran, runs would be 101.
    after(owner.get(), 2s, [&] { runs += 100; });
    owner.reset();
    Clock::advance(10s);
    EXPECT_EQ(runs, 1);

    Timer again;
    // Starts from runs at 1 and restarts itself at 2 and 3; the fourth run does not. Delays of
    // zero are all served within a single advance of 0 s.
    std::function<void()> restart = [&] {
        if (++runs < 4) again.once(0s, restart);
    };
    again.once(0s, restart);
    Clock::advance(0s);
    EXPECT_EQ(runs, 4);
}

TEST_F(ClockTest, BeatsThatWereMissedAreNotMadeUpFor) {
    int beats = 0;
    Timer timer;
    // Set back before the timer starts, so that many of its 1 s beats are overdue once the clock
    // is released; one beat comes for all of them.
    Clock::advance(-1h);
    timer.every(1s, [&] { ++beats; });
    Clock::release(); // the process slept for an hour
    Clock::hold({});
    Clock::advance(100ms);
    EXPECT_EQ(beats, 1);
}

TEST(Signal, ListenersMayComeAndGoWhileTheyAreTold) {
    Signal<int> signal;
    auto first = std::make_unique<Owner>();
    auto second = std::make_unique<Owner>();
    QStringList seen;
    // While it is being told, the first listener destroys the second and adds another. Neither is
    // called in that round, and the added one goes with its owner before the next.
    signal.connect(first.get(), [&](int value) {
        seen << QString("first %1").arg(value);
        second.reset();
        signal.connect(first.get(), [&](int) { seen << "new"; });
    });
    signal.connect(second.get(), [&](int) { seen << "second"; });
    signal(1);
    EXPECT_EQ(seen.join(", "), "first 1");
    seen.clear();
    first.reset();
    signal(2);
    EXPECT_TRUE(seen.isEmpty());
}

class FilesTest : public testing::Test {
protected:
    FilesTest() { setHomeFolder(home_.path()); }
    QTemporaryDir home_;
};

TEST_F(FilesTest, PropertyListsKeepEveryTypeAndLeaveOutWhatIsAbsent) {
    // The byte array is given its length because its first byte is zero, which would otherwise end
    // it.
    const QVariantMap list{{"text", "a < b & 中文\n"},
                           {"empty", ""},
                           {"number", 17},
                           {"real", 1.25},
                           {"yes", true},
                           {"data", QByteArray("\0\1", 2)},
                           {"date", QDateTime(QDate(2018, 3, 1), QTime(8, 0), Qt::UTC)},
                           {"list", QVariantList{1, QVariantMap{{"deep", "er"}}}}};
    auto written = list;
    written["absent"] = QVariant();
    const auto path = documentsFolder() + "/a.plist";
    ASSERT_TRUE(writePropertyList(path, written, Access::OwnerOnly));
    EXPECT_EQ(readPropertyList(path), list);
    // Half of a surrogate pair is no valid character. It must not make the rest of the list
    // unreadable, so only another entry is compared afterwards.
    written["half a character"] = QString(QChar(0xD83D));
    ASSERT_TRUE(writePropertyList(path, written, Access::OwnerOnly));
    EXPECT_EQ(readPropertyList(path).value_or(QVariantMap())["text"], list["text"]);

    struct stat status;
    ASSERT_EQ(stat(qPrintable(path), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST_F(FilesTest, DamagedPropertyListsAreNoPropertyLists) {
    const auto path = documentsFolder() + "/a.plist";
    for (const QByteArray text :
         {"", "rubbish", "<plist><dict><key>a</key><string>b</string>", "<plist><array/></plist>",
          "<plist><dict><string>no key</string></dict></plist>",
          "<plist><dict><key>a</key></dict></plist>"}) {
        ASSERT_TRUE(replaceFile(path, text));
        EXPECT_FALSE(readPropertyList(path)) << text.toStdString();
    }
    // The list is well formed and only nested too deeply; a reader that calls itself for each
    // level could run out of stack here.
    const int depth = 100000;
    EXPECT_FALSE(parsePropertyList("<plist><dict><key>a</key>" +
                                   QByteArray("<array>").repeated(depth) +
                                   QByteArray("</array>").repeated(depth) + "</dict></plist>"));
}

TEST_F(FilesTest, AFileThatCannotBeReplacedStaysAsItWas) {
    const auto folder = documentsFolder();
    ASSERT_TRUE(replaceFile(folder + "/a", "old"));
    // /dev/full is a device and not a folder, so no file can be made beneath it.
    EXPECT_FALSE(replaceFile("/dev/full/a", "new"));
    EXPECT_FALSE(replaceFile(folder, "new"));
    EXPECT_TRUE(QDir(folder).exists());

    rlimit room{};
    getrlimit(RLIMIT_FSIZE, &room);
    // Files may now grow to one byte, so the nine bytes of the new text cannot be written. The
    // hard limit stays, which allows the soft one to be raised again.
    const rlimit fullDisk{1, room.rlim_max};
    // By default this signal ends the process when a write exceeds the limit; ignored, it lets the
    // write fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    const bool replaced = replaceFile(folder + "/a", "a new one");
    setrlimit(RLIMIT_FSIZE, &room);
    EXPECT_FALSE(replaced);
    // Three bytes are the "old" from above.
    EXPECT_EQ(QFile(folder + "/a").size(), 3);
}

TEST_F(FilesTest, SmallSettingsOutliveTooManyOpenFiles) {
    ASSERT_TRUE(UserDefaults::set("old", "kept"));
    replaceFile(home_.filePath("any"), ""); // the sanitiser opens a pipe for a type's first object
    // In the first round the settings are already known; in the second the home folder is set
    // anew, so they have to be read from disk, which fails. Setting a value fails both times.
    for (const bool isKnown : {true, false}) {
        if (!isKnown) setHomeFolder(home_.path()); // as at a start
        std::optional<NoFreeFiles> none(std::in_place);
        const auto old = UserDefaults::value("old");
        const bool isSet = UserDefaults::set("new", 1);
        // Files can be opened again before the checks, so "new" is missing because it was not kept
        // and not because it could not be read.
        none.reset();
        EXPECT_EQ(old.isValid(), isKnown);
        EXPECT_FALSE(isSet);
        EXPECT_FALSE(UserDefaults::value("new").isValid());
    }
    EXPECT_TRUE(UserDefaults::set("new", 1));
    setHomeFolder(home_.path());
    // The failed read must not count as empty settings, or saving "new" would have wiped out
    // "old".
    EXPECT_EQ(UserDefaults::value("old"), "kept");
}

TEST_F(FilesTest, SmallSettingsBeginAnewWhereTheyAreDamaged) {
    replaceFile(documentsFolder() + "/Defaults.plist", "<plist><dict><key>old");
    EXPECT_TRUE(UserDefaults::set("new", 1));
    setHomeFolder(home_.path());
    EXPECT_EQ(UserDefaults::value("new"), 1);
}

TEST_F(FilesTest, ARemovedFileGivesItsRoomBackAndItsNameAtOnce) {
    const auto path = home_.filePath("film");
    replaceFile(path, "old");
    removeFile(path);
    EXPECT_FALSE(QFile::exists(path));
    // Takes the name before the background work is waited for; a removal that is finished later by
    // name would delete this new file.
    replaceFile(path, "new");
    waitForBackground();
    EXPECT_TRUE(QFile::exists(path));
    // On Linux a deleted file keeps its space while a descriptor is open, and the links here show
    // which files this process holds.
    for (const auto& open : QDir("/proc/self/fd").entryInfoList())
        EXPECT_FALSE(open.symLinkTarget().startsWith(path)) << "it keeps its room";
}

TEST_F(FilesTest, NamesFromOutsideStayInsideTheirFolder) {
    EXPECT_EQ(safeJoin("/home", "a/b.txt"), "/home/a/b.txt");
    for (const QString name : {"", "/etc/passwd", "..", "a/../../b", "../b"})
        EXPECT_FALSE(safeJoin("/home", name)) << name.toStdString();
    // A zero character would cut the path short wherever it is handed on as a C string.
    EXPECT_FALSE(safeJoin("/home", QString("a") + QChar(0)));

    EXPECT_TRUE(isPathComponent("..12.ab"));
    for (const QString name : {"", ".", "..", "a/b", "a/"})
        EXPECT_FALSE(isPathComponent(name)) << name.toStdString();
}

TEST_F(FilesTest, CachedDictionariesComeBackFromDisk) {
    const DiskCache cache(cachesFolder(), "names");
    std::optional<QVariantMap> found;
    // Kept apart from found, which would also be empty if the answer were that nothing is there.
    bool answered = false;
    cache.write("http://host/a?b", {{"a", 1}});
    cache.read("http://host/a?b", [&](auto value) {
        found = value;
        answered = true;
    });
    waitFor([&] { return answered; });
    EXPECT_EQ(found, (QVariantMap{{"a", 1}}));
    EXPECT_FALSE(cache.read("other"));
}

TEST_F(FilesTest, ACacheIsReadAsItWasLastWrittenHoweverSlowTheDisk) {
    const DiskCache cache(documentsFolder(), "lessons");
    QSemaphore disk;
    // Blocks the background work until the semaphore is released, so the value is read before the
    // blocked work goes on. A second cache object on the same folder and name must see it too.
    inBackground([&] { disk.acquire(); });
    cache.write("new", {{"a", 2}});
    EXPECT_EQ(DiskCache(documentsFolder(), "lessons").read("new"), (QVariantMap{{"a", 2}}));
    disk.release();
    waitForBackground();
}

TEST(Queues, KeepTheirOwnOrderAndDoNotWaitForEachOther) {
    QSemaphore slow;
    QString order;
    // Holds "slow" until "b" has been added on "fast". The task behind it then adds "c", so "abc"
    // shows both the order within a queue and that "fast" did not wait. Only "fast" touches the
    // string, which is read after all work is done.
    onQueue("slow", [&] { slow.acquire(); });
    onQueue("slow", [&] { onQueue("fast", [&] { order += "c"; }); });
    onQueue("fast", [&] { order += "a"; });
    onQueue("fast", [&] {
        order += "b";
        slow.release();
    });
    waitForBackground();
    EXPECT_EQ(order, "abc");
}

TEST(Text, NumbersAreReadAndWrittenAsCDoes) {
    // 1.25 is exact in binary and lies halfway, so it is rounded to the even digit, 1.2.
    EXPECT_EQ(format("%.1f|%02d|%s", 1.25, 7, "中"), "1.2|07|中");
    EXPECT_EQ(intValue("5.9"), 5);
    EXPECT_EQ(intValue(" -12abc"), -12);
    // Too large a number stops at the limit instead of wrapping around.
    EXPECT_EQ(intValue("99999999999"), INT_MAX);
    EXPECT_EQ(intValue({}), 0);
    EXPECT_EQ(doubleValue("1.5元"), 1.5);
    // Here C's own strtod would give a NaN.
    EXPECT_EQ(doubleValue("nan"), 0);
    EXPECT_TRUE(isBlank(" \n\t"));
    EXPECT_TRUE(isBlank({}));
    EXPECT_FALSE(isBlank(" a"));
    EXPECT_EQ(mimeType("1.jpg"), "image/jpeg");
}

} // namespace
