#include "api/shop/LXOrderPayCommand.h"

#include <QUrl>

QString LXAliPayData::orderText() const {
    QString text;
    const auto add = [&text](const char* name, const QString& value) {
        if (value.isNull()) return;
        if (!text.isEmpty()) text += '&';
        text += QString::fromLatin1(name) + "=\"" + value + '"';
    };
    fields([&](const char* name, auto field) {
        const bool isSign = field == &LXAliPayData::sign;
        add(name, isSign ? QString::fromLatin1(QUrl::toPercentEncoding(sign)) : this->*field);
    });
    return text;
}
