/*
 * Declares the screen that shows a course's classes as a table, with a section for each chapter.
 * It is the table's data source and delegate, privately, so outside code can't call those methods
 * through it.
 */
#pragma once

#include "api/lessons/LXVideoLiveDetailCommand.h"
#include "app/PagedList.h"
#include "app/routes/LiveRoutes.h"

/// The classes of a live course by chapter, and the way into each.
class LXVideoLiveDetaiViewController : public LXViewController,
                                       private ui::TableDataSource,
                                       private ui::TableDelegate {
public:
    explicit LXVideoLiveDetaiViewController(routes::LiveCourse route) : route_(std::move(route)) {}

    void viewDidLoad() override;
    // chapters_ is empty until viewDidLoad() has run, so this mustn't be called earlier.
    void load() override { chapters_->refresh(); }

private:
    void reloadData();
    void open(const LXLiveDetailSubSonData& lesson); // there may be a class or a replay meanwhile
    void enter(const LXLiveDetailSubSonData& lesson);

    int numberOfSections(ui::TableView&) override { return int(chapters_->rows.size()); }
    int numberOfRows(ui::TableView&, int section) override;
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    ui::View* viewForHeader(ui::TableView& table, int section) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    routes::LiveCourse route_;
    LXVideoLiveDetailCommand command_;
    // Null until viewDidLoad() adds the table to the view.
    LXRefreshTableView* table_ = nullptr;
    // Optional because it is built on the table, which doesn't exist when the screen is
    // constructed.
    std::optional<PagedList<LXLiveDetailSublistData, LXVideoLiveDetailCommand_output>> chapters_;
};
