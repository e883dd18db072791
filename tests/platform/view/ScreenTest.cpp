/*
 * Checks the order in which screens are told of their life, and where they and their bars end up.
 * Each page writes its callbacks into one shared list, which the tests read as a line of text such
 * as "A leaves, B appears". The clock is held, so movements go on when a test advances it:
 * events() does so by a second and empties the list, which makes each expectation cover what
 * happened since the last. Most tests start from a stack with the one page A as the window's root.
 */
#include "platform/view/screens/Screen.h"

#include <gtest/gtest.h>

#include "platform/view/base/Gesture.h"
#include "platform/view/text/TextInput.h"
#include "support/Hands.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

QStringList told;

/// Writes down what happens to it.
class Page : public Screen {
public:
    explicit Page(const QString& name) : name_(name) { setTitle(name); }
    // Tells when the last owner has let go, so the lists also show how long a stack keeps a
    // screen.
    ~Page() override { tell("gone"); }

    void viewDidLoad() override { tell("loaded"); }
    void viewWillAppear(bool) override {
        tell("appears");
        // Needs a navigation stack around the page. Paired with viewWillDisappear, so the bar is
        // back before the next screen is placed.
        if (hidesBar) navigation()->setBarHidden(true);
        if (whenItAppears) whenItAppears();
    }
    void viewDidLayout() override { tell("laid out"); }
    void viewDidAppear(bool) override { tell("there"); }
    void viewWillDisappear(bool) override {
        tell("leaves");
        if (hidesBar) navigation()->setBarHidden(false);
    }
    void viewDidDisappear(bool) override { tell("left"); }
    bool goesBack() override {
        tell("asked");
        return mayGo;
    }

    bool hidesBar = false;
    bool mayGo = true;
    std::function<void()> whenItAppears;

private:
    void tell(const QString& event) { told << name_ + " " + event; }
    QString name_;
};

std::shared_ptr<Page> page(const QString& name) { return std::make_shared<Page>(name); }

struct ScreenTest : testing::Test {
    ScreenTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        window.setRoot(stack);
        // Drops what A was told while it became the root, and the "gone" of pages from the test
        // before, whose fixture members die after its destructor has run.
        told.clear();
    }
    ~ScreenTest() override {
        // The window outlives the test. Movements are ended while the screens they use still
        // exist.
        window.setRoot(nullptr);
        Clock::advance(1s);
    }

    /// What has happened since it was last asked, all movements ended.
    std::string events() {
        Clock::advance(1s);
        return hands::joined(std::exchange(told, {}));
    }
    // In the window's coordinates, so the place includes the room that the bars take.
    QRectF placeOf(Screen& screen) {
        return screen.view()->convertTo(nullptr, screen.view()->bounds());
    }

    Window& window = Window::shared();
    std::shared_ptr<Page> first = page("A");
    std::shared_ptr<NavigationStack> stack = std::make_shared<NavigationStack>(first);
};

TEST_F(ScreenTest, PushesAndPopsInOrderAndLetsGo) {
    stack->push(page("B"));
    // Read without emptying the list, so these four come again in the next line. They happen
    // within push(), while "left" and "there" wait for the end of the movement.
    EXPECT_EQ(hands::joined(told), "A leaves, B loaded, B appears, B laid out");
    EXPECT_EQ(events(), "A leaves, B loaded, B appears, B laid out, A left, B there");

    stack->push(page("C"), false);
    stack->push(page("D"), false);
    events();
    // C lies between the two and is dropped without being told that it appears.
    stack->popTo(stack->screens()[1].get());
    EXPECT_EQ(events(), "D leaves, B appears, D left, B there, C gone, D gone");

    stack->setScreens({first, page("E"), page("F")});
    // E lies under F and isn't loaded, as its view isn't needed yet. A is kept, and B goes as it
    // is no longer in the list.
    EXPECT_EQ(events(), "B leaves, F loaded, F appears, F laid out, B left, F there, B gone");
    stack->popToRoot(false);
    EXPECT_EQ(events(), "F leaves, A appears, F left, A there, E gone, F gone");
    stack->pop();
    EXPECT_EQ(events(), "") << "the root stays";
}

// B pushes C from its own viewWillAppear, while the push of B is still under way. Both have to be
// carried out, and B must be ready to appear again when C is popped.
TEST_F(ScreenTest, AScreenMayOpenTheNextOneWhileItAppears) {
    auto second = page("B");
    second->whenItAppears = [this, second = second.get()] {
        second->whenItAppears = {};
        stack->push(page("C"));
    };
    stack->push(second);
    events();
    EXPECT_EQ(window.topScreen()->title(), "C");
    EXPECT_FALSE(first->isShown());
    EXPECT_FALSE(second->isShown());
    stack->pop();
    EXPECT_EQ(events(), "C leaves, B appears, C left, B there, C gone");
}

