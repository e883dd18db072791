#pragma once

#include <QString>
#include <QVariantMap>

// Small things that every feature shares.

/// Where the service lives, read afresh so that a change counts at once. What the file doesn't
/// tell, as when it is missing or damaged, is that of the settings.
QVariantMap LXGetConfig();

QString LXIntToDate(qint64 unixTime, const QString& format = {}); // null: "yyyy-MM-dd HH:mm:ss"
QString formatSecondsToString(qint64 seconds);     // the time of day: 25 h is 01:00:00
QString formatSecondsToFullString(qint64 seconds); // with days
QString LXGetToolTime(double unixTime);            // "3分钟前"

// Folders, without following links.
QString getCacheSize(const QString& folder);   // "1.5MB"
float getCacheFileSize(const QString& folder); // in MB
qint64 cacheSizeCheck(const QString& folder);  // bytes
void clearCacheFile(const QString& path);      // a file or a folder
