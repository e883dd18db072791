/*
 * Declares the player and the state it keeps between calls. What belongs to one page sits in
 * OpenPage, so that assigning an empty one closes it, while viewport, background, limit and sink
 * outlast the page. Two settings are static and so shared by all players.
 */
#pragma once

#include "kit/page/Animations.h"
#include "kit/page/Movie.h"
#include "kit/page/SwfPlayerBase.h"

/// The page converter places a clip of this name, which isn't to be seen, in every page.
inline constexpr char converterClipName[] = "page_converter_hidden_clip_00001";

class SwfPlayerImpl final : public SwfPlayerBase {
public:
    // The flag is shared, so each new player turns it on again for all of them.
    SwfPlayerImpl() { fontBitmaps_ = true; }

    // The sink isn't owned and may be null; it has to live until it is replaced or the player is
    // gone.
    void SetSink(SwfPlayerSink* sink) override { sink_ = sink; }
    bool InitRender() override { return renderReady_ = true; }
    void FreeRender() override { renderReady_ = false; }

    bool OpenFile(std::string_view page, std::string_view animationXml, int pageId) override;
    bool OpenFileAtPath(const std::string& pagePath, const std::string& animationPath,
                        int pageId) override;
    // The version is set when OpenFile accepts a page, so this holds before the page is parsed.
    bool IsLoaded() const override { return page_.version != 0; }
    void CloseFile() override;
    bool ReOpenFile() override;

    void Render(page::Canvas& canvas) override;
    void SetViewport(float x, float y, float width, float height) override;
    void SetBackgroundColor(int red, int green, int blue) override;

    int GetAnimationCount() const override { return page_.animations.lastStep() + 1; }
    void GotoAnimation(int step, bool forward) override;
    int NextAnimation() override;
    int PrevAnimation() override;
    void OnTimer() override;
    void SetAnimations(float position) override;

    int GetVersion() const override { return page_.version; }
    int GetMovieWidth() const override;
    int GetMovieHeight() const override;

    void SetKeepAspect(bool keep) override { keepAspect_ = keep; }
    bool GetKeepAspect() const override { return keepAspect_; }
    void SetFontBitmaps(bool make) override { fontBitmaps_ = make; }
    bool GetFontBitmaps() const override { return fontBitmaps_; }
    void SetTextureLimit(int limit) override { bitmapLimit_ = limit; }

private:
    /// The clip of an effect, if the page has it, and its state after loading.
    struct Target {
        // Points into the movie of the same OpenPage and is valid only as long as that movie.
        page::Clip* clip = nullptr;
        page::DisplayState captured{};
    };

    /// What belongs to the open page, and goes when it is closed.
    struct OpenPage {
        // Kept for parsing in Render, and for OpenFile to tell whether the same page comes again.
        std::string bytes, animationXml;
        int version = 0;
        page::Animations animations;
        bool isNew = false; // until it is drawn
        std::unique_ptr<page::Movie> movie;
        std::vector<Target> targets; // one for each effect
        // The step being played to, set when the way there begins and not when it ends.
        int step = 0;
        // Counts up to ticksPerStep while a step plays; a greater value marks a jump.
        int tick = 0;
        std::optional<float> transitionProgress; // while it plays
    };

    bool IsRenderReady() const;
    bool Refuse(const char* why) const;
    void BeginIfNew();
    bool LoadMovie();
    void CaptureClipStates();
    page::Matrix PageToCanvas() const;
    void DrawSlideTransition(page::Canvas& canvas) const;

    bool PlaysWayTo(int step, bool forward) const;
    void ShowTick();
    void AutoTrigger(bool forward);
    void ShowClipsOf(int played, int begun);
    void ApplyEffect(int index, float progress);

    void CallSetTimer();
    void CallKillTimer();
    void CallNeedDraw();

    static inline bool keepAspect_ = false;
    static inline bool fontBitmaps_ = true;

    SwfPlayerSink* sink_ = nullptr;
    // On from the start, so a player works without a call to InitRender.
    bool renderReady_ = true;
    bool timerRunning_ = false;
    page::Colour background_;
    page::Rect viewport_{0, 0, 400, 300};
    int bitmapLimit_ = 0;
    // Outside OpenPage, so that log lines still name the page after it was closed.
    int pageId_ = 0;
    OpenPage page_;
};
