#pragma once

#include "video/LXPlayListTableView.h"
#include "video/cache/CacheScreen.h"

/// The lessons of a course as buttons: a tap puts one into the queue of downloads.
class LXAddCacheViewController : public CacheScreen {
public:
    explicit LXAddCacheViewController(LXVideoData videoData) : videoData_(std::move(videoData)) {}

    void viewDidLoad() override;

private:
    void reloadData() override;
    void addDownloadingData(const LXVideoListItemData& lesson, const QPointF& point);
    void flyToButton(const QPointF& from);

    const LXVideoData videoData_;
    LXPlayListTableView* list_ = nullptr;
    ui::Button* button_ = nullptr;
    ui::Label* badge_ = nullptr;
};