TEST_F(ScreenTest, TheBackButtonAsksFirstAndSoDoesASwipe) {
    auto second = page("B");
    stack->push(second);
    events();
    const QPointF button(20, 42);

    second->mayGo = false;
    hands::tap(button);
    EXPECT_EQ(events(), "B asked");
    hands::drag({5, 300}, {300, 300});
    // A swipe shows A before it is known whether B may go. The question comes when the finger is
    // lifted, and after a no both screens are told the way back.
    EXPECT_EQ(events(), "B leaves, A appears, B asked, A leaves, A left, B appears, B there");
    EXPECT_EQ(placeOf(*second), QRectF(0, 64, 375, 603));

    second->mayGo = true;
    hands::drag({5, 300}, {100, 300}); // not far enough
    // Let go at 100 of 375 the swipe gives up by itself, so B isn't asked.
    EXPECT_EQ(events(), "B leaves, A appears, A leaves, A left, B appears, B there");
    hands::drag({100, 300}, {300, 300}); // not from the edge
    stack->setEdgeSwipe(false);
    hands::drag({5, 300}, {300, 300});
    EXPECT_EQ(events(), "");
    stack->setEdgeSwipe(true);
    // The test's own pointer would keep B alive, and "B gone" would be missing.
    second.reset();
    hands::drag({5, 300}, {300, 300});
    EXPECT_EQ(events(), "B leaves, A appears, B asked, B left, A there, B gone");

    stack->push(page("C"));
    events();
    hands::tap(button);
    EXPECT_EQ(events(), "C asked, C leaves, A appears, C left, A there, C gone");
}

TEST_F(ScreenTest, BarsComeAndGoWithTheirScreens) {
    auto tabs = std::make_shared<TabScreen>();
    auto other = page("Z");
    // The stack is still the window's root and has to be free before it becomes a tab.
    window.setRoot(nullptr);
    tabs->setTabs(
        {{stack, "one", {}, {}}, {std::make_shared<NavigationStack>(other), "two", {}, {}}});
    window.setRoot(tabs);
    // The bars take 64 points above and 49 below: 667 - 64 - 49 = 554.
    EXPECT_EQ(placeOf(*first), QRectF(0, 64, 375, 554));

    auto wide = page("B");
    wide->hidesBar = true;
    wide->hidesTabBarWhenPushed = true;
    stack->push(wide);
    events();
    EXPECT_EQ(placeOf(*wide), QRectF(0, 0, 375, 667));
    auto next = page("C"); // the tab bar stays away for it, the navigation bar is back
    stack->push(next);
    events();
    EXPECT_EQ(placeOf(*next), QRectF(0, 64, 375, 603));

    // During the swipe B appears below and hides the navigation bar, so giving up has to bring it
    // back.
    hands::drag({5, 300}, {100, 300}); // given up: all as before
    events();
    EXPECT_EQ(placeOf(*next), QRectF(0, 64, 375, 603));
    EXPECT_FALSE(stack->isBarHidden());
    stack->popToRoot();
    events();
    EXPECT_EQ(placeOf(*first), QRectF(0, 64, 375, 554));

    // The tab bar covers the lowest 49 points, from 618 on, and each of the two tabs has half the
    // width. Z is loaded now, when it is first selected.
    hands::tap({280, 650});
    EXPECT_EQ(events(), "A leaves, Z loaded, Z appears, Z laid out, A left, Z there");
    EXPECT_EQ(tabs->selected(), 1);
    hands::tap({90, 650});
    EXPECT_EQ(events(), "Z leaves, A appears, Z left, A there");
    window.show({320, 568});
    EXPECT_EQ(placeOf(*first), QRectF(0, 64, 320, 455));
}

TEST_F(ScreenTest, PresentsOneScreenAtATime) {
    int done = 0;
    const auto count = [&] { ++done; };
    EXPECT_TRUE(first->present(page("B"), true, count));
    EXPECT_FALSE(first->present(page("C"), true, count));
    // The stack presents on behalf of its screens, so asking it instead of A makes no difference
    // while B is there. Refused screens are let go at once, and their callback isn't called.
    EXPECT_FALSE(stack->present(page("D"), true, count));
    EXPECT_EQ(events(),
              "A leaves, B loaded, B appears, B laid out, C gone, D gone, A left, B there");
    EXPECT_EQ(done, 1);
    EXPECT_EQ(window.topScreen(), first->presented());
    EXPECT_EQ(first->presented()->presenting(), stack.get());

    first->dismiss(true, count);
    // Accepted though B is still moving away. The count then rises by two, for the dismissal and
    // for E.
    EXPECT_TRUE(first->present(page("E"), false, count)) << "it waits until B has gone";
    EXPECT_EQ(events(),
              "B leaves, A appears, B left, A there, A leaves, E loaded, E appears, E laid out, "
              "A left, E there, B gone");
    EXPECT_EQ(done, 3);

    window.topScreen()->present(page("F"), false);
    events();
    // Nothing lies over F, so the call is meant for F itself.
    window.topScreen()->dismiss(false); // itself
    EXPECT_EQ(events(), "F leaves, E appears, F left, E there, F gone");
    window.topScreen()->present(page("G"), false);
    events();
    first->dismiss(); // E and what lies over it
    // E is covered by G and goes without appearing once more.
    EXPECT_EQ(events(), "G leaves, A appears, G left, A there, G gone, E gone");
    // The callback comes even so, which callers that wait for it can rely on.
    first->dismiss(true, count);
    events();
    EXPECT_EQ(done, 4) << "there was nothing to dismiss";
}

