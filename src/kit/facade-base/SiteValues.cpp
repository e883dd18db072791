#include "kit/facade-base/SiteValues.h"

#include <QJsonDocument>
#include <QJsonValue>
#include <QStringDecoder>

#include "kit/base/core/TextUtil.h"

QString strictUtf8(QByteArrayView bytes) {
    if (bytes.isEmpty()) return "";
    QStringDecoder decode(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = decode(bytes);
    return decode.hasError() ? QString() : text;
}

QJsonDocument siteJson(QByteArray reply) {
    return QJsonDocument::fromJson(reply.replace("\r\n", "").replace("\n", "").replace("\t", ""));
}

QString replyText(const QJsonValue& value) {
    if (value.isBool()) return value.toBool() ? "1" : "0";
    if (value.isDouble()) return value.toVariant().toString();
    if (!value.isString()) return {};
    const QString text = value.toString();
    return text.isNull() ? "" : text;
}

qint64 longValue(const QString& text) { return leadingNumber(text.toStdString()); }

bool boolValue(const QString& text) {
    const QString start = text.trimmed().left(1).toUpper();
    return start == "Y" || start == "T" || longValue(text) != 0;
}
