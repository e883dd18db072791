// monkey [SEED [STEPS]]: random input over all screens while the service delays, cuts and refuses.
// Meant for build-address. The seed fixes the dice, not the moments at which answers arrive.

#include <QDeadlineTimer>
#include <QThread>

#include "api/account/LXLoginCommand.h"
#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "app/Links.h"
#include "app/routes/AccountRoutes.h"
#include "bench/monkey/Dice.h"
#include "bench/monkey/Errands.h"
#include "bench/monkey/Journal.h"
#include "bench/monkey/Sight.h"
#include "local-service/live/LiveServer.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/Reachability.h"
#include "platform/partners/Partners.h"
#include "platform/view/text/TextInput.h"
#include "support/App.h"
#include "support/kit/HandSound.h"
#include "support/kit/KitClock.h"

namespace {

using namespace errands;
using namespace sight;
using platform::Clock;
using platform::Reach;

/// Frames are drawn when the monkey asks for one: at 60 a second they would take all its time.
class NoFrames : public QObject {
    // True swallows the event, so the window does not draw by itself; step() calls renderNow()
    // instead.
    bool eventFilter(QObject*, QEvent* event) override {
        return event->type() == QEvent::UpdateRequest;
    }
};

// Works in rounds: some hundred random deeds under whatever trouble the service has, then a check
// that the app recovers once the trouble is gone. The journal hears of each deed before it is
// done, so that its last line names the one that broke something.
class Monkey {
public:
    // app_ already rolls the dice here, so dice_ must be declared before it. Three runs in four
    // start signed in, and one in three has the small screen.
    explicit Monkey(unsigned seed)
        : dice_(seed),
          app_({.signedIn = !dice_.oneIn(4),
                .introduced = !dice_.oneIn(4),
                .launched = false,
                .screen = dice_.oneIn(3) ? QSizeF(320, 568) : QSizeF(375, 667)}) {
        window().quickWindow()->installEventFilter(&noFrames_);
        // Claims success for links that would leave the app, and opens nothing.
        platform::setOpener([](const QString&) { return true; });
        app_.service().sampleClasses();
        const auto photo = platform::picturesFolder() + "/photo.png";
        window().picture(1).save(photo);
        platform::setSetting("camera", photo);
        platform::Device::current().hasCamera = true;
    }
    ~Monkey() { window().setRoot(std::make_shared<ui::Screen>()); } // before the sound goes

    void run(int steps) {
        // Looked at only between rounds, so a run goes somewhat past the number asked for.
        while (journal::steps() < steps) {
            // Counts deeds, not journal steps: one errand may log several, and one that finds no
            // tabs logs none.
            for (int left = dice_.between(50, 400); left > 0; --left) step();
            checkHealth();
        }
    }

private:
    void step() {
        struct Deed {
            int weight;
            void (Monkey::*run)();
        };
        static constexpr Deed deeds[]{
            {500, &Monkey::tapTarget},    {60, &Monkey::tapAnywhere},   {130, &Monkey::drag},
            {30, &Monkey::turnWheel},     {15, &Monkey::pressLong},     {10, &Monkey::pinch},
            {90, &Monkey::write},         {30, &Monkey::fillForm},      {25, &Monkey::pressKey},
            {25, &Monkey::goBack},        {15, &Monkey::wait},          {18, &Monkey::followLink},
            {12, &Monkey::runErrand},     {20, &Monkey::changeService}, {5, &Monkey::changeNetwork},
            {4, &Monkey::leaveAndReturn}, {2, &Monkey::receivePush}};
        int total = 0;
        for (const auto& deed : deeds) total += deed.weight;
        // Takes weights off the lot until nothing is left. With 570, minus 500 leaves 70, minus 60
        // leaves 10, and minus 130 falls below zero, so the deed is drag. The lot never exceeds
        // the total, so the walk ends within the table.
        int lot = dice_.between(1, total);
        const auto* deed = deeds;
        while ((lot -= deed->weight) > 0) ++deed;
        (this->*deed->run)();

        // The next step often comes in the middle of a transition or a request.
        if (dice_.oneIn(3)) return pass(dice_.between(0, 150) * 1ms);
        // Time passes on both sides of the waiting: first for requests to leave, then for what
        // their answers set in motion.
        pass(200ms);
        if (!isSlow_) awaitAnswers();
        pass(250ms);
        if (dice_.oneIn(8)) window().renderNow();
    }

