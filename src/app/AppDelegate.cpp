/*
 * Carries the application from its launch to the tabs, then keeps the right student's screens
 * open. The launch animation leads to the splash, or straight on when there are launch options,
 * and then to showMain, which shows the introduction if it is still due and ends in
 * addUserLoginStateObserver. That gate can be called again later: it lays the sign-in page or the
 * exam target over the tabs, or takes them away and lets the student go on. `owner_` and `isAway_`
 * last from one call to the next and tell a returning student from another one.
 */
#include "app/AppDelegate.h"

#include <algorithm>
#include <cassert>

#include "api/client/Outbox.h"
#include "api/client/UserDataCenter.h"
#include "api/misc/LXPushHitsCommand.h"
#include "app/LXLaunchAnimationManager.h"
#include "app/LXSplashManager.h"
#include "app/LaunchView.h"
#include "app/Links.h"
#include "app/Stage.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/AppRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/partners/Partners.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"

static AppDelegate* running = nullptr;

static QString uidOr(const QString& nobody) {
    const auto uid = UserDataCenter::defaultCenter().signedInUid();
    return platform::isBlank(uid) ? nobody : uid;
}

/// One of the pages on which a student signs in.
static bool isWayIn(const ui::ScreenRef& page) {
    const auto* screen = page.get();
    return screens::is<routes::SignIn>(screen) || screens::is<routes::Register>(screen) ||
           screens::is<routes::ResetPassword>(screen) || screens::is<routes::BindAccount>(screen);
}

/// The stack that lies over the screen and begins with the route's page, or null.
template <class Route>
static ui::NavigationStack* presentedOver(const ui::Screen& screen) {
    // The cast also gives null when nothing is presented, so null stands for an empty place,
    // another kind of screen or a stack with a different first page.
    auto* stack = dynamic_cast<ui::NavigationStack*>(screen.presented());
    return stack && screens::is<Route>(stack->root()) ? stack : nullptr;
}

/// Shows the route's page in place of whatever lies over the screen, which would hide it.
template <class Route>
static void presentAlone(ui::Screen& over) {
    if (over.presented()) over.dismiss(false);
    over.present(std::make_shared<ui::NavigationStack>(screens::make(Route{})));
}

AppDelegate::AppDelegate() {
    running = this;
    HostApplication::setCurrent(this);
}

AppDelegate::~AppDelegate() {
    endLife();
    HostApplication::setCurrent(nullptr);
    running = nullptr;
}

AppDelegate& AppDelegate::shared() {
    assert(running);
    return *running;
}

void AppDelegate::didFinishLaunching(const QVariantMap& options) {
    setupAll();
    observeLifecycle();
    launchOptions = options;
    launchAnimation_ = std::make_unique<LXLaunchAnimationManager>();
    launchAnimation_->start([this] { enterAppAfterLaunchAnimation(); });
}

void AppDelegate::enterAppAfterLaunchAnimation() {
    if (!launchOptions.isEmpty()) return enterAppAfterSplash({});
    splash_ = std::make_unique<LXSplashManager>();
    splash_->start([this](const QString& link) { enterAppAfterSplash(link); });
}

void AppDelegate::enterAppAfterSplash(const QString& link) {
    showMain(0);
    // This may run inside a callback of one of the two managers, so they are destroyed later and
    // not under their own feet.
    platform::later(this, [this] {
        launchAnimation_.reset();
        splash_.reset();
    });
    if (launchOptions.contains("aps")) dealLaunchWithRemoteNotification();
    if (!platform::isBlank(link)) openLink(link, studyMainVC.get());
}

void AppDelegate::showMain(int tab) {
    if (tabBarController) {
        ui::Window::shared().setRoot(tabBarController);
        return tabBarController->select(tab);
    }
    openTabs();
    // True once the introduction has been shown, whatever the name suggests. Either way the
    // sign-in gate comes last, here or when the introduction finishes.
    if (platform::UserDefaults::boolValue("firstLaunch")) {
        addUserLoginStateObserver();
    } else {
        initIntroduction();
    }
}

/// Makes new tabs. Whatever was open goes with the old ones: what lies over them, and all that
/// their screens hold.
void AppDelegate::openTabs() {
    const auto stack = [](auto root, const char* icon, const char* title) {
        return std::make_shared<LXCustomNavigationController>(root, icon, title);
    };
    studyMainVC = screens::make(routes::StudyHome{});
    tabBarController = std::make_shared<LXTabbarController>();
    tabBarController->setViewControllers(
        {stack(studyMainVC, "study", "课程"),
         stack(screens::make(routes::PracticeHome{}), "exercise", "练习"),
         stack(screens::make(routes::Discover{}), "discovery", "发现"),
         stack(screens::make(routes::MyZone{}), "mine", "我的")});
    // The delegate holds this screen apart from the tabs, so it wouldn't go with the old ones by
    // itself.
    payViewController.reset();
    // Noted here so that letIn, when it runs next for the same student, finds her as the owner and
    // keeps these tabs.
    owner_ = UserDataCenter::defaultCenter().uid;
    ui::Window::shared().setRoot(tabBarController);
}

void AppDelegate::closeTabs() {
    // The window lets go of the tabs before the members do. Afterwards visibleScreen gives null
    // and the gate does nothing, until showMain opens new tabs.
    ui::Window::shared().setRoot({});
    studyMainVC.reset();
    tabBarController.reset();
}

LXViewController* AppDelegate::visibleScreen() const {
    if (!tabBarController) return nullptr;
    auto* selected = tabBarController->selectedScreen();
    if (const auto* stack = dynamic_cast<ui::NavigationStack*>(selected))
        return dynamic_cast<LXViewController*>(stack->top());
    return dynamic_cast<LXViewController*>(selected);
}

