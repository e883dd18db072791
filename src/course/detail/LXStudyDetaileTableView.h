#pragma once

#include "app/Content.h"
#include "course/detail/LXCourseIntroSource.h"
#include "course/detail/LXCourseServiceSource.h"

class LXDetaileHeaderView;

/// Loads a goods and shows it: its header, and below that the introduction or the service part.
class LXStudyDetaileTableView : public ui::TableView, public LXStudyDetailsDelegate {
public:
    LXStudyDetaileTableView(const QRectF& frame, QString goodsID);

    std::function<void(const detail::Event&)> onEvent;
    void load(); // the goods
    void showActivity();

    void studyDetailesWithState(Part part) override;
    void updateCourseStateWithSection(int section) override { reloadSection(section); }
    void didSelectCell(const detail::Event& event) override;

private:
    void loadService();
    void reloadData();
    void showGoods();
    void showService(const LXCourseServiceData& data);
    void use(LXStudyCellSource& source);

    QString goodsID_;
    std::optional<LXCourseDetailData> courseIntroData_;
    std::optional<LXCourseServiceData> serviceData_; // loaded on its own, for a goods not bought
    std::optional<Content> service_;                 // says that the service part loads
    LXDetaileHeaderView* header_ = nullptr;
    LXCourseIntroSource courseIntroSource_;
    LXCourseServiceSource serviceSource_;
    Part cellState_ = Part::Introduction;
    int goodsRequest_ = 0; // the number of the only request that counts
};
