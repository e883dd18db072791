#pragma once

#include "account/target/Choice.h"
#include "api/account/LXMajorCommand.h"
#include "api/account/LXSchoolCommand.h"
#include "platform/view/scroll/TableView.h"

struct LXNodeCellData {
    Choice customObject;
    bool isSelect = false; // ticked: it can't be picked
};

struct LXNodeHeadData {
    QString title;
    QList<LXNodeCellData> childArray{};
    bool isExpand = false;
};

/// Schools or majors to pick from: in groups that open and close, or as a flat list.
class LXNodeTableView : public ui::TableView, public ui::TableDataSource, public ui::TableDelegate {
public:
    enum ListType { TwoLevel, Flat };
    LXNodeTableView(const QRectF& frame, ListType listType, QStringList tickedIds,
                    OnChoice onNodeSelect);

    void showSchools(const QList<LXSchoolObject>& schools); // by province
    void showMajors(const QList<LXMajorObject>& majors);    // by their sub-group

private:
    template <class Record>
    void show(const QList<Record>& records, QString Record::*id);

    int numberOfSections(TableView&) override { return int(dataArray_.size()); }
    int numberOfRows(TableView&, int section) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    ui::View* viewForHeader(TableView&, int section) override;
    void didSelectRow(TableView&, ui::IndexPath path) override;

    ListType listType_;
    QStringList tickedIds_;
    OnChoice onNodeSelect_;
    QList<LXNodeHeadData> dataArray_; // a flat list is one open group without a bar
};
