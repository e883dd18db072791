/*
 * Runs a sheet on screen: chooses the request that brings it, wraps the reply in a Sheet and shows
 * that as pages with a bar, an answer card and a star. load() leads to show(), which opens the
 * cover for a sheet to be answered and otherwise goes straight to showPages(). From then on sheet_
 * holds picks, favourites and page order, pager_ the current page, and pageChanged() and
 * showItems() bring the buttons in line with both. drop() takes questions out of a collection and
 * leaves the screen after the last one.
 */
#include "practice/sheet/LXPracticeViewController.h"

#include <algorithm>

#include "api/practice/LXCreatePracticeCommand.h"
#include "api/practice/LXPracticeCollectionCommand.h"
#include "api/practice/LXPracticeCommand.h"
#include "api/practice/LXPracticeDeleteWrongCommand.h"
#include "app/Failure.h"
#include "app/Links.h"
#include "app/Waiting.h"
#include "app/routes/CourseRoutes.h"
#include "downloads/LXDownloadItem.h"
#include "platform/view/base/Window.h"
#include "player/LXCCPlayerView.h"
#include "practice/sheet/SheetViews.h"

using namespace practice;
using namespace std::chrono_literals;
using Tree = routes::QuestionTree;

static ui::Button* newIconItem(const QString& picture, std::function<void()> onTap) {
    auto* item = newBarItem({}, std::move(onTap), {.width = 32});
    item->setImage(ui::Image::named(picture));
    return item;
}

void LXPracticeViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    logPageName = "做题"; // most titles come only with the sheet
    setTitle(route_.title);
}

void LXPracticeViewController::load() {
    // Without a collection, a practice to create or an id there is nothing to ask for; such a
    // screen gets its data through show().
    const bool isNamed = isCollection() || route_.isCreatePractice || !route_.examationID.isNull();
    if (sheet_ || !isNamed) return; // what she has picked stays
    const auto shown = loading([this](auto& output) { show(std::move(output.practiceData)); });
    const auto& place = route_.collectionDic;
    if (isCollection()) {
        LXPracticeCommand().getCollectionSheetByType(options_.collection + 1, place.sid, place.bid,
                                                     place.cid, place.nid, shown);
    } else if (route_.isCreatePractice) {
        LXCreatePracticeCommand().getPracticeWithDic(place, shown);
    } else {
        LXPracticeCommand().getSheetByID(route_.examationID, shown);
    }
}

void LXPracticeViewController::show(LXPracticeData data) {
    using enum Sheet::Purpose;
    // Has to come before the Sheet is built, whose constructor already adds the section
    // introductions of a timed sheet.
    data.sheet.countdown |= options_.isTimed;
    sheet_.emplace(std::move(data), isCollection()      ? Collection
                                    : route_.isAnalysis ? Analysis
                                                        : Answering);
    // Before the count and the first page are taken: firstQuestion then counts among the questions
    // that are left, and a filter that leaves none ends in the empty tips.
    if (options_.only) sheet_->keepOnly(*options_.only);
    if (title().isEmpty()) setTitle(sheet_->header().title);

    if (sheet_->questionCount() == 0) return showTipsViewWithType(Tips::Empty, view());
    if (sheet_->isAnswering()) showCover();
    else showPages(sheet_->pageOfQuestion(options_.firstQuestion));
}

// Returns true to let the usual step back happen, false when it has been dealt with here or must
// not happen. While a submission runs she stays, and an open card is closed before the screen is,
// unless the sheet is handed in. A target further down the same stack is popped to directly.
bool LXPracticeViewController::goesBack() {
    if (isSubmitting_) return false;
    if (card_ && !isHandedIn()) {
        hideCard();
        return false;
    }
    auto* target = route_.popToViewController.get();
    if (!target || target->navigation() != navigation()) return true;
    const auto& stack = navigation()->screens();
    if (stack[stack.size() - 2].get() == target) return true; // also for a swipe
    popView(target);
    return false;
}

void LXPracticeViewController::showPages(int page) {
    pager_ = view()->add<SheetPager>(
        view()->bounds().adjusted(0, 0, 0, -barHeight),
        [this](const QRectF& frame, int index) { return makePage(frame, index); });
    pager_->setStretch(ui::FlexibleHeight);
    // pageChanged() writes to the buttons made here, so they have to exist before the pager can
    // report a page.
    addBars();
    pager_->onPage = [this] { pageChanged(); };
    pager_->reset(sheet_->pageCount(), page);
}

