/*
 * Stands in for both sides that a player talks to, the canvas it draws on and the sink that gives
 * it a timer. Each drawing is reduced to a list of boxes with their alpha and clip count, and the
 * timer to a flag that tests can read and settle() obeys.
 */
#pragma once

#include <gmock/gmock.h>

#include "kit/page/SwfPlayerBase.h"
#include "support/Slides.h"

/// A player with the view that it needs, which notes what is drawn.
class Probe final : page::Canvas, SwfPlayerSink {
public:
    struct Drawn {
        page::Rect box;
        int alpha;
        int clips; // that hold for it, the page's own among them
    };

    Probe() {
        player->SetSink(this);
        player->SetViewport(0, 0, 100, 100);
    }

    // The list is reused, so the reference holds only the last drawing; copy an entry to compare
    // it with a later one.
    const std::vector<Drawn>& draw() {
        drawn_.clear();
        // Cleared before rendering, so a request made while drawing is still seen afterwards.
        wantsDraw = false;
        player->Render(*this);
        EXPECT_EQ(clips_, 0);
        return drawn_;
    }

    /// Runs the timer for as long as the player wants it, and answers the number of ticks.
    int settle() {
        int ticks = 0;
        // Draws once before the first tick. The limit of 100 turns a timer that is never stopped
        // into a wrong count instead of an endless loop.
        for (draw(); timer && ticks < 100; ++ticks) player->OnTimer();
        return ticks;
    }

    void show(const std::string& page, const std::string& xml = "") {
        ASSERT_TRUE(player->OpenFile(page, xml, 1));
        settle();
    }

    std::unique_ptr<SwfPlayerBase> player = CreateSwfPlayer();
    bool timer = false, wantsDraw = false;
    std::vector<int> completed;

private:
    void clear(page::Colour) override {}
    void fillPath(const page::PlacedPath& placed, const page::Fill&,
                  const page::ColourTransform& colours) override {
        // The alpha is what the transform makes of a default colour; the fill's own colour plays
        // no part.
        drawn_.push_back({placed.matrix.map(placed.path->bounds()), colours.map({}).alpha, clips_});
    }
    void strokePath(const page::PlacedPath& placed, const page::Stroke&, const page::Fill& fill,
                    const page::ColourTransform& colours) override {
        fillPath(placed, fill, colours);
    }
    void pushClip(std::span<const page::PlacedPath>) override { ++clips_; }
    void popClip() override { --clips_; }

    void OnBeginDraw(SwfPlayerBase*) override {}
    void OnEndDraw(SwfPlayerBase*) override {}
    // Setting a timer that already runs, or killing one that doesn't, fails the test.
    void OnSetTimer(SwfPlayerBase*) override { EXPECT_FALSE(std::exchange(timer, true)); }
    void OnKillTimer(SwfPlayerBase*) override { EXPECT_TRUE(std::exchange(timer, false)); }
    void NeedDraw(SwfPlayerBase*) override { wantsDraw = true; }
    void OnOpenComplete(SwfPlayerBase*, int pageId) override { completed.push_back(pageId); }

    std::vector<Drawn> drawn_;
    int clips_ = 0;
};
