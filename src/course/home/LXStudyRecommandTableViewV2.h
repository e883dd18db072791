/*
 * Declares the lower page of the study home, a table that is its own data source and delegate. The
 * owner hands it data through show() and learns of taps through onCellSelect.
 */
#pragma once

#include "api/course/LXRecoCommand.h"
#include "course/home/HomePage.h"

/// Recommended goods in titled sections.
class LXStudyRecommandTableViewV2 : public HomePage {
public:
    LXStudyRecommandTableViewV2();

    void show(const QList<LXRecommandSectionData>& sections, const QList<LXAdvObject>& adverts);

    std::function<void(const QString& url)> onCellSelect; // of a goods, or of more of a section

private:
    int numberOfSections(TableView&) override { return int(recommandArray_.size()); }
    int numberOfRows(TableView&, int section) override;
    ui::TableCell* cellForRow(TableView&, ui::IndexPath path) override;
    double heightForRow(TableView&, ui::IndexPath path) override;
    View* viewForHeader(TableView&, int section) override;
    void didSelectRow(TableView&, ui::IndexPath path) override;

    // The source for all the table's questions; replace it together with a reload, as show() does,
    // or rows and data disagree.
    QList<LXRecommandSectionData> recommandArray_;
};
