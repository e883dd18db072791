#pragma once

#include <QStringList>
#include <optional>

#include "platform/core/Signal.h"

/// What is open with the students' money, so that nothing is ordered or paid twice: orders that
/// were sent and not answered, and orders that may be paid. Whoever orders or pays looks here
/// first, and then notes it here. The ledger is on disk, as a student may leave at any moment. What
/// the service says of an order ends its entry.
namespace ledger {

/// An order of the signed-in student that was sent and has no number yet. A second one with another
/// coupon or price is the same, as these may change.
struct SentOrder {
    QStringList goods; // ids
    QString offers;    // ids of joint offers
};
void note(const SentOrder& order, const QStringList& before);    // ids of the orders that are there
std::optional<QStringList> ordersBefore(const SentOrder& order); // nothing when it isn't open
void end(const SentOrder& order);

/// The name of the signed-in student's entry for an order that has a number, UID:NUMBER.
QString nameOf(const QString& ordersn);
bool mayBePaid(const QString& name);
QStringList payments(const QString& name); // that may have been made
QStringList openOrders();                  // the entries of the student's orders that may be paid
void end(const QString& name);

/// From now on the order may be paid. Returns the name of this payment, ENTRY:PAYMENT. Null: nobody
/// may take her money, as the ledger can't be written and a restart would forget it. That refuses
/// the payment.
QString beginPayment(const QString& name);
/// The one who takes the money has answered, or can't be reached. A refusal ends this payment, and
/// no other one of the order.
void paymentAnswered(const QString& payment, bool isRefused);

inline platform::Signal<> changed;
inline platform::Signal<QString> answered; // the entry of a payment

} // namespace ledger
