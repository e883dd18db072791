#include "course/home/HomePage.h"

#include "course/CourseLook.h"
#include "course/home/LXStudyHomeHeadView.h"
#include "platform/core/Callback.h"

using namespace std::chrono_literals;

static constexpr double switchingWay = 30;

HomePage::HomePage(End towardsOther) : LXRefreshTableView({}, Style::Grouped), end_(towardsOther) {
    setSeparators(false);
    onDragEnd = [this](const QPointF& offset, bool) {
        if (pastEnd(offset.y()) > switchingWay) call(onPastEnd);
    };
}

double HomePage::pastEnd(double offset) const {
    if (end_ == End::Top) return -offset;
    return offset + height() - std::max(contentSize().height(), height());
}

/// The wheel can't pull the list past its end, so what it turns there is added up. The turn that
/// has brought the list to its end doesn't count, or nobody could read the last row.
bool HomePage::wheelTurned(const ui::Wheel& wheel) {
    const double way = end_ == End::Top ? wheel.delta.y() : -wheel.delta.y();
    if (LXRefreshTableView::wheelTurned(wheel)) {
        wheeledPast_ = 0;
        wheelRests_.once(400ms, [] {});
        return true;
    }
    if (way <= 0 || wheelRests_.isRunning()) return false;
    wheeledPast_ += way;
    if (wheeledPast_ <= switchingWay) return true;
    wheeledPast_ = 0;
    wheelRests_.once(1s, [] {});
    call(onPastEnd);
    return true;
}

void HomePage::showAdverts(const QList<LXAdvObject>& adverts) {
    if (adverts.isEmpty()) return setHeaderView(nullptr);
    if (!headerView()) setHeaderView(new LXStudyHomeHeadView);
    auto* head = static_cast<LXStudyHomeHeadView*>(headerView());
    head->onAdsSelect = [this](const QString& url) { call(onAdsSelect, url); };
    head->dataArray = adverts;
    head->reloadData();
}

ui::Label* HomePage::newHint(const QString& text) {
    return new ui::Label({0, 0, ui::screenWidth(), 40}, text, ui::systemFont(12), artwork::noteGray,
                         ui::Alignment::Center);
}
