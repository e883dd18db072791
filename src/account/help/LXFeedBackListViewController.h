/*
 * Lists the student's own feedback entries in a table, filled from a PagedList. The row callbacks
 * read straight from its rows, so dataArray_ must hold a value before load() or the table asks for
 * anything.
 */
#pragma once

#include <optional>

#include "api/account/LXFeedBackCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// What the student wrote to the service, with its replies.
class LXFeedBackListViewController : public LXViewController,
                                     public ui::TableDataSource,
                                     public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void load() override { dataArray_->refresh(); }

    int numberOfRows(ui::TableView&, int) override { return int(dataArray_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    double heightForRow(ui::TableView&, ui::IndexPath path) override {
        return dataArray_->rows[path.row].height;
    }

private:
    struct Entry : LXFeedListData {
        // heightForRow hands this out as it stands, so it has to be set before the table lays out
        // the row.
        double height; // measured once
    };
    LXFeedBackCommand feedBackCommand_;
    std::optional<PagedList<Entry, LXFeedBackCommand_output>> dataArray_;
};
