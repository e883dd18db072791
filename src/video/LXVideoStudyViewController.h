#pragma once

#include "api/lessons/LXVideoListCommand.h"
#include "app/routes/VideoRoutes.h"

class ItemComments;
class LXCCPlayerView;
class LXHeadSelectView;
class LXPlayListTableView;
namespace ui {
class ScrollView;
class WebView;
} // namespace ui

/// A course of recorded lessons: the player, and below it the lessons, the test points and the
/// comments of the current one.
class LXVideoStudyViewController : public LXViewController {
public:
    explicit LXVideoStudyViewController(routes::VideoStudy route);

    void viewDidLoad() override;
    void load() override;
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    ui::View* contentView() override;

private:
    enum Page { Lessons, TestPoints, Comments };

    void addPlayer();
    void addPages();
    QRectF frameOf(Page page) const;

    void dealWithVideoData(const LXVideoData& data);
    void playVideo(LXVideoListItemData lesson, bool isStartNow);
    const LXVideoListItemData* lessonAfter(const LXVideoListItemData& lesson) const;
    void playNextVideo();
    void correctPressed();

    void scrollToIndex(int index);
    void pagesCameToRest();
    void turnedTo(Page page);
    void showTestPoints();

    const routes::VideoStudy route_;
    LXCCPlayerView* videoPlayView_ = nullptr;
    LXHeadSelectView* segmentView_ = nullptr;
    ui::ScrollView* bottomScrollView_ = nullptr;
    LXPlayListTableView* listTableView_ = nullptr;
    ui::WebView* testSiteWebView_ = nullptr; // made when it is needed: its engine is slow to start
    ItemComments* comments_ = nullptr;

    QList<LXVideoListItemData> playListArray_; // of all chapters
    std::optional<LXVideoListItemData> currentItemData_;
};
