/*
 * Tests alerts, sheets, toasts, busy overlays and the introduction as a user meets them: views are
 * found by the text that they show and touched in the window. The clock is held, so a dialog
 * leaves and the next in line comes when a test advances it. The tests share one window, hence the
 * fixture removes its page at the end.
 */
#include "platform/view/screens/Dialogs.h"

#include <gtest/gtest.h>

#include "platform/view/controls/Button.h"
#include "platform/view/screens/IntroductionView.h"
#include "support/Hands.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

/// The visible view that shows the text, searched from the front.
View* find(const QString& text, View* in = Window::shared().rootView()) {
    if (in->isHidden() || !in->isTouchable()) return nullptr;
    // Later subviews lie in front, so the search runs backwards.
    for (auto view = in->subviews().rbegin(); view != in->subviews().rend(); ++view) {
        if (View* found = find(text, *view)) return found;
    }
    return in->shownText() == text ? in : nullptr;
}

void tap(const QString& text) {
    View* view = find(text);
    ASSERT_TRUE(view) << text.toStdString();
    hands::tap(view->convertTo(nullptr, view->bounds().center()));
    // Lets this dialog leave and the next one come before its text is looked for.
    Clock::advance(500ms);
}

struct DialogsTest : testing::Test {
    DialogsTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({320, 568});
        page->setFrame(window.rootView()->bounds());
    }
    ~DialogsTest() override { page->removeFromSuperview(); }

    Window& window = Window::shared();
    View* page = window.layer(Window::Layer::Screens)->add<View>();
};

TEST_F(DialogsTest, AlertsWaitForEachOtherAndAnswerOnce) {
    QStringList told;
    const auto tell = [&](const QString& name) {
        return [&told, name](int button) { told << name + QString::number(button); };
    };
    int below = 0;
    auto* button = page->add<Button>(page->bounds());
    button->onTap = [&] { ++below; };

    show(window.rootView(), Alert{"提示", "第一个", {"取消", "确定"}, 0, tell("first ")});
    show(window.rootView(), ActionSheet{{"拍照", "相册"}, tell("sheet ")});
    // A hundred lines are taller than the window, yet the button must stay within reach. The alert
    // shown from its answer names no buttons and gets 确定, which answers 0.
    show(window.rootView(),
         Alert{"提示", QString("很长\n").repeated(100), {"一", "二", "三"}, 0, [&](int button) {
                   tell("last ")(button);
                   show(window.rootView(), Alert{"又一个", "", {}, 0, tell("next ")});
               }});
    EXPECT_FALSE(find("拍照"));
    // A touch beside an alert answers nothing, while beside a sheet it answers -1.
    hands::tap({5, 5}); // beside it
    tap("确定");
    tap("相册");
    tap("一");
    tap("确定");
    EXPECT_EQ(hands::joined(told), "first 1, sheet 1, last 0, next 0");

    show(window.rootView(), ActionSheet{{"拍照"}, tell("sheet ")});
    Clock::advance(1s);
    EXPECT_EQ(below, 0);
    hands::tap({100, 100});
    EXPECT_EQ(told.last(), "sheet -1");
    Clock::advance(1s);
    hands::tap({100, 100});
    EXPECT_EQ(below, 1);
}

TEST_F(DialogsTest, ADoubleClickAnswersOneAlert) {
    QStringList told;
    for (const QString text : {"第一条", "第二条"})
        show(window.rootView(), Alert{"提示", text, {}, 0, [&, text](int) { told << text; }});
    const auto* button = find("确定");
    const auto place = button->convertTo(nullptr, button->bounds().center());
    // No time passes between the two taps. The second alert has its button at the same place, but
    // must not take the second tap as its answer.
    for (int i = 0; i < 2; ++i) hands::tap(place);
    EXPECT_EQ(hands::joined(told), "第一条");
    Clock::advance(1s);
    hands::tap(place);
    EXPECT_EQ(hands::joined(told), "第一条, 第二条");
}