    /// Unlike App::pass it waits for no answer.
    void pass(std::chrono::milliseconds time) {
        // App and kit have a clock each, and both must move by the same amount.
        Clock::advance(time);
        KitClock::jump(time);
        if (dice_.oneIn(4)) KitClock::settle(); // dear: it visits each of their threads
        // Capped at 500 ms of sound: a pass of 800 ms asks for 500 * 16 = 8000.
        sound_.hear(size_t(std::min<int64_t>(time.count(), 500)) * 16);
    }
    void awaitAnswers() {
        // This is real time, while the app's clock stands still: the loop advances it by 0 ms.
        const QDeadlineTimer patience(50ms);
        while (platform::HttpClient::shared().isBusy() && !patience.hasExpired()) {
            QThread::usleep(300);
            Clock::advance(0ms);
        }
    }
    void rest() {
        // The second turn is for what the first one has set off.
        for (int turn = 0; turn < 2; ++turn) {
            hands::settle();
            pass(400ms);
        }
    }

    // Finger and mouse

    /// Of a few places that can be hit, the kind that was tried least.
    QPointF target(const std::function<bool(ui::View*)>& wanted = invitesTaps) {
        auto views = shownViews(wanted);
        std::ranges::shuffle(views, dice_.engine);
        // Stays the answer when no view can be hit.
        QPointF best = dice_.pointIn(everywhere());
        int* fewest = nullptr;
        int seen = 0;
        const auto screen = journal::frontScreen();
        for (const auto* view : views) {
            const auto area = areaOf(view);
            const auto at = dice_.pointIn(area);
            // Leaves out views that something else covers at this point, so that a counted try
            // really reaches its view.
            if (area.isEmpty() || !isHit(view, at)) continue;
            // The height counts in bands of 40: at x 16, y 130 and y 150 both give 1600 + 3 =
            // 1603. Small shifts thus do not make a place new.
            const auto place = QString::number(int(area.x()) * 100 + int(area.y()) / 40);
            // A new place starts at 0. The pointer kept in fewest stays valid, since a std::map
            // does not move its entries when others are added.
            int& tries = tries_[screen + typeid(*view).name() + place];
            if (!fewest || tries < *fewest) std::tie(fewest, best) = std::pair(&tries, at);
            if (++seen == 3) break;
        }
        // Only the chosen place is charged, not the others that were compared.
        if (fewest) ++*fewest;
        return best;
    }
    void tap(const QPointF& at) {
        journal::step("tap " + described(at));
        hands::tap(at);
    }
    void tapTarget() {
        // The point is kept, so the second tap may meet whatever the first one has opened there.
        const auto at = target();
        tap(at);
        if (dice_.oneIn(12)) tap(at);
    }
    void tapAnywhere() { tap(dice_.pointIn(everywhere())); }
    void drag() {
        const auto from = dice_.oneIn(2) ? target() : dice_.pointIn(everywhere());
        const double way = dice_.between(-500, 500);
        // Nearly along one axis, with a ninth of the way across it: 450 down goes 50 to the side.
        // Two times in three it is vertical.
        const auto to = from + (dice_.oneIn(3) ? QPointF(way, way / 9) : QPointF(way / 9, way));
        journal::step(QString("drag %1 by %2").arg(described(from)).arg(way));
        dice_.oneIn(3) ? hands::drag(from, to) : hands::flick(from, to);
    }
    void turnWheel() {
        const auto at = dice_.pointIn(everywhere());
        journal::step("wheel " + described(at));
        window().turnWheel(at, {0, 60.0 * dice_.between(-40, 20)});
    }
    void pressLong() {
        const auto at = target();
        journal::step("long press " + described(at));
        // The touch stays down while time passes, and it ends at the same point even if a link has
        // changed the screen meanwhile.
        window().touchBegan(at);
        if (dice_.oneIn(4)) followLink(); // the screen changes under the finger
        pass(800ms);
        window().touchEnded(at);
    }
    void pinch() {
        const auto at = dice_.pointIn(everywhere());
        journal::step("pinch " + described(at));
        // Scales from 0.1 to 4.
        window().pinch(at, dice_.between(1, 40) / 10.0);
    }
    void goBack() {
        // Two times in three it taps at the top left, at one of two heights; otherwise it drags
        // from the left edge.
        if (!dice_.oneIn(3)) return tap({22, dice_.oneIn(4) ? 22.0 : 42.0});
        journal::step("swipe from the edge");
        hands::drag({3, 300}, {double(dice_.between(40, 300)), 300});
    }

