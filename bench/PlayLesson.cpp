// The lesson player beside the mpv program, on the sample lesson of the local service and at the
// same size: the time to the first picture, from a seek to its picture, and the processor time for
// a played second. They take turns, and each figure is a median. Then the memory that this program
// has after twenty lessons, and once it has rested. Needs a screen; arguments go to mpv.

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QLocalSocket>
#include <QProcess>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <cstdio>

#include "api/lessons/LXVideoTryListCommand.h"
#include "bench/MpvProgram.h"
#include "bench/RealTime.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Heaps.h"
#include "platform/core/Settings.h"
#include "platform/partners/LocalPartners.h"
#include "platform/view/base/Window.h"
#include "player/LXCCPlayerView.h"
#include "player/PlayerArtwork.h"
#include "support/Figures.h"
#include "support/WaitFor.h"

namespace {

using namespace std::chrono_literals;

constexpr int rounds = 9;
constexpr QSize shownSize(375, 210);

double milliseconds(const QElapsedTimer& time) { return double(time.nsecsElapsed()) / 1e6; }

/// Times end when the frame that shows the picture is out.
class Ours {
public:
    Ours() {
        window_.show();
        window_.setRoot(screen_);
        run(500ms);
    }
    ~Ours() { window_.setRoot(nullptr); }

    /// With the player's view made at the tap, as for a trial lesson, unless there is one.
    double start() {
        QElapsedTimer time;
        time.start();
        if (!player_) open();
        LXVideoTryData lesson;
        lesson.ccid = "C1";
        player_->startPlayItem(lesson, true);
        untilShown([this] { return isPlayable() && !movie().pictureSize().isEmpty(); });
        return milliseconds(time);
    }
    double seek(double seconds) {
        QElapsedTimer time;
        time.start();
        static_cast<LXPlayerControlView*>(player_->subviews().back())
            ->playerEvent(LXPlayerControlView::Event::SliderDone, seconds / movie().duration());
        const double target = movie().currentPlaybackTime();
        waitFor([&] { return !isPlayable() || movie().currentPlaybackTime() != target; });
        untilShown([this] { return isPlayable(); });
        return milliseconds(time);
    }
    void stop() { std::exchange(player_, nullptr)->removeFromSuperview(); }
    void open() {
        player_ = screen_->view()->add<LXCCPlayerView>(screen_.get(), QRectF({0, 20}, shownSize));
    }
    static qint64 process() { return QCoreApplication::applicationPid(); }

private:
    const ui::MoviePlayer& movie() const { return player_->movie(); }
    bool isPlayable() const { return movie().loadState() == ui::MoviePlayer::LoadState::Playable; }
    void untilShown(const std::function<bool()>& isThere) {
        bool isDrawn = false;
        bool isOut = false;
        const QObject listener;
        const platform::Living owner;
        window_.willDraw.connect(&owner, [&] { isDrawn = isThere(); });
        QObject::connect(window_.quickWindow(), &QQuickWindow::frameSwapped, &listener,
                         [&] { isOut = isOut || isDrawn; });
        waitFor([&] { return isOut; });
    }

    ui::Window& window_ = ui::Window::shared();
    const ui::ScreenRef screen_ = std::make_shared<ui::Screen>();
    LXCCPlayerView* player_ = nullptr;
};

/// It is running and has its window before the clock starts, as the application has. Times end
/// when it says that the picture is shown.
class Reference {
public:
    Reference(const QString& url, const QString& socket) : url_(url) {
        const auto size = shownSize * ui::Window::shared().pixelsPerPoint();
        startMpv(
            mpv_,
            QStringList{"--idle", "--force-window", "--hr-seek=yes", "--input-ipc-server=" + socket,
                        QString("--geometry=%1x%2-0+0").arg(size.width()).arg(size.height())} +
                QCoreApplication::arguments().mid(1));
        while (socket_.state() != QLocalSocket::ConnectedState) {
            run(1000ms);
            if (mpv_.state() == QProcess::NotRunning) qFatal("mpv has ended");
            socket_.connectToServer(socket);
        }
    }
    ~Reference() {
        mpv_.terminate();
        mpv_.waitForFinished();
    }

    double start() { return send("loadfile " + url_, "playback-restart"); }
    double seek(double seconds) {
        return send(QString("no-osd seek %1 absolute").arg(seconds), "playback-restart");
    }
    void stop() { send("stop", "end-file"); }
    void open() {}
    qint64 process() const { return mpv_.processId(); }
    QString property(const QString& name) {
        send(R"({"command": ["get_property", ")" + name + "\"]}", "request_id");
        return QJsonDocument::fromJson(socket_.readLine())["data"].toString("none");
    }

private:
    double send(const QString& command, const char* answer) {
        QElapsedTimer time;
        time.start();
        socket_.readAll();
        socket_.write(command.toUtf8() + "\n");
        socket_.flush();
        waitFor([&] { return socket_.peek(1 << 16).contains(answer); });
        return milliseconds(time);
    }

    const QString url_;
    QProcess mpv_;
    QLocalSocket socket_;
};

enum Figure { FirstPicture, NextLesson, Seek, Second, FigureCount };
using Figures = std::array<std::vector<double>, FigureCount>;

/// A visit to the study screen.
void measure(auto& player, Figures& figures, int round) {
    const auto note = [&](Figure figure, double value) {
        figures[figure].push_back(value);
        run(300ms + 5ms * round); // not always at the same point between two frames
    };
    player.open();
    run(300ms);
    note(FirstPicture, player.start());
    note(NextLesson, player.start());
    note(Seek, player.seek(49 - 4 * round)); // halfway between two key frames
    note(Seek, player.seek(3 + 4 * round));
    note(Second, costOfASecond(player.process(), 3s));
    player.stop();
    run(300ms);
}

} // namespace

int main(int count, char** arguments) {
    platform::tuneHeaps();
    QGuiApplication application(count, arguments);
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const local::Service service;
    platform::setSetting("partners", "http://" + service.address());
    platform::setSetting("loghits", service.address());
    platform::Partners::shared() = platform::localPartners();
    ui::addPictures(playerPictures());

    Ours ours;
    Reference mpv("http://" + service.address() + "/partner/lesson/files/movie.mp4",
                  home.filePath("mpv"));
    std::printf("the run's first tap, with libmpv still to load: %.1f ms\n", ours.start());
    ours.stop();
    mpv.start();
    run(300ms);
    std::printf("mpv shows with %s and sounds with %s\n", qPrintable(mpv.property("current-vo")),
                qPrintable(mpv.property("current-ao")));
    mpv.stop();

    Figures own;
    Figures theirs;
    for (int round = 0; round < rounds; ++round) {
        measure(ours, own, round);
        measure(mpv, theirs, round);
    }
    for (const auto& [what, figure] : {std::pair{"first picture", FirstPicture},
                                       {"the next lesson", NextLesson},
                                       {"seek", Seek},
                                       {"a played second", Second}}) {
        std::printf("%-16s %6.1f ms, mpv %6.1f ms: %.2f times\n", what, median(own[figure]),
                    median(theirs[figure]), median(own[figure]) / median(theirs[figure]));
    }

    ours.open();
    for (int lesson = 0; lesson < 20; ++lesson) {
        ours.start();
        run(300ms);
    }
    printMemory(20);
    ours.stop();
    run(12s);
    printMemory(20);
}
