#pragma once

#include <QFile>
#include <QString>
#include <optional>

#include "platform/core/Clock.h"
#include "platform/core/Signal.h"
#include "platform/net/CookieStore.h"

class QNetworkReply;

namespace platform {

/// Fetches a film or sound into a file. What has arrived lies beside it as NAME.part and is gone on
/// with after a pause, a failure or a restart; the final name appears only when all is there.
class FileDownload : public Living {
public:
    FileDownload(const QString& url, const QString& path);
    ~FileDownload();

    void setTimeout(Clock::duration withoutData) { timeout_ = withoutData; }
    void start();
    void pause();
    void cancel(); // removes what has arrived

    bool isRunning() const { return reply_ || syncing_; }
    qint64 received() const { return received_; }
    qint64 total() const { return total_; } // -1 while unknown

    Signal<> progressed;
    Signal<> finished;
    Signal<bool> failed; // true: the disk takes no more; start() tries again

private:
    /// What tells a film from another that takes its place. Hosts may name neither.
    struct Film {
        QByteArray version{};
        qint64 size = -1;
        bool operator==(const Film&) const = default;
    };

    void ask();
    void ask(const QUrl& address);
    void listen();
    void beginHead();
    bool bringsFile() const;
    bool beginBody();
    std::optional<Film> keptFilm() const;
    bool keepFilm() const;
    bool isOfKeptFilm(qint64 whole) const;
    void askForTheWhole();
    void readAvailable();
    void end();
    void complete();
    void fail(bool isDiskFull = false);
    QString filmPath() const { return part_.fileName() + ".version"; }

    QString url_;
    int redirects_ = 0; // that have led from there
    ForeignCookies cookies_;
    QString path_;
    QFile part_;
    QNetworkReply* reply_ = nullptr;
    const QObject listener_;        // to the reply
    std::shared_ptr<bool> syncing_; // while all is there and on its way to the disk
    bool isBody_ = false;           // the head was read and says that the bytes fit what is there
    qint64 received_ = 0;
    qint64 total_ = -1;
    Clock::duration timeout_ = 30s;
    Timer silence_;
};

} // namespace platform
