/*
 * Shows one order and keeps the page in step with it. load() fetches the order, works out the
 * deadline and calls show(), which clears the form and builds it anew from order_. Later changes
 * write to order_ first and then draw again the same way, so no row is updated by itself except
 * the time left. A countdown that runs out sends a state notice, which this page also gets and
 * handles in showState().
 */
#include "shop/LXOrderDetailViewController.h"

#include <algorithm>

#include "api/client/LXSettings.h"
#include "app/routes/CourseRoutes.h"
#include "platform/core/Text.h"
#include "shop/Ledger.h"
#include "shop/Orders.h"

using namespace shop;
using namespace std::chrono;
using platform::Clock;

// A code that isn't in the table gives a null string, so the row then has a caption and no value.
static QString payTypeText(const QString& type) {
    static const QHash<QString, QString> texts{{"1", "支付宝"}, {"3", "苹果"}, {"4", "微信"}};
    return texts.value(type);
}

/// Adds a group of the lines that aren't empty, if there are any.
static void addGroup(Form& form, QStringList lines) {
    // In Qt a null string equals an empty one, so both kinds go.
    lines.removeAll(QString());
    if (lines.isEmpty()) return;
    form.addGap();
    form.addLines(lines);
}

void LXOrderDetailViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("订单详情");
    form_ = addFilling<Form>(view());
    form_->setInsets({0, 0, 0, barHeight});
    bar_ = addBottomBar(view());
    bar_->setHidden(true);
    actions_ = bar_->add<ui::View>(bar_->bounds());
    platform::observe(this, orders::changedNotify, [this] { loadAgain(); });
    platform::observe(this, orders::stateNotify, [this](const orders::Order& order) {
        if (order.ordersn == order_.info.ordersn) showState(order.state);
    });
    // Before the first answer order_id is null and there is nothing to draw. Afterwards the ledger
    // can change whether a payment is being confirmed, which addState() asks about.
    ledger::changed.connect(this, [this] {
        if (!order_.info.order_id.isNull()) show();
    });
}

void LXOrderDetailViewController::load() {
    // The page closes once its order is deleted, so a change notice that still comes in must not
    // request it again.
    if (order_.info.state == orders::Deleted) return;
    LXOrderDetailCommand().getOrderDetailWith(
        oid_, loading([this](auto& output) {
            order_ = output.orderDetailData;
            // The service gives the seconds left, counted here from the arrival of the answer:
            // 1800 means half an hour from now. The clamp turns a negative value into no time left
            // and keeps a huge one from overflowing the clock's ticks.
            deadline_ = Clock::now() + duration_cast<Clock::duration>(duration<double>(
                                           std::clamp(order_.info.duration, 0.0, 1e8)));
            show();
            orders::heard(order_.info.ordersn, order_.info.state);
        }));
}

void LXOrderDetailViewController::show() {
    const auto& info = order_.info;
    form_->clear();
    addState();
    addGroup(*form_, {captioned("姓名：", info.realname), captioned("手机号：", info.phone),
                      captioned("QQ：", info.qq), captioned("收货地址：", info.address)});
    form_->addGap();
    for (const auto& goods : order_.list) {
        // The id is copied, as order_ may be replaced while the row still exists.
        addGoods(*form_, goods.name, goods.price,
                 [this, id = goods.good_id] { pushView(screens::make(routes::CourseDetail{id})); });
    }
    addAmounts();
    addGroup(*form_,
             {"订单号：" + info.ordersn, captioned("下单时间：", LXIntToDate(qint64(info.ctime)))});

    bar_->setHidden(!orders::hasActions(info.state));
    orders::showActions(actions_, this, {info.ordersn, info.state, oid_, info.price});
}

void LXOrderDetailViewController::addState() {
    const int state = order_.info.state;
    const orders::Order order{order_.info.ordersn, state};
    auto* row = form_->addRow(60);
    const QRectF room(margin, 0, row->width() - 2 * margin, row->height());
    addText(row, room, orders::stateText(order), 18, orders::stateColor(state));
    timeLeft_ = addText(row, room, {}, 13, artwork::darkGray, ui::Alignment::Right);
    // The old label went with the cleared form, and an order that is no longer unpaid must not be
    // closed by a countdown from before.
    tick_.stop();
    const bool isToBePaid = state == orders::Unpaid && !orders::isBeingConfirmed(order);
    // An unpaid order that arrives with no time left is shown as the service gave it. Just a
    // countdown that was running here announces the closing.
    if (isToBePaid && Clock::now() < deadline_) showTimeLeft();
}

void LXOrderDetailViewController::showTimeLeft() {
    const auto left = deadline_ - Clock::now();
    // Sent as a notice instead of set here, so the order list and the payment page learn of it
    // too. Handling it rebuilds the form, so timeLeft_ must not be used after this.
    if (left <= 0s)
        return platform::notify(orders::stateNotify, {order_.info.ordersn, orders::Closed});
    // Rounded up: 89.2 seconds read as 90, and the last fraction reads as 1, not 0.
    const auto shown = ceil<seconds>(left);
    const auto text = shown < 24h ? formatSecondsToString(shown.count())
                                  : formatSecondsToFullString(shown.count());
    timeLeft_->setText(QString("请在%1内完成支付").arg(text));
    // With 0.4 seconds left it wakes after 0.4, at the deadline and not past it.
    tick_.once(std::min<Clock::duration>(left, 1s), [this] { showTimeLeft(); });
}

void LXOrderDetailViewController::addAmounts() {
    const auto& info = order_.info;
    form_->addGap();
    if (!info.paytype.isNull()) form_->addValue("支付方式", payTypeText(info.paytype));
    // Without a readable price there is no difference to take, so the reduction stays at the
    // default amount. With 299 before and 199 now it is 100.
    const auto off = Money::isAmount(info.price) ? Money(info.oprice) - Money(info.price) : Money();
    form_->addValue("优惠金额", "-¥" + off.text());
    form_->addValue({}, {})->setStyledText(
        sum(info.state == orders::Paid ? "实付款：" : "合计：", priceText(info.price, "¥")));
}

void LXOrderDetailViewController::showState(int state) {
    // Set before the page is popped, because load() relies on it to stay quiet.
    order_.info.state = state;
    if (state == orders::Deleted) popView();
    else show();
}
