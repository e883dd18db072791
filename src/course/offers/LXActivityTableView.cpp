/*
 * Shows a joint offer as a table: on top a panel with title, prices and time left, then one
 * section with the goods it contains. setActivityData() is the way in; it keeps the goods, builds
 * the panel and connects the data source, after which the table asks for its cells. Panel and rows
 * share the helpers that format the amounts and place the price line.
 */
#include "course/offers/LXActivityTableView.h"

#include "app/views/ValueText.h"
#include "course/Countdown.h"
#include "course/CourseLook.h"
#include "course/offers/JointPriceLine.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"

using namespace course;
using plain::addText;
using plain::margin;
using platform::doubleValue;
using platform::format;

namespace {

constexpr double headingHeight = 45;
constexpr double goodsHeight = 65;

double textWidth() { return ui::screenWidth() - 2 * margin; }
// An amount of 0 or less gives an empty string, so no market price is shown; 99.5 gives ￥99.50.
QString marketPrice(double yuan) { return yuan > 0 ? format("市场价：￥%0.2f", yuan) : QString(); }
/// The amount with two decimals.
QString exact(const QString& yuan) { return Money::isAmount(yuan) ? Money(yuan).text() : yuan; }

// The line goes into the same parent as the title and takes its place from the title's frame,
// which therefore has to be set before.
JointPriceLine* addPricesBelow(const ui::Label* title) {
    return title->superview()->add<JointPriceLine>(QPointF(margin, title->bottom() + 10),
                                                   JointPriceLine::Look());
}

class LXActivityHeaderView : public ui::View {
public:
    explicit LXActivityHeaderView(const LXinfoDetail& info) : View({0, 0, ui::screenWidth(), 142}) {
        auto* panel = plain::addFill(this, {0, 15, width(), 114}, Qt::white);
        auto* prices =
            addPricesBelow(addText(panel, {margin, 12, textWidth(), 22}, info.title, 20));
        prices->show(plain::priceText(exact(info.price)), marketPrice(info.oprice));
        deadlineLabel_ = addText(panel, {margin, prices->bottom() + 10, textWidth(), 15}, {}, 12,
                                 artwork::noteGray);

        // An end time of 0 means there is no deadline, and the label stays empty.
        if (info.endtime == 0) return;
        const double remaining = double(info.endtime) - platform::Clock::unixTime();
        // The time left is written once in either case, but an offer that is already over starts
        // no countdown.
        countdown_.show(deadlineLabel_, remaining);
        if (remaining > 0) countdown_.start(deadlineLabel_, remaining);
    }

private:
    ui::Label* deadlineLabel_;
    Countdown countdown_{"活动倒计时：", "活动倒计时：0天0时0分0秒"};
};

class LXActivityTableViewCell : public ui::TableCell {
public:
    LXActivityTableViewCell() {
        setHighlightColor(Qt::transparent);
        plain::addHairline(this, margin, goodsHeight, artwork::pageGray);
    }

    void cellForData(const LXGoodsDetail& goods) {
        name_->setText(goods.name);
        prices_->show(plain::priceText(exact(goods.price), "¥"),
                      marketPrice(doubleValue(goods.oprice)));
    }

private:
    // The name takes 12 to 30 and the prices 40 to 55, which leaves 10 of the row's 65 points.
    // name_ must be declared first, as prices_ is placed from it.
    ui::Label* name_ = addText(content(), {margin, 12, textWidth(), 18}, {}, 15);
    JointPriceLine* prices_ = addPricesBelow(name_);
};

} // namespace

LXActivityTableView::LXActivityTableView(const QRectF& frame) : TableView(frame, Style::Grouped) {
    setSeparators(false);
    setRowHeight(goodsHeight);
    setSectionHeights(headingHeight, 0);
    setDelegate(this);
}

// The goods are stored before the data source is set, so the table has no one to ask until there
// is something to show. The panel is built anew for each offer, and its countdown with it.
void LXActivityTableView::setActivityData(const LXActivityDetailData& offer) {
    goods_ = offer.list;
    setHeaderView(new LXActivityHeaderView(offer.info));
    setDataSource(this);
}

ui::TableCell* LXActivityTableView::cellForRow(TableView&, ui::IndexPath path) {
    auto* cell = dequeue<LXActivityTableViewCell>("acIdentifier");
    cell->cellForData(goods_[path.row]);
    return cell;
}

// The section number is ignored, as the same heading suits any section. Its line starts at the
// margin and runs to the right edge.
ui::View* LXActivityTableView::viewForHeader(TableView&, int) {
    auto* heading = new View;
    heading->setBackgroundColor(Qt::white);
    addText(heading, {margin, 0, textWidth(), headingHeight}, "包含商品", 15, artwork::noteGray);
    plain::addFill(heading, {margin, headingHeight - 1, width() - margin, 1}, artwork::pageGray);
    return heading;
}

void LXActivityTableView::didSelectRow(TableView&, ui::IndexPath path) {
    call(onSelect, goods_[path.row]);
}
