/*
 * Declares the order list page, which is the data source and the delegate of its own table. The
 * rows live in list_, and the table's callbacks read them by index.
 */
#pragma once

#include <optional>

#include "api/shop/LXOrderListCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"
#include "shop/Orders.h"

class LXHeadSelectView;

/// The student's orders: all, the paid ones, or those still to be paid.
class LXOrderListViewController : public LXViewController,
                                  public ui::TableDataSource,
                                  public ui::TableDelegate {
public:
    void viewDidLoad() override;
    // Needs the list that viewDidLoad() creates, so it must not be called earlier.
    void load() override { list_->refresh(); }

    int numberOfRows(ui::TableView&, int) override { return int(list_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    double heightForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    void showState(const orders::Order& order);

    LXHeadSelectView* tabs_ = nullptr; // their indexes are the service's filters
    LXRefreshTableView* table_ = nullptr;
    LXOrderListCommand command_;
    // Optional because it is built with the table, which doesn't exist yet when the page is
    // constructed.
    std::optional<PagedList<LXOrderFatherData, LXOrderListCommand_output>> list_;
};
