/*
 * Declares a table source built around a list of sections that setGoods makes anew for each goods.
 * A section's number is its place in that list, not its Kind.
 */
#pragma once

#include "course/detail/LXStudyCellSource.h"

/// What those read who have not bought a goods: its points, its teachers, its story, its offers.
class LXCourseIntroSource : public LXStudyCellSource {
public:
    void setGoods(const LXCourseDetailData& goods);

    int numberOfSections(ui::TableView&) override { return int(introArray_.size()); }
    int numberOfRows(ui::TableView&, int section) override;
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    double heightForRow(ui::TableView&, ui::IndexPath path) override;
    double heightForHeader(ui::TableView&, int) override { return headingHeight; }
    ui::View* viewForHeader(ui::TableView&, int section) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    enum class Kind { Tabs, Attributes, Teachers, Introduction, Offers };
    struct Section {
        Kind kind;
        QString title;
        // For the introduction it includes the row with the picture and link.
        qsizetype rows;
    };

    // Empty until setGoods, so the table has no sections before it.
    QList<Section> introArray_;
    LXCourseBodyData body_;
    QList<LXActivityDetail> offers_;
};
