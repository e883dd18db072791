#pragma once

#include <optional>

#include "app/LXViewController.h"
#include "app/PagedList.h"
#include "practice/PracticeLook.h"

/// A row of any list of the practice tab: a title over a detail, with a picture or a short mark
/// before them and a state behind them.
class PracticeCell : public ui::TableCell {
public:
    static constexpr double rowHeight = 68;

    struct Content {
        QString title;
        QString detail{};
        QString mark{}; // a date or a year
        ui::Image picture{};
        QString pictureUrl{};
        double indent = 0;
        QString state{};
        QColor stateColor = artwork::gray;
        std::function<void()> onPencil{}; // a button in place of the state
    };
    void fill(const Content& row);
};

/// A screen with one list of the practice tab.
template <class Row, class Output>
class PracticeList : public LXViewController, public ui::TableDataSource, public ui::TableDelegate {
public:
    void load() override { list_->refresh(); }
    int numberOfRows(ui::TableView&, int) override { return int(list_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override {
        auto* cell = table.dequeue<PracticeCell>("row");
        cell->fill(contentOf(list_->rows[path.row]));
        return cell;
    }
    void didSelectRow(ui::TableView&, ui::IndexPath path) override {
        select(Row(list_->rows[path.row]), path.row);
    }

protected:
    using List = PagedList<Row, Output>;

    void showList(const QString& title, int pageSize, typename List::Ask ask,
                  typename List::RowsOf rowsOf) {
        LXViewController::viewDidLoad();
        setTitle(title);
        table_ = plain::addFilling<LXRefreshTableView>(view());
        table_->setRowHeight(PracticeCell::rowHeight);
        table_->setSeparators(true, plain::margin, artwork::lineGray);
        list_.emplace(table_, pageSize, std::move(ask), std::move(rowsOf));
        table_->setDataSource(this);
        table_->setDelegate(this);
    }

    virtual PracticeCell::Content contentOf(const Row& row) = 0;
    virtual void select(const Row& row, int index) = 0;

    LXRefreshTableView* table_ = nullptr;
    std::optional<List> list_;
};
