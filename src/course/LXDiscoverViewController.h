/*
 * Declares a table screen that is its own data source and delegate.
 */
#pragma once

#include "api/course/LXDiscoveryCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// The third tab: links that the service publishes.
class LXDiscoverViewController : public LXViewController,
                                 private ui::TableDataSource,
                                 private ui::TableDelegate {
public:
    void viewDidLoad() override;
    // Needs viewDidLoad to have run, as that creates entries_.
    void load() override { entries_->refresh(); }

private:
    int numberOfRows(ui::TableView&, int) override { return int(entries_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    // Empty until viewDidLoad, since the list needs the table made there.
    std::optional<PagedList<LXDiscoveryItem, LXDiscoveryCommand_output>> entries_;
};
