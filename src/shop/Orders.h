#pragma once

#include "app/LXViewController.h"
#include "platform/core/Notifications.h"

/// What the list and the detail both know about an order.
namespace orders {

enum State { Paid = 1, Unpaid = 2, Deleted = 4, Closed = 9 };

struct Order {
    QString ordersn;
    int state;
    // For its buttons:
    QString id = {};
    QString price = {}; // as the page shows it
};

/// The order may be paid, and the service hasn't said so.
bool isBeingConfirmed(const Order& order);
/// Asks the service, page by page, whether some of these goods may be paid with another order than
/// this entry in the ledger; null when they aren't ordered yet. Without its answer the student
/// reads why, and nothing goes on.
void lookForPayment(LXViewController* screen, const QString& entry, const QStringList& goods,
                    const std::function<void(bool isFound)>& answer);
QString stateText(const Order& order);
QColor stateColor(int state);

/// The service says that an order is paid, closed or deleted: that ends what was open with it, and
/// all pages hear of it.
void settled(const QString& ordersn, int state);
/// A page that shows orders has loaded this state: settles the order if something was open with it.
void heard(const QString& ordersn, int state);
inline constexpr platform::Notification<Order> stateNotify{"OrderStateNotify"}; // its new state

inline constexpr auto changedNotify = "OrdersChangedNotify"; // some orders have other states
void announcePurchase(); // to the orders, and to the screens that show what was bought

/// Fills a strip with the buttons that the order's state offers, from the right.
void showActions(ui::View* strip, LXViewController* screen, const Order& order);
inline bool hasActions(int state) { return state == Unpaid || state == Closed; }

} // namespace orders
