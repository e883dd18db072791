// The processor time of a replay on its screen, against mpv on the same play list: twenty seconds
// from the middle of each. Run it on a screen, with a sound card.

#include <unistd.h>

#include <QFile>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <cstdio>

#include "app/AppDelegate.h"
#include "features/Features.h"
#include "live/replay/LXVideoReplayChatViewController.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Window.h"

namespace {

void wait(int seconds) {
    QEventLoop loop;
    QTimer::singleShot(seconds * 1000, &loop, &QEventLoop::quit);
    loop.exec();
}

double ticksOf(qint64 process) {
    QFile stat(QString("/proc/%1/stat").arg(process));
    if (!stat.open(QIODevice::ReadOnly)) qFatal("it has ended");
    const auto fields = stat.readAll().split(')').last().split(' ');
    return fields[12].toDouble() + fields[13].toDouble();
}

double percentOfACore(qint64 process) {
    constexpr int seconds = 20;
    wait(4);
    const double before = ticksOf(process);
    wait(seconds);
    return 100 * (ticksOf(process) - before) / double(sysconf(_SC_CLK_TCK)) / seconds;
}

} // namespace

int main(int count, char** arguments) {
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const QGuiApplication application(count, arguments);
    const local::Service service;
    platform::setSetting("liveSite", service.address());

    QProcess mpv;
    mpv.start("mpv", {"--no-config", "--geometry=375x210",
                      "http://" + service.address() + "/replay/records/lecture/hls/record.m3u8"});
    const double reference = percentOfACore(mpv.processId());
    mpv.terminate();
    mpv.waitForFinished();

    AppDelegate delegate;
    addFeatures(delegate);
    ui::Window::shared().show();
    ui::Window::shared().setRoot(std::make_shared<ui::NavigationStack>(
        std::make_shared<LXVideoReplayChatViewController>(ClassEntry{"lecture", "654321"})));
    const double own = percentOfACore(getpid());
    std::printf("replay %.1f %% of a core, mpv %.1f %%: %.2f times\n", own, reference,
                own / reference);
}
