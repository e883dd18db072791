/*
 * Places a thin bar along one edge of a view so that its length and position tell which part of a
 * range is seen. Each show() makes it opaque again and sets a timer that fades it out.
 */
#include "platform/view/scroll/ScrollIndicator.h"

#include <cmath>

#include "platform/view/base/Animation.h"

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr double thickness = 2.5;
constexpr double gap = 3;
constexpr double shortest = 36;

} // namespace

ScrollIndicator::ScrollIndicator(Qt::Orientation direction) : direction_(direction) {
    setBackgroundColor(rgb(0, 0, 0, 0.35));
    setCornerRadius(thickness / 2);
    setTouchable(false);
}

void ScrollIndicator::show(double offset, const Roll::Range& range, const QSizeF& view) {
    const bool across = direction_ == Qt::Horizontal;
    const double size = across ? view.width() : view.height();
    const double way = range.last - range.first;
    const double at = range.cut(offset);
    // Past an end the indicator is squeezed together there.
    const double length = std::max(size * size / (size + way), shortest) - std::abs(offset - at);
    const double shown = std::max(length, 2 * thickness);
    // Needs a range with some way in it, as it divides by it. A 600 high view with 1400 to go gets
    // 600 * 600 / 2000 = 180; halfway the bar starts at 3 + 0.5 * 414 = 210.
    const double start = gap + (at - range.first) / way * (size - 2 * gap - shown);
    setAlpha(1);
    setFrame(across ? QRectF(start, view.height() - gap - thickness, shown, thickness)
                    : QRectF(view.width() - gap - thickness, start, thickness, shown));
    fade_.once(500ms, [this] { animate(0.25, [this] { setAlpha(0); }); });
}

} // namespace ui
