#pragma once

#include "api/account/LXSubjectListCommand.h"
#include "platform/view/scroll/TableView.h"

/// The subjects as buttons, three to a line. Those of a group with the same tag are alternatives.
class LXChangeSubjectTableView : public ui::TableView,
                                 public ui::TableDataSource,
                                 public ui::TableDelegate {
public:
    explicit LXChangeSubjectTableView(const QRectF& frame);

    QList<LXSubjectSubData> myDataArray;
    QList<int> selectSubjectIdArray; // in the order in which they were chosen
    QStringList tagNameArray;        // the required ones

private:
    int numberOfSections(TableView&) override { return int(myDataArray.size()); }
    int numberOfRows(TableView&, int) override { return 1; }
    double heightForRow(TableView&, ui::IndexPath path) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    ui::View* viewForHeader(TableView&, int section) override;
    bool shouldHighlightRow(TableView&, ui::IndexPath) override { return false; }
    void selectSubjectButtonMethod(int section, const LXSubjectData& subject);
};
