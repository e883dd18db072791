#pragma once

#include <QByteArray>
#include <QString>

class QJsonDocument;
class QJsonValue;

// How the site of the classes writes, and how it is written to.

/// Absent when the bytes aren't UTF-8.
QString strictUtf8(QByteArrayView bytes);

/// The site breaks lines and indents even inside its texts, which JSON doesn't allow.
QJsonDocument siteJson(QByteArray reply);
/// The site sends texts and numbers as it likes. Absent when the value is missing.
QString replyText(const QJsonValue& value);

/// The number that the text opens with, or 0.
qint64 longValue(const QString& text);
/// True for "true", "YES" and every number but 0.
bool boolValue(const QString& text);

/// An absent text is sent, and stored, as this word.
inline QString orNullWord(const QString& text) { return text.isNull() ? "(null)" : text; }
