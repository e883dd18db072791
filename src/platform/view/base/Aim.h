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
    Aim(View* root, const QPointF& at);

    /// False where something else has taken its place, also another dialog or another row of a
    /// list. A control that was made anew is the same one.
    bool isSameAs(const Aim& other) const;

private:
    platform::Weak<View> view_;
    platform::Weak<View> page_; // or the dialog: what it lies in and fills the window
    const std::type_info* kind_ = nullptr;
    QRectF place_; // in the window
    QString name_;
    QString row_; // the name of the row that it lies in
};

} // namespace ui
