/*
 * Lists a live course's classes by chapter and opens the room or the replay of the one tapped.
 * chapters_ loads the chapters and reports new rows to reloadData(), which picks a class for the
 * header and redraws the table. Taps on header and rows both go to open(), which asks for the list
 * again unless the class has a replay; enter() then acts on the state found. Sections and rows
 * index straight into chapters_->rows, so the table must be reloaded whenever that changes.
 */
#include "live/lists/LXVideoLiveDetaiViewController.h"

#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/views/PlainLook.h"
#include "live/lists/ClassRows.h"
#include "live/replay/LXVideoReplayChatViewController.h"
#include "live/room/LXVideoLiveChatViewController.h"
#include "platform/view/screens/Dialogs.h"

void LXVideoLiveDetaiViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("直播列表");
    loadsEachTime = true; // classes begin and end

    table_ = view()->add<LXRefreshTableView>(view()->bounds(), ui::TableView::Style::Grouped);
    table_->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    table_->setBackgroundColor(Qt::transparent);
    table_->setSeparators(false);
    table_->setRowHeight(LXVideoLiveDetailTableViewCell::rowHeight);
    table_->setSectionHeights(LXVideoLiveHeader::rowHeight, 0);
    // Needs the table, so it can't exist before this point. The loader ignores its first argument,
    // as each request fetches the whole list.
    chapters_.emplace(
        table_, 0,
        [this](bool, auto done) {
            command_.getVideoLiveDetailByshopid(route_.shopid, route_.lessonid, done);
        },
        [](auto& output) { return output.liveList.sublist; });
    chapters_->onRows = [this](int) { reloadData(); };
    table_->setDataSource(this);
    table_->setDelegate(this);
}

void LXVideoLiveDetaiViewController::reloadData() {
    QList<LXLiveDetailSubSonData> all;
    for (const auto& chapter : chapters_->rows) all += chapter.subSonData;

    // A class on air wins even if one that hasn't begun stands before it; otherwise the first of
    // those is taken. With neither, the header is removed. The number shown counts the classes of
    // all chapters.
    auto subject = std::ranges::find(all, ClassOnAir, &LXLiveDetailSubSonData::state);
    if (subject == all.end())
        subject = std::ranges::find(all, ClassNotBegun, &LXLiveDetailSubSonData::state);
    LXTableHeader* header = nullptr;
    if (subject != all.end()) {
        // The class is copied into the handler, as the list it was found in ends with this method.
        header = new LXTableHeader(*subject, int(all.size()),
                                   [this, lesson = *subject] { open(lesson); });
    }
    table_->setHeaderView(header);
    table_->reload();
}

void LXVideoLiveDetaiViewController::open(const LXLiveDetailSubSonData& lesson) {
    if (lesson.state == ClassReplayable) return enter(lesson); // it stays one
    // Captures a copy: the reference may point into the rows that the reply replaces. If the
    // request fails, a class known to be on air is entered with the data at hand, and any other
    // shows the failure.
    const auto enterAsItStands = [this, lesson](auto* output, bool hasFailed) {
        if (hasFailed && lesson.state == ClassOnAir) return enter(lesson);
        if (hasFailed) return toastFailure(output);
        chapters_->rows = output->liveList.sublist;
        reloadData();
        // Looks for the same class in the new list by both lid and name, and enters it with its
        // present state. If it has gone, nothing opens.
        for (const auto& chapter : chapters_->rows)
            for (const auto& now : chapter.subSonData)
                if (now.lid == lesson.lid && now.name == lesson.name) return enter(now);
    };
    command_.getVideoLiveDetailByshopid(route_.shopid, route_.lessonid,
                                        waiting(this, enterAsItStands));
}

void LXVideoLiveDetaiViewController::enter(const LXLiveDetailSubSonData& lesson) {
    // The reply may come after another screen has been opened; then nothing more is pushed or
    // shown.
    if (!isOnTop()) return;
    switch (lesson.state) {
        case ClassNotBegun:
            return ui::toast("未开始");
        case ClassOnAir:
            return pushWithoutTabBar(std::make_shared<LXVideoLiveChatViewController>(
                ClassEntry{lesson.number, lesson.studentctoken, lesson.advurl}));
        case ClassOver:
            return ui::toast("已结束");
        // A replay takes its own number and token, coursenumber and coursetoken, in place of those
        // for the live room.
        case ClassReplayable:
            return pushWithoutTabBar(std::make_shared<LXVideoReplayChatViewController>(
                ClassEntry{lesson.coursenumber, lesson.coursetoken, lesson.advurl}));
        default:
            return;
    }
}

// What chapters_ calls a row is a section of this table, and its classes are the rows.
int LXVideoLiveDetaiViewController::numberOfRows(ui::TableView&, int section) {
    return int(chapters_->rows[section].subSonData.size());
}

ui::TableCell* LXVideoLiveDetaiViewController::cellForRow(ui::TableView& table,
                                                          ui::IndexPath path) {
    auto* cell = table.dequeue<LXVideoLiveDetailTableViewCell>("VideoLiveDetailTableViewCell");
    cell->cellForData(chapters_->rows[path.section].subSonData[path.row]);
    return cell;
}

ui::View* LXVideoLiveDetaiViewController::viewForHeader(ui::TableView& table, int section) {
    auto* header = table.dequeueHeader<LXVideoLiveHeader>("videoLiveheaderIdentifier");
    header->secionheaderForData(chapters_->rows[section], section);
    return header;
}

void LXVideoLiveDetaiViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    open(chapters_->rows[path.section].subSonData[path.row]);
}
