/*
 * Loads a goods, keeps it and chooses which of two sources fills the table below the header. A
 * buyer gets the service part at once, from data that comes with the goods. For others the tabs
 * choose, and the service data is fetched when first needed. Each change goes through reloadData,
 * which needs a loaded goods, and events from the header and the sources are passed on through
 * onEvent.
 */
#include "course/detail/LXStudyDetaileTableView.h"

#include "api/course/LXCourseServiceCommand.h"
#include "app/Failure.h"
#include "course/detail/LXDetaileHeaderView.h"
#include "platform/core/Callback.h"

LXStudyDetaileTableView::LXStudyDetaileTableView(const QRectF& frame, QString goodsID)
    : TableView(frame, Style::Grouped), goodsID_(std::move(goodsID)) {
    setSeparators(false);
    setSectionHeights(0, 0);
    setBackgroundColor(Qt::white);
    courseIntroSource_.delegate = this;
    serviceSource_.delegate = this;
}

void LXStudyDetaileTableView::load() {
    // If load runs twice, the requests are 1 and 2. A late answer to 1 is dropped along with its
    // LoadEnded, so the page goes on waiting for 2.
    const int request = ++goodsRequest_;
    const auto answered = [this, request](auto* output, bool failed) {
        if (request != goodsRequest_) return;
        if (failed || !output->courseIntroData) {
            toastFailure(output);
            return call(onEvent, detail::LoadData{nullptr});
        }
        courseIntroData_ = output->courseIntroData;
        call(onEvent, detail::LoadData{&*courseIntroData_});
        reloadData();
    };
    const auto ended = [this, request] {
        if (request == goodsRequest_) call(onEvent, detail::LoadEnded{});
    };
    LXCourseDetailCommand().loadCourseDetail(goodsID_,
                                             {weakly(this, answered), weakly(this, ended)});
}

void LXStudyDetaileTableView::loadService() {
    auto* room = new ui::View({0, 0, width(), 200});
    setFooterView(room);
    service_.emplace(room, [this] { loadService(); });
    const auto show = [this](auto& output) {
        serviceData_ = output.serviceData.value_or(LXCourseServiceData());
        reloadData();
    };
    LXCourseServiceCommand().loadService(goodsID_, Loading(*service_, show));
}

void LXStudyDetaileTableView::studyDetailesWithState(Part part) {
    cellState_ = part;
    reloadData();
}

void LXStudyDetaileTableView::reloadData() {
    // service_ was built on the footer view, so it goes before that view does.
    service_.reset();
    setFooterView(nullptr);
    if (cellState_ == Part::Introduction || courseIntroData_->courseIntro.isbuy) return showGoods();
    // This only starts the request, and the part shows empty data meanwhile. The answer sets
    // serviceData_, even when it brings none, so the reload that follows doesn't ask again.
    if (!serviceData_) loadService();
    showService(serviceData_.value_or(LXCourseServiceData()));
}

void LXStudyDetaileTableView::showGoods() {
    const auto& goods = *courseIntroData_;
    serviceSource_.hasBuy = goods.courseIntro.isbuy;
    if (goods.courseIntro.isbuy) {
        showService(goods.serviceData);
        call(onEvent, detail::HideTab{});
    } else {
        courseIntroSource_.setGoods(goods);
        use(courseIntroSource_);
    }

    if (!header_) {
        header_ = new LXDetaileHeaderView;
        header_->onEvent = [this](const auto& event) { didSelectCell(event); };
    }
    // This changes the header's height, so the table is given the header again afterwards.
    header_->headerForCourse(goods);
    setHeaderView(header_);
    // Without a value no event is sent, and the listener keeps what it knew.
    if (const auto isjoint = goods.courseIntro.isjoint)
        call(onEvent, detail::IsJoint{*isjoint != 0});
}

void LXStudyDetaileTableView::showService(const LXCourseServiceData& data) {
    serviceSource_.setCourseData(data);
    serviceSource_.isBuy = courseIntroData_->courseIntro.isbuy;
    use(serviceSource_);
}

void LXStudyDetaileTableView::use(LXStudyCellSource& source) {
    setDataSource(&source);
    setDelegate(&source);
}

void LXStudyDetaileTableView::showActivity() {
    // There is no header until showGoods has run.
    if (header_) header_->showActivity();
}

void LXStudyDetaileTableView::didSelectCell(const detail::Event& event) { call(onEvent, event); }
