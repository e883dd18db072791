#pragma once

#include <QString>
#include <QVariantMap>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

#include "platform/core/Signal.h"

namespace platform {

/// Fetches one lesson into a file, which appears under its name only when it is whole. It stops
/// when it is destroyed, which its listeners may do.
class LessonDownloader {
public:
    virtual ~LessonDownloader() = default;

    virtual void setTimeout(std::chrono::seconds withoutData) = 0;
    virtual void start() = 0; // goes on with what has arrived for its path, also in an earlier run
    virtual void pause() = 0;
    virtual void resume() { start(); } // after a pause or a failure
    virtual void cancel() = 0; // removes what has arrived for its path, also in an earlier run
    virtual qint64 remoteFileSize() const = 0; // bytes; 0 while unknown

    Signal<double, qint64> progressed; // the fraction that is done, the bytes received
    Signal<> finished;
    Signal<bool> failed; // true: the disk takes no more
};

/// The service that keeps the recorded lessons.
class LessonHost {
public:
    struct Account {
        QString id;  // the setting "lessonAccount"
        QString key; // the setting "lessonKey"
    };
    /// With "status" 0 it has "qualities", each a "quality" with its "playurl", and the
    /// "defaultquality"; else "statusinfo" says what is wrong. Nothing when no answer came.
    using PlayInfo = std::optional<QVariantMap>;
    using Request = std::shared_ptr<const void>; // cancelled when it is let go of

    virtual ~LessonHost() = default;

    [[nodiscard]] virtual Request requestPlayInfo(const Account& account, const QString& videoId,
                                                  std::chrono::seconds timeout,
                                                  std::function<void(const PlayInfo&)> done) = 0;
    virtual std::unique_ptr<LessonDownloader> downloader(const Account& account,
                                                         const QString& videoId,
                                                         const QString& path) = 0;
};

} // namespace platform
