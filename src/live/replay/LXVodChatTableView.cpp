/*
 * Lays out one cell per chat message, as its own data source and delegate, giving each row its
 * message's height plus 55 for the rest of the cell.
 */
#include "live/replay/LXVodChatTableView.h"

LXVodChatTableView::LXVodChatTableView() {
    setShowHeaderView(false);
    setShowFooterView(true);
    setSeparators(false);
    setDataSource(this);
    setDelegate(this);
}

double LXVodChatTableView::heightForRow(ui::TableView&, ui::IndexPath path) {
    return chatMessage[size_t(path.row)].height() + 55;
}

ui::TableCell* LXVodChatTableView::cellForRow(ui::TableView&, ui::IndexPath path) {
    auto* cell = dequeue<ChatCell>("vodCell");
    // A reused cell may still hold another row's message.
    cell->setContent(chatMessage[size_t(path.row)]);
    return cell;
}
