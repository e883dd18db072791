/*
 * Drives the page player through small pages built in memory and compares what a Probe saw drawn,
 * and how many timer ticks that took, with what each step should leave. The helpers supply a page
 * of squares with its animation XML and turn a drawing back into letters, so "ac" names the
 * squares in sight. Tests normally open a page with show(), which also draws it and runs its timer
 * out; those about the first drawing call OpenFile themselves.
 */
#include "Probe.h"
#include "kit/page/SwfPlayerImpl.h"

using namespace slides;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The squares a, b and c, at 0, 10 and 20 from the left, and the converter's own.
std::string threeSquares() {
    // Offsets are in twips, 20 to the pixel, so a tx of 200 puts b at 10. The converter's own clip
    // would stand at 30 and read as d, which no test expects.
    return pageOf(defineShape(1, {box(0, 0, 10, 10), red}) + place({1, 1, {}, "a"}) +
                  place({1, 2, {.tx = 200}, "b"}) + place({1, 3, {.tx = 400}, "c"}) +
                  place({1, 4, {.tx = 600}, converterClipName}));
}

std::string effect(const std::string& clip, const std::string& trigger = "OnClick",
                   const std::string& type = "Fade", bool exit = false) {
    return "<Effect><MovieClip>" + clip + "</MovieClip><Trigger>" + trigger + "</Trigger><Type>" +
           type + "</Type><Direction>Left</Direction><IsExit>" + (exit ? "true" : "false") +
           "</IsExit></Effect>";
}

/// Only c is there from the start.
std::string slide(const std::string& effects, const std::string& transition = "") {
    return "<slide type='" + transition + "'><animations>" + effects +
           "</animations><InvisibleWhenLoad><MovieClip>a</MovieClip><MovieClip>b</MovieClip></"
           "InvisibleWhenLoad></slide>";
}

std::string squares(Probe& view) {
    std::string names;
    // An x0 of 20 gives 'a' + 2, which is c. The letters come in drawing order.
    for (const auto& drawn : view.draw()) names += char('a' + std::lround(drawn.box.x0 / 10));
    return names;
}

TEST(PagePlayer, PlaysEachStepInSixteenTicksAfterItsFirstAndThenAsksForNothing) {
    Probe view;
    view.show(threeSquares(), slide(effect("a") + effect("b")));
    // Two effects make three states, 0 to 2, with 0 the page before the first click. Stepping past
    // either end answers -1.
    EXPECT_EQ(view.player->GetAnimationCount(), 3);
    EXPECT_EQ(view.player->PrevAnimation(), -1);
    EXPECT_EQ(squares(view), "c");

    EXPECT_EQ(view.player->NextAnimation(), 1);
    EXPECT_EQ(view.settle(), 17);
    EXPECT_EQ(squares(view), "ac");
    // A stray tick and a step beyond the last one must both be ignored. The flags can tell, as
    // settle() ran the timer out and squares() has just cleared wantsDraw.
    view.player->OnTimer();
    view.player->GotoAnimation(3, true);
    EXPECT_FALSE(view.timer || view.wantsDraw);

    EXPECT_EQ(view.player->NextAnimation(), 2);
    EXPECT_EQ(view.player->NextAnimation(), -1);
    EXPECT_EQ(view.player->PrevAnimation(), 1);
    // Going back isn't played, so one tick is enough.
    EXPECT_EQ(view.settle(), 1);
    EXPECT_EQ(squares(view), "ac");
}

