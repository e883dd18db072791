#pragma once

#include <QString>
#include <cstdlib>

// How the texts of the site and of its records are read: by what they open with.

inline qint64 longValue(const QString& text) { return std::atoll(text.toUtf8().constData()); }

/// True for "true", "YES" and every number but 0.
inline bool boolValue(const QString& text) {
    const QString start = text.trimmed().left(1).toUpper();
    return start == "Y" || start == "T" || longValue(text) != 0;
}

/// The site and the store get an absent text as this word.
inline QString orNullWord(const QString& text) { return text.isNull() ? "(null)" : text; }
