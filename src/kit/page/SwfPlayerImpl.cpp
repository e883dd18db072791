/*
 * Draws a page at a position, a number whose whole part counts the effects that have played and
 * whose fraction says how far the next one is; between -1 and 0 the slide transition plays.
 * OpenFile checks and keeps the page, and the next Render parses it through BeginIfNew.
 * GotoAnimation sets step and tick and starts the timer. OnTimer then turns both into a position,
 * which SetAnimations puts onto the movie's clips for Render to draw.
 */
#include "kit/page/SwfPlayerImpl.h"

#include <cmath>
#include <utility>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/files/WholeFile.h"
#include "kit/page/swf/PageFile.h"

using namespace page;

namespace {

/// From this tick the next OnTimer goes straight to the step.
constexpr int jumpTick = ticksPerStep + 1;

int toPixels(float twips) { return static_cast<int>(std::ceil(twips / twipsPerPixel)); }

} // namespace

std::unique_ptr<SwfPlayerBase> CreateSwfPlayer() { return std::make_unique<SwfPlayerImpl>(); }

bool SwfPlayerImpl::OpenFile(std::string_view page, std::string_view animationXml, int pageId) {
    if (!IsRenderReady()) return false;
    // No view is to wait for a page that is replaced before it was shown.
    const bool isAwaited = std::exchange(page_.isNew, false);
    // pageId_ is still the old page's here, and isNew is already off, so a call back from the sink
    // can't report that page twice.
    if (isAwaited && sink_) sink_->OnOpenComplete(this, pageId_);
    OpenPage last = std::exchange(page_, {});
    CloseFile();
    pageId_ = pageId;

    if (page.empty()) return Refuse("swf size = 0 error");
    // A page without a count is taken to be at the limit: with 20, a page of 20 bitmaps or of no
    // count is refused, one of 19 passes.
    if (bitmapLimit_ > 0 && !isPicture(page) &&
        countBitmaps(page).value_or(bitmapLimit_) >= bitmapLimit_) {
        return Refuse("too many bitmaps");
    }
    page_.version = versionOf(page);
    if (page_.version == 0) return Refuse("swf version error");

    // A class opens its page anew for each step. Its pictures can take long to decode.
    if (last.bytes == page && last.animationXml == animationXml) {
        // Targets point into the movie, so the two move together. The captured states are still
        // those after loading, and ShowClipsOf puts them back.
        page_.movie = std::move(last.movie);
        page_.targets = std::move(last.targets);
    }
    page_.bytes = page;
    page_.animationXml = animationXml;
    // Parsed now and not in Render, so that a step can be counted or chosen before the first draw.
    page_.animations = ParseAnimationXml(animationXml);
    page_.isNew = true;
    CallNeedDraw();
    return true;
}

bool SwfPlayerImpl::OpenFileAtPath(const std::string& pagePath, const std::string& animationPath,
                                   int pageId) {
    return OpenFile(readWholeFile(pagePath).value_or(""), readWholeFile(animationPath).value_or(""),
                    pageId);
}

void SwfPlayerImpl::CloseFile() {
    page_ = {};
    CallKillTimer();
    CallNeedDraw();
}

bool SwfPlayerImpl::ReOpenFile() {
    if (!IsRenderReady()) return false;
    if (!page_.isNew && page_.movie) GotoAnimation(page_.step, false);
    CallNeedDraw();
    return true;
}

void SwfPlayerImpl::Render(Canvas& canvas) {
    if (!IsRenderReady()) return;
    canvas.clear(background_);
    BeginIfNew();
    const bool startsHidden = page_.animations.transition && page_.step == 0;
    // Up to tick 1 at most position -1 was shown, where no progress is set and so no cover would
    // be drawn: the page would flash up before its transition.
    if (startsHidden && page_.tick <= 1) return;

    if (sink_) sink_->OnBeginDraw(this);
    if (page_.movie) page_.movie->draw(canvas, PageToCanvas());
    if (sink_) sink_->OnEndDraw(this);
    if (page_.movie) DrawSlideTransition(canvas);
}

void SwfPlayerImpl::SetViewport(float x, float y, float width, float height) {
    viewport_ = {x, y, x + width, y + height};
}