    // Keyboard

    Views fields() const {
        return shownViews([](ui::View* view) {
            // Only fields that can be hit in their centre count, because write() taps there.
            return dynamic_cast<ui::TextInput*>(view) && isHit(view, areaOf(view).center());
        });
    }
    void write() {
        const auto all = fields();
        if (all.empty()) return tapTarget();
        tap(areaOf(dice_.oneOf(all)).center());
        const auto text = dice_.text();
        journal::step(QString("write %1 letters: %2").arg(text.size()).arg(text.left(20)));
        // Long texts are always pasted, so that thousands of letters are not typed one by one.
        // Short ones are pasted, composed as with an input method, or typed; composing needs an
        // object that has the focus.
        if (text.size() > 40 || dice_.oneIn(3)) {
            hands::paste(text);
        } else if (dice_.oneIn(3) && QGuiApplication::focusObject()) {
            hands::compose("pin yin", text);
        } else {
            hands::type(text);
        }
        if (dice_.oneIn(3)) hands::press(Qt::Key_Return);
    }
    void fillForm() {
        const auto all = fields();
        if (all.empty()) return tapTarget();
        journal::step("fill in the form");
        // Filling one field may remove others from the screen. The guarded pointers become null
        // then, where plain ones would dangle.
        for (const auto& view : QList<QPointer<ui::View>>(all.begin(), all.end())) {
            // The cast needs no check, as fields() lets only text inputs through.
            auto* field = static_cast<ui::TextInput*>(view.data());
            if (!field) continue;
            field->focus();
            const auto text = dice_.fittingText(field->placeholder());
            // Selects the old text, so that the paste replaces it.
            hands::press(Qt::Key_A, {}, Qt::ControlModifier);
            hands::paste(text);
        }
        if (dice_.oneIn(2)) hands::press(Qt::Key_Return);
    }
    void pressKey() {
        static constexpr Qt::Key keys[]{
            Qt::Key_Return, Qt::Key_Backspace, Qt::Key_Delete, Qt::Key_Tab, Qt::Key_Escape,
            Qt::Key_Space,  Qt::Key_Left,      Qt::Key_Right,  Qt::Key_Up,  Qt::Key_Down,
            Qt::Key_Home,   Qt::Key_PageDown,  Qt::Key_A,      Qt::Key_X,   Qt::Key_Z};
        const auto key = dice_.oneOf(keys);
        journal::step("key " + QKeySequence(key).toString());
        // A, X and Z go with Control, as select all, cut and undo.
        const bool isLetter = key >= Qt::Key_A && key <= Qt::Key_Z;
        hands::press(key, {}, isLetter ? Qt::ControlModifier : Qt::NoModifier);
    }

    // What else happens