TEST(PagePlayer, ShowsEffectsThatGoTogetherAndExitsAtOnce) {
    Probe view;
    view.show(threeSquares(), slide(effect("a") + effect("b", "WithPrevious") +
                                    effect("a", "OnClick", "Fade", true) + effect("missing")));
    // b goes with a, so one click passes both and lands on 2. Such a group appears in a single
    // tick instead of 17, and going back leaps over it too, from 2 to 0.
    EXPECT_EQ(view.player->NextAnimation(), 2);
    EXPECT_EQ(view.settle(), 1);
    EXPECT_EQ(squares(view), "abc");

    EXPECT_EQ(view.player->NextAnimation(), 3);
    EXPECT_EQ(view.settle(), 1);
    EXPECT_EQ(squares(view), "bc");
    EXPECT_EQ(view.player->PrevAnimation(), 2);
    EXPECT_EQ(view.player->PrevAnimation(), 0);

    // With no click before it, an effect that follows the previous one takes place as the page
    // opens.
    view.show(threeSquares(), slide(effect("a", "AfterPrevious") + effect("b")));
    EXPECT_EQ(squares(view), "ac");
}

TEST(PagePlayer, MovesFadesOrMasksThePlayingClipAndPutsItBack) {
    // Half way, Zoom has half of 255 as its alpha, rounded to 128, and Blinds adds a mask to the
    // page's own clip, which makes 2.
    const struct {
        const char* type;
        float x;
        int alpha, clips;
    } halfWay[]{{"Fly", 20, 255, 1}, {"Zoom", 0, 128, 1}, {"Blinds", 0, 255, 2}};
    for (const auto& [type, x, alpha, clips] : halfWay) {
        Probe view;
        view.show(threeSquares(), slide(effect("a", "OnClick", type)));
        view.player->SetAnimations(0.5);
        auto a = view.draw().at(0);
        EXPECT_NEAR(a.box.x0, x, 0.01) << type;
        EXPECT_EQ(std::pair(a.alpha, a.clips), std::pair(alpha, clips)) << type;

        view.player->SetAnimations(1);
        a = view.draw().at(0);
        EXPECT_EQ(std::tuple(a.box.x0, a.alpha, a.clips), std::tuple(0, 255, 1)) << type;
    }
}

TEST(PagePlayer, StartsHiddenAndUncoversThePage) {
    Probe view;
    view.player->OpenFile(
        threeSquares(),
        "<conf><module><docpage><slide type='CoverDown'/></docpage></module></conf>", 1);
    EXPECT_THAT(view.draw(), IsEmpty());
    view.player->OnTimer();
    EXPECT_THAT(view.draw(), IsEmpty());

    // Eight of the sixteen ticks are half way, so the top of what is drawn last stands at 50 in
    // the viewport of 100, and 8 ticks remain.
    for (int tick = 1; tick <= 8; ++tick) view.player->OnTimer();
    EXPECT_NEAR(view.draw().back().box.y0, 50, 0.01);
    EXPECT_EQ(view.settle(), 8);
    EXPECT_EQ(squares(view), "abc");
}

TEST(PagePlayer, KeepsAStepChosenBeforeTheFirstDrawingAndThroughReopening) {
    Probe view;
    view.player->OpenFile(threeSquares(), slide(effect("a") + effect("b"), "BoxIn"), 7);
    view.player->GotoAnimation(1, true);
    view.settle();
    EXPECT_EQ(squares(view), "ac");

    view.player->FreeRender();
    // Without a renderer neither call may succeed, and the refused page 8 must not take the place
    // of page 7, which is the one reopened below. Reopening doesn't report 7 a second time.
    EXPECT_FALSE(view.player->ReOpenFile() || view.player->OpenFile(threeSquares(), "", 8));
    EXPECT_THAT(view.draw(), IsEmpty());
    EXPECT_TRUE(view.player->InitRender() && view.player->ReOpenFile());
    view.settle();
    EXPECT_EQ(squares(view), "ac");
    EXPECT_THAT(view.completed, ElementsAre(7));

    view.player->NextAnimation();
    view.player->CloseFile();
    EXPECT_FALSE(view.timer || view.player->IsLoaded());
    EXPECT_THAT(view.draw(), IsEmpty());
}

