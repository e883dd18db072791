/*
 * Checks when a loading indicator appears, when it stays away and how it fades in. The tests move
 * platform::Clock by hand and look through the shown views of the window for a LoadingView that
 * animates. One test takes a row of pages through a slow first load, a reload over existing
 * content and a recovery; the other two put a LoadingView straight onto the root view.
 */
#include <gtest/gtest.h>

#include "app/routes/AccountRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/LiveRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "app/routes/VideoRoutes.h"
#include "support/App.h"
#include "support/Seen.h"

namespace {

bool saysThatItLoads() {
    bool says = false;
    // The flag gathers over the whole visit, so one animating view is enough. A LoadingView that
    // is there but does not animate counts as absent.
    seen::visitShown(ui::Window::shared().rootView(), [&](ui::View* view) {
        const auto* loading = dynamic_cast<LoadingView*>(view);
        says |= loading && loading->isAnimating();
    });
    return says;
}

TEST(Loading, APageSaysThatItLoadsWhileItHasNothingToShow) {
    App app({.signedIn = true});
    for (const auto& page :
         {screens::make(routes::ChangeSubject{}), screens::make(routes::Discover{}),
          screens::make(routes::JointOffer{"611"}), screens::make(routes::CourseDetail{"108"}),
          screens::make(routes::MyQuestions{}), screens::make(routes::LiveCourse{"401"}),
          screens::make(routes::PracticeHome{}), screens::make(routes::Orders{}),
          screens::make(routes::Coupons{}), screens::make(routes::Cart{}),
          screens::make(routes::VideoStudy{"301"})}) {
        // typeid of a reference to a polymorphic object yields its dynamic type, so a failure
        // names the concrete page.
        const auto& shown = *page;
        SCOPED_TRACE(seen::nameOf(typeid(shown)).toStdString());
        app.service().trouble("", {.delay = 500}); // time to look, on a slow machine too
        app.screen()->pushView(page);
        platform::Clock::advance(200ms);
        EXPECT_FALSE(saysThatItLoads()) << "it would flash";
        platform::Clock::advance(1s);
        EXPECT_TRUE(saysThatItLoads());
        // The comma operator settles first and looks afterwards; the other way round would still
        // see the indicator of the running load.
        EXPECT_FALSE((app.settle(), saysThatItLoads()));

        app.service().trouble("", {.delay = 50});
        app.screen()->loadAgain();
        platform::Clock::advance(1s);
        EXPECT_FALSE(saysThatItLoads()) << "over what is there";
        app.settle();

        // The delay is taken back before the page goes, so that the next page starts from a
        // service without trouble.
        app.service().recover();
        app.screen()->popView();
        app.pass(1s);
    }
}

TEST(Loading, WhatIsThereAtTheVeryMomentInWhichThePageWouldSayThatItLoads) {
    const App app;
    LoadingView* loading = nullptr;
    platform::Timer answer;
    // Scheduled before the view exists. The lambda holds the variable by reference, so it sees the
    // pointer that is set below, before the clock moves.
    answer.once(300ms, [&] { loading->removeFromSuperview(); });
    loading = ui::Window::shared().rootView()->add<LoadingView>();
    platform::Clock::advance(1s);
    EXPECT_FALSE(saysThatItLoads());
}

TEST(Loading, ItIsSaidLittleByLittleAndGoesOnWithTheNextStep) {
    const App app;
    auto& window = ui::Window::shared();
    const auto seenAfter = [&](const ui::View* view, platform::Clock::duration time) {
        platform::Clock::advance(time);
        window.renderNow();
        return view->opacity();
    };
    auto* first = window.rootView()->add<LoadingView>();
    EXPECT_LT(seenAfter(first, 350ms), 0.1) << "it would flash";
    const double seen = seenAfter(first, 200ms);
    // The view has been there for 350ms + 200ms = 550ms by now.
    EXPECT_GT(seen, 0.3);
    first->removeFromSuperview();
    // A second indicator that follows at once must start at the opacity the first one had reached,
    // within 0.01, instead of fading in anew.
    EXPECT_NEAR(seenAfter(window.rootView()->add<LoadingView>(), 0ms), seen, 0.01);
}

} // namespace
