/*
 * Shows the unfinished downloads with their progress and speed, and lets the student pause, resume
 * or delete them. The rows and the queue work on the same download items, so a box ticked in a
 * cell is seen by deleteSelect() without being passed on. reloadData() follows changes of the list
 * and of states, while progressChanged() refreshes the running item. Whatever starts downloads
 * from here first asks about cellular data if the queue needs permission.
 */
#include "video/cache/LXCacheListViewController.h"

#include "downloads/VideoDownload.h"
#include "platform/core/Text.h"
#include "platform/view/base/Animation.h"
#include "ui/LXAlertView.h"
#include "video/VideoLook.h"

using namespace std::chrono_literals;
using plain::addText;
using platform::Clock;

namespace {

constexpr double rowHeight = 78;
constexpr double barHeight = 48;

class LXCacheCell : public ui::TableCell {
public:
    LXCacheCell() { setBackgroundColor(Qt::white); }

    void cellForDownloadItem(const Download& item) {
        item_ = item;
        title_->setText(item->name);
        source_->setText("来自:" + item->courseName);
        showItem();
    }

    void showItem() {
        // Forgets the last sample, as the cell may now show another download or one that has been
        // paused, and a speed across that gap would be wrong.
        sample_ = {};
        select_->setSelected(item_->isSelected);
        progress_->setValue(item_->videoDownloadProgress);
        showSize();
        showStatus();
    }

    /// The speed is that between two samples, at least a second apart.
    void updateCellProgressWithCurrentItem(const Download& item) {
        // The running item is offered to all visible cells, and just the one that shows it goes
        // on.
        if (item != item_) return;
        showSize();
        progress_->setValue(item->videoDownloadProgress);
        const auto now = Clock::now();
        // Size and bar follow each call; the speed waits until a second has passed.
        if (sample_ && now - sample_->time < 1s) return;
        const auto last = std::exchange(sample_, Sample{now, item->videoDownloadedSize});
        if (!last) return;
        // Bytes become KB and are then divided by the seconds: 3072000 bytes more after 1.5 s are
        // 3000 / 1.5 = 2000 KB/s.
        const auto speed =
            qint64((sample_->size - last->size) / 1024 / ((now - last->time) / 1.0s));
        // Below 1 KB/s the label keeps its last text.
        if (speed >= 1) state_->setText(QString::number(speed) + "KB/s");
    }

    void setEditing(bool editing) override {
        TableCell::setEditing(editing);
        select_->setHidden(!editing);
        for (auto* label : {size_, state_}) label->setAlpha(editing ? 0 : 1); // they would be cut
        card_->setLeft(editing ? 40 : 0);
        // The shifted card would push the text past the right edge, so it gives up the same 40: on
        // a screen 375 wide, 363 - 15 - 40 = 308.
        source_->setWidth(right_ - source_->left() - card_->left());
    }

private:
    struct Sample {
        Clock::time_point time;
        float size;
    };

    void showSize() {
        size_->setText(platform::format("%0.1fM", item_->videoFileSize / 1024 / 1024));
        // A size of zero or less is not shown at all; 52428800 bytes read 50.0M.
        size_->setHidden(item_->videoFileSize <= 0);
    }

    void showStatus() {
        const auto show = [this](const QString& text, const QColor& color) {
            state_->setText(text);
            state_->setTextColor(color);
        };
        switch (item_->videoDownloadStatus) {
            case LXDownloadItem::Downloading:
                return show("下载中", artwork::borderGray);
            case LXDownloadItem::Paused:
                return show("已暂停", artwork::priceOrange);
            // Each status other than these two is shown as waiting.
            default:
                return show("等待中", artwork::deepBlue);
        }
    }

    Download item_;
    std::optional<Sample> sample_;

    // right_ and card_ come first because the initializers below use them.
    const double right_ = ui::screenWidth() - 12;
    ui::View* card_ = content()->add<ui::View>(QRectF(0, 0, ui::screenWidth(), rowHeight));
    ui::Label* title_ = addText(card_, {15, 13, right_ - 70, 18}, {}, 14);
    ui::Label* size_ =
        addText(card_, {right_ - 45, 15, 45, 14}, {}, 10, artwork::noteGray, ui::Alignment::Right);
    ui::Label* source_ = addText(card_, {15, 35, right_ - 15, 16}, {}, 12, artwork::noteGray);
    ui::Label* state_ = addText(card_, {right_ - 70, rowHeight - 21, 70, 14}, {}, 10,
                                artwork::noteGray, ui::Alignment::Right);
    KSimpleProgressView* progress_ =
        plain::addProgressBar(card_, 15, rowHeight - 16, ui::screenWidth() * 282 / 375);
    // The box writes straight into the item, so the choice outlives the reuse of the cell.
    ui::Button* select_ =
        video::addSelectButton(content(), rowHeight, [this](bool is) { item_->isSelected = is; });
};

} // namespace

void LXCacheListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("正在缓存");
    table_ = plain::addFilling<ui::TableView>(view(), 10, barHeight);
    table_->setSeparators(false);
    table_->setRowHeight(rowHeight);
    table_->setDataSource(this);
    table_->setDelegate(this);
    addBottomBar();
}

void LXCacheListViewController::addBottomBar() {
    const QRectF whole(0, 0, view()->width(), barHeight);
    const double half = whole.width() / 2;
    auto* bar = view()->add<ui::View>(whole.translated(0, view()->height() - barHeight));
    bar->setStretch(ui::FlexibleTop);
    // Hands over a copy, because reloadData() replaces downloadingArray_ when a status changes,
    // which may happen while the queue works through the list.
    video::addBarButton(bar, whole.adjusted(0, 0, -half, 0), "全部暂停", 14, artwork::ink,
                        [this] { VideoDownload::shared().pauseItems(QList(downloadingArray_)); });
    video::addBarButton(bar, whole.adjusted(half, 0, 0, 0), "全部开始", 14, artwork::ink,
                        [this] { startAll(); });
    plain::addFill(bar, {half, 0, 0.5, barHeight}, ui::rgb(221, 221, 221));

    // Spans the whole bar and is added last, so while editing it covers the buttons for pausing
    // and starting.
    auto* remove =
        video::addBarButton(bar, whole, "删除", 14, artwork::ink, [this] { deleteSelect(); });
    remove->setHidden(true);
    addEditButton([this, remove] {
        remove->setHidden(!isEdit());
        ui::animate(0.3, [this] { table_->setEditing(isEdit()); });
    });
}

void LXCacheListViewController::viewWillAppear(bool animated) {
    CacheScreen::viewWillAppear(animated);
    // Turned on when this screen appears and off when it goes, so the two overrides must stay a
    // pair.
    AppDelegate::shared().showFinishTips = true;
}

void LXCacheListViewController::viewWillDisappear(bool animated) {
    CacheScreen::viewWillDisappear(animated);
    AppDelegate::shared().showFinishTips = false;
}

void LXCacheListViewController::reloadData() {
    // The old list is kept for comparison: an item added, finished or removed needs a reload,
    // while a mere change of state is drawn into the visible cells.
    const auto before = std::exchange(downloadingArray_, store_.unfinishedItems());
    showEmptyTips(downloadingArray_.isEmpty(), table_);
    if (before != downloadingArray_) return table_->reload();
    // A reload would lose a tap that has begun, and on a weak network states change every second.
    for (auto* cell : table_->visibleCells()) static_cast<LXCacheCell*>(cell)->showItem();
}

void LXCacheListViewController::progressChanged() {
    // With nothing running there is no item to match, and the cells stay as they are.
    const auto running = VideoDownload::shared().downloadItem();
    for (auto* cell : table_->visibleCells())
        static_cast<LXCacheCell*>(cell)->updateCellProgressWithCurrentItem(running);
}

void LXCacheListViewController::startAll() {
    // The store is read when this runs, so after the dialog it covers what is unfinished by then.
    const auto realStartAll = [this] {
        VideoDownload::shared().resumeItems(store_.unfinishedItems());
    };
    if (VideoDownload::shared().needsPermission()) askForCellular(realStartAll);
    else realStartAll();
}

void LXCacheListViewController::deleteSelect() {
    auto selected = downloadingArray_;
    // Filters a copy; the rows stay until the store itself has changed. An empty choice is
    // answered by deleteItems().
    selected.removeIf([](const Download& item) { return !item->isSelected; });
    deleteItems(selected);
}

void LXCacheListViewController::askForCellular(std::function<void()> allowed) {
    auto* alert = new LXAlertView("", "当前为非wifi网络，下载将产生流量费用，是否确定下载？");
    // Has no handler, so cancelling leaves the downloads as they were.
    alert->addAction({"取消", LXAlertAction::Outlined});
    alert->addAction({"确定", LXAlertAction::Filled, [allowed = std::move(allowed)](const auto&) {
                          // Set before allowed() runs, so that the downloads it starts find the
                          // permission given.
                          AppDelegate::shared().wwanDownloadingAllowed = true;
                          allowed();
                      }});
    alert->show(this);
}

ui::TableCell* LXCacheListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXCacheCell>("download");
    cell->cellForDownloadItem(downloadingArray_[path.row]);
    return cell;
}

void LXCacheListViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    // Copied out of the array, which reloadData() below replaces.
    const auto item = downloadingArray_[path.row];
    if (isEdit()) {
        item->isSelected = !item->isSelected;
        // The list is the same as before, so this redraws the boxes without reloading the table.
        return reloadData();
    }
    auto& queue = VideoDownload::shared();
    // A tap on a row that is loading or waiting pauses it; a paused one goes on below.
    if (item->videoDownloadStatus != LXDownloadItem::Paused) return queue.pauseItems({item});
    if (!queue.needsPermission()) return queue.resumeItems({item});
    askForCellular([item] { VideoDownload::shared().startDownloadItem(item); });
}