    void wait() {
        journal::step("wait");
        // 3 or 40 seconds, in passes of one second each.
        for (int seconds = dice_.oneIn(10) ? 40 : 3; seconds > 0; --seconds) pass(1s);
    }
    void follow(const QString& link) {
        journal::step("link " + link);
        // A link is opened only when the tabs exist and present nothing. The journal has it either
        // way.
        if (const auto& tabs = AppDelegate::shared().tabBarController; tabs && !tabs->presented())
            openLink(link, app_.screen());
    }
    void followLink() {
        // At the sign-in screen two calls in three run an errand there instead of a link.
        if (!dice_.oneIn(3) && screens::is<routes::SignIn>(app_.screen())) return runErrand();
        follow(dice_.link(app_.service().address()));
    }
    void runErrand() {
        const auto& tabs = AppDelegate::shared().tabBarController;
        if (!tabs) return;
        const bool mustSignIn = screens::is<routes::SignIn>(app_.screen());
        // A copy, so takeFirst() below leaves the list itself whole.
        auto errand = dice_.oneOf(mustSignIn ? atGate : signedIn);
        // Errands of the last tab first go back to the root of their stack and keep that word, as
        // it is the tab to tap. Other errands of a signed-in user lose their first entry, which is
        // the end of a link. At the gate nothing is removed.
        if (errand.first() == mine) {
            if (auto* stack = window().topScreen()->navigation()) stack->popToRoot();
        } else if (!mustSignIn) {
            follow("velmar://?act=" + errand.takeFirst());
        }
        for (const auto& text : errand) {
            // Each entry needs the screen that the one before has opened.
            rest();
            // Three entries are not texts on the screen but stand for a deed of their own; the
            // rest are tapped by their text.
            if (text == form) {
                fillForm();
            } else if (text == settings) {
                tap({everywhere().width() - 24, 42});
            } else if (text == download) {
                // Below a player of 16 to 9 at full width: for 375 the point is x 308, y 375 * 9 /
                // 16 + 93, about 304.
                tap({everywhere().width() - 67, everywhere().width() * 9 / 16 + 93});
            } else {
                tapText(text);
            }
        }
    }
    void tapText(const QString& start) {
        for (int turn = 0; turn < 3; ++turn) {
            // The start is used as a pattern, so a sign that is special in regular expressions
            // would have to be escaped. An exact match is preferred, then the last text that
            // begins so.
            const auto like = app_.texts().filter(QRegularExpression("^" + start));
            if (!like.isEmpty())
                return tap(areaOf(app_.find(like.contains(start) ? start : like.last())).center());
            // Looks further down the page. After three turns it gives up without a complaint,
            // since chance may have led elsewhere.
            window().turnWheel(everywhere().center(), {0, -300});
            pass(500ms);
        }
    }
    void receivePush() {
        const QVariantMap message{{"type", dice_.between(3, 6)},
                                  {"alert", dice_.text()},
                                  {"id", dice_.link(app_.service().address())}};
        journal::step("push " + message["id"].toString());
        // The handler may not be set; the push is then dropped.
        if (const auto& receive = platform::Partners::shared().push->onMessage)
            receive({{"aps", message}});
    }
    void changeNetwork() {
        const auto reach = dice_.oneOf(std::array{Reach::None, Reach::Cellular, Reach::Wifi});
        journal::step("network " + QString::number(int(reach)));
        platform::Reachability::shared().set(reach);
    }
    void leaveAndReturn() {
        journal::step("leave and return");
        auto& lifecycle = platform::Lifecycle::shared();
        // The four calls keep the order in which a system sends them, with up to five seconds in
        // the background.
        lifecycle.willResignActive();
        lifecycle.didEnterBackground();
        pass(dice_.between(0, 5000) * 1ms);
        lifecycle.willEnterForeground();
        lifecycle.didBecomeActive();
    }

    void heal() {
        app_.service().recover();
        app_.service().live().recover();
        // From here on step() waits for answers again.
        isSlow_ = false;
    }
    /// Trouble with everything, or with something that was asked for lately. It lasts until the
    /// next change.
    void changeService() {
        // Starts from a healthy service, so that troubles do not pile up.
        heal();
        auto& service = app_.service();
        const auto& asked = service.requests();
        // One of the last twelve requests. With fewer the start is negative, and mid() gives the
        // whole list.
        const auto onePath = asked.isEmpty() ? "/" : dice_.oneOf(asked.mid(asked.size() - 12)).path;
        const auto path = dice_.oneIn(2) ? onePath : "";
        const auto liveStep = local::live::Step(dice_.between(0, 4));
        const int kind = dice_.between(0, 15);
        journal::step(QString("service: trouble %1 with \"%2\"").arg(kind).arg(path));
        // Kinds 10 to 15 have no case: six times in sixteen the service simply stays healed.
        switch (kind) {
            case 0:
            case 1:
            case 2:
                // Without this, step() would spend its patience on delays that are meant to last.
                isSlow_ = true;
                return service.trouble(path, {.delay = dice_.between(20, 400)});
            case 3:
                return service.trouble(path, {.cutAt = dice_.between(0, 300)});
            case 4:
                return service.trouble(path, {.refuse = true});
            case 5:
                // A fixed answer belongs to one path, so this kind and the next never take the
                // wider choice.
                return service.answer(onePath, R"({"state": 0, "errmsg": "服务繁忙"})");
            case 6:
                return service.answer(
                    onePath, dice_.oneOf(QByteArrayList{R"({"state": -100000})", R"({"state": 1})",
                                                        R"({"state": 1, "res": {"list": [{}]}})",
                                                        "<html>"}));
            case 7:
                for (const auto& request : asked.mid(asked.size() - 8)) spoilAnswerTo(request);
                return;
            case 8:
                return service.live().dropAll();
            case 9:
                // Dropping the connections first makes clients that connect again run into the
                // trouble set next.
                service.live().dropAll();
                return dice_.oneIn(2) ? service.live().stall(liveStep)
                                      : service.live().refuse(liveStep, 1);
        }
    }

