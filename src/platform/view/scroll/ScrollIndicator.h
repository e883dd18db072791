#pragma once

#include "platform/core/Clock.h"
#include "platform/view/base/View.h"
#include "platform/view/controls/Roll.h"

namespace ui {

/// The bar at the edge of a scroll view that says what part is seen. Fades away when nothing moves.
class ScrollIndicator : public View {
public:
    explicit ScrollIndicator(Qt::Orientation direction);

    /// Shows which part a view of that size shows at an offset in the range.
    void show(double offset, const Roll::Range& range, const QSizeF& view);

private:
    Qt::Orientation direction_;
    platform::Timer fade_;
};

} // namespace ui
