#pragma once

#include <functional>

#include "app/LXViewController.h"

/// What the list and the detail both know about an order.
namespace orders {

enum State { Paid = 1, Unpaid = 2, Deleted = 4, Closed = 9 };

inline constexpr auto changedNotify = "OrdersChangedNotify"; // some order has a new state
void announcePurchase(); // to the orders, and to the screens that show what was bought

QString stateText(int state);
QColor stateColor(int state);

struct Order {
    QString id;
    QString ordersn;
    int state;
};

/// Fills a strip with the buttons that the order's state offers, from the right. `changed` hears of
/// a new state once the service has accepted it.
void showActions(ui::View* strip, LXViewController* screen, const Order& order,
                 const std::function<void(State)>& changed);
inline bool hasActions(int state) { return state == Unpaid || state == Closed; }

} // namespace orders
