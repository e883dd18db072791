// What a long evening of replays does: to the distance between sound and picture, to the cost of an
// annotation, and to memory. On held clocks and without a screen; each is a case of its own.

#include <gtest/gtest.h>

#include <QProcess>
#include <cstdio>
#include <random>

#include "RealTime.h"
#include "kit/replay-facade/VodPlayer.h"
#include "kit/replay-facade/documents/VodAnnoXMLParseOperation.h"
#include "live/replay/LXVideoReplayChatViewController.h"
#include "platform/core/Files.h"
#include "platform/core/Heaps.h"
#include "platform/core/Text.h"
#include "support/App.h"
#include "support/Figures.h"
#include "support/kit/HandSound.h"
#include "support/kit/KitClock.h"

namespace {

[[maybe_unused]] const bool asInTheApplication = (platform::tuneHeaps(), true);

/// Twelve minutes that flash and beep at the start of each second.
void makeFlashingRecord(const QString& id) {
    const QString folder = VodDownLoader::vodDownloadPath(id).value();
    const QString command =
        "-nostdin -v error -f lavfi -i color=black:32x32:rate=25,negate=enable=lt(mod(n\\,25)\\,5) "
        "-f lavfi -i aevalsrc=sin(4000*t)*lt(mod(t\\,1)\\,0.2):s=32000 -t 720 -c:v libx264 "
        "-profile:v baseline -preset ultrafast -g 25 -c:a aac -aac_coder fast";
    ASSERT_EQ(QProcess::execute("ffmpeg", command.split(' ') << folder + "/media.flv"), 0);
    platform::replaceFile(folder + "/record.xml",
                          R"(<conf duration="720" flv="media.flv" audiocodec="10"></conf>)");
}

TEST(Watching, SoundAgainstPictureAfterTenMinutes) {
    HandSound sound;
    platform::Clock::hold(QDateTime::currentDateTime());
    KitClock::hold();
    makeFlashingRecord("flashes");
    const ui::Owned<> screen(new ui::View);
    VodPlayer player(screen.get(), {0, 0, 2, 2}, {}, {.strDownloadID = "flashes"}, {});
    player.OfflinePlay(false);

    std::mt19937 random(1);
    int flashAt = 0, beepAt = 0, earliest = 1000, latest = -1000;
    bool wasBright = false, wasLoud = false;
    for (int now = 10; now <= 620'000; now += 10) {
        const bool disturbs = now <= 600'000;
        if (disturbs && now % 30'000 == 10'000) player.seekTo(int(random() % 600'000));
        if (disturbs && now % 30'000 == 20'000) player.pause();
        if (disturbs && now % 30'000 == 23'000) player.resume();
        KitClock::jump(10ms);
        platform::Clock::advance(10ms);
        if (!disturbs) KitClock::settle(); // the decoder keeps up, as it does in real time

        // The card's clock is slow by one part in 1,600.
        const auto heard = sound.hear(soundRate / 100 - (now % 100 == 0));
        const bool loud = std::ranges::max(heard) > 8000;
        const bool bright = qGray(player.mVideoView->snapshot(1).pixel(0, 0)) > 128;
        if (!std::exchange(wasLoud, loud) && loud && now > beepAt + 500) beepAt = now;
        if (!std::exchange(wasBright, bright) && bright) flashAt = now;
        if (now < 602'000 || now != flashAt + 400) continue;
        earliest = std::min(earliest, beepAt - flashAt);
        latest = std::max(latest, beepAt - flashAt);
    }
    std::printf("sound is %d to %d ms behind the picture\n", earliest, latest);
}

TEST(Watching, TwoThousandthAnnotationAgainstTheTwentieth) {
    auto& window = ui::Window::shared();
    window.show();
    auto* view = window.rootView()->add<OVVodDocSwfView>(QRectF(0, 0, 375, 210));
    view->drawPage({}, 960, 720, {});
    std::vector<double> times;
    for (int id = 1; id <= 2010; ++id) {
        const QString xml =
            platform::format(R"(<module><command type="2" id="%d" color="#e53935,1" linesize="4">)"
                             "<p>%d,%d</p><p>400,300</p><p>500,380</p></command></module>",
                             id, id * 37 % 960, id * 53 % 720);
        const double start = processorMilliseconds();
        view->vodDrawAnnos(VodAnnoXMLParseOperation(xml.toUtf8()).main());
        window.renderNow();
        times.push_back(processorMilliseconds() - start);
    }
    const auto around = [&](int number) {
        return median({times.begin() + number - 10, times.begin() + number + 10});
    };
    std::printf("the 20th %.2f ms, the 2,000th %.2f ms\n", around(20), around(2000));
    view->destroy();
}

TEST(Watching, MemoryAfterAHundredReplays) {
    HandSound sound;
    App app({.signedIn = true});
    for (int round = 1; round <= 100; ++round) {
        app.screen()->pushView(std::make_shared<LXVideoReplayChatViewController>(
            ClassEntry{QString::number(round), "654321"}));
        app.pass(1s);
        ui::Window::shared().renderNow();
        app.screen()->popView();
        app.pass(1s).service().forgetRequests();
        if (round == 10 || round == 100) printMemory(round);
    }
}

} // namespace
