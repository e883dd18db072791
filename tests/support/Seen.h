#pragma once

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <typeinfo>

#include "platform/view/base/View.h"

/// What can be seen in a window. Only inline and virtual functions of views are called here, so
/// that it also serves a plug-in, which can't link to the application (tests/day).
namespace seen {

/// The name of a class, without what stands around that.
inline QString nameOf(const std::type_info& type) {
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
    return QString(name.get()).section("::", -1);
}

/// Visits what isn't hidden, from back to front; not the parts that a control with a text is made
/// of.
template <class Visit>
void visitShown(ui::View* view, const Visit& visit) {
    if (view->isHidden() || view->alpha() < 0.01) return;
    visit(view);
    if (!view->shownText().isEmpty()) return;
    for (auto* child : view->subviews()) visitShown(child, visit);
}

/// Whether a view can be seen at its place in the root: inside the window and covered by nothing
/// that isn't part of it or around it.
inline bool isUncovered(const ui::View& view, const QRectF& place, ui::View& root) {
    const auto area = place & root.bounds();
    if (area.isEmpty()) return false;
    const auto* front = root.hitTest(area.center());
    return !front || front == &view || view.isAncestorOf(front) || front->isAncestorOf(&view);
}

} // namespace seen