void AppDelegate::initIntroduction() {
    auto& window = ui::Window::shared();
    std::vector<ui::View*> pages;
    for (int page = 0; page < launchView::pages; ++page) {
        auto* view = new launchView({{0, 0}, window.size()}, page);
        if (view->button) view->button->onTap = [this] { finishClick(); };
        pages.push_back(view);
    }
    intro_ = new ui::IntroductionView({{0, 0}, window.size()}, pages);
    intro_->onFinish = [this] {
        // Cleared before the gate is called, which returns at once as long as `intro_` is set.
        intro_ = nullptr;
        addUserLoginStateObserver();
    };
    // Set when the introduction appears and not when it ends, so one that is broken off doesn't
    // come again.
    platform::UserDefaults::set("firstLaunch", true);
    intro_->showIn(window.layer(ui::Window::Layer::Overlay), 0.3);
}

void AppDelegate::finishClick() {
    // Pages count from zero: of three pages, only the one with number 2 lets the button close the
    // introduction.
    if (intro_ && intro_->currentPage() + 1 == intro_->pages()) intro_->hide(0.4);
}

void AppDelegate::addUserLoginStateObserver() {
    if (!tabBarController || intro_) return; // the start ends with this call
    const auto& user = UserDataCenter::defaultCenter();
    if (!user.isLogined()) {
        openSignIn();
        // Only the first call after a sign-in has ended goes on from here. Repeated calls find
        // `isAway_` set and neither interrupt the stage nor signal the downloads again.
        if (std::exchange(isAway_, true)) return;
        Stage::shared().interrupt();
        return startVideoDownload(); // a guest has none
    }
    // Must come before the tabs are used below, since it replaces them when another student signs
    // in.
    letIn(user.uid);
    // An unset `isdone` counts as not done. `isAway_` stays as it is on this way out, so an
    // interrupted stage resumes only when a later call finds the target done.
    if (user.isdone.value_or(0) == 0) return openExamTarget();
    tabBarController->dismiss(false);
    startVideoDownload();
    if (std::exchange(isAway_, false)) Stage::shared().resume();
}

/// Shows the sign-in page, also over the exam target, of which the student may have entered a part.
/// Pages that she has opened there as a guest move to the tabs behind it.
void AppDelegate::openSignIn() {
    auto* target = presentedOver<routes::CompleteInfo>(*tabBarController);
    ui::Screen& below = target ? *target : static_cast<ui::Screen&>(*tabBarController);
    auto* signIn = presentedOver<routes::SignIn>(below);
    if (!signIn) return presentAlone<routes::SignIn>(below);
    // A copy, so `guests` stays valid while the stack is popped. With sign-in, registration, A and
    // B on the stack, A and B move to the selected tab and sign-in remains. If all pages are ways
    // in, nothing changes.
    const auto pages = signIn->screens();
    const auto guests = std::ranges::find_if_not(pages, isWayIn);
    if (guests == pages.end()) return;
    signIn->popToRoot(false);
    auto* stack = visibleScreen()->navigation();
    auto screens = stack->screens();
    screens.insert(screens.end(), guests, pages.end());
    stack->setScreens(std::move(screens));
    Stage::shared().enter({}); // what sounded on those pages falls silent
}

void AppDelegate::openExamTarget() {
    auto* target = presentedOver<routes::CompleteInfo>(*tabBarController);
    if (!target) return presentAlone<routes::CompleteInfo>(*tabBarController);
    if (target->presented()) target->dismiss(false);
}

/// A student who comes back goes on where she was; another one finds nothing of hers.
void AppDelegate::letIn(const QString& uid) {
    const auto owner = std::exchange(owner_, uid);
    // A blank owner means that only a guest was here, and the student keeps the tabs with the
    // pages opened so far. For a different student `isAway_` is cleared as well, so that the gate
    // doesn't resume what was interrupted for the one before.
    if (!platform::isBlank(owner) && owner != uid) {
        openTabs();
        isAway_ = false;
        startVideoDownload(); // of her own lessons
    }
    startPostIAPData();
    Outbox::ofStudent().sendAll();
}

void AppDelegate::showUpdateView() {
    ui::show(this, ui::Alert{.title = "",
                             .message = "应用版本过低，请升级",
                             .buttons = {"确认"},
                             .tag = 10006,
                             .onButton = [](int) {
                                 platform::openOutside(platform::setting("storePage"));
                             }});
}

void AppDelegate::tell(const QString& words) { ui::toast(words); }

void AppDelegate::observeLifecycle() {
    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.didBecomeActive.connect(this, [this] { didBecomeActive(); });
    lifecycle.didEnterBackground.connect(this, [this] { sendStopHit(); });
    lifecycle.willTerminate.connect(this, [this] { sendStopHit(); });
}

void AppDelegate::didBecomeActive() {
    auto& badge = platform::Partners::shared().push->badge;
    if (badge > 0) --badge;
    startPostIAPData();
    startTime_ = platform::Clock::unixTime();
    LXPushHitsCommand().startStartStopWithDic({.ct = "start", .uid = uidOr("")});
}

void AppDelegate::sendStopHit() {
    // Before the first activation there is no start time, and 0 seconds are sent instead of the
    // whole Unix time.
    const double active = startTime_ == 0 ? 0 : platform::Clock::unixTime() - startTime_;
    LXPushHitsCommand().startStartStopWithDic(
        {.ct = "stop", .uid = uidOr("0"), .time = platform::format("%.0f", active)});
}
