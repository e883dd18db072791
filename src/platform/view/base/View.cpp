/*
 * Keeps a tree of views with their places, layout and touch handling on top of Qt's item tree.
 * box_ holds a view's rectangle without rotation and zoom, and frames, conversions and hit tests
 * are derived from it. A new size or subview marks the view through need(); the marks climb
 * towards the top view, whose window is asked for a frame, and layoutIfNeeded() follows them down
 * again. superview_ and subviews_ are the real links, while superview() and insertSubview() hide
 * an inner view.
 */
#include "platform/view/base/View.h"

#include <QQuickWindow>
#include <QScopedValueRollback>
#include <QTransform>
#include <algorithm>
#include <cassert>
#include <climits>
#include <cmath>
#include <utility>

#include "kit/base/thread/MainThread.h"
#include "platform/core/Clock.h"
#include "platform/view/base/Animator.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"

namespace ui {
namespace {

/// One axis of a subview whose parent went from one length to another: what is flexible shares the
/// difference by its size.
void stretchAxis(double& start, double& length, double before, double after, int flexible,
                 int startFlag, int lengthFlag, int endFlag) {
    const double end = before - start - length;
    // For example, a parent goes from 100 to 150 and holds a view with start 20 and length 60,
    // flexible in length and end. total is 60 + 20 = 80, so the length gains 50 * 60 / 80 = 37.5
    // and the end gets the other 12.5.
    const double total = (flexible & startFlag ? start : 0) + (flexible & lengthFlag ? length : 0) +
                         (flexible & endFlag ? end : 0);
    const int parts = !!(flexible & startFlag) + !!(flexible & lengthFlag) + !!(flexible & endFlag);
    if (!parts) return;
    const auto share = [&](double part) {
        return (after - before) * (total > 0 ? part / total : 1.0 / parts);
    };
    const double oldStart = start;
    if (flexible & startFlag) start += share(oldStart);
    if (flexible & lengthFlag) length += share(length);
}

/// Points. Renderers place with floats, which have gaps further out, and count pixels in ints,
/// which would run over.
constexpr double farthest = 1 << 24;

/// Sizes also come from outside.
QRectF limited(const QRectF& box) {
    const auto within = [](double number) {
        // std::clamp would let NaN through, since each comparison with it is false.
        return std::isnan(number) ? 0 : std::clamp(number, -farthest, farthest);
    };
    return {within(box.x()), within(box.y()), within(box.width()), within(box.height())};
}

} // namespace

void DestroyLater::operator()(View* view) const {
    platform::later(view, [view] { view->destroy(); });
}

View::View(const QRectF& frame) {
    assert(isMainThread());
    setFlag(ItemHasContents);
    setFrame(frame);
}

View::~View() {
    if (animated_) Animator::shared().forget(this);
    if (superview_) std::erase(superview_->subviews_, this);
    // The list is taken out and superview_ cleared first, or each child's destructor would erase
    // itself from the list being walked.
    for (View* view : std::exchange(subviews_, {})) {
        view->superview_ = nullptr;
        delete view;
    }
}

void View::destroy() {
    endLives();
    delete this;
}

void View::endLives() {
    endLife();
    for (View* view : std::vector(subviews_)) view->endLives();
}

// The tree

void View::addSubview(View* view) { insertSubview(view, INT_MAX); }

void View::insertSubview(View* view, int index) {
    if (inner_) return inner_->insertSubview(view, index);
    // A view put below itself would close a ring, and the walks up superview_ would not end.
    assert(!isInside(view));
    if (view->superview_ == this) {
        // The index counts without the view itself: in A, B, C, moving A to 1 gives B, A, C.
        std::erase(subviews_, view);
    } else {
        view->leaveSuperview();
    }
    index = std::clamp(index, 0, int(subviews_.size()));
    subviews_.insert(subviews_.begin() + index, view);
    view->superview_ = this;
    view->setParentItem(this);
    // Qt draws siblings in its own order, which has to match subviews_, because hitTest() goes by
    // that list.
    if (index > 0) {
        view->stackAfter(subviews_[size_t(index) - 1]);
    } else if (subviews_.size() > 1) {
        view->stackBefore(subviews_[1]);
    }
    need(LayoutPass);
    if (view->inRounded_) view->redrawAll();
    view->mayMeetCorners();
    view->tellMovedToWindow();
}

void View::bringSubviewToFront(View* view) {
    if (view->superview() == this) addSubview(view);
}

void View::sendSubviewToBack(View* view) {
    if (view->superview() == this) insertSubview(view, 0);
}

Owned<> View::removeFromSuperview() {
    if (!superview_) return {};
    detach();
    return Owned<>(this);
}

void View::detach() {
    leaveSuperview();
    setParentItem(nullptr);
    tellMovedToWindow();
}

void View::leaveSuperview() {
    if (!superview_) return;
    std::erase(superview_->subviews_, this);
    std::exchange(superview_, nullptr)->need(LayoutPass);
}

void View::removeAllSubviews() {
    for (View* view : std::vector(subviews())) view->removeFromSuperview();
}

View* View::superview() const {
    if (!superview_ || !superview_->superview_) return superview_;
    View* above = superview_->superview_;
    // A view in an inner one gets the view around that; the inner one itself gets its real parent.
    return above->inner_ == superview_ ? above : superview_;
}

bool View::isInside(const View* ancestor) const {
    for (const View* view = this; view; view = view->superview_) {
        if (view == ancestor) return true;
    }
    return false;
}

Window* View::shownIn() const { return window() ? &Window::shared() : nullptr; }

void View::tellMovedToWindow() {
    const bool now = window() != nullptr;
    if (now == inWindow_) return;
    inWindow_ = now;
    didMoveToWindow();
    for (View* view : std::vector(subviews_)) view->tellMovedToWindow();
}

View* View::viewWithTag(int tag) {
    if (tag_ == tag) return this;
    for (View* view : subviews_) {
        if (View* found = view->viewWithTag(tag)) return found;
    }
    return nullptr;
}

// Geometry

QRectF View::frame() const {
    if (rotation_ == 0 && zoom_ == 1) return box_;
    return toSuperview().mapRect(bounds());
}

void View::setFrame(const QRectF& frame) {
    const QSizeF before = box_.size();
    if (rotation_ == 0 && zoom_ == 1) {
        box_ = frame;
    } else if (frame.size() == size()) { // the outer box of a slanted view doesn't tell its size
        box_.moveCenter(frame.center());
    } else {
        // Turns and zooms the outer box back around its centre: with a zoom of 2 and no rotation,
        // a frame of 100 by 60 gives a box of 50 by 30.
        const QSizeF size = QTransform()
                                .rotate(-rotation_)
                                .scale(1 / zoom_, 1 / zoom_)
                                .mapRect(QRectF({0, 0}, frame.size()))
                                .size();
        box_ = {frame.center() - QPointF(size.width(), size.height()) / 2, size};
    }
    box_ = limited(box_);
    moved(Moving::Place);
    if (box_.size() != before) resized(before);
}

void View::setCenter(const QPointF& center) {
    box_.moveCenter(center);
    box_ = limited(box_);
    moved(Moving::Place);
}

void View::setRotation(double degrees) {
    rotation_ = degrees;
    moved(Moving::Rotation);
}

void View::setZoom(double factor) {
    const bool needsOtherPictures = sharpness(factor) != sharpness(zoom_);
    zoom_ = factor;
    moved(Moving::Zoom);
    if (needsOtherPictures) redrawAll();
}

void View::resized(const QSizeF& before) {
    need(LayoutPass | DrawingPass);
    for (View* view : std::vector(subviews_)) {
        if (!view->stretch_) continue;
        double x, y, width, height;
        view->frame().getRect(&x, &y, &width, &height);
        stretchAxis(x, width, before.width(), box_.width(), view->stretch_, FlexibleLeft,
                    FlexibleWidth, FlexibleRight);
        stretchAxis(y, height, before.height(), box_.height(), view->stretch_, FlexibleTop,
                    FlexibleHeight, FlexibleBottom);
        // setFrame() calls resized() in turn when the box changes its size, which carries the
        // stretching down the tree.
        view->setFrame(x, y, width, height);
    }
}

QTransform View::toSuperview() const {
    // QTransform applies the step added last first: the centre goes to the origin, then come zoom,
    // rotation and the move to the centre's place. With a box at 10, 20 of 100 by 40 and a zoom of
    // 2, the corner 0, 0 becomes -50, -20, then -100, -40, and ends at -40, 0.
    QTransform transform;
    transform.translate(box_.center().x(), box_.center().y());
    transform.rotate(rotation_).scale(zoom_, zoom_);
    return transform.translate(-box_.width() / 2, -box_.height() / 2);
}

QTransform View::toTop() const {
    QTransform transform;
    // Stops short of the top view, whose own place and rotation are left out, so results are in
    // its coordinates.
    for (const View* view = this; view->superview_; view = view->superview_) {
        transform *= view->toSuperview();
    }
    return transform;
}

QPointF View::convertTo(const View* other, const QPointF& point) const {
    const QPointF inWindow = toTop().map(point);
    return other ? other->toTop().inverted().map(inWindow) : inWindow;
}

QRectF View::convertTo(const View* other, const QRectF& rect) const {
    const QRectF inWindow = toTop().mapRect(rect);
    return other ? other->toTop().inverted().mapRect(inWindow) : inWindow;
}

// Layout

void View::setNeedsLayout() { need(LayoutPass); }

void View::need(quint8 passes) {
    needed_ |= passes;
    tellAbove();
}

/// Marks the way from the top to here, and asks for a frame when that is news at the top. A hidden
/// view keeps it to itself until it is shown.
void View::tellAbove() {
    const quint8 passes = needed_ | neededBelow_;
    View* view = this;
    while (View* above = view->superview_) {
        // Bits already set above mean that the way further up is marked, or waits at a hidden
        // view, so the walk can end.
        if (view->hidden_ || (above->neededBelow_ & passes) == passes) return;
        above->neededBelow_ |= passes;
        view = above;
    }
    if (auto* window = view->window()) window->update();
}

void View::layoutIfNeeded() {
    // An empty view keeps its mark until it has a size. layingOut_ keeps a layoutSubviews() that
    // calls back here from starting itself again.
    if ((needed_ & LayoutPass) && !box_.isEmpty() && !layingOut_) {
        const QScopedValueRollback inPass(layingOut_, true);
        layoutSubviews();
        needed_ &= quint8(~LayoutPass); // also for what it has just changed itself
    }
    if (!(neededBelow_ & LayoutPass)) return;
    // Cleared before the walk, so that a request made during it leaves a new mark. The view's own
    // pass came first, so subviews that it resized are served here.
    neededBelow_ &= quint8(~LayoutPass);
    for (View* view : std::vector(subviews_)) {
        if (view->superview_ == this && !view->hidden_) view->layoutIfNeeded();
    }
}

QSizeF View::sizeThatFits(const QSizeF&) const { return box_.size(); }

// Touch

void View::attach(std::unique_ptr<Gesture> gesture) {
    gesture->view_ = this;
    gestures_.push_back(std::move(gesture));
    // hitTest() passes over views that can't be touched, and their gestures would get nothing.
    touchable_ = true;
}

void View::removeGesture(Gesture* gesture) {
    const auto found = std::ranges::find(gestures_, gesture, &std::unique_ptr<Gesture>::get);
    if (found == gestures_.end()) return;
    // From here on TouchDispatcher::each() skips the gesture, though the object lives a little
    // longer.
    gesture->view_ = nullptr;
    // The gesture may be the one whose action is running.
    platform::later([removed = std::shared_ptr<Gesture>(std::move(*found))] {});
    gestures_.erase(found);
}

bool View::contains(const QPointF& point) const {
    // Right and bottom edges are left out, so a point on the line between two adjoining views
    // belongs to one of them.
    return point.x() >= 0 && point.y() >= 0 && point.x() < box_.width() &&
           point.y() < box_.height();
}

void View::touchBegan(const Touch& touch) {
    if (View* above = superview()) {
        // Goes up until a view overrides this; position is converted at each step, inWindow stays.
        above->touchBegan({convertTo(above, touch.position), touch.inWindow});
    }
}

void View::touchMoved(const Touch& touch) {
    if (View* above = superview()) {
        above->touchMoved({convertTo(above, touch.position), touch.inWindow});
    }
}

void View::touchEnded(const Touch& touch) {
    if (View* above = superview()) {
        above->touchEnded({convertTo(above, touch.position), touch.inWindow});
    }
}

void View::touchCancelled() {
    if (View* above = superview()) above->touchCancelled();
}

View* View::hitTest(const QPointF& point) {
    // contains() limits the subviews too: what sticks out of it is not hit. A zoom of 0 can't be
    // inverted, so the point handed in means nothing here.
    if (hidden_ || !touchable_ || alpha_ < 0.01 || zoom_ == 0 || !contains(point)) return nullptr;
    for (auto view = subviews_.rbegin(); view != subviews_.rend(); ++view) {
        const QPointF below = (*view)->toSuperview().inverted().map(point);
        if (View* hit = (*view)->hitTest(below)) return hit;
    }
    return this;
}

} // namespace ui
