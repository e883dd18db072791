// The screen of a live class, against the local service in a process of its own:
//   - processor time in the sample class, against mpv playing its picture and speech from a
//   file;
//   - from a decoded frame to the screen;
//   - the 5,000th chat row against the 50th;
//   - memory after entering and leaving 100 times, against 10 times.
// Run it on a display, with a sound server, for the first two.

#include <malloc.h>

#include <QEventLoop>
#include <QGuiApplication>
#include <QProcess>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <cstdio>
#include <ctime>

#include "api/client/UserDataCenter.h"
#include "kit/facade/OVBroadcastManager.h"
#include "live/LiveLook.h"
#include "live/chat/ChatMarkup.h"
#include "live/chat/ChatView.h"
#include "live/room/LXVideoLiveChatViewController.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/media/MoviePlayer.h"
#include "platform/view/base/Window.h"

namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr auto watchingTime = 12s;

OVBroadcastManager& manager() { return OVBroadcastManager::sharedBroadcastManager(); }
double processorMilliseconds() { return 1000.0 * double(std::clock()) / CLOCKS_PER_SEC; }

void run(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

double quantile(std::vector<double> values, double part) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[size_t(part * double(values.size() - 1))];
}

ui::View* showEmptyScreen() {
    const auto screen = std::make_shared<ui::Screen>();
    ui::Window::shared().setRoot(screen);
    return screen->view();
}

void enterClass() {
    ui::Window::shared().setRoot(
        std::make_shared<LXVideoLiveChatViewController>(ClassEntry{"1", "123456"}));
}

double percentOfOneCore() {
    run(4s);
    const double start = processorMilliseconds();
    run(watchingTime);
    return (processorMilliseconds() - start) / (10.0 * watchingTime.count());
}

/// Stands between the manager and the video panel.
struct FrameWatch : platform::Living, OVBroadcastVideoDelegate {
    void renderVideoFrame(OVBroadcastManager& from, qint64 user,
                          const OVVideoFrame& frame) override {
        arrived = steady_clock::now();
        panel->renderVideoFrame(from, user, frame);
    }
    void drawn() {
        if (!arrived) return;
        delays.push_back((steady_clock::now() - *std::exchange(arrived, {})) / 1.0ms);
    }

    OVBroadcastVideoDelegate* panel = manager().videoDelegate();
    std::optional<steady_clock::time_point> arrived;
    std::vector<double> delays;
};

void measureFrames() {
    FrameWatch watch;
    const QObject context;
    QObject::connect(ui::Window::shared().quickWindow(), &QQuickWindow::frameSwapped, &context,
                     [&] { watch.drawn(); });
    manager().setVideoDelegate(&watch);
    run(5s);
    std::printf("%zu frames to the screen: median %.1f ms, 95 %% within %.1f ms\n",
                watch.delays.size(), quantile(watch.delays, 0.5), quantile(watch.delays, 0.95));
}

QString filmOfTheTeacher() {
    const QString file = platform::cachesFolder() + "/teacher.flv";
    const QString options =
        "-v error -stream_loop -1 -f rawvideo -pix_fmt yuvj420p -s 320x240 -r 5 -i \"%1\" "
        "-f s16le -ar 16000 -i \"%2\" -t 30 -c:v libx264 -c:a libspeex \"%3\"";
    QProcess::execute("ffmpeg", QProcess::splitCommand(
                                    options.arg(TEACHER_FILM, SAMPLE_RECORDS "/voice.raw", file)));
    return file;
}

void measureWatching() {
    auto* movie = showEmptyScreen()->add<ui::MoviePlayer>(QRectF(0, 0, 375, 210));
    movie->setContentUrl(QUrl::fromLocalFile(filmOfTheTeacher()));
    movie->play();
    const double file = percentOfOneCore();

    enterClass();
    const double live = percentOfOneCore();
    std::printf("of one core: a file %.1f %%, the class %.1f %%: %.2f times\n", file, live,
                live / file);
    measureFrames();
}

void measureChat() {
    auto* list = showEmptyScreen()->add<ChatView>(QRectF(0, 210, 375, 457));
    std::vector<double> times;
    for (int row = 0; row < 5020; ++row) {
        OVChatMessage message;
        message.setRichText(
            chat::chatString(QString("第%1题【微笑】为什么不能直接代换？").arg(row)));
        const double start = processorMilliseconds();
        list->didReceivePublicMessage(manager(), message, {.userName = "李明"});
        ui::Window::shared().renderNow();
        times.push_back(processorMilliseconds() - start);
        if (row < 70 || row > 4950) run(50ms); // the list follows
    }
    const auto around = [&](int row) {
        return quantile({times.begin() + row - 20, times.begin() + row + 20}, 0.5);
    };
    std::printf("chat row 50: %.2f ms, row 5,000: %.2f ms: %.2f times\n", around(50), around(5000),
                around(5000) / around(50));
}

void measureMemory() {
    for (int visit = 1; visit <= 100; ++visit) {
        enterClass();
        run(400ms);
        showEmptyScreen();
        if (visit != 10 && visit != 100) continue;
        run(3s);
        const auto heap = mallinfo2();
        std::printf("after %d visits: %zu kB in use\n", visit,
                    (heap.uordblks + heap.hblkhd) / 1024);
    }
}

} // namespace

int main(int count, char** arguments) {
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const QGuiApplication application(count, arguments);
    QProcess service;
    service.start(LOCAL_SERVICE, {"0"});
    if (!service.waitForReadyRead()) return 1;
    platform::setSetting("liveSite", QUrl(service.readLine().trimmed()).authority());
    UserDataCenter::defaultCenter().uname = "小雨";
    manager().setLogLevel(0);
    ui::addPictures(live::pictures());
    ui::addPictures(live::emojiPictures());
    ui::Window::shared().show();

    measureWatching();
    measureMemory();
    measureChat();
    service.kill();
    service.waitForFinished();
    QTimer::singleShot(0, &application, &QCoreApplication::quit); // the kits end with the main loop
    return application.exec();
}
