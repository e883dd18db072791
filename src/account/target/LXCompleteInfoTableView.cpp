/*
 * Shows the exam target as titled rows, those of target schools with a delete button, and adds a
 * footer for one more school. The owner supplies rows and actions; the footer depends on how many
 * rows the schools' section holds.
 */
#include "account/target/LXCompleteInfoTableView.h"

#include "account/AccountLook.h"
#include "account/target/Choice.h"

using plain::addText;
using Row = LXCompleteInfoTableViewCell::Row;

// Must match the place of the schools in the list that LXCompleteInfoViewController::constructData
// passes to setRows.
constexpr int schoolsSection = 2;

LXCompleteInfoTableViewCell::LXCompleteInfoTableViewCell()
    : deleteButton_(content()->add<ui::Button>(QRectF(20, Row::height / 2 - 9, 18, 18))),
      titleLabel_(addText(content(), {20, 0, 80, Row::height}, {}, 14)),
      infoLabel_(addText(content(), {}, {}, 14, artwork::blue, ui::Alignment::Right)) {
    setAccessory(Accessory::Arrow);
    setHighlightColor(Qt::transparent);
    deleteButton_->setImage(ui::Image::named("icon_login_delschool"));
    deleteButton_->setHitMargin(12);
}

void LXCompleteInfoTableViewCell::cellForDic(const Row& row) {
    titleLabel_->setText(row.title);
    titleLabel_->setX(row.remove ? deleteButton_->right() + 10 : 20);
    infoLabel_->setText(row.info);
    deleteButton_->setHidden(!row.remove);
    // Assigned even when empty, so a reused cell loses its former action.
    deleteButton_->onTap = row.remove;
    setNeedsLayout();
}

void LXCompleteInfoTableViewCell::layoutSubviews() {
    TableCell::layoutSubviews();
    // Follows the title, which shifts for the delete button: 110 without it, 138 with it.
    const double left = titleLabel_->right() + 10;
    infoLabel_->setFrame(left, 0, content()->width() - 5 - left, Row::height);
}

LXCompleteInfoTableView::LXCompleteInfoTableView(const QRectF& frame) : RowTable(frame) {
    setSectionHeights(16, 0);
}

bool LXCompleteInfoTableView::offersSchool(int section) const {
    return section == schoolsSection && rowsIn(section) < mostTargetSchools;
}

// Uses the same test as viewForFooter, so height and view agree; at three schools both vanish.
double LXCompleteInfoTableView::heightForFooter(TableView&, int section) {
    return offersSchool(section) ? Row::height : 0;
}

ui::View* LXCompleteInfoTableView::viewForFooter(TableView&, int section) {
    if (!offersSchool(section)) return nullptr;
    auto* footer = new ui::Control;
    footer->setBackgroundColor(Qt::white);
    // Read when the footer is built, so addSchools has to be set before the rows are shown.
    footer->onTap = addSchools;
    auto* icon = footer->add<ui::ImageView>(ui::Image::named("icon_login_addschool"));
    icon->setCenter({ui::screenWidth() / 2 - 45, Row::height / 2});
    addText(footer, {icon->right() + 10, 0, 100, Row::height}, "添加报考学校", 14, artwork::blue);
    return footer;
}
