#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

/// Absent, empty, or nothing but white space and line breaks.
bool isBlank(const QString& text);

/// printf's own formatting (Qt rounds halves differently). "%s" takes UTF-8: see utf8().
QString format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

/// The number that a text opens with, as C reads it; 0 when there is none.
int intValue(const QString& text);
double doubleValue(const QString& text);

QString md5(const QByteArray& bytes); // 32 lower-case hexadecimal digits
/// By the extension of the name; "application/octet-stream" if that is unknown.
QString mimeType(const QString& fileName);

/// A Unix time in local time; the pattern is Qt's ("yyyy-MM-dd HH:mm:ss").
QString formatDate(qint64 unixSeconds, const QString& pattern);

} // namespace platform
