/*
 * Declares the table screen for common questions. load() and the row callbacks dereference
 * questions_ unchecked, so viewDidLoad has to run first.
 */
#pragma once

#include <optional>

#include "api/account/LXHelpCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// Frequent questions, and the ways to the student's own feedback.
class LXHelpViewController : public LXViewController,
                             public ui::TableDataSource,
                             public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void load() override { questions_->refresh(); }

    int numberOfRows(ui::TableView&, int) override { return int(questions_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    ui::View* viewForHeader(ui::TableView&, int) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    ui::View* loadBottomView();

    LXHelpCommand helpCommand_;
    // Optional because the list needs the table, which exists only from viewDidLoad on. Declared
    // after helpCommand_, so it is destroyed before the command its fetch uses.
    std::optional<PagedList<LXHelpListData, LXHelpCommand_output>> questions_;
};
