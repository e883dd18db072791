/*
 * Remembers what lies under a point, so that two moments can be compared. The constructor climbs
 * from the view hit to the nearest one that takes presses, then notes its type, place and name,
 * the page that fills the root's place and the table row around it. Where nothing takes presses,
 * all of this stays empty.
 */
#include "platform/view/base/Aim.h"

#include "platform/view/scroll/TableView.h"

namespace ui {
namespace {

/// The longest text that a view shows. Numbers and states beside it may change with each tap.
QString nameOf(const View* view) {
    QString name = view->shownText();
    for (const View* part : view->subviews()) {
        const QString text = part->isHidden() ? QString() : nameOf(part);
        if (text.size() > name.size()) name = text;
    }
    return name;
}

bool takesPresses(const View* view) {
    return view->takesTaps() || !view->gestures().empty() || dynamic_cast<const TableCell*>(view);
}

QRectF placeOf(const View* view) { return view->convertTo(nullptr, view->bounds()); }

} // namespace

Aim::Aim(View* root, const QPointF& at) {
    View* view = root->hitTest(at);
    while (view && !takesPresses(view)) view = view->superview();
    if (!view) return;
    view_ = view;
    kind_ = &typeid(*view);
    place_ = placeOf(view);
    name_ = nameOf(view);
    View* page = view;
    while (page != root && placeOf(page) != placeOf(root)) page = page->superview();
    page_ = page;
    while (view && !dynamic_cast<TableCell*>(view)) view = view->superview();
    if (view) row_ = nameOf(view);
}

bool Aim::isSameAs(const Aim& other) const {
    // Row and page are compared even for the same view, because a cell object may by now show
    // another row.
    if (row_ != other.row_ || page_.get() != other.page_.get()) return false;
    if (view_.get() == other.view_.get()) return true;
    return kind_ && other.kind_ && *kind_ == *other.kind_ && place_ == other.place_ &&
           name_ == other.name_;
}

} // namespace ui
