#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace page {
class Canvas;
}
class SwfPlayerBase;

/// Called from inside the player's own operations.
class SwfPlayerSink {
public:
    virtual void OnBeginDraw(SwfPlayerBase* player) = 0;
    virtual void OnEndDraw(SwfPlayerBase* player) = 0;
    /// Call OnTimer every 66 ms from now until OnKillTimer. The two come in pairs.
    virtual void OnSetTimer(SwfPlayerBase* player) = 0;
    virtual void OnKillTimer(SwfPlayerBase* player) = 0;
    /// Call Render soon. A page that stands still never asks.
    virtual void NeedDraw(SwfPlayerBase* player) = 0;
    /// The page was drawn for the first time, or replaced before that.
    virtual void OnOpenComplete(SwfPlayerBase* player, int pageId) = 0;

protected:
    ~SwfPlayerSink() = default;
};

/// Shows one page of a class document, a SWF movie or a JPEG picture, and plays its slide
/// transition and its effects. At step s the first s effects have played. Main thread only.
class SwfPlayerBase {
public:
    virtual ~SwfPlayerBase() = default;

    virtual void SetSink(SwfPlayerSink* sink) = 0;
    /// A new player is ready. Between FreeRender and InitRender nothing opens or draws.
    virtual bool InitRender() = 0;
    virtual void FreeRender() = 0;

    /// Copies the page, which the next Render parses unless it was open before. The animation XML
    /// may be empty.
    virtual bool OpenFile(std::string_view page, std::string_view animationXml, int pageId) = 0;
    virtual bool OpenFileAtPath(const std::string& pagePath, const std::string& animationPath,
                                int pageId) = 0;
    virtual bool IsLoaded() const = 0;
    virtual void CloseFile() = 0;
    /// Ends what plays on the open page, which stays at its step, and draws it again.
    virtual bool ReOpenFile() = 0;

    /// Clears the whole canvas to the background colour and draws the page into the viewport.
    virtual void Render(page::Canvas& canvas) = 0;
    /// In the canvas's units, from its top left corner.
    virtual void SetViewport(float x, float y, float width, float height) = 0;
    virtual void SetBackgroundColor(int red, int green, int blue) = 0;

    /// The number of effects plus one.
    virtual int GetAnimationCount() const = 0;
    /// Plays the way to the step, or with forward off jumps there at the next OnTimer.
    virtual void GotoAnimation(int step, bool forward) = 0;
    /// NextAnimation and PrevAnimation answer the new step, -1 when there is none.
    virtual int NextAnimation() = 0;
    virtual int PrevAnimation() = 0;
    virtual void OnTimer() = 0;
    /// Shows a moment: 1.5 is half-way from step 1 to 2, -0.5 half-way through the transition.
    virtual void SetAnimations(float position) = 0;

    virtual int GetVersion() const = 0; // 0 without a page
    /// In pixels; 0 until the page was parsed.
    virtual int GetMovieWidth() const = 0;
    virtual int GetMovieHeight() const = 0;

    /// Whether the page keeps its proportions inside the viewport. Holds for all players.
    virtual void SetKeepAspect(bool keep) = 0;
    virtual bool GetKeepAspect() const = 0;
    /// Holds for all players, and changes no picture: text is always drawn from its outlines.
    virtual void SetFontBitmaps(bool make) = 0;
    virtual bool GetFontBitmaps() const = 0;
    /// Pages with so many bitmaps or more are refused; 0 sets no limit.
    virtual void SetTextureLimit(int limit) = 0;
};

std::unique_ptr<SwfPlayerBase> CreateSwfPlayer();
/// The sink isn't told.
inline void DestroySwfPlayer(std::unique_ptr<SwfPlayerBase>& player) { player.reset(); }