TEST_F(DialogsTest, AToastGoesByItselfAndANewOneReplacesIt) {
    toast({});
    toast("");
    EXPECT_TRUE(shownToast().isNull());
    toast("一");
    Clock::advance(1500ms);
    // The new toast gets its own 2 s: shown at 1.5 s, it is there at 3 s and gone at 3.5 s.
    toast("二");
    Clock::advance(1500ms);
    EXPECT_EQ(shownToast(), "二");
    Clock::advance(500ms);
    EXPECT_TRUE(shownToast().isNull());
    Clock::advance(1s);
    EXPECT_TRUE(window.layer(Window::Layer::Dialogs)->subviews().empty());

    // Forty characters stay longer than the 2 s of a short text, between 5 and 6 s.
    toast(QString(40, u'长'));
    Clock::advance(5s);
    EXPECT_FALSE(shownToast().isNull()) << "nobody has read it yet";
    Clock::advance(1s);
    EXPECT_TRUE(shownToast().isNull());

    window.leadLifecycle();
    window.quickWindow()->showMinimized();
    toast("三");
    // The minute spent minimised doesn't count; the 2 s run from the return.
    Clock::advance(1min);
    window.quickWindow()->showNormal();
    Clock::advance(1500ms);
    EXPECT_EQ(shownToast(), "三");
    Clock::advance(500ms);
    EXPECT_TRUE(shownToast().isNull());
}

TEST_F(DialogsTest, BusyOverlaysAreCountedAndKeepTouchesAway) {
    auto* button = page->add<Button>(page->bounds());
    int taps = 0;
    button->onTap = [&] { ++taps; };

    // A hide without a show must not count: from -1, two shows and a hide would leave 0 and the
    // page not busy.
    hideBusy(page);
    showBusy(page);
    showBusy(page, "请稍候");
    hideBusy(page);
    EXPECT_TRUE(isBusy(page));
    Clock::advance(1s);
    hands::tap({100, 100});
    EXPECT_EQ(taps, 0);
    hideBusy(page);
    EXPECT_FALSE(isBusy(page));
    Clock::advance(1s);
    hands::tap({100, 100});
    EXPECT_EQ(taps, 1);
}

TEST_F(DialogsTest, ABusyOverlayStaysFromOneWaitToTheNextAndThenGoes) {
    showBusy(page);
    Clock::advance(1s);
    const auto* overlay = page->subviews().back();
    // A show straight after a hide, or 32 ms into it, keeps the same overlay at full opacity.
    // Twenty frames of 16 ms make 320 ms, longer than the 250 ms in which a hide ends, so one that
    // wasn't called off would be noticed.
    for (const auto pause : {0ms, 32ms}) {
        hideBusy(page);
        Clock::advance(pause);
        showBusy(page);
        for (int frame = 0; frame < 20; ++frame) {
            Clock::advance(16ms);
            window.renderNow();
            EXPECT_EQ(page->subviews().back(), overlay);
            EXPECT_EQ(overlay->opacity(), 1);
        }
    }
    hideBusy(page);
    Clock::advance(250ms);
    EXPECT_TRUE(page->subviews().empty());
}

TEST_F(DialogsTest, ABusyOverlayCoversWhatIsSeenOfAListAndHoldsItStill) {
    auto* list = page->add<ScrollView>(page->bounds());
    list->setContentSize({320, 5000});
    // With the list scrolled by 2000, an overlay at the top of the content would be out of sight
    // and leave the list to the finger.
    list->setOffset({0, 2000});
    showBusy(list);
    hands::drag({100, 400}, {100, 100});
    window.turnWheel({100, 100}, {0, 60});
    Clock::advance(1s);
    EXPECT_EQ(list->offset().y(), 2000);
}

TEST_F(DialogsTest, AnIntroductionEndsAfterItsLastPageOrWhenHidden) {
    // The first round swipes on from the last page; the other calls hide, which reports the end
    // only after its 0.4 s.
    for (const bool swipes : {true, false}) {
        int ends = 0;
        auto* introduction =
            new IntroductionView(window.rootView()->bounds(), {new View, new View});
        introduction->onFinish = [&] { ++ends; };
        introduction->showIn(window.layer(Window::Layer::Overlay), 0.3);
        Clock::advance(1s);
        const auto swipe = [] {
            hands::flick({300, 300}, {50, 300});
            Clock::advance(2s);
        };
        swipe();
        EXPECT_EQ(introduction->currentPage(), 1);
        EXPECT_EQ(ends, 0);
        if (swipes) {
            swipe();
        } else {
            introduction->hide(0.4);
            Clock::advance(399ms);
            EXPECT_EQ(ends, 0);
            Clock::advance(1s);
        }
        EXPECT_EQ(ends, 1);
        EXPECT_TRUE(window.overlay()->subviews().empty());
    }
}

} // namespace
} // namespace ui
