// The processor time of a replay on its screen, against mpv on the same play list: twenty seconds
// from the middle of each. Run it on a screen, with a sound card.

#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <cstdio>

#include "MpvProgram.h"
#include "RealTime.h"
#include "app/AppDelegate.h"
#include "features/Features.h"
#include "live/replay/LXVideoReplayChatViewController.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Heaps.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Window.h"

int main(int count, char** arguments) {
    platform::tuneHeaps();
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const QGuiApplication application(count, arguments);
    const local::Service service;
    platform::setSetting("liveSite", service.address());

    auto& window = ui::Window::shared();
    QProcess mpv;
    startMpv(mpv, {"--geometry=375x210",
                   "http://" + service.address() + "/replay/records/lecture/hls/record.m3u8"});
    const double reference = percentOfACore(mpv.processId());
    mpv.terminate();
    mpv.waitForFinished();

    AppDelegate delegate;
    addFeatures(delegate);
    window.show();
    window.setRoot(std::make_shared<ui::NavigationStack>(
        std::make_shared<LXVideoReplayChatViewController>(ClassEntry{"lecture", "654321"})));
    const double own = ownPercentOfACore();
    std::printf("replay %.1f %% of a core, mpv %.1f %%: %.2f times\n", own, reference,
                own / reference);
}
