#pragma once

#include <QPointF>
#include <QString>
#include <typeinfo>

#include "platform/core/Weak.h"
#include "platform/view/base/View.h"

namespace ui {

/// What a press is meant for: the control, the row or the page that lies there.
class Aim {
public:
    Aim() = default;
    Aim(View* root, const QPointF& at);

    /// False where something else has taken its place. A control that was made anew is the same
    /// one, and a cell that shows another row isn't.
    bool isSameAs(const Aim& other) const;

private:
    platform::Weak<View> view_;
    const std::type_info* kind_ = nullptr;
    QRectF place_; // in the window
    QString name_;
    QString row_; // the name of the row that it lies in
};

} // namespace ui
