/*
 * Runs the page of one goods: a table loads and shows it, and a toolbar offers the ways to buy it.
 * The table reports what happens as events, and the handle overloads turn them into new pages,
 * toasts or a changed toolbar. The last goods loaded is kept in courseIntro_, from which the
 * toolbar's actions, the subject check and the entry into lessons read. Answers about the cart
 * come back later, so their callbacks take care of who is still alive.
 */
#include "course/detail/LXStudyDetailViewController.h"

#include "api/client/UserDataCenter.h"
#include "api/shop/LXReplaceCommand.h"
#include "app/Failure.h"
#include "app/Links.h"
#include "app/Usage.h"
#include "app/Waiting.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/LiveRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "app/routes/VideoRoutes.h"
#include "app/views/LXCourseInfoCell.h"
#include "app/views/LXReplaceView.h"
#include "course/CourseLook.h"
#include "course/detail/LXCourseTryListViewController.h"
#include "course/detail/LXStudyDetaileTableView.h"
#include "course/detail/LXTeacherIntroViewController.h"
#include "ui/LXAlertView.h"

using namespace course;

namespace {

/// The subjects of which the student must have chosen one for a goods of the group, if any.
QStringList subjectsOfGroup(int sid) {
    if (sid == 300) return {"301", "302", "303"};
    if (sid == 400) return {"401", "402", "303"};
    // An empty list means that no subject is asked for, and checkSubject then shows no alert.
    return {};
}

} // namespace

void LXStudyDetailViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("商品详情");
    detaileTableView_ = view()->add<LXStudyDetaileTableView>(view()->bounds(), goodsID_);
    detaileTableView_->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    detaileTableView_->onEvent = [this](const detail::Event& event) {
        // Picks the handle overload by the kind of event, so a new kind needs an overload before
        // this compiles.
        std::visit([this](const auto& kind) { handle(kind); }, event);
    };
    toolBarView_ = view()->add<LXStudyToolBarView>(view()->bounds());
    toolBarView_->callback = [this](auto tag) { selectIndexState(tag); };
    // The bar stays hidden until a goods has loaded, because its buttons read courseIntro_ without
    // a check.
    showBar(false);
    platform::observe(this, routes::cartDeleteNotify,
                      [this](const auto& left) { toolBarView_->setBadgeNumber(int(left.size())); });
    platform::observe(this, coursesChangedNotify, [this] { loadAgain(); });
    countEvent("gw_good");
}

void LXStudyDetailViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    // Lets the badge rise once more during this appearance; addToCart sets the flag.
    badgeAdd_ = false;
}

void LXStudyDetailViewController::load() {
    // Only a page with nothing to show gets the animation. A later load leaves the old goods in
    // view.
    if (!courseIntro_) showLoadingAnimationInView(view());
    detaileTableView_->load();
}

void LXStudyDetailViewController::showBar(bool shown) {
    toolBarView_->setHidden(!shown);
    // The table gives up the height of the bar while it shows, or the bar would cover the last
    // rows.
    detaileTableView_->setHeight(view()->height() - (shown ? toolBarView_->height() : 0));
}

void LXStudyDetailViewController::handle(const detail::LoadEnded&) { removeAnimationView(); }

void LXStudyDetailViewController::handle(const detail::LoadData& event) {
    // After a failure an older goods simply stays. Without one the page closes if it is on top,
    // and otherwise asks for another load instead of popping.
    if (!event.goods) {
        if (courseIntro_) return;
        if (isOnTop()) popView();
        else loadAgain();
        return;
    }
    // This is a copy, since the event only points into the table's own data, which the next load
    // replaces.
    courseIntro_ = *event.goods;
    toolBarView_->setBadgeNumber(courseIntro_->cartcount);
    showBar(!courseIntro_->courseIntro.isbuy);
    checkSubject();
    // The table sends IsJoint, if at all, only after this handler has returned, so showJointOnly
    // comes after showState.
    toolBarView_->showState(courseIntro_->courseIntro.state);
}

