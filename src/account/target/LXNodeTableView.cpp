/*
 * Lists schools or majors, either flat or in groups that fold under a head. showSchools and
 * showMajors pass their records to the one template show, which sorts them by parent into
 * dataArray_; the table callbacks read from that alone. A tap on a head flips the group's
 * isExpand, and a tap on a row without a tick hands its choice to onNodeSelect_.
 */
#include "account/target/LXNodeTableView.h"

#include <map>

#include "account/AccountLook.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"

using namespace account;

namespace {

constexpr double nodeHeight = 44;
constexpr double headHeight = 60;

// The two overloads let show() compare parents as numbers, whether the record keeps its pid as a
// number or as text.
int numberOf(int pid) { return pid; }
int numberOf(const QString& pid) { return platform::intValue(pid); }

class LXNodeTableViewCell : public ui::TableCell {
public:
    LXNodeTableViewCell() {
        setBackgroundColor(Qt::transparent);
        // The member initializers below have run by now, so the image exists.
        selectImageView_->setCenter({ui::screenWidth() - 20, nodeHeight / 2});
    }
    void cellForData(const LXNodeCellData& item) {
        titleLabel_->setText(item.customObject.name);
        // Set either way, as a reused cell may still show the tick of another row.
        selectImageView_->setHidden(!item.isSelect);
    }

private:
    ui::Label* titleLabel_ = addText(content(), {20, 0, ui::screenWidth() - 55, nodeHeight}, {}, 14,
                                     ui::rgb(109, 109, 109));
    ui::View* selectImageView_ =
        content()->add<ui::ImageView>(ui::Image::named("icon_school_selected"));
};

class LXNodeHeadView : public ui::Control {
public:
    LXNodeHeadView() {
        setBackgroundColor(Qt::white);
        iconImageView_->setContentMode(ui::ContentMode::Center);
        numberLabel_->setBackgroundColor(artwork::borderGray);
        numberLabel_->setCornerRadius(8);
        plain::addHairline(this, 0, headHeight, ui::rgb(215, 215, 215));
    }
    void viewForData(const LXNodeHeadData& group) {
        iconImageView_->setImage(
            ui::Image::named(group.isExpand ? "icon_major_array_down" : "icon_major_array_right"));
        titleLabel_->setText(group.title);
        numberLabel_->setText(QString::number(group.childArray.size()));
        // Grows with the number but never below 16, the height, so short numbers sit in a circle:
        // a text 6 wide gives 16, one 20 wide gives 28. The right edge stays 10 from the screen's.
        const double width =
            std::max(numberLabel_->sizeThatFits(ui::screenSize()).width() + 8, 16.0);
        numberLabel_->setFrame(ui::screenWidth() - 10 - width, headHeight / 2 - 8, width, 16);
    }

private:
    ui::ImageView* iconImageView_ = add<ui::ImageView>(QRectF(15, headHeight / 2 - 6, 12, 12));
    ui::Label* titleLabel_ =
        addText(this, {32, headHeight / 2 - 10, ui::screenWidth() / 2, 20}, {}, 15);
    ui::Label* numberLabel_ = addText(this, {}, {}, 12, Qt::white, ui::Alignment::Center);
};

} // namespace

LXNodeTableView::LXNodeTableView(const QRectF& frame, ListType listType, QStringList tickedIds,
                                 OnChoice onNodeSelect)
    : TableView(frame),
      listType_(listType),
      tickedIds_(std::move(tickedIds)),
      onNodeSelect_(std::move(onNodeSelect)) {
    setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    setBackgroundColor(ui::rgb(248, 248, 248));
    setRowHeight(nodeHeight);
    // A flat list has no heads; viewForHeader returns null for it to match.
    setSectionHeights(listType == Flat ? 0 : headHeight, 0);
    setDataSource(this);
    setDelegate(this);
}

void LXNodeTableView::showSchools(const QList<LXSchoolObject>& schools) {
    show(schools, &LXSchoolObject::schoolId);
}
void LXNodeTableView::showMajors(const QList<LXMajorObject>& majors) {
    show(majors, &LXMajorObject::majorId);
}

/// Shows the records by parent, in the order of numbers for schools and of texts for majors.
/// Records before the first parent that isn't 0 belong to no group.
template <class Record>
void LXNodeTableView::show(const QList<Record>& records, QString Record::*id) {
    // The map's key order becomes the order of the groups. Texts compare by character, so "10"
    // comes before "9". Within a group the records keep the order in which they came.
    std::map<decltype(Record::pid), LXNodeHeadData> byParent;
    for (const auto& record : records) {
        auto& group = byParent[record.pid];
        // The first record of a parent gives the group its title.
        if (group.childArray.isEmpty()) group.title = record.pname;
        group.childArray.append({{record.*id, record.name}, tickedIds_.contains(record.*id)});
    }

    dataArray_.clear();
    // One untitled group, open from the start since it has no head to tap, takes in all records
    // below, those of parent 0 included.
    if (listType_ == Flat) dataArray_.append({.title = {}, .isExpand = true});
    int parent = 0;
    for (auto& [pid, group] : byParent) {
        // Yields the previous parent and stores the present one. In two levels, parents 0, 3 and 5
        // give two groups: 0 equals the starting value and finds no group to join, while 3 and 5
        // each differ from the one before. Neighbouring texts with the same number, such as "03"
        // and "3", share a group.
        const int last = std::exchange(parent, numberOf(pid));
        if (listType_ == TwoLevel && last != parent) {
            dataArray_.append(std::move(group));
        } else if (!dataArray_.isEmpty()) {
            dataArray_.last().childArray += group.childArray;
        }
    }
    reload();
}

int LXNodeTableView::numberOfRows(TableView&, int section) {
    const auto& group = dataArray_[section];
    // A folded group keeps its records and reports no rows; the count in its head still comes from
    // childArray.
    return group.isExpand ? int(group.childArray.size()) : 0;
}

ui::TableCell* LXNodeTableView::cellForRow(TableView&, ui::IndexPath path) {
    auto* cell = dequeue<LXNodeTableViewCell>("listCell");
    cell->cellForData(dataArray_[path.section].childArray[path.row]);
    return cell;
}

ui::View* LXNodeTableView::viewForHeader(TableView&, int section) {
    if (listType_ == Flat) return nullptr;
    auto* head = dequeueHeader<LXNodeHeadView>("nodeHead");
    head->viewForData(dataArray_[section]);
    // Set on each use, because a reused head still carries the action of its former section.
    head->onTap = [this, section] {
        dataArray_[section].isExpand = !dataArray_[section].isExpand;
        reloadSection(section);
    };
    return head;
}

void LXNodeTableView::didSelectRow(TableView&, ui::IndexPath path) {
    // A copy, so the choice stays valid even if the callback leads to a new list.
    const auto item = dataArray_[path.section].childArray[path.row];
    // Rows that already have a tick ignore the tap, so the callback hears of new choices only.
    if (!item.isSelect) call(onNodeSelect_, item.customObject);
}