void SwfPlayerImpl::SetBackgroundColor(int red, int green, int blue) {
    background_ = {uint8_t(red), uint8_t(green), uint8_t(blue)};
}

int SwfPlayerImpl::GetMovieWidth() const {
    return page_.movie ? toPixels(page_.movie->frame().width()) : 0;
}

int SwfPlayerImpl::GetMovieHeight() const {
    return page_.movie ? toPixels(page_.movie->frame().height()) : 0;
}

bool SwfPlayerImpl::IsRenderReady() const {
    return renderReady_ || Refuse("Render not ready [ERROR]");
}

bool SwfPlayerImpl::Refuse(const char* why) const {
    logWarn("SwfPlayerImpl, ", why, ", pageId=", pageId_, " this=", this);
    return false;
}

void SwfPlayerImpl::BeginIfNew() {
    if (!page_.isNew || !LoadMovie()) return;
    page_.isNew = false;
    if (sink_) sink_->OnOpenComplete(this, pageId_);
    // A step chosen before the first draw, perhaps by the sink just now, is kept. ShowTick then
    // sets up the clips, as OnTimer did nothing while there was no movie.
    if (page_.step == 0) {
        AutoTrigger(false);
        GotoAnimation(0, true);
    }
    ShowTick();
}

bool SwfPlayerImpl::LoadMovie() {
    if (page_.movie) return true;
    page_.movie = readPage(page_.bytes);
    if (!page_.movie) return false;
    if (Clip* mark = page_.movie->findClip(converterClipName)) mark->visible = false;
    CaptureClipStates();
    return true;
}

void SwfPlayerImpl::CaptureClipStates() {
    page_.targets.clear();
    for (const Effect& effect : page_.animations.effects) {
        Clip* clip = page_.movie->findClip(effect.clipName);
        // An effect without a clip gets an empty entry, because targets and effects share their
        // index.
        page_.targets.push_back(clip ? Target{clip, clip->state} : Target{});
    }
}

Matrix SwfPlayerImpl::PageToCanvas() const {
    const Rect& frame = page_.movie->frame();
    Rect area = viewport_;
    if (keepAspect_) {
        // The tighter side decides: a frame of 800 x 600 in a viewport of 400 x 400 gets scale
        // 0.5, and 50 stays free above and below.
        const float scale = std::min(area.width() / frame.width(), area.height() / frame.height());
        const float beside = (area.width() - frame.width() * scale) / 2;
        const float above = (area.height() - frame.height() * scale) / 2;
        area = {area.x0 + beside, area.y0 + above, area.x1 - beside, area.y1 - above};
    }
    return Matrix::mapping(frame, area);
}

void SwfPlayerImpl::DrawSlideTransition(Canvas& canvas) const {
    const Transition* transition = page_.animations.transition;
    if (!transition || !page_.transitionProgress) return;
    const Path cover =
        transitionCover(*transition, page_.movie->frame(), *page_.transitionProgress, page_.tick);
    canvas.fillPath({&cover, PageToCanvas()}, background_, {});
}

void SwfPlayerImpl::GotoAnimation(int step, bool forward) {
    const int rest = page_.animations.restAtOrAfter(step);
    if (rest < 0) {
        Refuse("GotoAnimation [Error] Out Of Range");
        return;
    }
    page_.step = rest;
    // Tick 0 begins one step back, jumpTick shows the step at once. Stopping the timer first makes
    // CallSetTimer announce a new start even if it was running.
    page_.tick = PlaysWayTo(step, forward) ? 0 : jumpTick;
    CallKillTimer();
    CallSetTimer();
}

bool SwfPlayerImpl::PlaysWayTo(int step, bool forward) const {
    const Animations& animations = page_.animations;
    // Effect n leads from step n to n + 1, hence the step - 1 below. A step reached by an exit
    // effect is jumped to.
    if (!forward || animations.restAtOrAfter(step) != step) return false;
    if (step == 0) return animations.transition != nullptr;
    const Effect& effect = animations.effects[step - 1];
    return effect.startsStep() && !effect.exit;
}

int SwfPlayerImpl::NextAnimation() {
    // page_.step is already the step being played to, so a call in the middle cuts that short and
    // goes on from there.
    const int step = page_.animations.restAtOrAfter(page_.step + 1);
    if (step >= 0) GotoAnimation(step, true);
    return step;
}

