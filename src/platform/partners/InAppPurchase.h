#pragma once

#include <QByteArray>
#include <QStringList>
#include <functional>
#include <optional>

namespace platform {

/// Buying through the system's store. Every answer comes later, on the main thread.
class InAppPurchase {
public:
    struct Product {
        QString id;
        QString title;
        QString price; // yuan
    };
    struct Transaction {
        enum class State {
            Purchased,
            Cancelled,
            Failed,
            Unheard, // no answer came: if it was bought, it is among the unfinished purchases
        };
        State state = State::Failed;
        QString productId{};
        QString id{};         // of a purchase
        QByteArray receipt{}; // of a purchase, for the service to check
        QString reference{};  // as it was given with the payment
    };

    virtual ~InAppPurchase() = default;

    /// The observer hears how each payment ends, and of the purchases that an earlier run left
    /// unfinished.
    virtual void observe(std::function<void(const Transaction&)> observer) = 0;
    /// Gives the products that the store sells, or nothing when it can't be reached. The observer
    /// hears of the unfinished purchases first.
    virtual void requestProducts(
        const QStringList& ids, std::function<void(const std::optional<QList<Product>>&)> done) = 0;
    /// The store returns the reference with whatever becomes of the payment, also to a later run.
    virtual void addPayment(const QString& productId, const QString& reference) = 0;
    /// Once the receipt is safe: the store forgets the purchase.
    virtual void finishTransaction(const Transaction& transaction) = 0;
};

} // namespace platform
