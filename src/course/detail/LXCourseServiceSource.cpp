/*
 * Fills a table with the privileges of a goods, five to a row, and the items of the chosen
 * segment. setCourseData keeps a copy of the data, items() picks the list that selectSegment_
 * points to, and the table's calls read from these. isBuy decides what a tap does: it is told as
 * an event, or a toast says to buy first. Tabs and Content have headings but no rows.
 */
#include "course/detail/LXCourseServiceSource.h"

#include <array>

#include "app/Usage.h"
#include "app/views/LXCourseInfoCell.h"
#include "course/CourseLook.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/screens/Dialogs.h"

using namespace course;
using plain::margin;

namespace {

using Privilege = LXCourseService_serviceList;

constexpr int privilegesInRow = 5;
constexpr double privilegeRowHeight = 75;
constexpr auto buyFirst = "购买后可查看";

class LXPrivilegeView : public ui::Control {
public:
    explicit LXPrivilegeView(const QRectF& frame) : Control(frame) {
        icon_->setContentMode(ui::ContentMode::Fit);
        icon_->setCornerRadius(10);
        name_->setShrinksToWidth(0.6);
    }

    void show(const Privilege& privilege) {
        icon_->setWebImage(privilege.img);
        name_->setText(privilege.name);
    }

private:
    ui::ImageView* icon_ = add<ui::ImageView>(QRectF(width() / 2 - 20, 0, 40, 40));
    ui::Label* name_ = plain::addText(this, {0, height() - 16, width(), 16}, {}, 11, artwork::ink,
                                      ui::Alignment::Center);
};

class LXCourseService_PrivilegeCell : public ui::TableCell {
public:
    LXCourseService_PrivilegeCell() {
        setHighlightColor(Qt::transparent);
        const double gap = 20;
        // What both margins and the four gaps leave is shared by five: of 330 between the margins,
        // 80 go to the gaps and each view gets 50.
        const double each =
            (ui::screenWidth() - 2 * margin - (privilegesInRow - 1) * gap) / privilegesInRow;
        for (int index = 0; auto*& view : viewArray_) {
            view = content()->add<LXPrivilegeView>(
                QRectF(margin + index++ * (each + gap), 5, each, privilegeRowHeight - 10));
        }
    }

    void cellForArray(const QList<Privilege>& privileges,
                      const std::function<void(const Privilege&)>& onTap) {
        for (int index = 0; auto* view : viewArray_) {
            view->setHidden(index >= privileges.size());
            // Past the end value() gives an empty privilege. A last row of two thus hides views
            // three to five and refills them too, so a reused cell doesn't keep what they showed
            // before.
            const auto privilege = privileges.value(index++);
            view->show(privilege);
            // Copied into the closure, since the list comes from mid() as a temporary and is gone
            // by the time of a tap.
            view->onTap = [onTap, privilege] { onTap(privilege); };
        }
    }

private:
    std::array<LXPrivilegeView*, privilegesInRow> viewArray_{};
};

} // namespace

void LXCourseServiceSource::setCourseData(const LXCourseServiceData& data) {
    courseData_ = data;
    // The chosen segment survives new data if it still exists. With the third of three chosen and
    // two left, it goes back to the first.
    if (selectSegment_ >= data.info.tabs.size()) selectSegment_ = 0;
}

QList<LXCourseService_list> LXCourseServiceSource::items() const {
    // Without tabs value() gives an empty one, and so an empty list.
    return courseData_.info.tabs.value(selectSegment_).list;
}

int LXCourseServiceSource::numberOfRows(ui::TableView&, int section) {
    // Rounds up: 7 privileges give 11 / 5 = 2 rows, 5 give 9 / 5 = 1, and none gives 0.
    if (section == Privileges)
        return int(courseData_.servers.list.size() + privilegesInRow - 1) / privilegesInRow;
    return section == Items ? int(items().size()) : 0;
}

