#pragma once

#include "api/course/LXCourseDetailCommand.h"
#include "platform/view/scroll/TableView.h"

/// The joint offers of a goods, as a popup over the whole window. Its presenter moves it.
class LXUnionView : public ui::View, private ui::TableDataSource, private ui::TableDelegate {
public:
    explicit LXUnionView(QList<LXActivityDetail> activityArray);

    std::function<void()> onClose;
    std::function<void(const LXActivityDetail& offer)> onActivity;

private:
    int numberOfRows(ui::TableView&, int) override { return int(activityArray_.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

    QList<LXActivityDetail> activityArray_;
};
