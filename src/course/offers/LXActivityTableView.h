/*
 * A table that acts as its own data source and delegate for one offer at a time. The row count
 * comes straight from the goods it holds, so it shows no rows until that list is filled.
 */
#pragma once

#include "api/course/LXActivityDetailCommand.h"
#include "platform/view/scroll/TableView.h"

/// A joint offer with its prices and its countdown, and the goods in it.
class LXActivityTableView : public ui::TableView,
                            private ui::TableDataSource,
                            private ui::TableDelegate {
public:
    explicit LXActivityTableView(const QRectF& frame);

    void setActivityData(const LXActivityDetailData& offer);
    std::function<void(const LXGoodsDetail& goods)> onSelect;

private:
    // The section is ignored, so the goods are meant to stand in a single section.
    int numberOfRows(TableView&, int) override { return int(goods_.size()); }
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    View* viewForHeader(TableView&, int) override;
    void didSelectRow(TableView&, ui::IndexPath path) override;

    QList<LXGoodsDetail> goods_;
};
