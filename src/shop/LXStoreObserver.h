#pragma once

#include <QVariantMap>

#include "platform/core/Signal.h"
#include "platform/kits/InAppPurchase.h"

/// Pays orders through the system's store, whose products are named by their price. What is being
/// bought is noted before the store is asked, and a receipt is saved before the store may forget
/// it, until the service has accepted it: so a purchase survives a lost answer, the end of the
/// process and a change of user.
class LXStoreObserver {
public:
    enum class Outcome {
        Failed,      // nothing was paid
        Unconfirmed, // the receipt is kept and sent again
        Accepted,
    };

    static LXStoreObserver& shared();
    /// Sends the signed-in user's saved receipts again, and asks the store about what was left
    /// open.
    static void startPostIAPData();

    /// For an order that has a receipt already, sends that again instead.
    void buy(const QString& ordersn, const QString& amount);
    platform::Signal<QString, Outcome> ended; // with the order's number

private:
    void listen();
    void updated(const platform::InAppPurchase::Transaction& transaction);
    void send(const QVariantMap& receipt);
};
