#include "shop/LXStoreObserver.h"

#include "api/client/UserDataCenter.h"
#include "api/shop/LXAppleCheckCommand.h"
#include "platform/core/Files.h"
#include "platform/partners/Partners.h"
#include "shop/Ledger.h"
#include "shop/Orders.h"

using platform::UserDefaults;
using Transaction = platform::InAppPurchase::Transaction;

namespace {

platform::InAppPurchase& store() { return *platform::Partners::shared().store; }
QString currentUser() { return UserDataCenter::defaultCenter().uid; }
QString receiptsKey(const QString& uid) { return "key_applepay_" + uid; }

/// The user's entry is the newest receipt, which carries those that wait with it.
QVariantList receiptsOf(const QString& uid) {
    auto newest = UserDefaults::value(receiptsKey(uid)).toMap();
    if (newest.value("uid") != uid) return {};
    auto receipts = newest.take("earlier").toList();
    return receipts << newest;
}

void setReceipts(const QString& uid, QVariantList receipts) {
    if (receipts.isEmpty()) return UserDefaults::set(receiptsKey(uid), {});
    auto newest = receipts.takeLast().toMap();
    if (!receipts.isEmpty()) newest["earlier"] = receipts;
    UserDefaults::set(receiptsKey(uid), newest);
}

bool save(const QVariantMap& receipt) {
    const auto uid = receipt["uid"].toString();
    if (!receiptsOf(uid).contains(receipt)) setReceipts(uid, receiptsOf(uid) << receipt);
    return receiptsOf(uid).contains(receipt);
}

void drop(const QVariantMap& receipt) {
    const auto uid = receipt["uid"].toString();
    auto receipts = receiptsOf(uid);
    receipts.removeAll(receipt);
    setReceipts(uid, receipts);
}

QVariantMap receiptFor(const QString& ordersn) {
    for (const auto& receipt : receiptsOf(currentUser())) {
        if (receipt.toMap()["ordersn"] == ordersn) return receipt.toMap();
    }
    return {};
}

void notBought(const QString& entry) {
    ledger::end(entry);
    ledger::answered(entry);
}

} // namespace

LXStoreObserver& LXStoreObserver::shared() {
    static LXStoreObserver observer;
    return observer;
}

void LXStoreObserver::startPostIAPData() {
    if (ledger::isStoreOpen()) shared().listen();
    if (!UserDataCenter::defaultCenter().isLogined()) return;
    for (const auto& receipt : receiptsOf(currentUser())) shared().send(receipt.toMap());
}

void LXStoreObserver::buy(const QString& ordersn, const QString& amount) {
    findPurchase(ordersn, amount, [=, this](const QString& entry, bool isSold) {
        if (!isSold || !ledger::note(entry, {.isInStore = true})) return notBought(entry);
        asked_.insert(entry);
        store().addPayment(amount, entry);
    });
}

void LXStoreObserver::askAgain(const QString& ordersn, const QString& amount) {
    findPurchase(ordersn, amount, [](const QString& entry, bool) { notBought(entry); });
}

void LXStoreObserver::findPurchase(
    const QString& ordersn, const QString& amount,
    const std::function<void(const QString& entry, bool isSold)>& ifNone) {
    if (const auto receipt = receiptFor(ordersn); !receipt.isEmpty()) return send(receipt);
    // What the store still holds comes first.
    listen();
    const auto entry = ledger::nameOf(ordersn);
    const bool wasOpen = ledger::find(entry).has_value();
    const int signIn = UserDataCenter::signIn();
    store().requestProducts({amount}, [=, this](const auto& products) {
        // Its receipt has just been sent.
        if (!receiptFor(ordersn).isEmpty() || (wasOpen && !ledger::find(entry))) return;
        const bool hasLeft = signIn != UserDataCenter::signIn();
        if (asked_.contains(entry) || hasLeft || !products) return ledger::answered(entry);
        ifNone(entry, !products->isEmpty());
    });
}

void LXStoreObserver::listen() {
    store().observe([this](const Transaction& transaction) { updated(transaction); });
}

void LXStoreObserver::updated(const Transaction& transaction) {
    using enum Transaction::State;
    const auto& entry = transaction.reference;
    asked_.remove(entry);
    // It stays noted, as a purchase may still be heard of.
    if (transaction.state == Unheard) return ledger::answered(entry);
    if (transaction.state != Purchased) return notBought(entry);

    ledger::note(entry, {.isInStore = true, .isPaid = true});
    const auto uid = entry.section(':', 0, 0);
    const QVariantMap receipt{{"uid", uid},
                              {"ordersn", entry.section(':', 1)},
                              {"amount", transaction.productId},
                              {"optional", QString::fromLatin1(transaction.receipt.toBase64())}};
    if (save(receipt)) {
        store().finishTransaction(transaction);
    } else {
        asked_.insert(entry); // the store tells of it again
    }
    if (uid == UserDataCenter::defaultCenter().signedInUid()) send(receipt);
}

void LXStoreObserver::send(const QVariantMap& receipt) {
    const auto entry = ledger::nameOf(receipt["ordersn"].toString());
    const auto answered = [=](auto* output, bool) {
        if (!output || output->state != 1) return;
        drop(receipt);
        ledger::end(entry);
        orders::announcePurchase();
    };
    LXAppleCheckCommand().startAppleCheckWith(receipt,
                                              {answered, [entry] { ledger::answered(entry); }});
}
