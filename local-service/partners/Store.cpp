/*
 * Plays the part of an application store: it lists products, sells them and remembers each sale
 * until the application reports it as finished. A purchase is made by "buy", shows up under
 * "unfinished" for the same device, and leaves the list with "finish". The handlers share one
 * Purchases object, which lives in memory as long as they do.
 */
#include <QUuid>

#include "api/shop/Money.h"
#include "local-service/partners/Partners.h"

namespace local {
namespace {

/// There is a product for every amount, named by it ("199.00").
bool isProduct(const QString& id) { return Money(id) > Money() && Money(id).text() == id; }

QJsonObject products(const Request& request) {
    QJsonArray list;
    for (const auto& id : request["ids"].split(',')) {
        // The id serves as the price too. Ids that are not amounts in the exact form Money writes
        // are left out of the answer without an error.
        if (isProduct(id)) list.append(QJsonObject{{"id", id}, {"title", "课程"}, {"price", id}});
    }
    return {{"products", list}};
}

struct Purchases {
    QMap<QString, QList<QJsonObject>> unfinished; // by device

    QJsonObject add(const Request& request) {
        QJsonObject purchase{{"id", QUuid::createUuid().toString(QUuid::WithoutBraces)},
                             {"product", request["product"]},
                             {"reference", request["reference"]}};
        // The receipt is the Base64 form of the purchase as JSON. The right side is evaluated
        // first, so the receipt covers the id, product and reference but not itself.
        purchase["receipt"] = QString::fromLatin1(QJsonDocument(purchase).toJson().toBase64());
        // The first purchase of a device creates its list here.
        unfinished[request["device"]].append(purchase);
        return purchase;
    }
};

} // namespace

/// The store that sells from inside the application. It keeps a purchase until it is finished.
void addStore(Service& service) {
    const auto purchases = std::make_shared<Purchases>();
    service.handle("/partner/store/products", products);
    service.handle("/partner/store/buy", [purchases](const Request& r) {
        if (!isProduct(r["product"])) return refusal("商品不存在");
        return purchases->add(r);
    });
    service.handle("/partner/store/unfinished", [purchases](const Request& r) {
        QJsonArray list;
        // value() gives an empty list for an unknown device without adding an entry for it, as []
        // would.
        for (const auto& purchase : purchases->unfinished.value(r["device"])) list.append(purchase);
        return QJsonObject{{"purchases", list}};
    });
    service.handle("/partner/store/finish", [purchases](const Request& r) {
        // An id that is not in the list removes nothing and still succeeds, so the application may
        // repeat the call.
        purchases->unfinished[r["device"]].removeIf(
            [&r](const QJsonObject& purchase) { return purchase["id"] == r["id"]; });
        return success();
    });
}

} // namespace local