    void spoilAnswerTo(const local::Request& request) {
        auto& service = app_.service();
        // Only a GET is asked again, as repeating another method could change data. The others
        // give an empty object, which the next line passes over.
        auto answer = request.method == "GET" ? service.ask(request) : QJsonObject();
        if (!answer.contains("res")) return;
        answer["state"] = 1;
        answer["res"] = dice_.spoilt(answer["res"]);
        // Fills the service's address into the text, so that links within the spoilt answer still
        // lead to it.
        service.answer(request.path, QJsonDocument(answer).toJson().replace(
                                         "{host}", service.address().toLatin1()));
    }

    // What must hold whenever all is well again

    void checkHealth() {
        // Service and network are put right first, so whatever still fails below is laid to the
        // app.
        heal();
        platform::Reachability::shared().set(Reach::Wifi);
        if (!findsWayBack()) complain("no way back to the tabs");
        if (isAtGate()) signIn();
        if (dice_.oneIn(3)) UserDataCenter::defaultCenter().phone.clear(); // to be bound again
        if (auto& startup = LXStartupCommand::defaultCommand().output)
            startup->iospay = dice_.oneIn(3); // who takes the money
    }
    void complain(const QString& fault) {
        // The step number is part of the message, so the journal tells the same complaint again at
        // a later check.
        const auto picture = QString("monkey-%1.png").arg(journal::steps());
        app_.save(picture);
        journal::fault(fault + " on " + journal::frontScreen() + ", see " + picture);
    }
    bool waitingEnds() {
        // At most 100 * 100 ms = 10 s of real sleep, while at least 800 ms of the app's time pass
        // per turn. No step is logged here, so the journal's alarm keeps running.
        for (int turn = 0; turn < 100; ++turn) {
            rest();
            if (shownViews(showsWaiting).empty()) return true;
            QThread::msleep(100); // movies and web pages take their own time
        }
        return false;
    }
    bool isAtGate() const {
        const auto* front = window().topScreen();
        return screens::is<routes::SignIn>(front) || screens::is<routes::CompleteInfo>(front);
    }
    // Both labels must be found, so a screen that shows just one of the words does not count.
    bool isAtTabs() const { return app_.find("发现") && app_.find("我的"); }
    /// No screen on that way may still be waiting.
    bool findsWayBack() {
        for (int turn = 0; turn < 300; ++turn) {
            if (!waitingEnds()) complain("an indicator stays");
            if (isAtTabs() || isAtGate()) return true;
            // Only compared later, never followed, since going back may destroy the screen.
            const auto* before = window().topScreen();
            goBack();
            pass(500ms);
            // Going back has worked, so try again from there. If the screen is still the same, a
            // tap may close what blocks it.
            if (window().topScreen() != before) continue;
            tapTarget(); // a question may be in the way
        }
        return false;
    }
    void signIn() {
        const auto user = app_.service().users().first();
        // Signs in by the command itself and not through the form; restart() then brings the app
        // up anew with the user known.
        LXLoginCommand().requestWithDictionary(
            {.email = user["uname"].toString(), .passwd = user["passwd"].toString()},
            [](auto*, bool) {});
        rest();
        app_.restart();
    }

    // The order matters: dice_ is needed to build app_, and the members above app_ are destroyed
    // after it.
    Dice dice_;
    NoFrames noFrames_;
    HandSound sound_;
    App app_;
    std::map<QString, int> tries_; // by screen, class of view and place
    bool isSlow_ = false;          // the service delays, and nobody waits for it
};

TEST(Monkey, BreaksNothing) {
    const auto arguments = QCoreApplication::arguments();
    // Comes before the monkey is built, so that warnings while the app starts count as faults too.
    journal::start();
    // Without arguments this is seed 1 and 5000 steps. The monkey is a temporary, gone before the
    // screens are printed.
    Monkey(arguments.value(1, "1").toUInt()).run(arguments.value(2, "5000").toInt());
    journal::printScreens();
}

} // namespace
