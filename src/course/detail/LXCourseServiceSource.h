/*
 * Feeds a table with the service part of a goods, as its data source and delegate in one. The
 * table's owner passes in the data and the buyer flag.
 */
#pragma once

#include "course/detail/LXStudyCellSource.h"

/// What a goods contains: its privileges, and its items under their tabs. Only buyers open them.
class LXCourseServiceSource : public LXStudyCellSource {
public:
    void setCourseData(const LXCourseServiceData& data);
    bool isBuy = false;

    // The enumerators count from 0, so Items, the last of them, is 3 and the table has 3 + 1 = 4
    // sections. A new section has to go before Items, or this count misses it.
    int numberOfSections(ui::TableView&) override { return Items + 1; }
    int numberOfRows(ui::TableView&, int section) override;
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    double heightForRow(ui::TableView&, ui::IndexPath path) override;
    double heightForHeader(ui::TableView&, int section) override;
    ui::View* viewForHeader(ui::TableView&, int section) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    enum Section { Tabs, Privileges, Content, Items };

    QList<LXCourseService_list> items() const; // of the chosen tab
    ui::View* newContentHeading();
    ui::View* newSegments();
    void privilegeTapped(const LXCourseService_serviceList& privilege) const;

    LXCourseServiceData courseData_;
    int selectSegment_ = 0;
};
