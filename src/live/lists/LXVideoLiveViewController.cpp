/*
 * Shows either live lessons or stage tests in one table and opens the item tapped. The route
 * carries two separate choices: type sets the title and what is requested, while cellType sets how
 * rows look and where a tap leads. list_ fetches and holds the rows that the table's methods read.
 */
#include "live/lists/LXVideoLiveViewController.h"

#include "app/routes/PracticeRoutes.h"
#include "app/views/LXCourseInfoCell.h"
#include "app/views/PlainLook.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"

void LXVideoLiveViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    const bool listsLessons = platform::intValue(route_.type) == 1;
    setTitle(listsLessons ? "直播指导" : "阶段测评");
    loadsEachTime = true; // papers open and lessons begin

    auto* table = plain::addFilling<LXRefreshTableView>(view());
    table->setSeparators(false);
    table->setRowHeight(89);
    list_.emplace(
        table, 0,
        [this, listsLessons](bool, auto done) {
            command_.getVideoLiveBylessonids(route_.ids, route_.sid, listsLessons ? 0 : 1, done);
        },
        [](auto& output) { return output.liveList; });
    // A tap on the notice shown for an empty list asks for it again.
    list_->onEmptyTips = [this] { list_->refresh(); };
    table->setDataSource(this);
    table->setDelegate(this);
}

ui::TableCell* LXVideoLiveViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXCourseInfoCell>("VideoLiveTableViewCell");
    cell->cellForList(list_->rows[path.row], platform::intValue(route_.cellType), route_.isBuy);
    return cell;
}

void LXVideoLiveViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    enterController(list_->rows[path.row]);
}

void LXVideoLiveViewController::enterController(const LXCourseService_list& item) {
    const int type = platform::intValue(route_.cellType);
    // Anything outside the known kinds of row does nothing when tapped.
    if (type < LXCourseInfoCell::Paper || type > LXCourseInfoCell::Recorded) return;
    // Live courses go on even if they haven't begun, as their own screen lists the classes and
    // deals with each one's state.
    if (type != LXCourseInfoCell::Live && item.state == LXCourseInfoCell::NotBegun) {
        ui::toast("未开始");
        return loadAgain(); // it may have opened since
    }

    // A paper that isn't open any more is shown as analysis. Live and recorded items both lead to
    // the list of classes.
    const auto next =
        type == LXCourseInfoCell::Paper
            ? screens::make(routes::Practice{.examationID = item.listID,
                                             .isAnalysis = item.state != LXCourseInfoCell::Open,
                                             .popToViewController = this})
            : screens::make(routes::LiveCourse{item.listID});
    pushWithoutTabBar(next);
}
