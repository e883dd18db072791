/*
 * Builds a screen-sized, almost opaque popup with a heading, a close button and a table of offers.
 * The view serves as the table's data source and delegate, and reads both its rows and its taps
 * from the one list handed to the constructor. It never closes itself: closing and choosing are
 * passed on through onClose and onActivity.
 */
#include "course/offers/LXUnionView.h"

#include "course/CourseLook.h"
#include "course/offers/LXActivityCell.h"
#include "platform/core/Callback.h"

LXUnionView::LXUnionView(QList<LXActivityDetail> activityArray)
    : View({{0, 0}, ui::screenSize()}), activityArray_(std::move(activityArray)) {
    setBackgroundColor(ui::rgb(255, 255, 255, 0.95));
    // What shines through behind the heading would be read as part of it.
    plain::addFill(this, {0, 0, width(), ui::navigationBarHeight}, Qt::white);
    const auto* title = plain::addText(this, {plain::margin, 30, 200, 24}, "联报优惠", 20);
    // Centred on the heading: that runs from 30 to 54, so its centre is 42 and the button spans 22
    // to 62.
    auto* close = add<ui::Button>(QRectF(width() - 40, title->centerY() - 20, 40, 40));
    close->setImage(ui::Image::named("study_replace_close"));
    close->onTap = [this] { call(onClose); };

    auto* list = plain::addFilling<ui::TableView>(this, ui::navigationBarHeight);
    list->setSeparators(false);
    list->setRowHeight(67);
    list->setDataSource(this);
    list->setDelegate(this);
}

ui::TableCell* LXUnionView::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXActivityCell>("unionCell");
    cell->cellForGoodsActivity(activityArray_[path.row]);
    return cell;
}

void LXUnionView::didSelectRow(ui::TableView&, ui::IndexPath path) {
    call(onActivity, activityArray_[path.row]);
}
