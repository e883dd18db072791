/*
 * Keeps a header or footer view for each section in sight and hands unused ones on to sections
 * that come into view. layout() carries over known bands, has new ones made and leaves the rest to
 * SpareBands, which hides adopted views until take() finds one that fits.
 */
#include "platform/view/scroll/TableBands.h"

#include "platform/view/base/Animation.h"
#include "platform/view/base/View.h"

namespace ui {

View* SpareBands::take(const QString& identifier, const std::type_info& type) {
    for (auto& [view, use] : kept_) {
        // The exact type has to match too, as one identifier may stand for views of different
        // classes.
        if (!use.isSpare || use.identifier != identifier || typeid(*view) != type) continue;
        use.isSpare = false;
        view->setHidden(false);
        view->setNeedsLayout(); // for what it will hold, though its size may be the same
        return view;
    }
    return nullptr;
}

void SpareBands::leave(View* view) {
    if (!view) return;
    const auto kept = kept_.find(view);
    if (kept == kept_.end()) return (void)view->removeFromSuperview();
    kept->second.isSpare = true;
    view->setHidden(true);
}

void TableBands::layout(const TableRows& rows, const Span& seen, const Look& look) {
    auto before = std::exchange(views_, {});
    for (int section = rows.sectionAt(seen.top);
         section < rows.sections() && rows.section(section).top < seen.bottom; ++section) {
        const Span place = look.place(section);
        if (place.height() <= 0 || !place.meets(seen)) continue;
        const QRectF frame(0, place.top, look.width, place.height());
        const auto known = before.extract(section);
        // A null from make() is stored as well, so a section without a view isn't asked again
        // while it stays in sight.
        auto*& view = views_[section];
        if (known) {
            view = known.mapped();
            if (view && view->frame() != frame) view->setFrame(frame);
            continue;
        }
        withoutAnimation([&] {
            view = look.make(section);
            if (view) view->setFrame(frame);
        });
    }
    // Only now do they become spare, so make() can't get them in this same pass.
    for (auto& [section, view] : before) spare_.leave(view);
}

void TableBands::drop(int section) {
    const auto band = views_.extract(section);
    if (band) spare_.leave(band.mapped());
}

void TableBands::clear() {
    for (auto& [section, view] : std::exchange(views_, {})) spare_.leave(view);
}

} // namespace ui
