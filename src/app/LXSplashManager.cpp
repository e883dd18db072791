/*
 * Shows an advertisement over a blank screen and then calls the function given to start(), with a
 * link if the advertisement was tapped. Online it comes from the startup request and is stored;
 * offline the stored one is shown. Timers, taps and failures all end in enterMainLogic(). done_
 * doubles as the sign that the splash is still running, so whatever comes late checks it first.
 */
#include "app/LXSplashManager.h"

#include <utility>

#include "api/client/UserDataCenter.h"
#include "api/misc/LXPushHitsCommand.h"
#include "app/Usage.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "platform/net/Reachability.h"
#include "platform/partners/Partners.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"
#include "platform/view/controls/Button.h"

using namespace std::chrono_literals;

static constexpr int standardSeconds = 3;

static platform::DiskCache cache() { return {platform::documentsFolder(), "LXSplashManager"}; }

void LXSplashManager::start(std::function<void(const QString&)> done) {
    done_ = std::move(done);
    // The views must exist before an answer or a stored advertisement reaches showAdv().
    buildViews();
    // Runs on while the advertisement is shown, so it limits the whole splash. An answer after 2 s
    // with 5 s to show ends at 7 s; with 10 s to show it ends at 8 s, not 12.
    timeout_.once(8s, [this] { enterMainLogic(); });

    if (platform::Reachability::shared().isReachable()) {
        LXStartupCommand::defaultCommand().requestWithComplete(
            weakly(this, [this](auto* output, bool failed) { refreshAdvData(output, failed); }));
        return;
    }
    if (const auto stored = cache().read("LXSplashManager")) fillParameters(adv_, *stored);
    // Put off, so that done isn't called while start() is still running.
    if (platform::isBlank(adv_.pic)) return platform::later(this, [this] { enterMainLogic(); });
    showAdv();
}

void LXSplashManager::buildViews() {
    auto& window = ui::Window::shared();
    window.setBackgroundColor(Qt::white);
    const auto screen = std::make_shared<ui::Screen>();
    window.setRoot(screen);

    auto* background = screen->view()->add<ui::View>(QRectF({0, 0}, ui::screenSize()));
    background->setBackgroundColor(Qt::white);
    picture_ = background->add<ui::ImageView>(background->bounds());
    picture_->setContentMode(ui::ContentMode::Fill);
    picture_->setAlpha(0);
    picture_->addGesture<ui::TapGesture>([this] { advTapMethod(); });

    auto* skip = picture_->add<ui::Button>(QRectF(ui::screenWidth() - 70, 30, 60, 30));
    skip->setBackgroundImage(ui::Image::named("icon_splash_skip"));
    skip->onTap = [this] { skipButtonMethod(); };
}

void LXSplashManager::refreshAdvData(const LXStartupCommand_output* output, bool failed) {
    // The time-out may have ended the splash before the answer came; nothing is then shown or
    // stored.
    if (!done_) return;
    // Leaves the stored advertisement as it is, for the next start without a network.
    if (failed || !output->myAdvObj || platform::isBlank(output->myAdvObj->pic))
        return enterMainLogic();
    adv_ = *output->myAdvObj;
    cache().write("LXSplashManager", toDictionary(adv_));
    showAdv();
}

void LXSplashManager::showAdv() {
    picture_->setWebImage(adv_.pic);
    ui::animate(1, [this] { picture_->setAlpha(1); });
    const int seconds =
        platform::isBlank(adv_.times) ? standardSeconds : platform::intValue(adv_.times);
    display_.once(std::chrono::seconds(seconds), [this] { enterMainLogic(); });
}

void LXSplashManager::advTapMethod() {
    // The picture lies there, transparent, from the beginning; until showAdv() there is no
    // advertisement to count or open.
    if (!done_ || picture_->alpha() == 0) return;
    LXPushHitsCommand().startVideoStaticWithDic(
        {.ct = "ad", .taskid = adv_.adsid, .uid = UserDataCenter::defaultCenter().signedInUid()});
    countEvent("ad", "start", "hits");
    enterMainLogic(adv_.url);
}

void LXSplashManager::skipButtonMethod() {
    if (!done_) return;
    countEvent("ad", "start", "skip");
    enterMainLogic();
}

void LXSplashManager::enterMainLogic(const QString& link) {
    display_.stop();
    timeout_.stop();
    // Emptied before the call, so that a second end finds nothing to do. The local copy also keeps
    // the function alive while it runs.
    if (const auto done = std::exchange(done_, nullptr)) done(link);
}
