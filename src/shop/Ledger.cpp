#include "shop/Ledger.h"

#include <algorithm>

#include "api/client/UserDataCenter.h"
#include "platform/core/Files.h"

using platform::UserDefaults;

namespace {

const QString key = "ledger";
std::optional<QVariantMap> unsaved;

QVariantMap entries() { return unsaved ? *unsaved : UserDefaults::value(key).toMap(); }

bool save(const QVariantMap& entries) {
    UserDefaults::set(key, entries);
    const bool isSaved = UserDefaults::value(key).toMap() == entries;
    unsaved = isSaved ? std::nullopt : std::optional(entries);
    ledger::changed();
    return isSaved;
}

} // namespace

namespace ledger {

QString nameOf(const QString& order) { return UserDataCenter::defaultCenter().uid + ':' + order; }

std::optional<Entry> find(const QString& name) {
    const auto all = entries();
    if (!all.contains(name)) return {};
    const auto fields = all[name].toMap();
    return Entry{fields["isInStore"].toBool(), fields["isPaid"].toBool(),
                 fields["orders"].toString().split(',', Qt::SkipEmptyParts)};
}

bool note(const QString& name, const Entry& entry) {
    auto all = entries();
    all[name] = QVariantMap{{"isInStore", entry.isInStore},
                            {"isPaid", entry.isPaid},
                            {"orders", entry.orders.join(',')}};
    return save(all);
}

void end(const QString& name) {
    auto all = entries();
    if (all.remove(name) > 0) save(all);
}

bool isStoreOpen() {
    return std::ranges::any_of(
        entries(), [](const auto& entry) { return entry.toMap()["isInStore"].toBool(); });
}

} // namespace ledger