void LXStudyDetailViewController::handle(const detail::IsJoint& event) {
    isjoint_ = event.isjoint;
    if (isjoint_) toolBarView_->showJointOnly();
}

void LXStudyDetailViewController::handle(const detail::TeacherIntro& event) {
    pushView(std::make_shared<LXTeacherIntroViewController>(event.teacherID));
}

void LXStudyDetailViewController::handle(const detail::Activity& event) {
    pushView(screens::make(routes::JointOffer{event.activityId}));
}

void LXStudyDetailViewController::handle(const detail::TryList&) {
    pushView(std::make_shared<LXCourseTryListViewController>(goodsID_));
    countEvent("good_topicno", "course", "试听课");
}

void LXStudyDetailViewController::handle(const detail::Url& event) { openLink(event.url, this); }

void LXStudyDetailViewController::handle(const detail::EnterCourse& event) {
    // The kind belongs to the goods as a whole, not to the tapped item. A kind other than the
    // three handled here does nothing.
    const int kind = courseIntro_->serviceData.info.type;
    if (kind == LXCourseInfoCell::Recorded) return enterLessons(event.item);
    if (kind == LXCourseInfoCell::Paper) return enterPaper(event.item);
    if (kind != LXCourseInfoCell::Live) return;
    countEvent("good_topic", "course", "直播课");
    pushView(screens::make(routes::LiveCourse{event.item.listID}));
}

void LXStudyDetailViewController::enterLessons(const LXCourseService_list& item) {
    if (item.state == LXCourseInfoCell::NotBegun) return ui::toast("该课程暂时未上线,敬请期待");
    countEvent("good_topic", "course", "录播课");
    pushView(screens::make(routes::VideoStudy{.subjectID = item.listID, .goodsID = goodsID_}));
}

void LXStudyDetailViewController::enterPaper(const LXCourseService_list& item) {
    if (item.state == LXCourseInfoCell::NotBegun) {
        ui::toast("未开始");
    } else {
        pushView(screens::make(routes::Practice{.examationID = item.listID,
                                                .isAnalysis = item.state != LXCourseInfoCell::Open,
                                                .popToViewController = this}));
    }
    countEvent("good_topic", "course", "试卷");
}

// Runs after each successful load. The load that follows a fitting choice comes through here too,
// and the alert stays away only if the new answer has a sid without a group.
void LXStudyDetailViewController::checkSubject() {
    if (subjectAlert_) subjectAlert_->removeFromSuperview(); // it belongs to an older answer
    if (subjectsOfGroup(courseIntro_->courseIntro.sid).isEmpty()) return;
    auto* alert = new LXAlertView("选择科目", "你还没有选择科目，请选择科目");
    alert->addAction({"取消", LXAlertAction::Outlined, [this](auto&) {
                          // Pages above this one go first, so that popView removes this page and
                          // not one of them.
                          popToSelf(false);
                          popView();
                      }});
    alert->addAction({"选科目", LXAlertAction::Filled, [this](auto&) {
                          const auto onBack = [this](auto& ids, auto&) { subjectsChosen(ids); };
                          pushView(screens::make(routes::ChangeSubject{weakly(this, onBack)}));
                      }});
    alert->show(this);
    subjectAlert_ = alert;
}

void LXStudyDetailViewController::subjectsChosen(const QString& ids) {
    const auto group = subjectsOfGroup(courseIntro_->courseIntro.sid);
    const auto isOfGroup = [&](const QString& id) { return group.contains(id); };
    // One fitting id is enough. For sid 300, "205,301" loads the goods again, while "205" brings
    // the alert back.
    if (std::ranges::any_of(ids.split(','), isOfGroup)) load();
    else checkSubject();
}

