/*
 * Shows its data as a table fed by one paged list. load() refreshes that list, the row count is
 * the number of items loaded so far, and a tapped row can lead on through enterController(). The
 * list is optional and load() and numberOfRows() dereference it directly, so it must be created
 * before either runs.
 */
#pragma once

#include "api/lessons/LXVideoLiveCommand.h"
#include "app/PagedList.h"
#include "app/routes/LiveRoutes.h"

/// The live lessons of a course, or the papers of its stages.
class LXVideoLiveViewController : public LXViewController,
                                  private ui::TableDataSource,
                                  private ui::TableDelegate {
public:
    explicit LXVideoLiveViewController(routes::LiveList route) : route_(std::move(route)) {}

    void viewDidLoad() override;
    void load() override { list_->refresh(); }

private:
    int numberOfRows(ui::TableView&, int) override { return int(list_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;
    void enterController(const LXCourseService_list& item);

    routes::LiveList route_;
    LXVideoLiveCommand command_;
    std::optional<PagedList<LXCourseService_list, LXVideoLiveCommand_output>> list_;
};
