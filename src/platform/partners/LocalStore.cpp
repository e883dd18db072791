#include "platform/partners/LocalStore.h"

#include "platform/core/Callback.h"
#include "platform/partners/PartnerRequest.h"

namespace platform {

void LocalStore::observe(std::function<void(const Transaction&)> observer) {
    observer_ = std::move(observer);
    told_.clear();
    tellUnfinished({});
}

void LocalStore::tellUnfinished(std::function<void(bool isReached)> done) {
    const auto tellAll = [this, life = life(), done = std::move(done)](const QVariantMap& answer) {
        for (const auto& purchase : answer["purchases"].toList()) {
            if (!life.expired()) purchased(purchase.toMap());
        }
        call(done, answer.contains("purchases"));
    };
    askPartner("store/unfinished", {{"device", partnerDeviceId()}}, tellAll);
}

void LocalStore::requestProducts(const QStringList& ids,
                                 std::function<void(const std::optional<QList<Product>>&)> done) {
    const auto read = [done](const QVariantMap& answer) {
        if (!answer.contains("products")) return done({});
        QList<Product> products;
        for (const auto& entry : answer["products"].toList()) {
            const auto product = entry.toMap();
            products.append({product["id"].toString(), product["title"].toString(),
                             product["price"].toString()});
        }
        done(products);
    };
    tellUnfinished([ids, read, done = std::move(done)](bool isReached) {
        if (!isReached) return done({});
        askPartner("store/products", {{"ids", ids.join(',')}}, read);
    });
}

void LocalStore::addPayment(const QString& productId, const QString& reference) {
    const Fields fields{
        {"device", partnerDeviceId()}, {"product", productId}, {"reference", reference}};
    askPartner("store/buy", fields, weakly(this, [=, this](const QVariantMap& answer) {
                   if (answer.contains("receipt")) return purchased(answer);
                   using enum Transaction::State;
                   tell({.state = answer.isEmpty()               ? Unheard
                                  : answer["cancelled"].toBool() ? Cancelled
                                                                 : Failed,
                         .productId = productId,
                         .reference = reference});
               }));
}

void LocalStore::finishTransaction(const Transaction& transaction) {
    if (transaction.state != Transaction::State::Purchased) return;
    askPartner("store/finish", {{"device", partnerDeviceId()}, {"id", transaction.id}});
}

void LocalStore::purchased(const QVariantMap& purchase) {
    const auto id = purchase["id"].toString();
    if (told_.contains(id)) return;
    told_.insert(id);
    tell({Transaction::State::Purchased, purchase["product"].toString(), id,
          QByteArray::fromBase64(purchase["receipt"].toByteArray()),
          purchase["reference"].toString()});
}

void LocalStore::tell(const Transaction& transaction) const { call(observer_, transaction); }

} // namespace platform
