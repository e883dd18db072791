/*
 * Lists the courses with finished downloads, and above them a row that sums up the running queue
 * and opens its details. reloadData() reads the store, regroups the finished lessons by course and
 * makes room for the upper row when something is unfinished. Between such changes
 * progressChanged() moves just the bar and the percentage. A tap on a course opens its chapters by
 * the course's id.
 */
#include "video/cache/LXBookCacheViewController.h"

#include "downloads/VideoDownload.h"
#include "platform/core/Text.h"
#include "video/cache/LXCacheListViewController.h"
#include "video/cache/LXLocalChapterViewController.h"

using plain::addText;

namespace {

constexpr double rowHeight = 75;
// The margin of 15, the folder's width of 51 and a gap of 15 make 81.
constexpr double textLeft = 81; // beside the folder

class LXBookCacheCell : public ui::TableCell {
public:
    LXBookCacheCell() {
        setBackgroundColor(Qt::white);
        setAccessory(Accessory::Arrow);
        video::addPicture(content(), "study_cached", rowHeight / 2);
        plain::addHairline(this, 5, rowHeight, artwork::pageGray)->setWidth(ui::screenWidth() - 10);
    }

    // Needs at least one lesson, as the name of the course is taken from the first; groupedBy()
    // makes no empty groups.
    void cellForCourse(const QList<Download>& lessons) {
        title_->setText(lessons.first()->courseName);
        count_->setText(QString("%1个视频").arg(lessons.size()));
    }

private:
    // Must stay above the labels: members are initialized in the order of their declaration, and
    // both labels use it.
    const double room_ = ui::screenWidth() - textLeft - 35;
    ui::Label* title_ = addText(content(), {textLeft, 15, room_, 20}, {}, 16);
    ui::Label* count_ = addText(content(), {textLeft, 40, room_, 16}, {}, 12, artwork::noteGray);
};

} // namespace

void LXBookCacheViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("课程缓存");
    table_ = plain::addFilling<ui::TableView>(view());
    table_->setSeparators(false);
    table_->setRowHeight(rowHeight);
    table_->setDataSource(this);
    table_->setDelegate(this);
    addCacheView();
}

void LXBookCacheViewController::addCacheView() {
    cacheView_ = view()->add<ui::Control>(QRectF(0, 0, view()->width(), rowHeight));
    cacheView_->setBackgroundColor(Qt::white);
    cacheView_->onTap = [this] { pushView(std::make_shared<LXCacheListViewController>()); };
    video::addPicture(cacheView_, "study_caching", rowHeight / 2);
    plain::addHairline(cacheView_, 0, rowHeight, artwork::pageGray);

    const double right = cacheView_->width() - 12;
    auto* caption = addText(cacheView_, {textLeft, 12, 58, 18}, "正在缓存", 14);
    countLabel_ =
        addText(cacheView_, {caption->right() + 8, 12, 60, 18}, {}, 14, artwork::deepBlue);
    percentLabel_ = addText(cacheView_, {right - 60, 12, 60, 18}, {}, 14, artwork::deepBlue,
                            ui::Alignment::Right);
    progressView_ =
        plain::addProgressBar(cacheView_, textLeft, rowHeight / 2 - 2, right - textLeft);
    titleLabel_ =
        addText(cacheView_, {textLeft, rowHeight - 26, 200, 16}, {}, 12, artwork::noteGray);
}

void LXBookCacheViewController::reloadData() {
    const auto unfinished = store_.unfinishedItems().size();
    const auto running = VideoDownload::shared().downloadItem();
    countLabel_->setText(QString("(%1)").arg(unfinished));
    titleLabel_->setText(running ? running->name : QString());
    cacheView_->setHidden(unfinished == 0);
    // The signal for progress comes with a change, so the bar is also set here to be right from
    // the start.
    progressChanged();

    // The new groups are in place before the table reloads, since the table reads its rows from
    // courses_.
    const auto before =
        std::exchange(courses_, groupedBy(store_.finishedItems(), &LXDownloadItem::courseID));
    // The table starts at 75 while the upper row is seen, and at 0 once nothing is unfinished.
    table_->setFrame(view()->bounds().adjusted(0, unfinished == 0 ? 0 : rowHeight, 0, 0));
    if (before != courses_) table_->reload(); // which loses a tap that has begun
    showEmptyTips(unfinished == 0 && courses_.isEmpty(), view());
}

void LXBookCacheViewController::progressChanged() {
    const float progress = AppDelegate::shared().downloadProgress;
    progressView_->setValue(progress);
    // Progress is a fraction: 0.456 is shown as 46%.
    percentLabel_->setText(platform::format("%0.f%%", progress * 100));
}

ui::TableCell* LXBookCacheViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXBookCacheCell>("course");
    cell->cellForCourse(courses_[path.row]);
    return cell;
}

void LXBookCacheViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    // The lessons of a group share their courseID, so the first can speak for all.
    pushView(std::make_shared<LXLocalChapterViewController>(courses_[path.row].first()->courseID));
}
