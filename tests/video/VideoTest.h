/*
 * Fixture for tests that drive the course video screen through the whole app. The constructor sets
 * a canned course reply, study() opens the screen that can ask for it, and the static helpers then
 * look up the player in the live view tree on each call. Waiting goes through untilMovie(), while
 * taps are aimed at points computed from the player's current bounds.
 */
#pragma once

#include <gtest/gtest.h>

#include "app/routes/VideoRoutes.h"
#include "downloads/VideoDownload.h"
#include "platform/net/Reachability.h"
#include "platform/view/screens/Dialogs.h"
#include "player/LXCCPlayerView.h"
#include "support/App.h"
#include "support/WaitFor.h"

/// A student with a course of two chapters. Movies take their own time, so no more than moments of
/// them are played.
class VideoTest : public testing::Test {
protected:
    VideoTest() {
        ui::MoviePlayer::setVolume(0);
        // Five lessons in two chapters, matching "nums"; n4 alone has a ccid with path characters
        // in it.
        app.service().answer("/course/video/get", R"({"state": 1, "res": {
            "info": {"name": "高数基础", "nums": 5}, "list": [
            {"id": "c1", "name": "极限", "sub": [
                {"id": "n1", "num": 1, "name": "数列", "subjectid": "7", "vid": "v1", "ccid": "C1"},
                {"id": "n2", "num": 2, "name": "函数", "subjectid": "7", "vid": "v2", "ccid": "C2"}]},
            {"id": "c2", "name": "导数", "sub": [
                {"id": "n3", "num": 3, "name": "求导", "subjectid": "7", "vid": "v3", "ccid": "C3"},
                {"id": "n4", "num": 4, "name": "越界", "subjectid": "7", "vid": "v4", "ccid": "../x"},
                {"id": "n5", "num": 5, "name": "微分", "subjectid": "7", "vid": "v5", "ccid": "C5"}]}]}})");
    }

    App& study() { return app.open(routes::VideoStudy{"7"}); }

    // Depth-first search that returns the first match, or null if no player is on screen. movie()
    // and onPlayer() dereference the result unchecked, so open the screen first.
    static LXCCPlayerView* player(ui::View* in = ui::Window::shared().rootView()) {
        if (auto* found = dynamic_cast<LXCCPlayerView*>(in)) return found;
        for (auto* view : in->subviews()) {
            if (auto* found = player(view)) return found;
        }
        return nullptr;
    }
    static const ui::MoviePlayer& movie() { return player()->movie(); }
    static bool isPlaying() {
        return movie().playbackState() == ui::MoviePlayer::PlaybackState::Playing;
    }
    // A hidden view rules out its whole subtree, so a wheel inside a hidden parent doesn't count.
    static bool hasWheel(const ui::View* in = player()) {
        const auto isOne = [](const ui::View* view) { return hasWheel(view); };
        return !in->isHidden() && (dynamic_cast<const ui::ActivityIndicator*>(in) ||
                                   std::ranges::any_of(in->subviews(), isOne));
    }
    /// The clock stands still meanwhile, so that waiting doesn't count as play time.
    App& untilMovie(const std::function<bool()>& condition) {
        // The app settles before every check, so the condition sees handled events. A timeout
        // fails the test but doesn't end it.
        const auto happened = [&] { return app.settle(), condition(); };
        EXPECT_TRUE(happensWithin(2min, happened)) << "it never came to that";
        return app;
    }
    App& untilPlaying() {
        return untilMovie([] {
                   return isPlaying() &&
                          movie().loadState() == ui::MoviePlayer::LoadState::Playable;
               })
            .pass(1s);
    }

    /// A point of the player, however that is turned; negative: from the right or the bottom.
    static QPointF onPlayer(double x, double y) {
        // On a player 400 wide, x = -20 becomes 380; 0 stays the left edge.
        const auto size = player()->bounds().size();
        return player()->convertTo(
            nullptr, QPointF(x < 0 ? size.width() + x : x, y < 0 ? size.height() + y : y));
    }
    App& pressPlay() { return app.tap(player()->convertTo(nullptr, player()->bounds().center())); }
    App& pressBack() { return app.tap(onPlayer(20, 20)).pass(1s); }

    // Declared before store, so the app is constructed before the store is fetched.
    App app{{.signedIn = true}};
    LXDownloadingItems& store = LXDownloadingItems::downloadItemCenter();
};
