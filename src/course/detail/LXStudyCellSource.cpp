/*
 * Builds what the parts of a goods table can share: the strip of tabs, a section heading and the
 * way to report an event. Both tab changes and events end at the delegate.
 */
#include "course/detail/LXStudyCellSource.h"

#include "course/CourseLook.h"
#include "ui/LXHeadSelectView.h"

ui::View* LXStudyCellSource::newTabStrip(const QStringList& titles, Part shown) {
    auto* strip = new LXHeadSelectView({0, 0, ui::screenWidth(), headingHeight});
    strip->setBackgroundColor(Qt::white);
    strip->setItems(titles.isEmpty() ? QStringList{"课程简介", "课程服务"} : titles);
    strip->setSelectIndex(shown == Part::Introduction ? 0 : 1);
    // Holds its own weak pointer to the delegate instead of this, so a tap does nothing once the
    // delegate is gone. Index 0 is the introduction and another index the service part.
    strip->selectBlock = [table = delegate](int index) {
        if (table) table->studyDetailesWithState(index == 0 ? Part::Introduction : Part::Service);
    };
    return strip;
}

ui::View* LXStudyCellSource::newHeading(const QString& title, double top) {
    auto* heading = new ui::View({0, 0, ui::screenWidth(), headingHeight});
    plain::addText(heading, {plain::margin, top, heading->width() - 110, 20}, title, 16,
                   artwork::noteGray);
    return heading;
}

void LXStudyCellSource::tell(const detail::Event& event) const {
    if (delegate) delegate->didSelectCell(event);
}
