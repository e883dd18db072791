/*
 * Checks that screens never jump when a second change interrupts a first one that is still moving.
 * Each case starts one change on a navigation stack, lets it run for 50 ms, starts the next, and
 * then compares small pictures of the window frame by frame on a held clock. Afterwards everything
 * is brought to rest, and the stack's top screen must be the one that is seen and touched. The
 * screens are plain colours, so a page in the wrong place changes many pixels at once.
 */
#include <gtest/gtest.h>

#include "platform/view/screens/Screen.h"
#include "support/Hands.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

ScreenRef page(const QColor& color) {
    auto page = std::make_shared<Screen>();
    page->view()->setBackgroundColor(color);
    return page;
}

/// The part of the window that looks different.
double difference(const QImage& before, const QImage& after) {
    // Both pictures must have the same size. The comparison binds more loosely than the sums, so
    // each pixel adds 0 or 1.
    int count = 0;
    for (int y = 0; y < after.height(); ++y) {
        for (int x = 0; x < after.width(); ++x) {
            const QColor a = before.pixelColor(x, y), b = after.pixelColor(x, y);
            count += std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) +
                         std::abs(a.blue() - b.blue()) >
                     60; // more than the shade of a page
        }
    }
    return double(count) / (after.width() * after.height());
}

TEST(ScreenMotion, PagesGoOnFromWhereTheyAreSeenWhateverComesBetween) {
    Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
    auto& window = Window::shared();
    window.show({375, 667});
    const auto red = page(Qt::red);
    const auto stack = std::make_shared<NavigationStack>(red);
    window.setRoot(stack);

    const auto push = [&] { stack->push(page(Qt::blue)); };
    const auto pop = [&] { stack->pop(); };
    const auto popToRoot = [&] { stack->popToRoot(); };
    const auto replace = [&] { stack->setScreens({red, page(Qt::yellow)}, true); };
    // The finger stays down, so the next change comes in the middle of the swipe.
    const auto swipe = [] { hands::drag({5, 300}, {150, 300}, false); };
    const auto cover = [&] { stack->present(page(Qt::cyan)); };
    const struct {
        const char* name;
        std::function<void()> change, next;
    } cases[] = {
        {"push, pop", push, pop},
        {"push, push", push, push},
        {"push, pop to root", push, popToRoot},
        {"push, replace", push, replace},
        {"push, cover", push, cover},
        {"pop, push", pop, push},
        {"swipe, pop", swipe, pop},
        {"swipe, cover", swipe, cover},
    };
    for (const auto& [name, change, next] : cases) {
        SCOPED_TRACE(name);
        // Every case starts from the same two screens at rest, whatever the one before left
        // behind.
        stack->setScreens({red, page(Qt::green)}, false);
        Clock::advance(1s);
        change();
        Clock::advance(50ms);
        auto seen = window.picture(0.2);
        next();
        // The first round compares the moments just before and after the second change, with no
        // time between them. The 50 rounds cover 400 ms.
        for (int frame = 0; frame < 50; ++frame) {
            const auto before = std::exchange(seen, window.picture(0.2));
            EXPECT_LT(difference(before, seen), 0.15) << "at " << 8 * frame << " ms";
            Clock::advance(8ms);
        }
        // Ends the swipes that are still held. A covering screen has to go too, as the checks
        // below look at the stack's own top screen.
        window.touchEnded({150, 300});
        if (stack->presented()) stack->dismiss(false);
        Clock::advance(1s);
        const auto* front = stack->top()->view();
        EXPECT_EQ(window.rootView()->hitTest({370, 300}), front);
        // At a scale of 0.2 this pixel lies about 300 points down at the left edge, where a page
        // that stopped short would show.
        EXPECT_NEAR(window.picture(0.2).pixelColor(1, 60).lightness(),
                    front->backgroundColor().lightness(), 2);
    }
    window.setRoot(nullptr);
}

} // namespace
} // namespace ui
