/*
 * Takes a purchase from the system's store to the service. buy opens a payment in the ledger and
 * gives its name to the store, updated turns what the store sold into a receipt on disk, and send
 * offers that receipt to the service until it is accepted. The payment's name travels with the
 * transaction, so a purchase that returns much later still tells its user and order. Receipts lie
 * in UserDefaults under a key for each user.
 */
#include "shop/LXStoreObserver.h"

#include <algorithm>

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

/// The user's receipts, the newest last. The saved entry is that one, and carries the others.
QVariantList receiptsOf(const QString& uid) {
    // Receipts A, B and C are saved as C with "earlier" holding A and B. Taking "earlier" out
    // again gives back the map as it was built, which save and drop need, as they compare whole
    // receipts.
    auto newest = UserDefaults::value(receiptsKey(uid)).toMap();
    if (newest.value("uid") != uid) return {};
    auto receipts = newest.take("earlier").toList();
    return receipts << newest;
}

bool setReceipts(const QString& uid, QVariantList receipts) {
    if (receipts.isEmpty()) return UserDefaults::set(receiptsKey(uid), {});
    auto newest = receipts.takeLast().toMap();
    if (!receipts.isEmpty()) newest["earlier"] = receipts;
    return UserDefaults::set(receiptsKey(uid), newest);
}

bool save(const QVariantMap& receipt) {
    const auto uid = receipt["uid"].toString();
    auto receipts = receiptsOf(uid);
    // A receipt that is there already counts as saved, so a purchase told twice can still be
    // finished.
    return receipts.contains(receipt) || setReceipts(uid, receipts << receipt);
}

void drop(const QVariantMap& receipt) {
    const auto uid = receipt["uid"].toString();
    auto receipts = receiptsOf(uid);
    receipts.removeAll(receipt);
    setReceipts(uid, receipts);
}

bool hasReceipt(const QString& ordersn) {
    return std::ranges::any_of(receiptsOf(currentUser()), [&](const QVariant& receipt) {
        return receipt.toMap()["ordersn"] == ordersn;
    });
}

void send(const QVariantMap& receipt) {
    const auto ordersn = receipt["ordersn"].toString();
    // The entry's name is made before the request, as nameOf uses the uid of the moment. Without
    // state 1 the receipt stays on disk for the next startPostIAPData, and the ledger only
    // announces that there was an answer.
    const auto answered = [=, entry = ledger::nameOf(ordersn)](auto* output, bool) {
        if (!output || output->state != 1) return ledger::answered(entry);
        drop(receipt);
        orders::settled(ordersn, orders::Paid);
    };
    LXAppleCheckCommand().startAppleCheckWith({.optional = receipt["optional"].toString(),
                                               .ordersn = ordersn,
                                               .amount = receipt["amount"].toString()},
                                              answered);
}

void updated(const Transaction& transaction) {
    using enum Transaction::State;
    const auto& payment = transaction.reference;
    // Unheard is no refusal: that payment stays open in the ledger, while any other state here
    // ends it.
    if (transaction.state != Purchased)
        return ledger::paymentAnswered(payment, transaction.state != Unheard);

    // From 7:A12:PAYMENT come the uid 7 and the order A12.
    const auto uid = payment.section(':', 0, 0);
    const QVariantMap receipt{{"uid", uid},
                              {"ordersn", payment.section(':', 1, 1)},
                              {"amount", transaction.productId},
                              {"optional", QString::fromLatin1(transaction.receipt.toBase64())}};
    if (save(receipt)) store().finishTransaction(transaction); // else the store tells of it again
    // Another user's receipt waits on disk until startPostIAPData runs for that user.
    if (uid == UserDataCenter::defaultCenter().signedInUid()) send(receipt);
}

} // namespace

void LXStoreObserver::startPostIAPData() {
    store().observe(updated);
    if (!UserDataCenter::defaultCenter().isLogined()) return;
    for (const auto& receipt : receiptsOf(currentUser())) send(receipt.toMap());
}

void LXStoreObserver::buy(const QString& ordersn, const QString& amount) {
    const auto entry = ledger::nameOf(ordersn);
    const auto payment = ledger::beginPayment(entry);
    if (payment.isNull()) return;
    // Kept to notice a change of user while the products load, as the payment's name carries the
    // uid of the one who began it.
    const int signIn = UserDataCenter::signIn();
    // Saved receipts go out first, so an order that was bought earlier can be settled instead of
    // being paid again.
    startPostIAPData();
    store().requestProducts({amount}, [=](const auto& products) {
        // The order was bought already, and its receipt has been sent just now.
        if (hasReceipt(ordersn) || !ledger::mayBePaid(entry)) return;
        const bool isSold = products && !products->isEmpty();
        if (!isSold || signIn != UserDataCenter::signIn())
            return ledger::paymentAnswered(payment, true);
        store().addPayment(amount, payment);
    });
}
