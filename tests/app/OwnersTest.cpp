/*
 * Checks that whatever is tied to an owner ends with it. The first test counts notifications that
 * are sent in the middle of an owner's destruction; the second pops a screen that still has an
 * overlay, alerts and an animation, and looks at what is left.
 */
#include <gtest/gtest.h>

#include "platform/core/Notifications.h"
#include "platform/view/base/Animation.h"
#include "platform/view/screens/Dialogs.h"
#include "support/App.h"
#include "ui/LXAlertView.h"

namespace {

constexpr platform::Notification<int> farewell{"farewell"};

/// Has a member that calls out while it goes.
template <class Base>
struct Talkative : Base {
    struct Member {
        // Members are destroyed before the base class part, so this is sent while the owner is
        // half gone. An observer still registered then would add 1 to the count.
        ~Member() { platform::notify(farewell, 1); }
    } member;

    explicit Talkative(int& heard) {
        platform::observe(this, farewell, [&heard](int times) { heard += times; });
    }
};

TEST(Owners, AreNotCalledOnceTheirDestructionHasBegun) {
    App app({.signedIn = true});
    int heard = 0;
    auto screen = std::make_shared<Talkative<LXViewController>>(heard);
    auto* view = app.screen()->view()->add<ui::View>();
    view->add<Talkative<ui::View>>(heard);
    platform::notify(farewell, 10);
    // The screen and the view hear it once each: 10 + 10.
    EXPECT_EQ(heard, 20);

    view->removeFromSuperview();
    app.settle();
    // The dying view sends 1. The screen adds it and the view itself must not: 20 + 1.
    EXPECT_EQ(heard, 21) << "only the screen";
    screen.reset();
    // The screen was the last listener, so its own farewell changes nothing.
    EXPECT_EQ(heard, 21);
}

TEST(Owners, TakeTheirOverlaysDialogsAndAnimationsWithThem) {
    App app({.signedIn = true});
    const auto before = app.texts();
    app.screen()->pushView(std::make_shared<LXViewController>());
    auto* screen = app.pass(1s).screen();
    bool called = false;
    (new LXAlertView("选择科目", ""))->show(screen);
    for (const auto* text : {"shown", "waiting"})
        ui::show(screen, ui::Alert{"提示", text, {"确定"}, 0, [&](int) { called = true; }});
    // It belongs to the delegate and not to the screen, so it has to survive the pop and appear
    // once the screen's alerts are gone.
    ui::show(&AppDelegate::shared(), ui::Alert{"提示", "another's", {"确定"}});
    ui::animate(
        screen, 5, [] {}, [&] { called = true; });

    screen->popView();
    EXPECT_TRUE(app.pass(10s).shows("another's"));
    EXPECT_EQ(app.tap("确定").texts(), before);
    EXPECT_FALSE(called);
}

} // namespace
