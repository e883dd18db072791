/*
 * Takes thousands of random walks through tabs, stacks and presented screens and checks that each
 * ends in a consistent state. A walk draws its steps, their targets and the pauses between them
 * from one seeded generator, so a failing seed can be run again. Pages remember the last callback
 * they got and may take a further step from inside it. When the steps are used up and the clock
 * has run on, the front page alone may be shown, and touches, bars and positions must fit it.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "platform/core/Clock.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Screen.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

/// Goes from screen to screen at random, at any moment, also from inside their callbacks: answers
/// of the service, push messages and the sign-in gate do just that.
class Wanderer {
public:
    struct Page : Screen {
        enum class Told { Hidden, Appearing, Shown, Disappearing };

        explicit Page(Wanderer& wanderer) : wanderer(wanderer) { wanderer.pages.insert(this); }
        // A page must have been told that it is hidden before it dies, and it uses the wanderer
        // here, so it must not outlive it.
        ~Page() override {
            EXPECT_EQ(told, Told::Hidden);
            wanderer.pages.erase(this);
        }
        void viewDidLoad() override { note(told); }
        void viewDidLayout() override { note(told); }
        void viewWillAppear(bool) override { note(Told::Appearing); }
        void viewDidAppear(bool) override { note(Told::Shown); }
        void viewWillDisappear(bool) override { note(Told::Disappearing); }
        void viewDidDisappear(bool) override { note(Told::Hidden); }
        void note(Told now) {
            // Noted before the step, because that step may call back into this same page and the
            // later state has to win.
            told = now;
            if (wanderer.pick(6) == 0) wanderer.step();
        }

        Wanderer& wanderer;
        Told told = Told::Hidden;
    };

    // No steps are left yet, so the callbacks of the first root draw numbers but go nowhere.
    explicit Wanderer(unsigned seed) : random_(seed) { window_.setRoot(tabs()); }
    ~Wanderer() {
        // Keeps the callbacks of the teardown from opening new screens. After the second all
        // movements are over, and a page still listed is one that something holds on to.
        stepsLeft = 0;
        window_.setRoot(nullptr);
        Clock::advance(1s);
        EXPECT_TRUE(pages.empty());
    }

    // The count must be above 0. Used as a condition it is false once in count times, so pick(4)
    // is true in three of four cases.
    int pick(size_t count) { return int(random_() % count); }

    void step() {
        if (stepsLeft == 0) return;
        // Counted down before the step is taken: steps nest through the callbacks, and this is
        // what ends the recursion.
        --stepsLeft;
        Screen* front = window_.topScreen();
        // One time in four the step goes to the first tab's stack, even if that is covered or not
        // selected.
        NavigationStack* stack = pick(4) ? front->navigation() : firstStack();
        const bool animated = pick(3);
        // Push stands here twice to be drawn twice as often, so that stacks grow. A new root is
        // rarer than the rest, as two of three draws of the last step do nothing.
        const std::function<void()> steps[] = {
            [&] { stack->push(page(), animated); },
            [&] { stack->push(page(), animated); },
            [&] { stack->pop(animated); },
            [&] { stack->popToRoot(animated); },
            [&] {
                stack->setScreens({stack->screens().front(), page()}, animated);
            },
            [&] { stack->setBarHidden(pick(2), animated); },
            [&] { front->present(newStack(), animated); },
            [&] { front->dismiss(animated); },
            [&] { stack->dismiss(animated); },
            [&] { root()->select(pick(2)); },
            [&] { pick(3) ? void() : window_.setRoot(tabs()); },
        };
        steps[pick(std::size(steps))]();
    }

    std::set<Page*> pages;
    int stepsLeft = 0;

private:
    ScreenRef page() {
        auto page = std::make_shared<Page>(*this);
        page->hidesTabBarWhenPushed = pick(2);
        return page;
    }
    ScreenRef newStack() { return std::make_shared<NavigationStack>(page()); }
    ScreenRef tabs() {
        auto tabs = std::make_shared<TabScreen>();
        tabs->setTabs({{newStack(), "one", {}, {}}, {newStack(), "two", {}, {}}});
        return tabs;
    }
    // The casts hold because every root comes from tabs(), which puts a navigation stack into each
    // tab.
    TabScreen* root() const { return static_cast<TabScreen*>(window_.root()); }
    NavigationStack* firstStack() const {
        return static_cast<NavigationStack*>(root()->tabs().front().screen.get());
    }

    Window& window_ = Window::shared();
    std::mt19937 random_;
};

TEST(ScreenOrder, WhateverComesBetweenTheFrontScreenAloneIsShownInTheEnd) {
    using Told = Wanderer::Page::Told;
    Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
    auto& window = Window::shared();
    window.show({375, 667});
    // Stops at the first seed that fails, which the trace names.
    for (unsigned seed = 0; seed < 3000 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Wanderer wanderer(seed);
        // Between 2 and 13 steps, those taken inside callbacks included.
        wanderer.stepsLeft = int(2 + seed % 12);
        while (wanderer.stepsLeft > 0) {
            wanderer.step();
            // About half of the steps follow the one before with no time between, the others after
            // up to 499 ms.
            if (wanderer.pick(2)) Clock::advance(wanderer.pick(500) * 1ms);
        }
        Clock::advance(2s);

        Screen* front = window.topScreen();
        for (const auto* page : wanderer.pages) {
            EXPECT_EQ(page->told, page == front ? Told::Shown : Told::Hidden);
        }
        EXPECT_EQ(window.rootView()->hitTest({370, 300}), front->view());
        const auto& screens = front->navigation()->screens();
        // The root's own flag doesn't count, hence the begin() + 1. One page above it that hides
        // the tab bar is enough, also when further pages without the flag lie on top.
        const bool hasNoTabBar =
            front->presenting() ||
            std::any_of(screens.begin() + 1, screens.end(),
                        [](const auto& screen) { return screen->hidesTabBarWhenPushed; });
        EXPECT_EQ(window.rootView()->hitTest({370, 660}) == front->view(), hasNoTabBar);
        EXPECT_EQ(front->view()->convertTo(nullptr, QPointF(0, 0)),
                  QPointF(0, front->navigation()->isBarHidden() ? 0 : navigationBarHeight));
    }
}

} // namespace
} // namespace ui