double LXCourseServiceSource::heightForRow(ui::TableView&, ui::IndexPath path) {
    return path.section == Privileges ? privilegeRowHeight : 93;
}

double LXCourseServiceSource::heightForHeader(ui::TableView&, int section) {
    switch (section) {
        case Tabs:
            return hasBuy ? 0 : headingHeight;
        case Privileges:
            return courseData_.servers.list.isEmpty() ? 0 : headingHeight;
        case Content:
            // An empty title alone doesn't remove the heading; type has to test false as well.
            return courseData_.info.type || !courseData_.info.title.isEmpty() ? headingHeight : 0;
        default:
            return courseData_.info.tabs.size() < 2 ? 0 : 40;
    }
}

ui::View* LXCourseServiceSource::viewForHeader(ui::TableView&, int section) {
    switch (section) {
        case Tabs:
            return newTabStrip({}, Part::Service);
        case Privileges:
            return newHeading(courseData_.servers.title, 15);
        case Content:
            return newContentHeading();
        default:
            return newSegments();
    }
}

ui::View* LXCourseServiceSource::newContentHeading() {
    auto* heading = newHeading(courseData_.info.title, 15);
    // The trial list is offered before buying and for the Recorded type; otherwise the heading
    // stays plain.
    if (isBuy || courseData_.info.type != LXCourseInfoCell::Recorded) return heading;
    auto* trial = heading->add<ui::Button>(QRectF(heading->width() - 90, 5, 80, 40), " 试听列表",
                                           ui::systemFont(13), artwork::deepBlue);
    trial->setImage(ui::Image::named("study_try"));
    trial->onTap = [this] { tell(detail::TryList{}); };
    return heading;
}

ui::View* LXCourseServiceSource::newSegments() {
    QStringList names;
    for (const auto& tab : courseData_.info.tabs) names << tab.name;
    auto* header = new ui::View;
    auto* segments = header->add<ui::SegmentedControl>(
        QRectF(margin, 6, ui::screenWidth() - 2 * margin, 27), names);
    // The header is made anew on each request, so it takes the choice from selectSegment_.
    // onChange is set afterwards, so restoring the choice can't start an update.
    segments->setSelected(selectSegment_);
    segments->onChange = [this](int index) {
        selectSegment_ = index;
        if (delegate) delegate->updateCourseStateWithSection(Items);
    };
    return header;
}

ui::TableCell* LXCourseServiceSource::cellForRow(ui::TableView& table, ui::IndexPath path) {
    if (path.section == Privileges) {
        auto* cell = table.dequeue<LXCourseService_PrivilegeCell>("serviceCellIdentifier");
        // With 7 privileges, row 1 starts at 5 and gets the remaining 2.
        cell->cellForArray(
            courseData_.servers.list.mid(qsizetype(path.row) * privilegesInRow, privilegesInRow),
            [this](const Privilege& privilege) { privilegeTapped(privilege); });
        return cell;
    }
    auto* cell = table.dequeue<LXCourseInfoCell>("dataCellIdentifier");
    cell->cellForList(items().at(path.row), courseData_.info.type, isBuy);
    return cell;
}

void LXCourseServiceSource::privilegeTapped(const Privilege& privilege) const {
    const auto event = isBuy ? "good_topic" : "good_topicno";
    if (isBuy) tell(detail::Url{privilege.url});
    else ui::toast(buyFirst);
    // A privilege without a name still reacts to the tap but isn't counted.
    if (!privilege.name.isEmpty()) countEvent(event, "service", privilege.name);
}

void LXCourseServiceSource::didSelectRow(ui::TableView&, ui::IndexPath path) {
    // In a row of privileges each view takes its own tap, so the row itself has nothing to do.
    if (path.section != Items) return;
    if (isBuy) tell(detail::EnterCourse{items().at(path.row)});
    else ui::toast(buyFirst);
}
