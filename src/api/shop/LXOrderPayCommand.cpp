/*
 * Writes the Alipay order as name="value" pairs joined by '&'.
 */
#include "api/shop/LXOrderPayCommand.h"

#include <QUrl>

QString LXAliPayData::orderText() const {
    QString text;
    mapper::forEachField(*this, [&](const char* name, const QString& value) {
        // Only null is left out; an empty value still gives name="".
        if (value.isNull()) return;
        if (!text.isEmpty()) text += '&';
        // Compared by address, since another field could hold equal text.
        const bool isSign = &value == &sign;
        const auto sent = isSign ? QString::fromLatin1(QUrl::toPercentEncoding(value)) : value;
        text += QString::fromLatin1(name) + "=\"" + sent + '"';
    });
    return text;
}
