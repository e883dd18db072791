/*
 * Runs the application in-process on a held clock against a local service, and lets a test act
 * through taps and typing and read back what is visible. The constructor holds the clocks, points
 * the settings at the service, optionally signs in, shows the window and launches. Two clocks are
 * involved: the application's moves only when pass() advances it, and settle() brings the kits'
 * clock up to it, with kitsAt_ marking how far that has got. Taps are aimed by looking up a shown
 * text among the uncovered views.
 */
#include "support/App.h"

#include <gtest/gtest.h>

#include "api/account/LXLoginCommand.h"
#include "api/client/ServerConfig.h"
#include "api/client/UserDataCenter.h"
#include "features/Features.h"
#include "kit/base/thread/CThreadManager.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/CookieStore.h"
#include "platform/net/HttpClient.h"
#include "platform/partners/LocalPartners.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/Label.h"
#include "support/Seen.h"
#include "support/WaitFor.h"
#include "support/kit/KitClock.h"

using platform::Clock;

namespace {

/// Visits what shows a text and can be seen, from back to front.
template <class Visit>
void visitSeen(ui::View* root, const Visit& visit) {
    seen::visitShown(root, [&](ui::View* view) {
        view->layoutIfNeeded();
        if (view->shownText().isEmpty()) return;
        if (seen::isUncovered(*view, view->convertTo(nullptr, view->bounds()), *root)) visit(view);
    });
}

/// Whichever test meets a picture that nobody draws fails, however the name was put together.
void failOnMissingPictures() {
    // Being static, this installs the handler once per process, however many Apps are made. A
    // second installation would get this same handler back as the next one, and it would call
    // itself forever.
    static const QtMessageHandler next = qInstallMessageHandler(
        [](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            if (text.startsWith("No picture is named")) ADD_FAILURE() << text.toStdString();
            next(type, context, text);
        });
}

void useService(const QString& address) {
    const auto url = "http://" + address;
    for (const auto name :
         {"apiUrl", "backupListUrl", "partners", "mobileSite", "schoolIcons", "webSite"})
        platform::setSetting(name, url);
    platform::setSetting("loghits", address);
    platform::setSetting("liveSite", address);
}

} // namespace

App::App(const Start& start) {
    // A later App in the same process carries on from the time already reached instead of jumping
    // back.
    if (!Clock::isHeld()) Clock::hold(QDateTime(QDate(2018, 10, 8), QTime(9, 30)));
    service_ = std::make_unique<local::Service>(); // its sample dates count from the held one
    failOnMissingPictures();
    KitClock::hold();
    kitsAt_ = Clock::now();
    useService(service_->address());
    platform::Partners::shared() = platform::localPartners(); // a test may have had others
    QFile::remove(serverConfigPath());                        // the service has a new address
    setDefaultConfig();
    // False is stored for the very first start, true once the introduction is over.
    platform::UserDefaults::set("firstLaunch", start.introduced);
    if (start.signedIn) {
        LXLoginCommand().requestWithDictionary({.email = "小雨", .passwd = "123456"},
                                               [](auto*, bool) {});
        // The sign-in has to be complete before launch(), which empties UserDataCenter and reloads
        // the cookies.
        settle();
    }

    ui::Window::shared().show(start.screen);
    launch(start.push);
    // In steps: after the splash the first tab gets its answer, and then comes to rest.
    if (start.launched) pass(4s).pass(6s).pass(2s);
    // Tests count requests from here, without those of signing in and starting up.
    service_->forgetRequests();
}

App& App::launch(const QVariantMap& push) {
    // Outstanding work finishes while the old delegate still exists; only then is it replaced.
    settle();
    delegate_.reset();
    platform::CookieStore::shared().load();
    UserDataCenter::defaultCenter() = {};
    delegate_ = std::make_unique<AppDelegate>();
    addFeatures(*delegate_);
    delegate_->didFinishLaunching(push);
    return *this;
}

// Runs before the members go, so the service can still answer what is pending.
App::~App() { settle(); }

