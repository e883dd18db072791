#pragma once

#include <QStringList>
#include <optional>

#include "platform/core/Signal.h"

/// What is open with the students' money, so that nothing is ordered or paid twice: orders that
/// were sent and not answered, and orders that may be paid. Whoever orders or pays looks here
/// first, and then notes it here. The ledger is on disk, as a student may leave at any moment. What
/// the service says of an order ends its entry.
namespace ledger {

/// The name of the signed-in student's entry for an order, UID:ORDER. ORDER is its number or,
/// before it has one, what is sent.
QString nameOf(const QString& order);
/// What the entry lists. Before the order has a number: the orders that were there before. After
/// that: its payments that may have been made.
std::optional<QStringList> find(const QString& name);
QStringList openOrders(); // the entries of the student's orders that may be paid
void note(const QString& name, const QStringList& details);
void end(const QString& name);

/// From now on the order may be paid. Returns the name of this payment, ENTRY:PAYMENT. Null: nobody
/// may take her money, as the disk is full and a restart would forget it. That refuses the payment.
QString beginPayment(const QString& name);
/// The one who takes the money has answered, or can't be reached. A refusal ends this payment, and
/// no other one of the order.
void paymentAnswered(const QString& payment, bool isRefused);

inline platform::Signal<> changed;
inline platform::Signal<QString> answered; // the entry of a payment

} // namespace ledger
