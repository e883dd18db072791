// The lesson player beside the mpv program, on the sample lesson of the local service and at the
// same size: the time to the first picture, from a seek to its picture, and the processor time for
// a played second. Needs a screen; arguments go to mpv.

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QLocalSocket>
#include <QProcess>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QTimer>
#include <cstdio>
#include <ctime>

#include "api/lessons/LXVideoTryListCommand.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/kits/LocalPartners.h"
#include "platform/view/base/Window.h"
#include "player/LXCCPlayerView.h"
#include "player/PlayerArtwork.h"

namespace {

constexpr int rounds = 7;
constexpr int playedSeconds = 8;

/// Milliseconds, until the condition holds.
double until(const std::function<bool()>& condition) {
    QElapsedTimer time;
    time.start();
    QTimer beat;
    beat.start(20);
    while (!condition()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return double(time.nsecsElapsed()) / 1e6;
}

void wait(int milliseconds) {
    until([end = QDeadlineTimer(milliseconds)] { return end.hasExpired(); });
}

double median(const std::function<double(int round)>& measure) {
    std::vector<double> times;
    for (int round = 0; round < rounds; ++round) {
        times.push_back(measure(round));
        wait(300);
    }
    std::ranges::sort(times);
    return times[rounds / 2];
}

double seekTarget(int round) { return 41 - 6 * round; } // halfway between two key frames

double costOfASecond(qint64 process) {
    const auto used = [process] {
        clockid_t clock{};
        timespec time{};
        clock_getcpuclockid(pid_t(process), &clock);
        clock_gettime(clock, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    const double before = used();
    wait(playedSeconds * 1000);
    return (used() - before) / playedSeconds;
}

struct Figures {
    double firstPicture = 0;
    double seek = 0;
    double second = 0;
};

Figures measurePlayer(const QSize& size) {
    auto& window = ui::Window::shared();
    const auto screen = std::make_shared<ui::Screen>();
    window.show();
    window.setRoot(screen);
    auto* player = screen->view()->add<LXCCPlayerView>(screen.get(), QRectF({0, 20}, size));
    auto* controls = static_cast<LXPlayerControlView*>(player->subviews().back());
    const auto& movie = player->movie();

    // Counted once the frame that shows it is out.
    const auto untilShown = [&](const std::function<bool()>& isThere) {
        const double there = until(isThere);
        bool isOut = false;
        const QObject listener;
        QObject::connect(window.quickWindow(), &QQuickWindow::frameSwapped, &listener,
                         [&] { isOut = true; });
        return there + until([&] { return isOut; });
    };
    const auto isPlayable = [&] {
        return movie.loadState() == ui::MoviePlayer::LoadState::Playable;
    };

    LXVideoTryData lesson;
    lesson.ccid = "C1";
    Figures figures;
    figures.firstPicture = median([&](int) {
        player->startPlayItem(lesson, true);
        return untilShown([&] { return !movie.pictureSize().isEmpty(); });
    });
    figures.seek = median([&](int round) {
        controls->playerEvent(LXPlayerControlView::Event::SliderDone,
                              seekTarget(round) / movie.duration());
        const double target = movie.currentPlaybackTime();
        const double begun =
            until([&] { return !isPlayable() || movie.currentPlaybackTime() != target; });
        return begun + untilShown(isPlayable);
    });
    figures.second = costOfASecond(QCoreApplication::applicationPid());
    window.setRoot(nullptr);
    return figures;
}

/// It is running and has its window before the clock starts, as the application has.
Figures measureMpv(const QSize& size, const QString& url, const QString& folder) {
    QProcess mpv;
    mpv.start("mpv", QStringList{"--no-config", "--idle", "--force-window", "--hr-seek=yes",
                                 "--ytdl=no", "--input-ipc-server=" + folder + "/mpv",
                                 QString("--geometry=%1x%2").arg(size.width()).arg(size.height())} +
                         QCoreApplication::arguments().mid(1));
    QLocalSocket socket;
    while (socket.state() != QLocalSocket::ConnectedState) {
        wait(1000);
        if (mpv.state() == QProcess::NotRunning) qFatal("mpv doesn't run");
        socket.connectToServer(folder + "/mpv");
    }
    const auto untilPicture = [&](const QString& command) {
        socket.readAll();
        socket.write(command.toUtf8() + "\n");
        return until([&] { return socket.peek(1 << 16).contains("playback-restart"); });
    };
    Figures figures;
    figures.firstPicture = median([&](int) { return untilPicture("loadfile " + url); });
    figures.seek = median([&](int round) {
        return untilPicture(QString("no-osd seek %1 absolute").arg(seekTarget(round)));
    });
    figures.second = costOfASecond(mpv.processId());
    mpv.terminate();
    mpv.waitForFinished();
    return figures;
}

} // namespace

int main(int count, char** arguments) {
    QGuiApplication application(count, arguments);
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const local::Service service;
    platform::setSetting("partners", "http://" + service.address());
    platform::setSetting("loghits", service.address());
    platform::Partners::shared() = platform::localPartners();
    ui::addPictures(playerPictures());

    const QSize size(375, 210);
    const auto ours = measurePlayer(size);
    const auto theirs =
        measureMpv(size * ui::Window::shared().pixelsPerPoint(),
                   "http://" + service.address() + "/partner/lesson/files/movie.mp4", home.path());
    for (const auto& [what, figure] : {std::pair{"first picture", &Figures::firstPicture},
                                       {"seek", &Figures::seek},
                                       {"a played second", &Figures::second}}) {
        std::printf("%-16s %6.1f ms, mpv %6.1f ms: %.2f times\n", what, ours.*figure,
                    theirs.*figure, ours.*figure / theirs.*figure);
    }
}