void LXPracticeViewController::addBars() {
    favourite_ = newIconItem("practice_star", [this] { toggleFavourite(); });
    favourite_->setImage(ui::Image::named("practice_starred"), ui::Button::Selected);
    std::vector<ui::View*> items{favourite_};
    if (sheet_->isAnswering()) items.push_back(newIconItem("practice_pause", [this] { pause(); }));
    if (options_.collection == Tree::WrongQuestions) {
        bin_ = newIconItem("exercise_del_dark", [this] { removeWrongQuestion(); });
        items.push_back(bin_);
    }
    setRightItems(items);

    auto* bar = addBottomBar(view());
    const auto addThird = [&](int place, const QString& title, std::function<void()> onTap) {
        const double width = bar->width() / 3;
        auto* button = bar->add<ui::Button>(QRectF(place * width, 0, width, barHeight), title,
                                            ui::systemFont(14), artwork::ink);
        button->setTitleColor(artwork::paleGray, ui::Button::Disabled);
        button->onTap = std::move(onTap);
        return button;
    };
    previous_ = addThird(0, "上一题", [this] {
        takeTouches(true); // she has seen the one that she goes back to
        pager_->turnTo(pager_->heading() - 1, true);
    });
    progress_ = addThird(1, {}, [this] { showCard(); });
    progress_->setTitleColor(artwork::blue);
    next_ = addThird(2, {}, [this] {
        // Both ways step from heading(), while the texts of the bar follow page(). On the last
        // page there is nothing to turn to, so the button opens the card for handing in; outside
        // answering pageChanged() has disabled it there.
        const int next = pager_->heading() + 1;
        if (next < sheet_->pageCount()) pager_->turnTo(next, true);
        else if (!pager_->isTurning()) showCard(); // else she has yet to see the last question
    });
}

/// The questions on one text open where she was in it.
QuestionPage* LXPracticeViewController::makePage(const QRectF& frame, int page) {
    // Looked up when an action runs. An introduction has no question, but its page offers none of
    // these actions either.
    const auto id = [this, page] { return sheet_->question(page)->questionID; };
    auto* view = new QuestionPage(
        frame, *sheet_, page,
        {.pick = [this, page](int option) { pick(page, option); },
         .openLink = [this](const QString& url) { openLink(url, this); },
         .playVideo = [this, page] { playVideo(sheet_->question(page)->explain); },
         .loadMoreComment = [this, id] { pushView(screens::make(routes::QuestionComments{id()})); },
         .reportError =
             [this, id] {
                 pushView(screens::make(routes::Correction{
                     .correctType = routes::Correction::ErrorReport, .fid = id()}));
             }});
    if (sheet_->group(page).answerdata.size() > 1) {
        // The scroll handler may keep this reference, because a std::map doesn't move its values
        // when others are inserted. The key is the address of the group, which stays in the
        // sheet's list even when its questions are removed.
        double& place = placeInText_[&sheet_->group(page)];
        // Before onScroll is set: showText() may stop short of the place, and that shorter value
        // could otherwise be stored for the whole group.
        view->showText(place);
        view->onScroll = weakly(this, [view, &place] { place = view->offset().y(); });
    }
    return view;
}

void LXPracticeViewController::pageChanged() {
    // A turn that is still due was meant for the page just left.
    turn_.stop();
    const int page = pager_->page();
    const bool isLast = page + 1 == sheet_->pageCount();
    showItems();
    previous_->setEnabled(page > 0);
    // Introductions don't count: with an introduction and two questions, the pages read 0/2, 1/2
    // and 2/2.
    progress_->setTitle(
        QString("答题卡 %1/%2").arg(sheet_->questionsUpTo(page)).arg(sheet_->questionCount()));
    next_->setTitle(isLast && sheet_->isAnswering() ? "去交卷" : "下一题");
    next_->setEnabled(!isLast || sheet_->isAnswering());
    loadComments();
}

/// Star and bin change only a question that she sees.
void LXPracticeViewController::showItems() {
    const auto* question = sheet_->question(pager_->page());
    for (auto* item : {favourite_, bin_}) {
        if (item) item->setHidden(card_ || !question);
    }
    if (!question) return;
    const bool waits = waitingStars_.contains(question->questionID);
    favourite_->setSelected(question->hasCollection || options_.collection == Tree::Favourites);
    favourite_->setAlpha(waits ? 0.5 : 1); // as while it is pressed
    favourite_->setEnabled(!waits);
}

void LXPracticeViewController::loadComments() {
    auto* page = pager_ ? pager_->view(pager_->page()) : nullptr;
    if (page) page->loadComments();
}

void LXPracticeViewController::showCard() {
    if (card_) return;
    card_ = addFilling<ui::Control>(view());
    card_->setBackgroundColor(view()->backgroundColor());
    auto* form = addFilling<Form>(card_, 0, sheet_->isAnswering() ? 2 * barHeight : barHeight);
    addHeading(*form, "答题卡");
    addAnswerCard(*form, sheet_->card(), [this](int index) {
        hideCard();
        pager_->turnTo(sheet_->pageOfQuestion(index), false);
    });

    auto* bar = addBottomBar(card_);
    bar->add<ui::Button>(bar->bounds(), "返回题目", ui::systemFont(14), artwork::ink)->onTap =
        [this] { hideCard(); };
    if (sheet_->isAnswering()) {
        // Above the bar: who taps through the pages would hand in the paper with one tap too many.
        auto* handIn = addFilled(card_, bar->frame().translated(0, -barHeight), "交卷并查看结果",
                                 [this] { confirmSubmission(); });
        handIn->setStretch(ui::FlexibleTop);
    }
    showItems();
}

