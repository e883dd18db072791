/*
 * Shows the finished downloads of one course, one table section per chapter, and lets the user
 * mark and delete lessons. reloadData() rebuilds chapters_ from the store, and the table callbacks
 * read from there. Marks live in selected_ by videoId, not in the cells, so they outlast the reuse
 * of a cell. A tap on a tick goes through the cell's onSelect to select().
 */
#include "video/cache/LXLocalChapterViewController.h"

#include "platform/view/base/Animation.h"
#include "player/LXCCPlayerView.h"
#include "video/VideoLook.h"

namespace {

constexpr double rowHeight = 55; // of the headers too

class LXListCell : public ui::TableCell {
public:
    LXListCell() {
        setBackgroundColor(Qt::white);
        setAccessory(Accessory::Arrow);
    }

    void cellForItem(const LXDownloadItem& item, bool isSelected) {
        title_->setText(item.name);
        select_->setSelected(isSelected);
    }

    // The tick needs room on the left, so the title starts at 50 instead of 15 and loses the same
    // width. On a screen 375 wide it shrinks from 310 to 275, and its right edge stays at 325.
    void setEditing(bool editing) override {
        TableCell::setEditing(editing);
        const double left = editing ? 50 : 15;
        select_->setHidden(!editing);
        title_->setFrame(left, 0, ui::screenWidth() - 50 - left, rowHeight);
        line_->setLeft(left);
    }

    // Has to be set before the tick can be tapped, as calling an empty std::function throws.
    // cellForRow() sets it anew, because a dequeued cell may still hold the callback of another
    // lesson.
    std::function<void(bool)> onSelect;

private:
    ui::Label* title_ =
        plain::addText(content(), {15, 0, ui::screenWidth() - 65, rowHeight}, {}, 14);
    ui::View* line_ = plain::addHairline(this, 15, rowHeight);
    ui::Button* select_ =
        video::addSelectButton(content(), rowHeight, [this](bool is) { onSelect(is); });
};

} // namespace

void LXLocalChapterViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("缓存详情");
    table_ = plain::addFilling<ui::TableView>(view());
    table_->setSeparators(false);
    table_->setRowHeight(rowHeight);
    table_->setSectionHeights(rowHeight, 0);
    table_->setDataSource(this);
    table_->setDelegate(this);

    bar_ = plain::addBottomBar(view());
    // The bar waits just below the lower edge until startEdit() raises it.
    bar_->setTop(view()->height());
    const QRectF half(0, 0, bar_->width() / 2, bar_->height());
    selectButton_ =
        video::addBarButton(bar_, half, "全选", 12, artwork::ink, [this] { selectAllItem(); });
    video::addBarButton(bar_, half.translated(half.width(), 0), "删除", 12, ui::rgb(232, 105, 100),
                        [this] { deleteItem(); });
    addEditButton([this] { startEdit(); });
}

QList<Download> LXLocalChapterViewController::lessons() const {
    // A copy, so the filter below leaves the store's own list alone.
    auto items = store_.finishedItems();
    items.removeIf([this](const Download& item) { return item->courseID != courseID_; });
    return items;
}

void LXLocalChapterViewController::reloadData() {
    chapters_ = groupedBy(lessons(), &LXDownloadItem::chapterID);
    table_->reload();
    showEmptyTips(chapters_.isEmpty(), table_);
    showSelectTitle();
}

// Serves both entering and leaving the edit mode, with isEdit() telling which. Marks are dropped
// first, so an earlier round leaves none behind.
void LXLocalChapterViewController::startEdit() {
    selected_.clear();
    reloadData();
    ui::animate(0.3, [this] {
        bar_->setTop(view()->height() - (isEdit() ? bar_->height() : 0));
        table_->setEditing(isEdit());
    });
    // Takes the bar's new top, so it has to follow the move; otherwise the last rows would lie
    // behind the bar.
    table_->setHeight(bar_->top());
}

// A single mark is enough to turn this into clearing: with 1 of 5 lessons marked, the first tap
// empties the set and the next one marks all 5.
void LXLocalChapterViewController::selectAllItem() {
    if (selected_.isEmpty()) {
        for (const auto& item : lessons()) selected_ << item->videoId;
    } else {
        selected_.clear();
    }
    reloadData();
}

void LXLocalChapterViewController::select(const QString& videoId, bool isSelected) {
    selected_.remove(videoId);
    if (isSelected) selected_ << videoId;
    showSelectTitle();
}

void LXLocalChapterViewController::showSelectTitle() {
    selectButton_->setTitle(selected_.isEmpty() ? "全选" : "取消全选");
}

void LXLocalChapterViewController::deleteItem() {
    // The filter reads selected_ and must run before the set is cleared. Without marks the list
    // ends up empty. Marks go by videoId, but the watch state is kept by vid.
    auto items = lessons();
    items.removeIf([this](const Download& item) { return !selected_.contains(item->videoId); });
    selected_.clear();
    for (const auto& item : items) store_.setWatchState(item->vid, WatchState::NotWatched);
    store_.savePlayStatus();
    deleteItems(items);
}

ui::TableCell* LXLocalChapterViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    const auto& item = *chapters_[path.section][path.row];
    auto* cell = table.dequeue<LXListCell>("lesson");
    cell->cellForItem(item, selected_.contains(item.videoId));
    // The id is copied into the callback, because a reload replaces chapters_ while the cell may
    // live on.
    cell->onSelect = [this, id = item.videoId](bool isSelected) { select(id, isSelected); };
    return cell;
}

ui::View* LXLocalChapterViewController::viewForHeader(ui::TableView& table, int section) {
    auto* header =
        table.dequeueHeader<video::ChapterHeader>("chapter", rowHeight, 16, artwork::lineGray);
    // first() needs a section with at least one lesson. The lessons of a section share a
    // chapterID, so the first one can name the chapter.
    header->title->setText(chapters_[section].first()->chapterName);
    return header;
}

void LXLocalChapterViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    LXCCPlayerView::playInFullScreen(this, *chapters_[path.section][path.row], false);
}