TEST_F(ScreenTest, ANewRootDropsWhatWasPresented) {
    int done = 0;
    first->present(page("B"), true, [&] { ++done; });
    auto root = page("R");
    // Comes while B is still moving in. That movement is finished first, with "B there" and its
    // callback, and then B is taken down before R is loaded.
    window.setRoot(root);
    EXPECT_EQ(window.topScreen(), root.get());
    EXPECT_EQ(events(),
              "A leaves, B loaded, B appears, B laid out, A left, B there, B leaves, B left, "
              "R loaded, R appears, R laid out, R there, B gone");
    EXPECT_EQ(done, 1);
    EXPECT_EQ(stack->presented(), nullptr);

    int taps = 0; // touches go to the new root, though a movement was cut short
    root->view()->addGesture<TapGesture>([&] { ++taps; });
    hands::tap({100, 100});
    EXPECT_EQ(taps, 1);

    window.setRoot(stack);
    // R has left the window, so its gesture must not see this tap.
    hands::tap({100, 100});
    EXPECT_EQ(taps, 1);
    EXPECT_FALSE(stack->view()->isHidden());
}

TEST_F(ScreenTest, NothingIsTypedIntoACoveredScreen) {
    auto* field = first->view()->add<TextField>(QRectF(0, 0, 200, 40));
    field->focus();
    hands::type("a");
    stack->push(page("B"));
    // No time has passed since the push: the focus has to go when the push begins, not when the
    // movement ends.
    hands::type("b");
    EXPECT_EQ(field->text(), "a");
    EXPECT_FALSE(field->isFocused());
}

TEST_F(ScreenTest, TurnsAViewToFullScreenAndPutsItBack) {
    auto* movie = first->view()->add<View>(QRectF(0, 10, 375, 211));
    // A second view after the movie, so that the check of front() below shows whether the movie
    // returns to its old place in the order and not to the end.
    first->view()->add<View>();
    first->showFullScreen(movie, Screen::Turn::Right);
    EXPECT_EQ(first->fullScreenView(), movie);
    // Turned by a quarter, the view's own width is the window's height.
    EXPECT_EQ(movie->bounds().size(), QSizeF(667, 375));
    EXPECT_EQ(movie->convertTo(nullptr, QPointF(0, 0)), QPointF(375, 0))
        << "top left is on the right";
    events();
    window.renderNow();
    const auto* desktop = window.quickWindow();
    EXPECT_EQ(desktop->size(), QSize(667, 375)) << "the window lies down as a phone would";
    EXPECT_EQ(movie->mapToScene({600, 10}).toPoint(), QPoint(600, 10));

    first->leaveFullScreen();
    events();
    EXPECT_EQ(desktop->size(), QSize(375, 667));
    EXPECT_EQ(first->fullScreenView(), nullptr);
    EXPECT_EQ(movie->frame(), QRectF(0, 10, 375, 211));
    EXPECT_EQ(first->view()->subviews().front(), movie);

    // The screen's own view can be turned as well, and it goes back to a different parent than the
    // movie.
    for (View* view : {movie, first->view()}) { // in and out faster than it turns
        const QRectF frame = view->frame();
        const View* home = view->superview();
        first->showFullScreen(view, Screen::Turn::Right);
        first->leaveFullScreen();
        first->showFullScreen(view, Screen::Turn::Right);
        // Moving the bar lays the page out again, which must not pull the view out of full screen.
        stack->setBarHidden(true);
        stack->setBarHidden(false);
        events();
        EXPECT_EQ(view->convertTo(nullptr, view->bounds()), QRectF(0, 0, 375, 667));
        first->leaveFullScreen();
        events();
        EXPECT_EQ(view->superview(), home);
        EXPECT_EQ(view->frame(), frame);
    }

    first->showFullScreen(movie, Screen::Turn::Left, false);
    first->present(page("B"), false);
    // Presenting has to end full screen by itself, here without a call to leaveFullScreen().
    EXPECT_EQ(movie->superview(), first->view()) << "it doesn't cover the next screen";
}

} // namespace
} // namespace ui
