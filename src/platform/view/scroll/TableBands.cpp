#include "platform/view/scroll/TableBands.h"

#include "platform/view/base/Animation.h"
#include "platform/view/base/View.h"

namespace ui {

void TableBands::layout(const TableRows& rows, const Span& seen, const Look& look) {
    auto before = std::exchange(views_, {});
    for (int section = rows.sectionAt(seen.top);
         section < rows.sections() && rows.section(section).top < seen.bottom; ++section) {
        const Span place = look.place(section);
        if (place.height() <= 0 || !place.meets(seen)) continue;
        const QRectF frame(0, place.top, look.width, place.height());
        const auto known = before.extract(section);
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
    for (auto& [section, view] : before)
        if (view) view->removeFromSuperview();
}

void TableBands::drop(int section) {
    const auto band = views_.extract(section);
    if (band && band.mapped()) band.mapped()->removeFromSuperview();
}

void TableBands::clear() {
    for (auto& [section, view] : std::exchange(views_, {}))
        if (view) view->removeFromSuperview();
}

} // namespace ui
