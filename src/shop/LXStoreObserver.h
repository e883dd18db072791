#pragma once

#include <QSet>
#include <QVariantMap>
#include <functional>

#include "platform/partners/InAppPurchase.h"

/// Pays orders through the system's store, whose products are named by their price. The store
/// returns with a purchase for which order it was made. A receipt is saved before the store may
/// forget it, until the service has accepted it: so a purchase survives a lost answer, the end of
/// the process and a change of user.
class LXStoreObserver {
public:
    static LXStoreObserver& shared();
    /// Sends the signed-in user's saved receipts again, and asks the store about what was left
    /// open.
    static void startPostIAPData();

    /// For an order that was bought already, sends the receipt again instead. While the store is
    /// at it, it isn't asked a second time. The ledger tells when there is an answer.
    void buy(const QString& ordersn, const QString& amount);
    /// The same without buying anything.
    void askAgain(const QString& ordersn, const QString& amount);

private:
    void findPurchase(const QString& ordersn, const QString& amount,
                      const std::function<void(const QString& entry, bool isSold)>& ifNone);
    void listen();
    void updated(const platform::InAppPurchase::Transaction& transaction);
    void send(const QVariantMap& receipt);

    QSet<QString> asked_; // ledger entries that the store is at, or whose receipts aren't safe yet
};
