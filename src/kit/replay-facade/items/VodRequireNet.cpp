#include "kit/replay-facade/items/VodRequireNet.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStringDecoder>

#include "platform/net/HttpClient.h"

namespace {

std::optional<QString> textOf(const QByteArray& bytes) {
    QStringDecoder decode(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = decode(bytes);
    return decode.hasError() ? std::nullopt : std::optional(text);
}

/// The site breaks lines and indents even inside its texts.
std::optional<QJsonValue> jsonOf(QString text) {
    const auto json =
        QJsonDocument::fromJson(text.remove("\r\n").remove('\n').remove('\t').toUtf8());
    if (json.isNull()) return {};
    return json.isArray() ? QJsonValue(json.array()) : QJsonValue(json.object());
}

} // namespace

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
        block(bytes ? textOf(*bytes) : std::nullopt);
    });
}

void VodRequireNet::requireUrlJson(const QString& url, Block<QJsonValue> block) {
    requireUrl(url, [block = std::move(block)](const auto& text) {
        block(text ? jsonOf(*text) : std::nullopt);
    });
}

void VodRequireNet::requestCancel() {
    for (const quint64 id : std::exchange(running_, {})) platform::HttpClient::shared().cancel(id);
}
