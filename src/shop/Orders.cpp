/*
 * Joins what the service says of an order with what the ledger holds open. A final state goes
 * through settled, which ends the ledger's entry and tells the pages; an unpaid order with an open
 * entry is shown as being confirmed. lookForPayment walks through the service's unpaid orders to
 * find goods that may be paid already, and showActions builds the buttons whose answers lead back
 * to settled.
 */
#include "shop/Orders.h"

#include <QSet>
#include <algorithm>

#include "api/client/UserDataCenter.h"
#include "api/shop/LXOrderCancelCommand.h"
#include "api/shop/LXOrderListCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "shop/LXPayViewController.h"
#include "shop/Ledger.h"
#include "shop/ShopLook.h"
#include "ui/LXAlertView.h"

namespace orders {
namespace {

/// What lookForPayment is after.
struct Search {
    LXViewController* screen;
    QStringList open; // entries of the ledger whose orders haven't come yet
    QStringList goods;
    std::function<void(bool isFound)> answer;
    QSet<QString> seen{};
    LXOrderListCommand pages{};
};

constexpr int mostOrders = 1000; // some services never end their list

// Loads one page and calls itself for the next; the callbacks share the search and keep it alive
// in between. A failed page shows its reason and never calls answer.
void look(const std::shared_ptr<Search>& search, bool isFirst) {
    const auto loaded = [search](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        const auto& page = output->list.list;
        // A page that adds no new id ends the search, as a service may repeat its last page
        // forever.
        const auto known = search->seen.size();
        for (const auto& order : page) {
            search->seen.insert(order.order_id);
            // Orders without an open entry are skipped. Each one found is taken out, so the search
            // can stop before the list ends once none are left.
            if (!search->open.removeOne(ledger::nameOf(order.ordersn))) continue;
            const bool isWanted = std::ranges::any_of(
                order.goods, [&](const auto& item) { return search->goods.contains(item.gid); });
            if (isWanted && isBeingConfirmed({order.ordersn, order.state}))
                return search->answer(true);
        }
        // A page shorter than the page size is the last one.
        const bool isEnd = page.size() < search->pages.input.psize || search->seen.size() == known;
        if (isEnd || search->open.isEmpty() || search->seen.size() >= mostOrders)
            return search->answer(false);
        look(search, false);
    };
    search->pages.getOrderListWith(Unpaid, isFirst, waiting(search->screen, loaded));
}

} // namespace

void settled(const QString& ordersn, int state) {
    // The entry ends before anyone is told, so a listener that asks isBeingConfirmed no longer
    // finds the order open.
    ledger::end(ledger::nameOf(ordersn));
    platform::notify(stateNotify, {ordersn, state});
    if (state == Paid) announcePurchase();
}

void heard(const QString& ordersn, int state) {
    // Unpaid settles nothing, as a payment may still be on its way to the service. Once settled,
    // the entry is gone, so pages that load the same state again cause no further notices.
    if (state != Unpaid && ledger::mayBePaid(ledger::nameOf(ordersn))) settled(ordersn, state);
}

void announcePurchase() {
    platform::notify(changedNotify);
    platform::notify(coursesChangedNotify);
}

bool isBeingConfirmed(const Order& order) {
    return order.state == Unpaid && ledger::mayBePaid(ledger::nameOf(order.ordersn));
}

void lookForPayment(LXViewController* screen, const QString& entry, const QStringList& goods,
                    const std::function<void(bool isFound)>& answer) {
    const auto search = std::make_shared<Search>(screen, ledger::openOrders(), goods, answer);
    // The order's own entry doesn't count, only other orders with the same goods. With none open,
    // the answer comes at once and without a request.
    search->open.removeOne(entry);
    if (search->open.isEmpty()) return answer(false);
    look(search, true);
}

QString stateText(const Order& order) {
    // This comes first, as the service still calls such an order unpaid.
    if (isBeingConfirmed(order)) return "支付确认中";
    const int state = order.state;
    return state == Paid ? "已付款" : state == Unpaid ? "待付款" : state == Closed ? "已关闭" : "";
}

QColor stateColor(int state) {
    return state == Paid ? artwork::blue : state == Unpaid ? artwork::priceRed : artwork::gray;
}

void showActions(ui::View* strip, LXViewController* screen, const Order& order) {
    // Captures by value, since the buttons' handlers run long after this function has returned.
    const auto change = [=](State state) {
        const auto changed = [=](auto* output, bool failed) {
            if (!failed) return settled(order.ordersn, state);
            toastFailure(output);
            platform::notify(changedNotify); // the order may have another state
        };
        LXOrderCancelCommand().startCancelOrderWith(state, order.id,
                                                    {forStudent(changed), busy(screen)});
    };

    strip->removeAllSubviews();
    // The right edge for the next button. It moves left with each one, so the button added first
    // stands outermost: paying stands to the right of cancelling.
    double right = strip->width() - shop::margin;
    // Refers to locals of this function, so it may be called only while the strip is being filled
    // and never from a handler.
    const auto add = [&](const QString& title, bool isMain, std::function<void()> onTap) {
        auto* button = shop::addPill(strip, title, isMain, std::move(onTap));
        button->setRight(right);
        button->setCenterY(strip->height() / 2);
        right = button->left() - shop::gap;
        return button;
    };
    const auto addWithQuestion = [&](const QString& title, const QString& question, State state) {
        auto* button = add(title, false, {});
        button->onTap = [=] {
            auto* alert = new LXAlertView("提示", question);
            alert->addAction({"取消", LXAlertAction::Outlined});
            alert->addAction({"确定", LXAlertAction::Filled, [=](auto&) { change(state); }});
            alert->show(button); // and is gone when the order offers other buttons
        };
    };
    if (order.state == Closed) addWithQuestion("删除订单", "是否确认删除？", Deleted);
    // Beyond this point only unpaid orders get buttons; paid and deleted ones have none.
    if (order.state != Unpaid) return;
    add("去付款", true, [=] {
        screen->pushView(
            std::make_shared<LXPayViewController>(order.id, order.ordersn, order.price));
    });
    // Cancelling stays possible while a payment is being confirmed, but the question then warns
    // that the order may be paid.
    addWithQuestion(
        "取消订单",
        isBeingConfirmed(order) ? "订单可能已付款，是否确认取消？" : "是否确认取消订单？", Closed);
}

} // namespace orders
