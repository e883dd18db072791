/*
 * Supplies the service's configuration, turns times and durations into display text, and measures
 * or clears folders. The configuration comes from a file, with blank entries filled in from the
 * settings. The size functions build on one another: text from megabytes, megabytes from bytes,
 * bytes from a recursive walk.
 */
#include "api/client/LXSettings.h"

#include <sys/stat.h>

#include <QFile>
#include <filesystem>

#include "api/client/ServerConfig.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

namespace fs = std::filesystem;
using platform::format;

static constexpr qint64 minute = 60, hour = 60 * minute, day = 24 * hour;

static fs::path native(const QString& path) { return QFile::encodeName(path).toStdString(); }

/// What can't be read counts nothing, and files may come and go meanwhile.
static qint64 sizeBelow(const fs::path& folder) {
    std::error_code error;
    qint64 size = 0;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        struct stat status {};
        // lstat describes a link itself, not its target, so linked folders aren't entered and a
        // circle of links can't trap the walk.
        if (lstat(entry->path().c_str(), &status)) continue;
        const bool isFolder = S_ISDIR(status.st_mode);
        if (isFolder || S_ISREG(status.st_mode) || S_ISLNK(status.st_mode)) size += status.st_size;
        if (isFolder) size += sizeBelow(entry->path());
    }
    return size;
}

/// Each request asks several times, so the file is parsed again only when it says something else.
QVariantMap LXGetConfig() {
    static QByteArray parsed;
    static QVariantMap config;
    const auto content = platform::readFile(serverConfigPath());
    if (content && *content != parsed) {
        // Content that can't be parsed leaves an empty map and is remembered as well, so it isn't
        // tried again until it changes.
        config = platform::parsePropertyList(*content).value_or(QVariantMap());
        parsed = *content;
    }
    // The gaps are filled in a copy: the kept map holds only what the file says, and a changed
    // setting counts at the next call.
    auto whole = config;
    for (const auto* name : {"apiUrl", "domain", "loghits"}) {
        if (platform::isBlank(config.value(name).toString())) whole[name] = platform::setting(name);
    }
    return whole;
}

QString LXIntToDate(qint64 unixTime, const QString& format) {
    return platform::formatDate(unixTime, format.isNull() ? "yyyy-MM-dd HH:mm:ss" : format);
}

QString formatSecondsToString(qint64 seconds) {
    if (seconds < 0) return "00:00:00";
    // Whole days are dropped first: 90061 s leaves 3661 s, shown as 01:01:01.
    return format("%02d:%02d:%02d", int(seconds % day / hour), int(seconds % hour / minute),
                  int(seconds % minute));
}

QString formatSecondsToFullString(qint64 seconds) {
    if (seconds < 0) return "00:00:00";
    return format("%02lld天%02d时%02d分%02d秒", seconds / day, int(seconds % day / hour),
                  int(seconds % hour / minute), int(seconds % minute));
}

QString LXGetToolTime(double unixTime) {
    const double past = platform::Clock::unixTime() - unixTime;
    // The first limit that fits decides, so they must rise. A time in the future gives a negative
    // difference and also counts as just now; 119 s is cut down to 1 minute.
    if (past < minute) return "刚刚";
    if (past < hour) return format("%d分钟前", int(past / minute));
    if (past < day) return format("%d小时前", int(past / hour));
    if (past < 7 * day) return format("%d天前", int(past / day));
    return LXIntToDate(qint64(unixTime), "yyyy-MM-dd");
}

QString getCacheSize(const QString& folder) {
    return format("%.1fMB", double(getCacheFileSize(folder)));
}

float getCacheFileSize(const QString& folder) {
    // 1572864 bytes give 1.5.
    return float(cacheSizeCheck(folder)) / 1024 / 1024;
}

qint64 cacheSizeCheck(const QString& folder) { return sizeBelow(native(folder)); }

void clearCacheFile(const QString& path) {
    std::error_code ignored;
    // Removes the folder itself along with its content. Failures are dropped, so callers can't
    // tell whether something stayed behind.
    fs::remove_all(native(path), ignored);
}
