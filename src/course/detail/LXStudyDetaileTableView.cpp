#include "course/detail/LXStudyDetaileTableView.h"

#include "api/course/LXCourseServiceCommand.h"
#include "app/Failure.h"
#include "app/TipsView.h"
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
    loadGoods();
    if (cellState_ == Part::Service) loadService();
    else serviceData_.reset();
}

void LXStudyDetaileTableView::loadGoods() {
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
    const auto answered = [this, request = ++serviceRequest_](auto* output, bool failed) {
        if (request != serviceRequest_) return;
        if (failed) toastFailure(output);
        serviceData_ = failed ? std::nullopt : output->serviceData;
        if (cellState_ == Part::Service) reloadData();
    };
    if (!serviceData_) {
        auto* room = new ui::View({0, 0, width(), 160});
        room->add<LoadingView>();
        setFooterView(room);
    }
    LXCourseServiceCommand().loadService(
        goodsID_, {weakly(this, answered), weakly(this, [this] { setFooterView(nullptr); })});
}

void LXStudyDetaileTableView::studyDetailesWithState(Part part) {
    cellState_ = part;
    if (part == Part::Service && !serviceData_) loadService();
    reloadData();
}

void LXStudyDetaileTableView::reloadData() {
    if (!courseIntroData_) return;
    if (cellState_ == Part::Introduction) return showGoods();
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
    header_->headerForCourse(goods);
    setHeaderView(header_);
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
    if (header_) header_->showActivity();
}

void LXStudyDetaileTableView::didSelectCell(const detail::Event& event) { call(onEvent, event); }
