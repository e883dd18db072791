#include "kit/replay-facade/items/VodRequireNet.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "kit/facade-base/SiteValues.h"
#include "platform/net/HttpClient.h"

VodRequireNet& VodRequireNet::shareNet() {
    static VodRequireNet shared;
    return shared;
}

void VodRequireNet::requireUrlImageData(const QString& url, Block<QByteArray> block) {
    if (url.isNull()) return block({});
    const auto id = std::make_shared<quint64>();
    *id = platform::HttpClient::shared().send(
        {.url = QUrl(url).toString(QUrl::FullyEncoded)},
        [this, id, block = std::move(block)](const platform::HttpAnswer& answer) {
            running_.erase(*id);
            block(answer.ok ? std::optional(answer.body) : std::nullopt);
        });
    running_.insert(*id);
}

void VodRequireNet::requireUrl(const QString& url, Block<QString> block) {
    requireUrlImageData(url, [block = std::move(block)](const auto& bytes) {
        const QString text = bytes ? strictUtf8(*bytes) : QString();
        block(text.isNull() ? std::nullopt : std::optional(text));
    });
}

void VodRequireNet::requireUrlJson(const QString& url, Block<QJsonValue> block) {
    requireUrlImageData(url, [block = std::move(block)](const auto& bytes) {
        const QJsonDocument json = siteJson(bytes.value_or(QByteArray()));
        if (json.isNull()) return block({});
        block(json.isArray() ? QJsonValue(json.array()) : QJsonValue(json.object()));
    });
}

void VodRequireNet::requestCancel() {
    for (const quint64 id : std::exchange(running_, {})) platform::HttpClient::shared().cancel(id);
}
