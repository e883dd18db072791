/*
 * Hands links to the router and turns text into forms that a link can use, with a fallback for
 * text that doesn't fit.
 */
#include "app/Links.h"

#include <QRegularExpression>
#include <QStringDecoder>
#include <QUrl>

#include "app/LXSkipUrlViewController.h"
#include "platform/core/Settings.h"

QString sisterScheme() { return platform::setting("sisterScheme") + "://"; }

void openLink(const QString& url, LXViewController* from) {
    LXSkipUrlViewController::defualtSkip().skipUrlWithUrl(url, from);
}

QString percentDecoded(const QString& text) {
    // A percent sign without two hex digits, as in "100%", leaves the whole text undecoded.
    static const QRegularExpression broken("%(?![0-9A-Fa-f]{2})");
    if (text.contains(broken)) return text;
    const auto bytes = QByteArray::fromPercentEncoding(text.toUtf8());
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString decoded = decoder(bytes);
    return decoder.hasError() ? text : decoded;
}

QString telephoneAddress(const QString& number) {
    static const QRegularExpression dialled(R"(\A[0-9+\-*#,]+\z)");
    const auto keys = QString(number).remove(' ');
    return dialled.match(keys).hasMatch() ? "tel://" + keys : QString();
}
