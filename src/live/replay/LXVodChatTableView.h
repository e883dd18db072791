#pragma once

#include <vector>

#include "live/chat/ChatCell.h"
#include "ui/LXRefreshTableView.h"

/// The chat of a recorded class, with a footer that asks for more.
class LXVodChatTableView : public LXRefreshTableView, ui::TableDataSource, ui::TableDelegate {
public:
    LXVodChatTableView();

    std::vector<ChatMessageInfo> chatMessage; // reload() after a change

private:
    int numberOfRows(ui::TableView&, int) override { return int(chatMessage.size()); }
    double heightForRow(ui::TableView&, ui::IndexPath path) override;
    ui::TableCell* cellForRow(ui::TableView&, ui::IndexPath path) override;
};
