#pragma once

#include <QStringList>
#include <optional>

#include "platform/core/Signal.h"

/// What is open with the students' money, so that nothing is ordered or paid twice: orders that
/// were sent and not answered, and payments of which the service hasn't heard. Whoever begins one
/// notes it here first, and looks here before that. On disk, as a student may leave at any moment;
/// what the service says of the order ends its entry.
namespace ledger {

struct Entry {
    bool isInStore = false;  // the payment, and not with Alipay or WeChat Pay
    bool isPaid = false;     // a partner says so
    QStringList orders = {}; // before an order has a number: those that were there when it was sent
};

/// The signed-in student's entry, UID:ORDER: the order's number or, before it has one, what is
/// sent.
QString nameOf(const QString& order);
std::optional<Entry> find(const QString& name);
/// False when it can't be saved; it is then known until the application ends.
bool note(const QString& name, const Entry& entry);
void end(const QString& name);
bool isStoreOpen(); // some student has an entry in the store

inline platform::Signal<> changed;
/// Who takes the money for an entry has answered, or can't be reached: the entry is what is known.
inline platform::Signal<QString> answered;

} // namespace ledger
