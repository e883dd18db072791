#include "shop/Ledger.h"

#include <QUuid>

#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"
#include "platform/view/screens/Dialogs.h"

using platform::UserDefaults;

namespace {

const QString key = "ledger";
std::optional<QVariantMap> unsaved;

QVariantMap entries() { return unsaved ? *unsaved : UserDefaults::value(key).toMap(); }

void save(const QVariantMap& entries) {
    const bool isSaved = UserDefaults::set(key, entries);
    unsaved = isSaved ? std::nullopt : std::optional(entries);
    ledger::changed();
}

} // namespace

namespace ledger {

QString nameOf(const QString& order) { return UserDataCenter::defaultCenter().uid + ':' + order; }

std::optional<QStringList> find(const QString& name) {
    const auto all = entries();
    if (!all.contains(name)) return {};
    return all[name].toString().split(',', Qt::SkipEmptyParts);
}

QStringList openOrders() {
    auto names = entries().keys();
    // What is sent has a blank behind its goods, and a number has none.
    names.removeIf([mine = nameOf({})](const auto& name) {
        return !name.startsWith(mine) || name.contains(' ');
    });
    return names;
}

void note(const QString& name, const QStringList& details) {
    auto all = entries();
    all[name] = details.join(',');
    save(all);
}

void end(const QString& name) {
    auto all = entries();
    if (all.remove(name) > 0) save(all);
}

QString beginPayment(const QString& name) {
    const auto payment = name + ':' + QUuid::createUuid().toString(QUuid::WithoutBraces);
    note(name, find(name).value_or(QStringList()) << payment);
    if (!unsaved) return payment;
    ui::toast("存储空间不足，暂时无法支付");
    paymentAnswered(payment, true);
    return {};
}

void paymentAnswered(const QString& payment, bool isRefused) {
    const auto name = payment.section(':', 0, 1);
    if (isRefused) {
        auto payments = find(name).value_or(QStringList());
        if (!payments.removeOne(payment)) return;
        if (payments.isEmpty()) end(name);
        else note(name, payments);
    }
    answered(name);
}

} // namespace ledger
