/*
 * Inspects the shared window's live view tree on the spot and stores nothing between calls.
 * shownViews() settles the layout first, then walks the tree with a test such as invitesTaps() or
 * showsWaiting(). isHit() and described() start from a point instead and ask the root view what
 * lies there.
 */
#pragma once

#include "platform/view/base/Window.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/TableView.h"

/// What the monkey sees in the window.
namespace sight {

using Views = std::vector<ui::View*>;

inline ui::Window& window() { return ui::Window::shared(); }
inline QRectF everywhere() { return window().rootView()->bounds(); }
inline QRectF areaOf(const ui::View* view) {
    // Clipped to the root's bounds, so a view scrolled wholly outside them yields an empty
    // rectangle.
    return view->convertTo(nullptr, view->bounds()) & everywhere();
}

inline void collect(ui::View* view, const std::function<bool(ui::View*)>& wanted, Views& found) {
    // Returning here drops the whole subtree, so a visible child of a hidden parent isn't found.
    if (view->isHidden() || view->alpha() < 0.01) return;
    if (wanted(view)) found.push_back(view);
    for (auto* below : view->subviews()) collect(below, wanted, found);
}

inline Views shownViews(const std::function<bool(ui::View*)>& wanted) {
    Views found;
    window().rootView()->layoutIfNeeded();
    collect(window().rootView(), wanted, found);
    return found;
}

inline bool isHit(const ui::View* view, const QPointF& at) {
    const auto* hit = window().rootView()->hitTest(at);
    // Either nesting counts: a label inside a button answers for the button, and a container
    // answers for a view within it.
    return hit && (hit->isInside(view) || view->isInside(hit));
}

inline bool invitesTaps(ui::View* view) {
    return view->takesTaps() || !view->gestures().empty() || dynamic_cast<ui::TableCell*>(view);
}

inline bool showsWaiting(ui::View* view) {
    const auto* wheel = dynamic_cast<ui::ActivityIndicator*>(view);
    const auto* picture = dynamic_cast<ui::ImageView*>(view);
    const bool isLoading = picture && picture->isAnimating() && picture->size() == QSizeF(120, 140);
    return ((wheel && wheel->isRunning()) || isLoading) && !areaOf(view).isEmpty();
}

inline QString described(const QPointF& at) {
    const auto* hit = window().rootView()->hitTest(at);
    return QString("%1,%2 %3 %4")
        .arg(int(at.x()))
        .arg(int(at.y()))
        .arg(hit ? typeid(*hit).name() : "", hit ? hit->shownText().left(20) : "");
}

} // namespace sight
