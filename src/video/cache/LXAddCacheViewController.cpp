/*
 * Lets the student choose lessons of one course to download. A tap in the list goes to
 * addDownloadingData(), which checks it, records the lesson in the store, lets a red dot fly to
 * the bottom button and sets the queue going. The badge on that button counts the unfinished
 * downloads and is renewed in reloadData().
 */
#include "video/cache/LXAddCacheViewController.h"

#include "api/client/UserDataCenter.h"
#include "app/routes/VideoRoutes.h"
#include "downloads/VideoDownload.h"
#include "platform/view/base/Animation.h"
#include "platform/view/screens/Dialogs.h"
#include "video/VideoLook.h"

void LXAddCacheViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("缓存管理");
    const QRectF bottom(0, view()->height() - 45, view()->width(), 45);
    list_ = view()->add<LXPlayListTableView>(QRectF({0, 0}, bottom.topRight()), true);
    list_->setStretch(ui::FlexibleHeight);
    list_->setVideoData(videoData_);
    list_->onLesson = [this](const auto& lesson, const ui::View* button) {
        // The tapped button has its own coordinates, so its center is converted to those of the
        // screen, where the dot will fly.
        addDownloadingData(lesson, button->convertTo(view(), button->bounds().center()));
    };

    button_ = video::addBarButton(view(), bottom, "缓存管理", 16, video::actionBlue,
                                  [this] { pushView(screens::make(routes::CachedCourses{})); });
    button_->setStretch(ui::FlexibleTop);
    badge_ = plain::addText(button_, {bottom.center().x() + 40, 6, 14, 14}, {}, 10, Qt::white,
                            ui::Alignment::Center);
    badge_->setBackgroundColor(Qt::red);
    badge_->setCornerRadius(7);
}

void LXAddCacheViewController::reloadData() {
    const auto count = store_.unfinishedItems().size();
    badge_->setText(QString::number(count));
    // One digit gives 8 + 6 = 14, a circle with the corner radius of 7; two digits give a pill 20
    // wide.
    badge_->setWidth(8 + 6 * double(badge_->text().size()));
    badge_->setHidden(count == 0);
    list_->reload();
}

void LXAddCacheViewController::addDownloadingData(const LXVideoListItemData& lesson,
                                                  const QPointF& point) {
    if (!UserDataCenter::defaultCenter().isLogined()) return ui::toast("请先登录，再缓存视频");
    if (!store_.isLoaded()) return ui::toast("下载记录读取失败，请稍后重试");
    // The ccid is the key of a download, so a lesson already recorded isn't added twice.
    if (store_.item(lesson.ccid)) return ui::toast("已在下载列表");
    const bool isAdded = store_.addItem({
        .videoId = lesson.ccid,
        .vid = lesson.vid,
        .name = lesson.name,
        .courseID = lesson.subjectid,
        .courseName = videoData_.info.name,
        .cID = lesson.itemID,
        .sID = lesson.subjectid,
        .chapterID = lesson.chapterID,
        .chapterName = lesson.chapterName,
        .addTime = platform::Clock::unixTime(),
    });
    // A refused lesson ends here, before the dot flies or the queue is started.
    if (!isAdded) return ui::toast("该章节无视频");
    flyToButton(point);
    VideoDownload::shared().startDownloadNextItem();
}

void LXAddCacheViewController::flyToButton(const QPointF& from) {
    auto* dot = view()->add<ui::View>(QRectF(0, 0, 15, 15));
    dot->setCenter(from);
    dot->setCornerRadius(7.5);
    dot->setBackgroundColor(Qt::red);
    // Taps go through the dot to the buttons under it while it flies.
    dot->setTouchable(false);
    const auto to = button_->center();
    // The bend lies above the target at the height of the start, which draws the path out sideways
    // before it drops. The dot is removed when the flight is over.
    ui::animate(
        dot, 0.5, [&] { dot->setCenter(to); }, [dot] { dot->removeFromSuperview(); },
        {.curve = ui::Curve::Linear, .bend = QPointF(to.x(), from.y())});
}
