#pragma once

#include "api/course/LXRecoCommand.h"
#include "app/LXViewController.h"

class LXStudyHomeTableView;
class LXStudyRecommandTableViewV2;
struct LXPurchasedData;

/// The first tab: what the student has bought, and one page further down what is recommended.
class LXStudyMainViewController : public LXViewController {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void load() override { loadHomeData(); }
    void viewDidLayout() override;

private:
    enum class Page { Purchased, Recommended };

    void addRightNavButton();
    void creatMoreButton();
    void addTableEvent();
    void scrollViewSetPage(Page page);
    void placePages();

    void loadHomeData(bool isWaitedFor = false);
    void reloadHomeData(const LXPurchasedData& data);
    void loadRecommandData();

    void skipUrl(const QString& place); // to the course centre
    void enterDetailPageWithGoodsID(const QString& goodsID);

    LXStudyHomeTableView* homeTableView_ = nullptr;
    LXStudyRecommandTableViewV2* recommandTableView_ = nullptr;
    ui::Button* rightButton_ = nullptr;
    std::optional<Content> recommended_;
    LXRecoCommand goodsRecommand_;
    QString courseCentre_;
    std::optional<Page> currentPage_; // without one the recommendations lie in front
    bool isShowADs_ = false;          // above the recommendations
};
