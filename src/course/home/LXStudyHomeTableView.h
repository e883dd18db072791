#pragma once

#include "api/course/LXStudyHomeCommand.h"
#include "course/home/HomePage.h"

/// What the student has bought: a card for each goods, and below it the ways into it.
class LXStudyHomeTableView : public HomePage {
public:
    LXStudyHomeTableView();

    void setHomeTableData(const LXPurchasedData& data);
    int count() const { return int(goods_.size()); }

    std::function<void(const LXPurchasedDetailData& entry)> onCellSelect;
    std::function<void(const LXPurchaseGoods& goods)> onHeaderSelect;

private:
    int numberOfSections(TableView&) override { return int(goods_.size()); }
    int numberOfRows(TableView&, int section) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    View* viewForHeader(TableView&, int section) override;
    void didSelectRow(TableView&, ui::IndexPath path) override;

    QList<LXPurchaseGoods> goods_;
};
