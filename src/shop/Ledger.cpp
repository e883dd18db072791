/*
 * Keeps one dictionary in UserDefaults from entry names to lists joined by commas: a sent order
 * holds the ids of the orders before it, a numbered one its open payments. Reads see the disk
 * overlaid with what couldn't be written, and changes go through set, which writes the whole
 * dictionary and then signals.
 */
#include "shop/Ledger.h"

#include <QUuid>

#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"
#include "platform/view/screens/Dialogs.h"

using platform::UserDefaults;

namespace {

const QString key = "ledger";
/// Entries that differ from those on disk, which may be full or unreadable. Invalid: it has ended.
QVariantMap unsaved;

QVariantMap entries() {
    auto all = UserDefaults::value(key).toMap();
    // Unsaved entries win over those on disk, and an invalid one hides its entry there.
    all.insert(unsaved);
    all.removeIf([](const auto& entry) { return !entry.value().isValid(); });
    return all;
}

void set(const QString& name, const QVariant& entry) {
    unsaved[name] = entry;
    // After a failed write the changes stay in memory, and the next set tries them again together
    // with its own.
    if (UserDefaults::set(key, entries())) unsaved.clear();
    ledger::changed();
}

QStringList listOf(const QString& name) {
    return entries().value(name).toString().split(',', Qt::SkipEmptyParts);
}

void setList(const QString& name, const QStringList& list) { set(name, list.join(',')); }

/// Both kinds of orders share one dictionary on disk. The name of a sent one has a blank behind its
/// goods, and a number has none.
QString nameOf(ledger::SentOrder order) {
    // Goods 9,3 and 3,9 must give the same name, or the same order could be sent twice.
    order.goods.sort();
    return ledger::nameOf(order.goods.join(',') + ' ' + order.offers);
}
bool isSentOrder(const QString& name) { return name.contains(' '); }

} // namespace

namespace ledger {

void note(const SentOrder& order, const QStringList& before) { setList(::nameOf(order), before); }

std::optional<QStringList> ordersBefore(const SentOrder& order) {
    const auto name = ::nameOf(order);
    // An open entry may have an empty list, which differs from having no entry.
    return entries().contains(name) ? std::optional(listOf(name)) : std::nullopt;
}

void end(const SentOrder& order) { end(::nameOf(order)); }

QString nameOf(const QString& ordersn) {
    return UserDataCenter::defaultCenter().uid + ':' + ordersn;
}

bool mayBePaid(const QString& name) { return entries().contains(name); }

QStringList payments(const QString& name) { return listOf(name); }

QStringList openOrders() {
    auto names = entries().keys();
    // The prefix ends in a colon, so uid 7 doesn't match the entries of uid 71.
    names.removeIf([mine = nameOf({})](const auto& name) {
        return !name.startsWith(mine) || isSentOrder(name);
    });
    return names;
}

void end(const QString& name) {
    if (mayBePaid(name)) set(name, {});
}

QString beginPayment(const QString& name) {
    const auto payment = name + ':' + QUuid::createUuid().toString(QUuid::WithoutBraces);
    setList(name, payments(name) << payment);
    // Anything left unsaved means that the write failed, so the new payment is withdrawn before
    // money can be taken.
    if (unsaved.isEmpty()) return payment;
    ui::toast("存储空间不足，暂时无法支付");
    paymentAnswered(payment, true);
    return {};
}

void paymentAnswered(const QString& payment, bool isRefused) {
    const auto name = payment.section(':', 0, 1);
    if (isRefused) {
        auto others = payments(name);
        // A payment that is no longer listed has ended before, and its late refusal is ignored.
        // The entry itself goes with its last payment.
        if (!others.removeOne(payment)) return;
        if (others.isEmpty()) end(name);
        else setList(name, others);
    }
    answered(name);
}

} // namespace ledger
