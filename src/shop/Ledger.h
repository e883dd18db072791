#pragma once

#include <QStringList>
#include <optional>

#include "platform/core/Signal.h"

/// What is open with the students' money, so that nothing is ordered or paid twice: orders that
/// were sent and not answered, and orders that may be paid. Whoever begins either notes it here
/// first, and looks here before that. On disk, as a student may leave at any moment; what the
/// service says of the order ends its entry.
namespace ledger {

/// The signed-in student's entry, UID:ORDER: the order's number or, before it has one, what is
/// sent.
QString nameOf(const QString& order);
/// Of what was sent: the orders that were there before. Of an order: the payments that may have
/// been made.
std::optional<QStringList> find(const QString& name);
bool hasOther(const QString& name); // of the same student
void note(const QString& name, const QStringList& details);
void end(const QString& name);

/// From now on the order may be paid. Returns the name of this payment, ENTRY:PAYMENT. Null: nobody
/// may take her money, as the disk is full and a restart would forget it. That refuses the payment.
QString beginPayment(const QString& name);
/// Who takes the money has answered, or can't be reached. A refusal ends this payment, and no other
/// one of the order.
void paymentAnswered(const QString& payment, bool isRefused);

inline platform::Signal<> changed;
inline platform::Signal<QString> answered; // the entry of a payment

} // namespace ledger
