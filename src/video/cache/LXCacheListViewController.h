/*
 * Declares a table screen that is its own data source and delegate. The row count comes straight
 * from downloadingArray_, so whoever changes that list has to reload the table as well, or the
 * rows no longer match.
 */
#pragma once

#include "platform/view/scroll/TableView.h"
#include "video/cache/CacheScreen.h"

/// The unfinished downloads, to be paused, resumed and deleted.
class LXCacheListViewController : public CacheScreen,
                                  private ui::TableDataSource,
                                  private ui::TableDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    void addBottomBar();
    void reloadData() override;
    void progressChanged() override;

    void startAll();
    void deleteSelect();
    // What should follow is handed in as a callback; nothing is returned to the caller.
    void askForCellular(std::function<void()> allowed);

    int numberOfRows(ui::TableView&, int) override { return int(downloadingArray_.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    QList<Download> downloadingArray_;
    ui::TableView* table_ = nullptr;
};
