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

quint64 VodRequireNet::requireUrlImageData(const QString& url, Block<QByteArray> block) {
    if (url.isNull()) {
        block({});
        return 0;
    }
    return platform::HttpClient::shared().send(
        {.url = QUrl(url).toString(QUrl::FullyEncoded)},
        [cancels = cancels_, before = *cancels_, block = std::move(block)](const auto& answer) {
            if (*cancels == before) block(answer.ok ? std::optional(answer.body) : std::nullopt);
        });
}

quint64 VodRequireNet::requireUrl(const QString& url, Block<QString> block) {
    return requireUrlImageData(url, [block = std::move(block)](const auto& bytes) {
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

void VodRequireNet::requestCancel(quint64 request) {
    platform::HttpClient::shared().cancel(request);
}

void VodRequireNet::requestCancel() { ++*cancels_; }