App& App::settle() {
    // Rounded down to the kits' resolution, so that they don't get ahead of the application's
    // clock. Settling again at the same moment jumps by nothing.
    KitClock::jump(std::chrono::floor<CTimeValueWrapper>(Clock::now() - kitsAt_));
    kitsAt_ = Clock::now();
    // What the kits ask of the service is answered in the main loop, and the other way round.
    do hands::settle();
    while (KitClock::settle());
    return *this;
}

App& App::until(const std::function<bool()>& condition) {
    // The clock moves only if the condition doesn't hold yet, so one that is already met costs no
    // application time.
    const auto happened = [&] { return condition() || (pass(20ms), condition()); };
    EXPECT_TRUE(happensWithin(30s, happened)) << "it never came to that";
    return *this;
}

App& App::pass(Clock::duration time) {
    settle();
    for (const auto end = Clock::now() + time; Clock::now() < end; settle()) {
        const auto left = end - Clock::now();
        const bool kitsRun = CThreadManager::IsRunning();
        // While the kits run, no step goes beyond their next one, and the loop settles after each.
        // With kit steps due at 300 ms and 700 ms, pass(1s) advances by 300, 400 and 300 ms.
        // Without them the whole rest is one step.
        Clock::advance(kitsRun ? std::min<Clock::duration>(left, KitClock::nextStep()) : left);
        if (!kitsRun) kitsAt_ = Clock::now(); // if they have started meanwhile, they aren't late
    }
    return *this;
}

App& App::tap(const QPointF& at) {
    hands::tap(at);
    return pass(1s); // transitions included
}

App& App::tap(const QString& text) {
    const auto* view = find(text);
    // The failure doesn't end the test: the tap is left out and the chain of calls goes on.
    if (!view) {
        ADD_FAILURE() << "nothing shows \"" << text.toStdString()
                      << "\", only: " << texts().join(" | ").toStdString();
        return *this;
    }
    return tap(view->convertTo(nullptr, view->bounds()).center());
}

App& App::tapAndLeave(const QString& text, const QString& path) {
    // Counted before the tap, so that an earlier request to the same path isn't taken for the new
    // one. The text must be on screen, as the view is used unchecked.
    const auto before = service_->requests(path).size();
    service_->trouble(path, {.delay = 300});
    const auto* view = find(text);
    hands::tap(view->convertTo(nullptr, view->bounds()).center());
    waitFor([&] { return service_->requests(path).size() > before; });
    screen()->popViewWithoutAnimation();
    return *this;
}

App& App::type(const QString& field, const QString& text) {
    tap(field);
    hands::type(text);
    return settle();
}

QStringList App::texts() const {
    QStringList found;
    visitSeen(ui::Window::shared().rootView(), [&](ui::View* view) { found << view->shownText(); });
    return found;
}

ui::View* App::find(const QString& text) const {
    ui::View* found = nullptr;
    visitSeen(ui::Window::shared().rootView(), [&](ui::View* view) {
        // No stop at the first match: the visit goes from back to front, so the last one kept is
        // the frontmost.
        if (view->shownText() == text) found = view;
    });
    return found;
}

QString App::toast() const { return ui::shownToast(); }

bool App::busy() const {
    auto* front = ui::Window::shared().topScreen();
    return front && ui::isBusy(front->view());
}

LXViewController* App::screen() const {
    // Null when nothing is in front or the front screen is of another kind; screenName() and
    // open() rely on it not being null.
    return dynamic_cast<LXViewController*>(ui::Window::shared().topScreen());
}

QString App::screenName() const {
    // Through the reference, typeid gives the class of the actual object, not LXViewController.
    const auto& shown = *screen();
    return seen::nameOf(typeid(shown));
}

const App& App::save(const QString& file) const {
    ui::Window::shared().renderNow(); // rows ask for their pictures when they are laid out
    // Lets the pictures just asked for arrive before the window is captured.
    hands::settle();
    ui::Window::shared().picture().save(file);
    return *this;
}
