#include "shop/LXStoreObserver.h"

#include "api/client/UserDataCenter.h"
#include "api/shop/LXAppleCheckCommand.h"
#include "platform/core/Files.h"
#include "platform/partners/Partners.h"
#include "shop/Orders.h"

using platform::UserDefaults;
using Transaction = platform::InAppPurchase::Transaction;

namespace {

const QString begunKey = "store_purchases_begun"; // by product: for whom and which order
const QString savedKey = "store_purchases_saved"; // ids, should the store tell of one again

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

QVariantMap begun() { return UserDefaults::value(begunKey).toMap(); }

bool note(const QVariantMap& purchase) {
    auto all = begun();
    all[purchase["amount"].toString()] = purchase;
    UserDefaults::set(begunKey, all);
    return begun() == all;
}

} // namespace

LXStoreObserver& LXStoreObserver::shared() {
    static LXStoreObserver observer;
    return observer;
}

void LXStoreObserver::startPostIAPData() {
    if (!begun().isEmpty()) shared().listen();
    if (!UserDataCenter::defaultCenter().isLogined()) return;
    for (const auto& receipt : receiptsOf(currentUser())) shared().send(receipt.toMap());
}

void LXStoreObserver::buy(const QString& ordersn, const QString& amount) {
    findPurchase(ordersn, amount, [=, this] {
        if (!note({{"uid", currentUser()}, {"ordersn", ordersn}, {"amount", amount}}))
            return ended(ordersn, Outcome::Failed);
        open_[amount] = ordersn;
        store().addPayment(amount);
    });
}

void LXStoreObserver::askAgain(const QString& ordersn, const QString& amount) {
    findPurchase(ordersn, amount, [=, this] { ended(ordersn, Outcome::Failed); });
}

void LXStoreObserver::findPurchase(const QString& ordersn, const QString& amount,
                                   std::function<void()> ifNone) {
    for (const auto& receipt : receiptsOf(currentUser())) {
        if (receipt.toMap()["ordersn"] == ordersn) return send(receipt.toMap());
    }
    const auto isNoted = [=] { return begun().value(amount).toMap()["ordersn"] == ordersn; };

    // What the store still holds comes first, while its note says whose it is.
    listen();
    store().requestProducts({amount}, [=, this, wasNoted = isNoted()](const auto& products) {
        const auto open = open_.value(amount);
        if (open == ordersn) return ended(ordersn, Outcome::Unconfirmed);
        if (wasNoted && !isNoted()) return; // its receipt has just been sent
        if (wasNoted && !products) return ended(ordersn, Outcome::Unconfirmed);
        const bool isSold = products && !products->isEmpty() && open.isEmpty();
        isSold ? ifNone() : ended(ordersn, Outcome::Failed);
    });
}

void LXStoreObserver::listen() {
    store().observe([this](const Transaction& transaction) { updated(transaction); });
}

void LXStoreObserver::updated(const Transaction& transaction) {
    using enum Transaction::State;
    const auto saved = UserDefaults::value(savedKey).toStringList();
    if (saved.contains(transaction.id)) return store().finishTransaction(transaction);

    auto all = begun();
    auto receipt = all.take(transaction.productId).toMap();
    const auto ordersn = receipt.value("ordersn").toString();
    open_.remove(transaction.productId);
    // Without a purchase it stays noted, as one may still be heard of.
    if (transaction.state == Unheard) return ended(ordersn, Outcome::Unconfirmed);
    if (transaction.state != Purchased) return ended(ordersn, Outcome::Failed);
    if (receipt.isEmpty()) return;

    receipt["optional"] = QString::fromLatin1(transaction.receipt.toBase64());
    if (save(receipt)) {
        UserDefaults::set(savedKey, saved + QStringList(transaction.id));
        UserDefaults::set(begunKey, all);
        store().finishTransaction(transaction);
    } else {
        open_[transaction.productId] = ordersn; // the store tells of it again
    }
    if (receipt["uid"] == currentUser()) send(receipt);
}

void LXStoreObserver::send(const QVariantMap& receipt) {
    const auto ordersn = receipt["ordersn"].toString();
    const auto answered = [=, this](auto* output, bool) {
        if (!output || output->state != 1) return;
        drop(receipt);
        orders::announcePurchase();
        ended(ordersn, Outcome::Accepted);
    };
    // First and in any case, as an ended session brings no answer.
    const auto over = [=, this] { ended(ordersn, Outcome::Unconfirmed); };
    LXAppleCheckCommand().startAppleCheckWith(receipt, {answered, over});
}
