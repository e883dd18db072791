/*
 * Declares a screen that is its own table's data source and delegate, with courses_ as the model
 * behind the rows.
 */
#pragma once

#include "video/VideoLook.h"
#include "video/cache/CacheScreen.h"

/// The courses that have lessons on this device, below a row for what is still loading.
class LXBookCacheViewController : public CacheScreen,
                                  private ui::TableDataSource,
                                  private ui::TableDelegate {
public:
    void viewDidLoad() override;

private:
    // Has to run before the first reloadData(), which writes to the labels made here.
    void addCacheView();
    void reloadData() override;
    void progressChanged() override;

    int numberOfRows(ui::TableView&, int) override { return int(courses_.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    // One group for each row, none of them empty.
    QList<QList<Download>> courses_;
    ui::TableView* table_ = nullptr;
    ui::Control* cacheView_ = nullptr;
    ui::Label* countLabel_ = nullptr;
    ui::Label* percentLabel_ = nullptr;
    ui::Label* titleLabel_ = nullptr;
    KSimpleProgressView* progressView_ = nullptr;
};