void LXPracticeViewController::hideCard() {
    // card_ is cleared first, since showItems() goes by it to bring star and bin back.
    if (card_) std::exchange(card_, nullptr)->removeFromSuperview();
    showItems();
    // A clock that stood still under the card goes on, provided answering has begun and time is
    // left.
    if (saved_ && !sheet_->isRunning() && !sheet_->hasRunOut()) runClock();
}

void LXPracticeViewController::toggleFavourite() {
    if (ui::isBusy(view())) return; // the busy overlay doesn't cover the bar
    const auto* question = sheet_->question(pager_->page());
    const auto id = question->questionID;
    const int number = question->num;
    const bool isFavourites = options_.collection == Tree::Favourites;
    const bool wasFavourite = favourite_->isSelected();
    // Keeps no screen alive: an exam that she has left would save its picks over newer ones.
    const auto changed = [=, this, life = favourite_->life()](auto* output, bool failed) {
        // The reply may come after the screen has gone, so the members are touched only while life
        // lasts; id, number and flags are copies taken at the tap. A failure names the question if
        // she no longer sees it.
        const auto* seen = life.expired() ? nullptr : sheet_->question(pager_->page());
        const bool hasTurned = !seen || seen->questionID != id;
        if (failed && hasTurned) return ui::toast(QString("第%1题的收藏未能更新").arg(number));
        if (failed) return toastFailure(output);
        ui::toast(wasFavourite ? "已取消收藏" : "收藏成功");
        // Sent even when this screen is gone, hence before the check of life.
        if (isFavourites) platform::notify(changedNotify, {});
        if (life.expired()) return;
        if (isFavourites) return drop(id);
        sheet_->setFavourite(id, !wasFavourite);
        showItems();
    };
    const auto sid = isFavourites ? route_.collectionDic.sid : sheet_->header().sid;
    LXPracticeCollectionCommand().colloectionHasAdd(
        wasFavourite, "1", id, sid,
        {forStudent(changed), isFavourites ? busy(this) : busyStar(id)});
}

/// As busy(), but only the star of this question waits: the exam's clock may be running.
std::function<void()> LXPracticeViewController::busyStar(const QString& questionID) {
    ui::Window::shared().endPress();
    // The id is what waits, not the button, so after a turn the star of another question can be
    // tapped. The returned function takes the id out again.
    waitingStars_ << questionID;
    showItems();
    // The star goes with the last question, before its screen does.
    return weakly(favourite_, [this, questionID] {
        waitingStars_.remove(questionID);
        showItems();
    });
}

void LXPracticeViewController::removeWrongQuestion() {
    if (ui::isBusy(view())) return;
    const auto id = sheet_->question(pager_->page())->questionID;
    // Only the removal from this sheet needs the screen; toast and notification come without it
    // too.
    auto dropIt = weakly(this, [this, id] { drop(id); });
    const auto removed = [dropIt](auto* output, bool failed) mutable {
        if (failed) return toastFailure(output);
        ui::toast("已移出错题本");
        platform::notify(changedNotify, {});
        dropIt();
    };
    LXPracticeDeleteWrongCommand().deleteTestID(id, route_.collectionDic.sid,
                                                {forStudent(removed), busy(this)});
}

// Takes the question out of the sheet and shows what moves into its place. Of five pages counted
// from 0, page 1 stays 1 and shows the next question, while on page 4 min(4, 3) steps back to 3.
// With no question left, the pager and the bar items are emptied and the screen closes.
void LXPracticeViewController::drop(const QString& questionID) {
    sheet_->remove(questionID);
    if (sheet_->questionCount() == 0) {
        pager_->reset(0, 0);
        setRightItems({});
        popView();
    } else {
        letHerLook(700ms);
        pager_->reset(sheet_->pageCount(), std::min(pager_->page(), sheet_->pageCount() - 1));
    }
}

/// A question has come by itself. What she does in the first moment is still meant for the one
/// before it.
void LXPracticeViewController::letHerLook(platform::Clock::duration time) {
    // A second call starts the time anew, since takeTouches() stops the timer.
    takeTouches(false);
    look_.once(time, [this] { takeTouches(true); });
}

/// For what acts on the question that is seen, or leaves it.
void LXPracticeViewController::takeTouches(bool takes) {
    look_.stop();
    // previous_ is left out, so she can go back at once, which also ends the wait.
    for (auto* each : std::vector<ui::View*>{pager_, next_, favourite_, bin_}) {
        if (each) each->setTouchable(takes);
    }
}

void LXPracticeViewController::playVideo(const LXExplainData& explanation) {
    if (sheet_->header().allow == 0) return ui::toast("视频解析为VIP专享，开通会员即刻享有哦！");
    const LXDownloadItem video{.videoId = explanation.ccid, .videoPath = explanation.video_extra};
    LXCCPlayerView::playInFullScreen(this, video, true);
}