void LXStudyDetailViewController::selectIndexState(LXStudyToolBarView::Tag tag) {
    const auto count = [](const QString& button) { countEvent("good_topicno", "bottom", button); };
    switch (tag) {
        case LXStudyToolBarView::Consult:
            openLink(courseIntro_->h5url.url, this);
            return count("客服咨询");
        case LXStudyToolBarView::Cart:
            pushView(screens::make(routes::Cart{}));
            return count("购物车");
        case LXStudyToolBarView::Enrol:
            // A goods sold only jointly has no order form of its own here; the popup leads to the
            // joint offers instead.
            if (isjoint_) detaileTableView_->showActivity();
            else enrol();
            return count(isjoint_ ? "仅限联报" : "立即报名");
        case LXStudyToolBarView::AddToCart:
            addToCart();
            return count("加入购物车");
    }
}

// Hands the order form a cart entry made from the loaded goods. The entry holds isbuy and the
// template as text, hence the conversions.
void LXStudyDetailViewController::enrol() {
    const auto& header = courseIntro_->courseIntro;
    const LXShopCartData goods{.good_id = header.goodsID,
                               .name = header.name,
                               .isbuy = QString::number(header.isbuy),
                               .good_template = QString::number(header.goodsTemplate),
                               .price = header.price,
                               .oprice = header.oprice,
                               .state = header.state};
    pushView(screens::make(
        routes::OrderForm{.goodsArray = {goods}, .h5url = header.h5url.url, .parentVC = this}));
}

void LXStudyDetailViewController::addToCart() {
    // Holding page keeps this controller alive until the answer has been handled, so the captured
    // this stays valid even if the student has left.
    const auto answered = [this, page = shared_from_this()](LXAddCartCommand_output* output,
                                                            bool failed) {
        platform::notify(routes::cartChangedNotify);
        // There may be no output after a failure. State 0 then skips the branches below and leaves
        // the message to toastAnswer.
        const auto state = output ? output->state : 0;
        // The popup needs a page to slide into, so a page that has left the stack only gets a
        // toast.
        if (state == -1 && !isOnStack()) return ui::toast("未加入购物车，已有相似商品");
        if (state == -1) return offerToReplace(output->replaceData.list);
        // Two successful answers during one appearance raise the badge once: from 2 to 3, not to
        // 4.
        if (state == 1 && !badgeAdd_) {
            badgeAdd_ = true;
            toolBarView_->setBadgeNumber(toolBarView_->badgeNumber() + 1);
        }
        toastAnswer(output, failed);
    };
    LXAddCartCommand().addCartWithGids(goodsID_, {forStudent(answered), busy(this)});
}

void LXStudyDetailViewController::offerToReplace(const QList<LXConflictData>& similar) {
    // A second answer must not stack another popup on the first. The pointer turns null by itself
    // when the popup is deleted.
    if (replaceView_) return;
    const auto& header = courseIntro_->courseIntro;
    LXConflictData goods;
    goods.name = header.name;
    goods.price = header.price;
    goods.oprice = header.oprice;

    auto* popup = new LXReplaceView({{0, 0}, ui::screenSize()});
    popup->dataArray = {{"即将加入商品", {goods}}, {"已有相似商品", similar}};
    popup->reloadView();
    popup->onEvent = [this, popup](LXReplaceView::Event event) {
        if (event == LXReplaceView::Event::Replace) replaceInCart();
        else slideOut(popup);
    };
    replaceView_ = popup;
    slideIn(this, popup);
}

void LXStudyDetailViewController::replaceInCart() {
    const auto answered = [this, page = shared_from_this()](auto* output, bool failed) {
        platform::notify(routes::cartChangedNotify);
        // The popup may be gone by the time the answer comes, hence the check. After a failure it
        // stays open for another try.
        if (!failed && replaceView_) slideOut(replaceView_);
        toastAnswer(output, failed);
    };
    ui::showBusy(replaceView_);
    // Keeps its own pointer to the popup that was made busy, so the right one is released even if
    // replaceView_ has changed since.
    const auto ended = [popup = replaceView_] {
        if (popup) ui::hideBusy(popup);
    };
    LXReplaceCommand().replaceGoods(goodsID_, {forStudent(answered), ended});
}
