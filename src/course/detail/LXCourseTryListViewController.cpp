/*
 * Lists the trial lessons of one goods and plays the tapped one in full screen. The rows and the
 * taps both read from the paged list that viewDidLoad sets up.
 */
#include "course/detail/LXCourseTryListViewController.h"

#include "course/CourseLook.h"
#include "player/LXCCPlayerView.h"

void LXCourseTryListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("试听列表");
    auto* table = plain::addFilling<LXRefreshTableView>(view());
    table->setShowHeaderView(false);
    // This comes before setDataSource because numberOfRows reads through trials_ without a check.
    trials_.emplace(
        table, 0,
        [this](bool, auto done) { LXVideoTryListCommand().getTryListWithGoodsID(goodsID_, done); },
        [](auto& output) { return output.list; });
    table->setSeparators(true, plain::margin, artwork::lineGray);
    table->setDataSource(this);
    table->setDelegate(this);
}

ui::TableCell* LXCourseTryListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<ui::TableCell>("trylistCell");
    cell->textLabel()->setFont(ui::systemFont(14));
    cell->textLabel()->setTextColor(artwork::darkGray);
    cell->textLabel()->setText(trials_->rows[path.row].name);
    return cell;
}

void LXCourseTryListViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    auto trial = trials_->rows[path.row];
    const bool isLast = path.row + 1 == trials_->rows.size();
    // The player gets a copy that names the lesson after it. With 3 rows, a tap on row 1 passes
    // the id of row 2, and a tap on row 2 passes an empty id.
    trial.nextid = isLast ? "" : trials_->rows[path.row + 1].tryvideoID;
    LXCCPlayerView::playInFullScreen(this, trial, true);
}
