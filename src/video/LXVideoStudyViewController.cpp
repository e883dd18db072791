/*
 * Shows a course as a player with three pages side by side below it, turned by tabs or by a swipe.
 * An answer to load() goes to dealWithVideoData(), which joins the lessons of the chapters in
 * playListArray_ and picks one to begin with. From there playVideo() is the one place where the
 * current lesson changes, so that the player, the comments and the test points stay on the same
 * one. The player reports back through onEvent, and a finished lesson leads to the next in the
 * list. load() uses the tabs and the pages, so the views must exist before it runs.
 */
#include "video/LXVideoStudyViewController.h"

#include "app/Links.h"
#include "app/routes/PracticeRoutes.h"
#include "app/views/PlainLook.h"
#include "comments/ItemComments.h"
#include "downloads/LXDownloadingItems.h"
#include "platform/core/Addresses.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/web/WebView.h"
#include "player/LXCCPlayerView.h"
#include "ui/LXHeadSelectView.h"
#include "video/LXPlayListTableView.h"
#include "video/cache/LXAddCacheViewController.h"

namespace {

/// The web page with the lesson's test points; empty unless the lesson's link names one.
QUrl testPointsOf(const LXVideoListItemData& lesson) {
    // Decoding comes before the split, so a marker that was itself encoded is found too. Without
    // the marker, value(1) gives an empty string, where an index of 1 would be out of range.
    const auto link = percentDecoded(lesson.url);
    const QUrl page(link.startsWith(ownScheme) ? link.split("&url=").value(1) : QString());
    return platform::isWebAddress(page) ? page : QUrl();
}

} // namespace

LXVideoStudyViewController::LXVideoStudyViewController(routes::VideoStudy route)
    : route_(std::move(route)) {
    hidesTabBarWhenPushed = true;
    hidesNavigationBar = true;
}

void LXVideoStudyViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("课程视频");
    addPlayer();
    addPages();
}

void LXVideoStudyViewController::load() {
    // An answer without data becomes an empty course, so it ends in the same branch as a course
    // without lessons.
    const auto show = [this](auto& output) {
        dealWithVideoData(output.videoData.value_or(LXVideoData()));
    };
    LXVideoListCommand().requestWithGoodsID(route_.goodsID, route_.subjectID, loading(show));
    scrollToIndex(segmentView_->selectIndex());
}

ui::View* LXVideoStudyViewController::contentView() { return listTableView_; }

void LXVideoStudyViewController::addPlayer() {
    const double width = ui::screenWidth();
    // The black band is also seen in place of the player while that fills the screen.
    auto* band =
        plain::addFill(view(), {0, 0, width, ui::statusBandHeight + width * 14 / 25}, Qt::black);
    // On a screen 375 wide the player is 375 * 14 / 25 = 210 high. Only the top edge of the band
    // is moved, which leaves the status band black above it.
    videoPlayView_ =
        view()->add<LXCCPlayerView>(this, band->frame().adjusted(0, ui::statusBandHeight, 0, 0));
    videoPlayView_->onEvent = [this](LXCCPlayerView::Event event) {
        using enum LXCCPlayerView::Event;
        // Events that come while another screen covers this one are dropped, so a lesson that ends
        // there doesn't start the next.
        if (!isShown()) return;
        switch (event) {
            case Plays:
                return listTableView_->markBeingPlayed(*currentItemData_);
            case PlayFinish:
                return playNextVideo();
            case Correct:
                return correctPressed();
            case Back:
                return popView();
        }
    };
}

void LXVideoStudyViewController::addPages() {
    const double width = ui::screenWidth();
    segmentView_ = view()->add<LXHeadSelectView>(QRectF(0, videoPlayView_->bottom(), width, 50));
    segmentView_->setBackgroundColor(Qt::white);
    // The titles must keep the order of enum Page, because the index of a tab is cast to a Page.
    segmentView_->setItems({"目录", "考点", "交流"});
    segmentView_->selectBlock = [this](int index) { scrollToIndex(index); };

    const double top = segmentView_->bottom();
    bottomScrollView_ =
        view()->add<ui::ScrollView>(QRectF(0, top, width, ui::screenHeight() - top));
    bottomScrollView_->setPaging(true);
    bottomScrollView_->setShowsIndicators(false);
    bottomScrollView_->setContentSize({3 * width, bottomScrollView_->height()});
    bottomScrollView_->onRest = [this] { pagesCameToRest(); };

    listTableView_ = bottomScrollView_->add<LXPlayListTableView>(frameOf(Lessons));
    listTableView_->onLesson = [this](const auto& lesson, auto*) { playVideo(lesson, true); };
    listTableView_->onDownload = [this] {
        pushView(std::make_shared<LXAddCacheViewController>(listTableView_->videoData()));
    };
    comments_ = bottomScrollView_->add<ItemComments>(
        frameOf(Comments), view(), ItemComments::Lesson, "lessons " + route_.subjectID);
    comments_->panelTop = videoPlayView_->bottom();
}

QRectF LXVideoStudyViewController::frameOf(Page page) const {
    // The value of a page counts the widths to its left: with pages 375 wide, Comments has the
    // value 2 and is shifted by 750.
    return bottomScrollView_->bounds().translated(int(page) * bottomScrollView_->width(), 0);
}

void LXVideoStudyViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    listTableView_->reload(); // downloads may have come or gone
}

/// Before this it isn't known whether the student has gone, as she may give up a swipe back.
void LXVideoStudyViewController::viewDidDisappear(bool) {
    // Still on the stack, the screen is merely covered and the lesson can go on later; otherwise
    // it has been left for good.
    if (isOnStack()) videoPlayView_->pausePlay();
    else videoPlayView_->stopPlay();
}

// Lessons

void LXVideoStudyViewController::dealWithVideoData(const LXVideoData& data) {
    if (data.list.isEmpty() || data.list.first().son.isEmpty()) {
        // When a later load brings nothing, the lessons already listed stay.
        if (playListArray_.isEmpty()) listTableView_->setVideoData({}); // which says so for good
        return ui::toast("无数据");
    }
    listTableView_->setVideoData(data);
    playListArray_.clear();
    // Read back from the table and not from data, since the table's copy is the one whose lessons
    // know their chapter.
    for (const auto& chapter : listTableView_->videoData().list) playListArray_ += chapter.son;
    auto& store = LXDownloadingItems::downloadItemCenter();
    store.completeRecords(playListArray_);
    if (currentItemData_) return; // the current lesson goes on

    auto lastPlayed = playListArray_.first();
    // The loop doesn't stop at a match, so the last lesson marked as being played wins: with marks
    // on the second and fourth, the fourth is taken. Without a mark it stays the first lesson.
    for (const auto& lesson : std::as_const(playListArray_)) {
        if (store.watchState(lesson.vid) == WatchState::BeingPlayed) lastPlayed = lesson;
    }
    playVideo(lastPlayed, false);
    listTableView_->scrollToLesson(lastPlayed);
}

// The lesson is a copy, so nextid is set without touching the list. currentItemData_ has to be set
// before showTestPoints(), which reads it. The old web view is dropped because it shows the points
// of the lesson before.
void LXVideoStudyViewController::playVideo(LXVideoListItemData lesson, bool isStartNow) {
    const auto* next = lessonAfter(lesson);
    lesson.nextid = next ? next->itemID : "";
    currentItemData_ = lesson;
    videoPlayView_->startPlayItem(lesson, isStartNow);
    comments_->setItem(lesson.vid);
    if (testSiteWebView_) std::exchange(testSiteWebView_, nullptr)->removeFromSuperview();
    if (segmentView_->selectIndex() == TestPoints) showTestPoints();
}

const LXVideoListItemData* LXVideoStudyViewController::lessonAfter(
    const LXVideoListItemData& lesson) const {
    // The distance to the end is 0 for a lesson that isn't found and 1 for the last, and both give
    // null. Of five lessons, the one at index 3 has a distance of 2 and gets index 4. The pointer
    // leads into playListArray_ and is good until that list changes.
    const auto found =
        std::ranges::find(playListArray_, lesson.itemID, &LXVideoListItemData::itemID);
    return playListArray_.end() - found > 1 ? &found[1] : nullptr;
}

void LXVideoStudyViewController::playNextVideo() {
    listTableView_->reload();
    if (const auto* next = lessonAfter(*currentItemData_)) return playVideo(*next, true);
    ui::toast("已经是最后一个视频");
}

void LXVideoStudyViewController::correctPressed() {
    if (!currentItemData_ || platform::isBlank(currentItemData_->vid))
        return ui::toast("请选择一个视频");
    pushView(screens::make(routes::Correction{.correctType = routes::Correction::ErrorReport,
                                              .isInVideo = true,
                                              .fid = currentItemData_->vid}));
}

// Pages

void LXVideoStudyViewController::scrollToIndex(int index) {
    bottomScrollView_->setOffset(frameOf(Page(index)).topLeft(), true);
    if (index == TestPoints) showTestPoints();
    turnedTo(Page(index));
}

void LXVideoStudyViewController::pagesCameToRest() {
    // Rounds to the nearest page: an offset of 740 with pages 375 wide is 1.97, so page 2.
    const int page = qRound(bottomScrollView_->offset().x() / bottomScrollView_->width());
    if (page == segmentView_->selectIndex()) return; // a thumb has slipped
    segmentView_->setSelectIndex(page);
    // A swipe keeps a page that is already there, while a tap on the tab loads it again.
    if (page == TestPoints && !testSiteWebView_) showTestPoints();
    turnedTo(Page(page));
}

void LXVideoStudyViewController::turnedTo(Page page) {
    if (page != TestPoints && testSiteWebView_) testSiteWebView_->giveUpKeys();
    if (page == Comments) comments_->beginRefreshing();
}

void LXVideoStudyViewController::showTestPoints() {
    // Without an address no web view is made, and the page stays blank.
    const auto address = currentItemData_ ? testPointsOf(*currentItemData_) : QUrl();
    if (address.isEmpty()) return;
    if (!testSiteWebView_)
        testSiteWebView_ = bottomScrollView_->add<ui::WebView>(frameOf(TestPoints));
    testSiteWebView_->load(address);
}
