#include "shop/Ledger.h"

#include <QUuid>

#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"

using platform::UserDefaults;

namespace {

const QString key = "ledger";
std::optional<QVariantMap> unsaved;

QVariantMap entries() { return unsaved ? *unsaved : UserDefaults::value(key).toMap(); }

void save(const QVariantMap& entries) {
    UserDefaults::set(key, entries);
    const bool isSaved = UserDefaults::value(key).toMap() == entries;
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

void note(const QString& name, const QStringList& details) {
    auto all = entries();
    all[name] = details.join(',');
    save(all);
}

void end(const QString& name) {
    auto all = entries();
    if (all.remove(name) > 0) save(all);
}

bool isSaved() { return !unsaved; }

QString beginPayment(const QString& name) {
    const auto payment = name + ':' + QUuid::createUuid().toString(QUuid::WithoutBraces);
    note(name, find(name).value_or(QStringList()) << payment);
    return payment;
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
