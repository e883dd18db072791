#pragma once

#include <QString>

/// Pays orders through the system's store, whose products are named by their price. The store
/// returns with a purchase for which order it was made. A receipt is saved before the store may
/// forget it, until the service has accepted it: so a purchase survives a lost answer, the end of
/// the process and a change of user.
class LXStoreObserver {
public:
    /// Hears what the store has sold meanwhile, and sends the signed-in user's saved receipts
    /// again.
    static void startPostIAPData();

    /// Buys nothing for an order that turns out to be bought already. The ledger tells when there
    /// is an answer.
    static void buy(const QString& ordersn, const QString& amount);
};