TEST(PagePlayer, ShowsFromTheFirstDrawingWhatStoodThereBeforeTheStep) {
    Probe view;
    const std::string xml = slide(effect("a") + effect("b") + effect("c", "OnClick", "Fade", true));
    // Steps 1 and 2 begin with the state before them, but the exit in step 3 takes effect at once,
    // so c is already gone. Step 1 comes again to show that the later steps left nothing behind.
    for (const auto& [step, before] : {std::pair(1, "c"), {2, "ac"}, {3, "ab"}, {1, "c"}}) {
        view.player->OpenFile(threeSquares(), xml, 1);
        view.player->GotoAnimation(step, true);
        EXPECT_EQ(squares(view), before) << step;
        view.settle();
    }
    view.player->NextAnimation();
    view.settle();
    // Step 2 has been played by now, so its result is there from the first drawing instead of
    // "ac".
    view.player->ReOpenFile();
    EXPECT_EQ(squares(view), "abc");
}

TEST(PagePlayer, ReportsAPageThatCannotBeParsedOnlyWhenItIsReplaced) {
    Probe view;
    EXPECT_TRUE(view.player->OpenFile(sampleSlide("page1.jpg").substr(0, 20), "", 1));
    view.draw();
    EXPECT_THAT(view.completed, IsEmpty());

    EXPECT_TRUE(view.player->OpenFileAtPath(SAMPLE_SLIDES "/page1.jpg", "/no/such.xml", 2));
    view.draw();
    // Page 1 is reported late, once page 2 has taken its place. The missing animation file doesn't
    // keep page 2 from opening.
    EXPECT_THAT(view.completed, ElementsAre(1, 2));
    EXPECT_NE(view.player->GetVersion(), 0);
    EXPECT_EQ(view.player->GetMovieWidth(), 960);
}

TEST(PagePlayer, RefusesWhatIsNoPageOrHasTooManyBitmaps) {
    Probe view;
    for (const std::string& page :
         {std::string(), sampleSlide("page1.png"), std::string("FWS\0abcdefgh", 12)}) {
        // A good page is loaded first, to show that a refused one also unloads it.
        view.show(threeSquares());
        EXPECT_FALSE(view.player->OpenFile(page, "", 1) || view.player->IsLoaded());
    }
    EXPECT_FALSE(view.player->OpenFileAtPath("/no/such.swf", "", 1));

    view.player->SetTextureLimit(2);
    // With a limit of 2 one bitmap passes and two do not, so the count has to stay below the
    // limit.
    EXPECT_TRUE(view.player->OpenFile(pageOf(defineJpeg(1, "")), "", 1));
    EXPECT_FALSE(view.player->OpenFile(pageOf(defineJpeg(1, "") + defineJpeg(2, "")), "", 1));
}

TEST(PagePlayer, TakesADamagedAnimationFileAsNoEffects) {
    const std::string sound = slide(effect("a"), "BoxIn");
    std::string deep = "<slide>";
    for (int i = 0; i < 100'000; ++i) deep += "<a>";
    // The first lacks only its last 30 characters, so its effect is still whole, yet nothing of it
    // may be used. The last nests 100,000 elements, which could exhaust the stack of a reader that
    // recurses.
    for (const std::string& xml :
         {sound.substr(0, sound.size() - 30), "<other>" + sound + "</other>", deep}) {
        Probe view;
        view.show(threeSquares(), xml);
        EXPECT_EQ(view.player->NextAnimation(), -1);
        EXPECT_EQ(squares(view), "abc");
    }
}

TEST(PagePlayer, FillsTheViewportUnlessItIsToKeepTheProportions) {
    Probe view;
    view.show(threeSquares());
    view.player->SetViewport(10, 0, 300, 100);
    // The width is stretched threefold, so a's right edge goes from 10 to 10 + 10 * 3.
    EXPECT_NEAR(view.draw().at(0).box.x1, 40, 0.01);
    view.player->SetKeepAspect(true);
    // At scale 1 the page is centred in the 300: 10 + (300 - 100) / 2 + 10.
    EXPECT_NEAR(view.draw().at(0).box.x1, 120, 0.01);
    view.player->SetKeepAspect(false);
}

} // namespace
