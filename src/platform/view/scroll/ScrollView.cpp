/*
 * Puts the public calls, touches and layout of a scroll view through to its Private, which holds
 * the offset and the running movement. Children go into an inner content view whose origin is the
 * negated offset, so scrolling moves one view. Calls that change the size, the insets or the room
 * held open end in endsMoved(), which brings the offset back between the ends, while direct jumps
 * end in moveTo(). A touch that stops a movement sets `held`, and that has to be cleared before
 * rest can be told.
 */
#include "platform/view/scroll/ScrollView.h"

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"
#include "platform/view/scroll/ScrollViewPrivate.h"

namespace ui {
namespace {

/// Holds the subviews and moves. Not touched itself: what is beside them belongs to the scroll
/// view.
class Content : public View {
public:
    // The content's frame is only as large as the scroll view, yet subviews lie far outside it.
    // Saying yes to every point keeps them within reach of a touch.
    bool contains(const QPointF&) const override { return true; }
    View* hitTest(const QPointF& point) override {
        auto* hit = View::hitTest(point);
        return hit == this ? nullptr : hit;
    }
};

/// Also tells of each finger that comes down somewhere in the content.
class Drag : public PanGesture {
public:
    Drag(std::function<void(PanGesture&)> action, std::function<void()> onTouch)
        : PanGesture(std::move(action)), onTouch_(std::move(onTouch)) {}

protected:
    void began(const QPointF& at) override {
        PanGesture::began(at);
        onTouch_();
    }

private:
    std::function<void()> onTouch_;
};

} // namespace

ScrollView::ScrollView(const QRectF& frame) : View(frame), private_(new Private(*this)) {
    setClips(true);
    private_->content = add<Content>();
    private_->content->setSize(frame.size());
    // From here on added children land in the content, so the content itself has to be added
    // before this.
    setInner(private_->content);
    private_->pan = addGesture<Drag>([this](PanGesture& pan) { private_->dragged(pan); },
                                     [this] { private_->touched(); });
    private_->updatePan();
}

ScrollView::~ScrollView() = default;

void ScrollView::setContentSize(const QSizeF& size) {
    if (size == private_->contentSize) return;
    private_->contentSize = size;
    private_->endsMoved(false);
}

QSizeF ScrollView::contentSize() const { return private_->contentSize; }

void ScrollView::setOffset(const QPointF& offset, bool animated) {
    using Motion = Private::Motion;
    // With a finger down an animated call moves nothing, but its end is still told, so a caller
    // that waits for it isn't left hanging.
    auto& p = *private_;
    // The content isn't pulled away from under a finger.
    if (animated && p.dragging)
        return platform::later(this, [this] { call(onScrollAnimationEnd); });
    if (animated) return p.glide(Motion::Animated, offset, Private::animationSeconds);

    // Endless pages move the content back while they are dragged or roll: the movement goes on.
    if (p.telling || p.dragging) {
        // The raw finger position and both curves move by the same amount as the offset. Going
        // from 1000 to 400 shifts them all by -600, so the next frame or finger movement carries
        // on from 400 instead of jumping back.
        const auto by = offset - p.offset;
        p.grabbed += by;
        p.x.shift(by.x());
        p.y.shift(by.y());
        return p.moveTo(offset);
    }
    // The callback comes last, so it already finds the new offset and no movement.
    const auto ended = p.halt();
    p.moveTo(offset);
    if (ended != Motion::None) call(ended == Motion::Animated ? onScrollAnimationEnd : onRest);
}

QPointF ScrollView::offset() const { return private_->offset; }

QPointF ScrollView::shownOffset() const { return -private_->content->origin(); }

void ScrollView::setInsets(const QMarginsF& insets) {
    private_->insets = insets;
    private_->endsMoved(true);
}

QMarginsF ScrollView::insets() const { return private_->insets; }

void ScrollView::setHeldOpen(const QMarginsF& room) {
    private_->heldOpen = room;
    private_->endsMoved(true);
}

void ScrollView::setStep(double step) { private_->step = step; }

void ScrollView::scrollTo(const QRectF& rect, bool animated) {
    auto& p = *private_;
    // With offset 100 and size 400, a rect from 450 to 550 gives 150, just enough to show its end.
    // One that starts before the offset, or is larger than the view, is shown from its start.
    const auto leastMove = [](double offset, double size, double from, double to) {
        if (from < offset || to - from > size) return from;
        return to > offset + size ? to - size : offset;
    };
    const QRectF seen = bounds().marginsRemoved(p.insets);
    const QPointF to(leastMove(p.offset.x() + seen.x(), seen.width(), rect.left(), rect.right()),
                     leastMove(p.offset.y() + seen.y(), seen.height(), rect.top(), rect.bottom()));
    // The move was worked out for the area inside the insets, so its corner is taken off again to
    // get an offset.
    const auto offset = p.cut(to - seen.topLeft());
    if (offset != p.offset) setOffset(offset, animated);
}

void ScrollView::setPaging(bool paging) { private_->paging = paging; }

void ScrollView::setScrollable(bool scrollable) {
    private_->scrollable = scrollable;
    private_->updatePan();
}

void ScrollView::setAlwaysBounces(Qt::Orientations directions) {
    private_->alwaysBounces = directions;
    private_->updatePan();
}

void ScrollView::setShowsIndicators(bool shown) { private_->indicators = shown; }

void ScrollView::setZoomRange(double smallest, double largest, View* zoomed) {
    auto& p = *private_;
    p.smallest = smallest;
    p.largest = std::max(smallest, largest);
    p.zoomed = zoomed;
    // One pinch gesture is enough: it reads the limits through zoomTo(), so a later call only has
    // to change them.
    if (p.pinch) return;
    p.pinch = addGesture<PinchGesture>([this](PinchGesture& pinch) {
        if (pinch.state() == Gesture::State::Ended) return;
        private_->zoomTo(private_->scale * pinch.scale(), pinch.location(this));
        // Starting again from 1 makes the next scale a factor on top of what has already been
        // applied.
        pinch.setScale(1);
    });
}

void ScrollView::setZoomScale(double scale) { private_->zoomTo(scale, bounds().center()); }

void ScrollView::zoomToRect(const QRectF& rect, bool animated) {
    if (rect.isEmpty()) return;
    auto& p = *private_;
    const QRectF seen = bounds();
    // The smaller ratio lets all of the rect fit: 100 x 100 in a view of 300 x 600 gives 3, not 6.
    const double scale = std::min(seen.width() / rect.width(), seen.height() / rect.height());
    const auto change = [&] { p.zoomTo(scale, seen.center(), rect.center()); };
    if (animated) animate(Private::animationSeconds, change);
    else change();
}

double ScrollView::zoomScale() const { return private_->scale; }

bool ScrollView::isDragging() const { return private_->dragging; }

bool ScrollView::isMoving() const {
    return private_->dragging || private_->held || private_->motion != Private::Motion::None;
}

void ScrollView::didScroll() { call(onScroll); }

void ScrollView::layoutSubviews() {
    auto& p = *private_;
    if (p.laidOut == size()) return;
    // Before the first layout there is no size to cut the offset with, so an offset set earlier is
    // kept as it is.
    const bool wasShown = !p.laidOut.isEmpty();
    p.laidOut = size();
    p.content->setFrame({-p.onPixels(p.offset), size()});
    if (wasShown) p.endsMoved(false);
    else p.updatePan();
}

/// A touch on something that rolls stops it, and does nothing else. What only creeps can be read,
/// so the touch is also for what lies there.
View* ScrollView::hitTest(const QPointF& point) {
    auto* hit = View::hitTest(point);
    return hit && private_->rollsFast() ? this : hit;
}

void ScrollView::touchBegan(const Touch&) {
    auto& p = *private_;
    if (p.motion == Private::Motion::None) return;
    p.freeze();
    // Keeps isMoving() true while the finger rests, so that new ends don't make the content spring
    // away under it.
    p.held = true;
}

void ScrollView::touchEnded(const Touch&) {
    // Cleared first, as isMoving() counts it too. Without speed letGo() only springs back or
    // snaps; if it starts nothing, this is the rest.
    if (!std::exchange(private_->held, false)) return;
    private_->letGo({});
    if (!isMoving()) call(onRest);
}

void ScrollView::touchCancelled() {
    // The drag that takes the touch over begins right after this, unless it is another view's.
    if (private_->held) platform::later(this, [this] { touchEnded({}); });
}

bool ScrollView::wheelTurned(const Wheel& wheel) { return private_->wheeled(wheel); }

} // namespace ui
