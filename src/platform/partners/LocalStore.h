#pragma once

#include <QSet>
#include <QVariantMap>

#include "platform/core/Weakly.h"
#include "platform/partners/InAppPurchase.h"

namespace platform {

/// The store of the local service, which sells every goods under its id and asks no questions.
class LocalStore : public InAppPurchase, public Living {
public:
    void observe(std::function<void(const Transaction&)> observer) override;
    void requestProducts(const QStringList& ids,
                         std::function<void(const std::optional<QList<Product>>&)> done) override;
    void addPayment(const QString& productId, const QString& reference) override;
    void finishTransaction(const Transaction& transaction) override;

private:
    void tellUnfinished(std::function<void(bool isReached)> done);
    void purchased(const QVariantMap& purchase);
    void tell(const Transaction& transaction) const;

    std::function<void(const Transaction&)> observer_;
    QSet<QString> told_; // purchases that this observer knows
};

} // namespace platform
