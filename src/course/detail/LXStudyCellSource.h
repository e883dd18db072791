#pragma once

#include "course/detail/DetailEvent.h"
#include "platform/core/Weak.h"
#include "platform/view/scroll/TableView.h"

class LXStudyDetailsDelegate {
public:
    enum class Part { Introduction, Service };

    virtual void studyDetailesWithState(Part part) = 0;
    virtual void updateCourseStateWithSection(int section) = 0;
    virtual void didSelectCell(const detail::Event& event) = 0;

protected:
    ~LXStudyDetailsDelegate() = default;
};

/// One of the two parts that the table of a goods shows below its header.
class LXStudyCellSource : public ui::TableDataSource, public ui::TableDelegate {
public:
    using Part = LXStudyDetailsDelegate::Part;

    platform::Weak<LXStudyDetailsDelegate> delegate;
    bool hasBuy = false; // the part is the whole page, without the strip of tabs

protected:
    static constexpr double headingHeight = 50;

    ui::View* newTabStrip(const QStringList& titles, Part shown);
    static ui::View* newHeading(const QString& title, double top);
    void tell(const detail::Event& event) const;
};
