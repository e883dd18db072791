#include "platform/view/ScrollView.h"

#include <cmath>

#include "platform/core/Clock.h"
#include "platform/view/Animation.h"
#include "platform/view/Gesture.h"
#include "platform/view/Roll.h"
#include "platform/view/ScrollIndicator.h"
#include "platform/view/Window.h"

namespace ui {
namespace {

using platform::Clock;
using Seconds = std::chrono::duration<double>;

constexpr double animationSeconds = 0.3;
constexpr double wheelSeconds = 0.12;

/// Holds the subviews and moves. Not touched itself: what is beside them belongs to the scroll
/// view.
class Content : public View {
public:
    bool contains(const QPointF&) const override { return true; }
    View* hitTest(const QPointF& point) override {
        auto* hit = View::hitTest(point);
        return hit == this ? nullptr : hit;
    }
};

} // namespace

struct ScrollView::Private {
    enum class Motion { None, Rolling, Animated };

    explicit Private(ScrollView& view) : view(view) {}

    Roll::Range range(Qt::Orientation direction) const {
        const bool across = direction == Qt::Horizontal;
        const double before = across ? insets.left() : insets.top();
        const double after = across ? insets.right() : insets.bottom();
        const double content = across ? contentSize.width() : contentSize.height();
        const double last = content + after - (across ? view.width() : view.height());
        return {-before - (across ? heldOpen.left() : heldOpen.top()),
                std::max(last, -before) + (across ? heldOpen.right() : heldOpen.bottom())};
    }

    bool moves(Qt::Orientation direction) const {
        const auto way = range(direction);
        return way.last > way.first || (bounces && alwaysBounces.testFlag(direction));
    }

    QPointF cut(const QPointF& at) const {
        return {range(Qt::Horizontal).cut(at.x()), range(Qt::Vertical).cut(at.y())};
    }

    void moveTo(const QPointF& to);
    void endsMoved();
    void updatePan();

    void dragged(PanGesture& gesture);
    double draggedTo(Qt::Orientation direction, double raw) const;
    double grabbedAt(Qt::Orientation direction, double seen) const;
    void letGo(const QPointF& velocity);

    void start(Motion kind, const Roll& toX, const Roll& toY);
    QPointF nextPage(const QPointF& direction) const;
    void showMotion();
    void freeze();
    void stop();
    void arrive();

    void zoomTo(double scale, const QPointF& around);

    void showIndicator(ScrollIndicator*& bar, Qt::Orientation direction);

    ScrollView& view;
    Content* content = nullptr;
    PanGesture* pan = nullptr;
    PinchGesture* pinch = nullptr;

    QPointF offset;
    QSizeF contentSize;
    QMarginsF insets;
    QMarginsF heldOpen;
    QSizeF laidOut;
    bool paging = false;
    double step = 0;
    bool scrollable = true;
    bool bounces = true;
    Qt::Orientations alwaysBounces;

    bool dragging = false;
    bool held = false; // stopped by a finger that has not moved yet
    QPointF grabbed;   // where the offset would be if there were no ends

    Motion motion = Motion::None;
    Roll x = Roll::still(0);
    Roll y = Roll::still(0);
    Clock::time_point began;
    platform::Timer arrival;
    platform::Living frames;
    bool telling = false; // inside didScroll()
    bool newEnds = false; // since the movement began

    bool indicators = true;
    ScrollIndicator* horizontal = nullptr;
    ScrollIndicator* vertical = nullptr;