int SwfPlayerImpl::PrevAnimation() {
    const int step = page_.animations.restAtOrBefore(page_.step - 1);
    if (step >= 0) GotoAnimation(step, false);
    return step;
}

// With N ticks per step, playing takes N + 1 calls, from position step - 1 up to step. A jump
// takes one.
void SwfPlayerImpl::OnTimer() {
    if (!timerRunning_ || !page_.movie) return;
    const int tick = page_.tick;
    ShowTick();
    if (tick < ticksPerStep) {
        ++page_.tick;
    } else {
        CallKillTimer();
        AutoTrigger(tick == ticksPerStep);
    }
    CallNeedDraw();
}

void SwfPlayerImpl::ShowTick() {
    const int left = std::max(ticksPerStep - page_.tick, 0);
    SetAnimations(float(page_.step) - float(left) / ticksPerStep);
}

void SwfPlayerImpl::AutoTrigger(bool forward) {
    const Animations& animations = page_.animations;
    if (page_.step < animations.lastStep() && !animations.effects[page_.step].startsStep()) {
        GotoAnimation(page_.step + 1, forward);
    }
}

void SwfPlayerImpl::SetAnimations(float position) {
    if (!renderReady_ || !page_.movie || std::isnan(position)) return;
    position = std::clamp(position, -1.f, float(page_.animations.lastStep()));
    // Floor and not a plain cast: -0.5 must give -1 and progress 0.5. 1.5 gives 1 and 0.5, so the
    // effect at index 1 is applied. NaN would pass the clamp, so it is turned away above.
    const int played = static_cast<int>(std::floor(position));
    const float progress = position - float(played);
    const bool whole = progress * 100000 < 1;

    // Every clip with an effect starts again from its captured state, or the offsets of Fly would
    // add up from tick to tick.
    ShowClipsOf(played, whole ? played : played + 1);
    page_.transitionProgress.reset();
    if (whole) return;
    if (played < 0) page_.transitionProgress = progress;
    else ApplyEffect(played, progress);
}

void SwfPlayerImpl::ShowClipsOf(int played, int begun) {
    const std::vector<Effect>& effects = page_.animations.effects;
    // Backwards: of several effects of one clip, the first says when it appears.
    for (int i = page_.animations.lastStep() - 1; i >= 0; --i) {
        const auto& [clip, captured] = page_.targets[i];
        if (!clip) continue;
        clip->visible = effects[i].visibleWhenLoaded || i < begun;
        clip->state = captured;
        clip->mask.reset();
    }
    // An exit effect hides its clip only once it has played: at position 1.5 effect 1 has begun,
    // but only effect 0 has played.
    for (int i = 0; i < played; ++i) {
        if (effects[i].exit && page_.targets[i].clip) page_.targets[i].clip->visible = false;
    }
}

void SwfPlayerImpl::ApplyEffect(int index, float progress) {
    const Effect& effect = page_.animations.effects[index];
    Clip* clip = page_.targets[index].clip;
    if (!clip) return;

    if (effect.type == "Fly") {
        const Point offset =
            flyOffset(effect.direction, GetMovieWidth(), GetMovieHeight(), progress);
        clip->state.matrix.tx += offset.x;
        clip->state.matrix.ty += offset.y;
    } else if (const auto mask = maskOf(effect.type, effect.direction)) {
        clip->mask = std::make_shared<Path>(
            effectMask(*mask, page_.movie->boundsOf(effect.clipName), progress));
    } else {
        // All remaining types fade in: at progress 0.25 the clip's alpha is multiplied by a
        // quarter.
        clip->state.colours = {.multiply{1, 1, 1, progress}};
    }
}

// The flag changes before the sink is told, so a call back from it sees the new state, and a
// second call tells it nothing.
void SwfPlayerImpl::CallSetTimer() {
    if (timerRunning_) return;
    timerRunning_ = true;
    if (sink_) sink_->OnSetTimer(this);
}

void SwfPlayerImpl::CallKillTimer() {
    if (!timerRunning_) return;
    timerRunning_ = false;
    if (sink_) sink_->OnKillTimer(this);
}

void SwfPlayerImpl::CallNeedDraw() {
    if (sink_) sink_->NeedDraw(this);
}
