/*
 * Declares the page of trial lessons, which is made with the id of a goods and answers its table
 * from a paged list.
 */
#pragma once

#include "api/lessons/LXVideoTryListCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// The lessons of a goods that can be watched before buying it.
class LXCourseTryListViewController : public LXViewController,
                                      private ui::TableDataSource,
                                      private ui::TableDelegate {
public:
    explicit LXCourseTryListViewController(QString goodsID) : goodsID_(std::move(goodsID)) {}

    void viewDidLoad() override;
    // Needs viewDidLoad to have run, as trials_ is empty until then.
    void load() override { trials_->refresh(); }

private:
    int numberOfRows(ui::TableView&, int) override { return int(trials_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    QString goodsID_;
    // Optional because the list is built on the table, which viewDidLoad creates.
    std::optional<PagedList<LXVideoTryData, LXVideoTryListCommand_output>> trials_;
};