    double smallest = 1;
    double largest = 1;
    double scale = 1;
    View* zoomed = nullptr;
};

ScrollView::ScrollView(const QRectF& frame) : View(frame), private_(new Private(*this)) {
    setClips(true);
    private_->content = add<Content>();
    private_->content->setSize(frame.size());
    setInner(private_->content);
    private_->pan = addGesture<PanGesture>([this](PanGesture& pan) { private_->dragged(pan); });
    private_->updatePan();
}

ScrollView::~ScrollView() = default;

void ScrollView::setContentSize(const QSizeF& size) {
    if (size == private_->contentSize) return;
    private_->contentSize = size;
    private_->updatePan();
    if (!isMoving()) private_->moveTo(private_->cut(private_->offset));
}

QSizeF ScrollView::contentSize() const { return private_->contentSize; }

void ScrollView::setOffset(const QPointF& offset, bool animated) {
    auto& p = *private_;
    if (animated) {
        p.freeze();
        p.start(Private::Motion::Animated, Roll::eased(p.offset.x(), offset.x(), animationSeconds),
                Roll::eased(p.offset.y(), offset.y(), animationSeconds));
        return;
    }
    // Endless pages move the content back while they are dragged or roll: the movement goes on.
    if (p.telling || p.dragging) {
        const auto by = offset - p.offset;
        p.grabbed += by;
        p.x.shift(by.x());
        p.y.shift(by.y());
        return p.moveTo(offset);
    }
    const bool rolled = p.motion == Private::Motion::Rolling;
    p.stop();
    p.moveTo(offset);
    if (rolled && onRest) onRest();
}

QPointF ScrollView::offset() const { return private_->offset; }

void ScrollView::setInsets(const QMarginsF& insets) {
    private_->insets = insets;
    private_->endsMoved();
}

QMarginsF ScrollView::insets() const { return private_->insets; }

void ScrollView::setHeldOpen(const QMarginsF& room) {
    private_->heldOpen = room;
    private_->endsMoved();
}

void ScrollView::setStep(double step) { private_->step = step; }

void ScrollView::scrollTo(const QRectF& rect, bool animated) {
    auto& p = *private_;
    const auto leastMove = [](double offset, double size, double from, double to) {
        if (from < offset || to - from > size) return from;
        return to > offset + size ? to - size : offset;
    };
    const QRectF seen = bounds().marginsRemoved(p.insets);
    const QPointF to(leastMove(p.offset.x() + seen.x(), seen.width(), rect.left(), rect.right()),
                     leastMove(p.offset.y() + seen.y(), seen.height(), rect.top(), rect.bottom()));
    const auto offset = p.cut(to - seen.topLeft());
    if (offset != p.offset) setOffset(offset, animated);
}

void ScrollView::setPaging(bool paging) { private_->paging = paging; }

void ScrollView::setScrollable(bool scrollable) {
    private_->scrollable = scrollable;
    private_->updatePan();
}

void ScrollView::setBounces(bool bounces) {
    private_->bounces = bounces;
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
    if (p.pinch) return;
    p.pinch = addGesture<PinchGesture>([this](PinchGesture& pinch) {
        if (pinch.state() == Gesture::State::Ended) return;
        private_->zoomTo(private_->scale * pinch.scale(), pinch.location(this));
        pinch.setScale(1);
    });
}

void ScrollView::setZoomScale(double scale, bool animated) {
    const auto change = [&] { private_->zoomTo(scale, bounds().center()); };
    animated ? animate(animationSeconds, change) : change();
}

double ScrollView::zoomScale() const { return private_->scale; }

bool ScrollView::isDragging() const { return private_->dragging; }

bool ScrollView::isMoving() const {
    return private_->dragging || private_->held || private_->motion != Private::Motion::None;
}

void ScrollView::didScroll() {
    if (onScroll) onScroll();
}

void ScrollView::layoutSubviews() {
    auto& p = *private_;
    if (p.laidOut == size()) return;
    const bool wasShown = !p.laidOut.isEmpty();
    p.laidOut = size();
    p.content->setSize(size());
    p.updatePan();
    if (wasShown && !isMoving()) p.moveTo(p.cut(p.offset));
}

/// A touch on something that moves stops it, and does nothing else.
View* ScrollView::hitTest(const QPointF& point) {
    auto* hit = View::hitTest(point);
    return hit && private_->motion == Private::Motion::Rolling ? this : hit;
}

void ScrollView::touchBegan(const Touch&) {
    auto& p = *private_;
    if (p.motion == Private::Motion::None) return;
    p.freeze();
    p.held = true;
}

void ScrollView::touchEnded(const Touch&) {
    if (!std::exchange(private_->held, false)) return;
    private_->letGo({});
    if (!isMoving() && onRest) onRest();
}

void ScrollView::touchCancelled() {
    // The drag that takes the touch over begins right after this, unless it is another view's.
    if (private_->held) platform::later(this, [this] { touchEnded({}); });
}

bool ScrollView::wheelTurned(const Wheel& wheel) {
    auto& p = *private_;
    const bool rolls = p.motion != Private::Motion::None;
    const QPointF from = rolls ? QPointF(p.x.end(), p.y.end()) : p.offset;
    const QPointF to = p.cut(from - wheel.delta);
    if (!p.scrollable || p.dragging || to == from) return false;
    if (p.paging) {
        if (!rolls) setOffset(p.nextPage(-wheel.delta), true);
        return true;
    }
    if (wheel.precise) {
        setOffset(to);
        return true;
    }
    p.freeze();
    p.start(Private::Motion::Rolling, Roll::eased(p.offset.x(), to.x(), wheelSeconds),
            Roll::eased(p.offset.y(), to.y(), wheelSeconds));
    return true;
}

QPointF ScrollView::Private::nextPage(const QPointF& direction) const {
    const auto step = [](double way, double size) { return way == 0 ? 0 : way > 0 ? size : -size; };
    return cut(offset +
               QPointF(step(direction.x(), view.width()), step(direction.y(), view.height())));
}

void ScrollView::Private::moveTo(const QPointF& to) {
    if (to == offset) return;
    offset = to;
    content->setOrigin(-to);
    showIndicator(horizontal, Qt::Horizontal);
    showIndicator(vertical, Qt::Vertical);
    const bool outer = std::exchange(telling, true);
    view.didScroll();
    telling = outer;
}

void ScrollView::Private::endsMoved() {
    updatePan();
    if (view.isMoving()) {
        newEnds = true;
    } else if (cut(offset) != offset) {
        letGo({});
    }
}

void ScrollView::Private::updatePan() {
    const bool across = moves(Qt::Horizontal);
    const bool along = moves(Qt::Vertical);
    pan->setEnabled(scrollable && (across || along));
    pan->setDirection(across && along ? PanGesture::Direction::Any
                      : across        ? PanGesture::Direction::Horizontal
                                      : PanGesture::Direction::Vertical);
}

double ScrollView::Private::draggedTo(Qt::Orientation direction, double raw) const {
    const auto way = range(direction);
    const double inside = way.cut(raw);
    if (!bounces || !moves(direction)) return inside;
    return inside +
           rubber(raw - inside, direction == Qt::Horizontal ? view.width() : view.height());
}

double ScrollView::Private::grabbedAt(Qt::Orientation direction, double seen) const {
    const double inside = range(direction).cut(seen);
    return inside +
           unrubber(seen - inside, direction == Qt::Horizontal ? view.width() : view.height());
}

/// What lies under `around`, a place in the scroll view, stays there.
void ScrollView::Private::zoomTo(double wanted, const QPointF& around) {
    const QPointF fixed = (offset + around) / scale;
    scale = std::clamp(wanted, smallest, largest);
    if (!zoomed) return;
    zoomed->setZoom(scale);
    view.setContentSize(zoomed->bounds().size() * scale);
    zoomed->setCenter({contentSize.width() / 2, contentSize.height() / 2});
    moveTo(cut(fixed * scale - around));
    if (view.onZoom) view.onZoom();
}

void ScrollView::Private::dragged(PanGesture& gesture) {
    const auto state = gesture.state();
    if (state == Gesture::State::Began) {
        freeze();
        held = false;
        dragging = true;
        grabbed = {grabbedAt(Qt::Horizontal, offset.x()), grabbedAt(Qt::Vertical, offset.y())};
        if (view.onDragBegin) view.onDragBegin();
    }
    if (!dragging) return;
    grabbed -= gesture.translation();
    gesture.setTranslation({});
    moveTo({draggedTo(Qt::Horizontal, grabbed.x()), draggedTo(Qt::Vertical, grabbed.y())});
    if (state == Gesture::State::Began || state == Gesture::State::Changed) return;

    view.didLetGo();
    dragging = false;
    letGo(state == Gesture::State::Ended ? -gesture.velocity() : QPointF());
    if (view.onDragEnd) view.onDragEnd(offset, motion == Motion::Rolling);
}

void ScrollView::Private::letGo(const QPointF& velocity) {
    const auto roll = [this](Qt::Orientation direction, double from, double speed, double size) {
        if (!moves(direction)) return Roll::still(from);
        if (paging) return Roll::page(from, speed, range(direction), size);
        return Roll::release(from, speed, range(direction), bounces, step);
    };
    start(Motion::Rolling, roll(Qt::Horizontal, offset.x(), velocity.x(), view.width()),
          roll(Qt::Vertical, offset.y(), velocity.y(), view.height()));
}

void ScrollView::Private::start(Motion kind, const Roll& toX, const Roll& toY) {
    const double seconds = std::max(toX.duration(), toY.duration());
    if (kind == Motion::Rolling && seconds == 0) return;
    motion = kind;
    newEnds = false;
    x = toX;
    y = toY;
    began = Clock::now();
    auto& window = Window::shared();
    window.willDraw.connect(&frames, [this] { showMotion(); });
    if (window.quickWindow()) window.quickWindow()->update();
    arrival.once(std::chrono::duration_cast<Clock::duration>(Seconds(seconds)),
                 [this] { arrive(); });
}

void ScrollView::Private::showMotion() {
    const double seconds = Seconds(Clock::now() - began).count();
    moveTo({x.at(seconds), y.at(seconds)});
    if (auto* window = Window::shared().quickWindow()) window->update();
}

/// Ends a movement where it is seen now.
void ScrollView::Private::freeze() {
    if (motion == Motion::None) return;
    showMotion();
    stop();
}

void ScrollView::Private::stop() {
    const auto was = std::exchange(motion, Motion::None);
    arrival.stop();
    Window::shared().willDraw.disconnect(&frames);
    if (was == Motion::Animated && view.onScrollAnimationEnd) view.onScrollAnimationEnd();
}

void ScrollView::Private::arrive() {
    moveTo({x.end(), y.end()});
    const bool rolled = motion == Motion::Rolling;
    stop();
    // It was on its way to a place that is no longer there.
    if (std::exchange(newEnds, false) && cut(offset) != offset) return letGo({});
    if (rolled && view.onRest) view.onRest();
}

void ScrollView::Private::showIndicator(ScrollIndicator*& bar, Qt::Orientation direction) {
    const auto way = range(direction);
    if (!indicators || way.last <= way.first) return;
    if (!bar) {
        view.setInner(nullptr); // it doesn't move with the content
        bar = view.add<ScrollIndicator>(direction);
        view.setInner(content);
    }
    bar->show(direction == Qt::Horizontal ? offset.x() : offset.y(), way, view.size());
}

} // namespace ui
