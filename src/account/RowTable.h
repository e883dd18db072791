#pragma once

#include <QList>

#include "platform/core/Callback.h"
#include "platform/view/scroll/TableView.h"

/// A menu: groups of rows that are all there. The cell names its `Row`, shows one in `cellForDic`,
/// and a row has its `height` and what a tap does in `open`.
template <class Cell>
class RowTable : public ui::TableView, public ui::TableDataSource, public ui::TableDelegate {
public:
    explicit RowTable(const QRectF& frame, Style style = Style::Grouped) : TableView(frame, style) {
        setDataSource(this);
        setDelegate(this);
    }

    void setRows(QList<QList<typename Cell::Row>> groups) {
        dataArray_ = std::move(groups);
        reload();
    }

protected:
    int rowsIn(int section) const { return int(dataArray_[section].size()); }

private:
    int numberOfSections(TableView&) override { return int(dataArray_.size()); }
    int numberOfRows(TableView&, int section) override { return rowsIn(section); }
    double heightForRow(TableView&, ui::IndexPath path) override { return rowAt(path).height; }
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override {
        auto* cell = dequeue<Cell>("row");
        cell->cellForDic(rowAt(path));
        return cell;
    }
    void didSelectRow(TableView&, ui::IndexPath path) override { call(rowAt(path).open); }
    const typename Cell::Row& rowAt(ui::IndexPath path) const {
        return dataArray_[path.section][path.row];
    }

    QList<QList<typename Cell::Row>> dataArray_;
};
