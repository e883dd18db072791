/*
 * Works out where the content may lie and moves it there, for a finger, the wheel or code.
 * Whatever the cause, the offset changes in moveTo(), which places the content, shows the
 * indicators and calls didScroll(). Movements that go on by themselves are a pair of curves, one
 * for each direction, set up by start(), read before each frame and ended by arrive(), freeze() or
 * halt(). Callbacks can scroll again, so state is settled before they run and looked at again
 * after them.
 */
#include <QQuickWindow>
#include <QScopedValueRollback>
#include <cmath>

#include "platform/core/Callback.h"
#include "platform/view/base/Window.h"
#include "platform/view/scroll/ScrollViewPrivate.h"

namespace ui {
namespace {

using platform::Clock;
using Seconds = std::chrono::duration<double>;

constexpr double wheelSeconds = 0.12;
constexpr double creep = 120; // points a second, at which a text can still be read

} // namespace

double ScrollView::Private::length(Qt::Orientation direction) const {
    return direction == Qt::Horizontal ? view.bounds().width() : view.bounds().height();
}

Roll::Range ScrollView::Private::range(Qt::Orientation direction) const {
    const bool across = direction == Qt::Horizontal;
    const double before = across ? insets.left() : insets.top();
    const double after = across ? insets.right() : insets.bottom();
    const double whole = across ? contentSize.width() : contentSize.height();
    // A 2000 high content with insets of 50 and 30 in an 800 high view goes from -50 to 2000 + 30
    // - 800 = 1230. If it is only 300 high, this gives -470, and the larger -50 is taken: both
    // ends meet and nothing scrolls.
    const double last = whole + after - length(direction);
    return {-before - (across ? heldOpen.left() : heldOpen.top()),
            std::max(last, -before) + (across ? heldOpen.right() : heldOpen.bottom())};
}

bool ScrollView::Private::moves(Qt::Orientation direction) const {
    const auto way = range(direction);
    return way.last > way.first || alwaysBounces.testFlag(direction);
}

QPointF ScrollView::Private::cut(const QPointF& at) const {
    return {range(Qt::Horizontal).cut(at.x()), range(Qt::Vertical).cut(at.y())};
}

void ScrollView::Private::moveTo(const QPointF& to) {
    if (to == offset) return;
    offset = to;
    content->setOrigin(-onPixels(to));
    showIndicator(horizontal, Qt::Horizontal);
    showIndicator(vertical, Qt::Vertical);
    // The offset is already set when didScroll() runs. While `telling` holds, a setOffset() from
    // in there shifts the movement instead of ending it.
    const QScopedValueRollback inCallback(telling, true);
    view.didScroll();
}

/// Where the content is shown. What is zoomed moves smoothly, and a page at rest fills the view.
QPointF ScrollView::Private::onPixels(const QPointF& at) const {
    if (scale != 1) return at;
    const auto placed = [&](double offset, double page) {
        // Only the distance from the nearest page is rounded. With pages of 360.4 the second one
        // starts at exactly 720.8, so at rest no strip of its neighbour shows.
        const double start = paging && page > 0 ? std::round(offset / page) * page : 0;
        return start + Window::shared().inWholePixels(offset - start);
    };
    return {placed(at.x(), length(Qt::Horizontal)), placed(at.y(), length(Qt::Vertical))};
}

void ScrollView::Private::showIndicator(ScrollIndicator*& bar, Qt::Orientation direction) {
    const auto way = range(direction);
    // Also keeps ScrollIndicator::show() from dividing by a range without length.
    if (!indicators || way.last <= way.first) return;
    if (!bar) {
        view.setInner(nullptr); // the bar doesn't move with the content
        bar = view.add<ScrollIndicator>(direction);
        view.setInner(content);
    }
    bar->show(direction == Qt::Horizontal ? offset.x() : offset.y(), way, view.bounds().size());
}

/// What now lies past an end springs back or is back at once; what rolls heeds the new ends.
void ScrollView::Private::endsMoved(bool springs) {
    updatePan();
    if (motion == Motion::Rolling && !paging) {
        // A new curve starts from the present place and momentum, so the content goes on without a
        // jerk but ends within the new range.
        const double now = secondsUnderWay();
        return start(Motion::Rolling, roll(Qt::Horizontal, x.at(now), x.momentum(now)),
                     roll(Qt::Vertical, y.at(now), y.momentum(now)));
    }
    // Other movements keep their aim; arrive() looks at this flag and corrects the place
    // afterwards.
    newEnds = true;
    if (view.isMoving() || cut(offset) == offset) return;
    if (springs) letGo({});
    else moveTo(cut(offset));
}

void ScrollView::Private::updatePan() {
    const bool across = moves(Qt::Horizontal);
    const bool along = moves(Qt::Vertical);
    pan->setEnabled(scrollable && (across || along));
    pan->setDirection(across && along ? PanGesture::Direction::Any
                      : across        ? PanGesture::Direction::Horizontal
                                      : PanGesture::Direction::Vertical);
}

/// What lies under `around`, a place in the scroll view, stays there.
void ScrollView::Private::zoomTo(double wanted, const QPointF& around) {
    // With offset 100, `around` 50 and scale 1 the fixed point is 150. At scale 2 it lies at 300,
    // so the offset becomes 300 - 50 = 250.
    zoomTo(wanted, around, (offset + around) / scale);
}

void ScrollView::Private::zoomTo(double wanted, const QPointF& around, const QPointF& fixed) {
    scale = std::clamp(wanted, smallest, largest);
    View* picture = zoomed.get();
    if (!picture) return;
    picture->setZoom(scale);
    // The content size has to follow the new scale before the offset is set, because cut() takes
    // its ends from that size.
    view.setContentSize(picture->bounds().size() * scale);
    picture->setCenter({contentSize.width() / 2, contentSize.height() / 2});
    view.setOffset(cut(fixed * scale - around));
    call(view.onZoom);
}

// Finger and wheel

/// Stops what creeps, unless it has yet to come to its right place.
void ScrollView::Private::touched() {
    const bool creeps = motion == Motion::Rolling && !rollsFast();
    // Setting the same offset moves nothing, but halts the movement and tells onRest.
    if (creeps && !snaps() && cut(offset) == offset) view.setOffset(offset);
}

void ScrollView::Private::dragged(PanGesture& gesture) {
    const auto state = gesture.state();
    if (state == Gesture::State::Began) {
        freeze();
        held = false;
        dragging = true;
        // Content caught past an end is seen at a squeezed distance. Turning that back into the
        // raw one keeps it from jumping at the first movement.
        grabbed = {grabbedAt(Qt::Horizontal, offset.x()), grabbedAt(Qt::Vertical, offset.y())};
        call(view.onDragBegin);
    }
    if (!dragging) return;
    grabbed -= gesture.translation();
    // Each call then brings only the movement since the last one.
    gesture.setTranslation({});
    moveTo({draggedTo(Qt::Horizontal, grabbed.x()), draggedTo(Qt::Vertical, grabbed.y())});
    if (state == Gesture::State::Began || state == Gesture::State::Changed) return;

    // `dragging` still holds here, so room held open by didLetGo() starts no spring of its own;
    // letGo() then aims at the new ends.
    view.didLetGo();
    dragging = false;
    letGo(state == Gesture::State::Ended ? -gesture.velocity() : QPointF());
    // A copy, so the handler keeps the value even if it scrolls.
    call(view.onDragEnd, QPointF(offset), motion == Motion::Rolling);
}

double ScrollView::Private::draggedTo(Qt::Orientation direction, double raw) const {
    const double inside = range(direction).cut(raw);
    if (!moves(direction) || raw == inside) return inside;
    return inside + rubber(raw - inside, length(direction));
}

double ScrollView::Private::grabbedAt(Qt::Orientation direction, double seen) const {
    const double inside = range(direction).cut(seen);
    return inside + unrubber(seen - inside, length(direction));
}

bool ScrollView::Private::wheeled(const Wheel& wheel) {
    const bool underWay = motion != Motion::None;
    // Turns add up from where the movement is heading: on the way to 100, another 50 aims at 150,
    // wherever the content is just now.
    const QPointF from = underWay ? QPointF(x.end(), y.end()) : offset;
    const QPointF to(wheeledTo(Qt::Horizontal, from.x(), -wheel.delta.x()),
                     wheeledTo(Qt::Vertical, from.y(), -wheel.delta.y()));
    // False also when there is nowhere left to go in that direction.
    if (!scrollable || dragging || to == from) return false;
    if (wheel.precise && !snaps()) {
        view.setOffset(to);
    } else if (!underWay || !(paging || wheel.precise)) { // else one slide would turn many pages
        glide(Motion::Wheeled, to, paging ? animationSeconds : wheelSeconds);
    }
    return true;
}

/// Pages and steps are turned one by one.
double ScrollView::Private::wheeledTo(Qt::Orientation direction, double from, double by) const {
    const auto way = range(direction);
    const double stride = paging ? length(direction) : step;
    if (by == 0 || stride <= 0) return way.cut(from + by);
    // Only the sign of the turn counts. With a stride of 100 and a range from 0, 230 is nearest to
    // 2, so it goes to 300 or back to 100.
    const double next = std::round((from - way.first) / stride) + (by > 0 ? 1 : -1);
    return way.cut(way.first + next * stride);
}

// Moving by itself

Roll ScrollView::Private::roll(Qt::Orientation direction, double from, double velocity) const {
    const auto way = range(direction);
    if (!moves(direction)) return Roll::settle(from, 0, way.cut(from));
    if (paging && length(direction) > 0) return Roll::page(from, velocity, way, length(direction));
    return Roll::release(from, velocity, way, step);
}

/// What snaps comes to rest also when the finger has left it in just the right place.
void ScrollView::Private::letGo(const QPointF& velocity) {
    const Roll toX = roll(Qt::Horizontal, offset.x(), velocity.x());
    const Roll toY = roll(Qt::Vertical, offset.y(), velocity.y());
    if (snaps() || toX.duration() > 0 || toY.duration() > 0) start(Motion::Rolling, toX, toY);
}

void ScrollView::Private::glide(Motion kind, const QPointF& to, double seconds) {
    // Comes before the curves are made, since it may move the offset to where the content is seen,
    // and they start from there.
    freeze();
    start(kind, Roll::eased(offset.x(), to.x(), seconds), Roll::eased(offset.y(), to.y(), seconds));
}

void ScrollView::Private::start(Motion kind, const Roll& toX, const Roll& toY) {
    halt();
    motion = kind;
    newEnds = false;
    x = toX;
    y = toY;
    began = Clock::now();
    auto& window = Window::shared();
    // Each frame reads its place from the clock, so a late frame doesn't slow the movement. Asking
    // for another update from within keeps the frames coming until halt() disconnects.
    window.willDraw.connect(&frames, [this] {
        const double now = secondsUnderWay();
        moveTo({x.at(now), y.at(now)});
        Window::shared().quickWindow()->update();
    });
    window.quickWindow()->update();
    // One timer ends both directions, so it waits for the longer curve.
    const Seconds seconds(std::max(toX.duration(), toY.duration()));
    arrival.once(std::chrono::duration_cast<Clock::duration>(seconds), [this] { arrive(); });
}

double ScrollView::Private::secondsUnderWay() const {
    return Seconds(Clock::now() - began).count();
}

bool ScrollView::Private::rollsFast() const {
    if (motion != Motion::Rolling) return false;
    const double now = secondsUnderWay();
    return std::max(std::abs(x.velocity(now)), std::abs(y.velocity(now))) > creep;
}

/// Ends a movement where it is seen now.
void ScrollView::Private::freeze() {
    const double now = secondsUnderWay();
    // The movement is over before moveTo() runs, so what didScroll() does there can't be taken for
    // a part of it. The curves outlast halt() and can still be read.
    const Motion ended = halt();
    if (ended == Motion::None) return;
    // Inside didScroll() the content has just been moved there.
    if (!telling) moveTo({x.at(now), y.at(now)});
    if (ended == Motion::Animated) call(view.onScrollAnimationEnd);
}

/// Tells nobody. Returns what it has ended.
ScrollView::Private::Motion ScrollView::Private::halt() {
    arrival.stop();
    Window::shared().willDraw.disconnect(&frames);
    return std::exchange(motion, Motion::None);
}

void ScrollView::Private::arrive() {
    const Motion ended = halt();
    // The last frame may have come short of the end. didScroll() may also start a new movement in
    // here, which is why `motion` is asked again below.
    moveTo({x.end(), y.end()});
    // The content was on its way to a place that is no longer there.
    if (motion == Motion::None && newEnds && cut(offset) != offset) letGo({});
    if (ended == Motion::Animated) return call(view.onScrollAnimationEnd);
    // Rest isn't told if a spring or a handler has just set the content moving; that movement's
    // own end tells it.
    if (motion == Motion::None) call(view.onRest);
}

} // namespace ui
