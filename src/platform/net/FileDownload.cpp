#include "platform/net/FileDownload.h"

#include <unistd.h>

#include <QFileInfo>
#include <QNetworkReply>
#include <QRegularExpression>
#include <cstdio>

#include "kit/base/http/Resuming.h"
#include "platform/core/Files.h"
#include "platform/net/HttpClient.h"

namespace platform {

/// What "Content-Range" says of an answer that reaches to the end of the file; -1 for what it
/// leaves open.
struct Range {
    qint64 first = -1;
    qint64 whole = -1; // size of the file
};

static Range rangeOf(const QNetworkReply& reply) {
    static const QRegularExpression form(R"(^bytes (?:(\d+)-(\d+)|\*)/(\d+)?)");
    const auto match = form.match(QString::fromLatin1(reply.rawHeader("Content-Range")));
    const auto number = [&](int n) {
        return match.hasCaptured(n) ? match.captured(n).toLongLong() : -1;
    };
    const auto last = number(2);
    return {number(1), match.hasCaptured(3) || last < 0 ? number(3) : last + 1};
}

FileDownload::FileDownload(const QString& url, const QString& path)
    : url_(url), path_(path), part_(path + ".part"), received_(QFileInfo(part_).size()) {}

FileDownload::~FileDownload() { pause(); }

void FileDownload::start() {
    if (isRunning()) return;
    received_ = QFileInfo(part_).size();
    ask();
}

void FileDownload::ask() {
    redirects_ = 0;
    ask(QUrl(url_));
}

void FileDownload::ask(const QUrl& address) {
    auto request = requestTo(address);
    addCookies(request, cookies_);
    request.setRawHeader("Accept-Encoding", "identity"); // ranges count the bytes as they are sent
    if (received_ > 0) {
        request.setRawHeader("Range", "bytes=" + QByteArray::number(received_) + "-");
        // A file that changed meanwhile comes whole.
        if (const auto film = keptFilm(); film && !film->version.isEmpty())
            request.setRawHeader("If-Range", film->version);
    }
    isBody_ = false;
    reply_ = HttpClient::shared().network().get(request);
    QObject::connect(reply_, &QNetworkReply::metaDataChanged, &listener_, [this] { beginHead(); });
    QObject::connect(reply_, &QNetworkReply::readyRead, &listener_, [this] { readAvailable(); });
    QObject::connect(reply_, &QNetworkReply::finished, &listener_, [this] { end(); });
    listen();
}

void FileDownload::pause() {
    silence_.stop();
    syncing_.reset();
    part_.close();
    if (!reply_) return;
    auto* reply = std::exchange(reply_, nullptr);
    reply->disconnect(&listener_); // and nobody else: Qt itself has to hear of the end
    reply->abort();
    reply->deleteLater();
}

void FileDownload::cancel() {
    pause();
    removeFile(part_.fileName());
    QFile::remove(filmPath());
    received_ = 0;
    total_ = -1;
}

/// What is here seems to be no part of the film. It stays until the film comes, since somebody else
/// may answer in place of the host.
void FileDownload::askForTheWhole() {
    pause();
    if (std::exchange(received_, 0) > 0) ask();
    else fail();
}

void FileDownload::listen() {
    silence_.once(timeout_, [this] { fail(); });
}

/// Qt may ask an address once more, and puts both bodies into one reply.
void FileDownload::beginHead() {
    if (isBody_ || reply_->bytesAvailable() > 0) fail();
}

bool FileDownload::bringsFile() const {
    const auto status = statusOf(*reply_);
    return status == 206 || (status == 200 && !isText(reply_->peek(1024).toStdString()));
}

/// Prepares the file for the bytes that follow; false when there is nothing to keep.
bool FileDownload::beginBody() {
    if (hasLostHead(*reply_)) {
        fail();
        return false;
    }
    const auto length = reply_->header(QNetworkRequest::ContentLengthHeader);
    const auto range = statusOf(*reply_) == 206
                           ? rangeOf(*reply_)
                           : Range{0, length.isValid() ? length.toLongLong() : -1};
    const bool isPart = range.first > 0;
    if (range.first < 0 || range.first > received_ || (isPart && !isOfKeptFilm(range.whole))) {
        askForTheWhole();
        return false;
    }
    if (!isPart) removeFile(part_.fileName()); // emptying it may take as long
    received_ = range.first;
    total_ = range.whole;

    // Qt's thread hears of a pause only when its buffer is full, or when it has nothing to read.
    reply_->setReadBufferSize(256 * 1024);
    isBody_ = part_.open(QIODevice::ReadWrite | QIODevice::Unbuffered) && part_.resize(received_) &&
              part_.seek(received_) && keepFilm();
    if (isBody_) return true;
    fail(true); // who hears of it may delete the download
    return false;
}

/// Nothing for a part whose film an earlier version of the application didn't note.
std::optional<FileDownload::Film> FileDownload::keptFilm() const {
    QFile file(filmPath());
    if (!file.open(QIODevice::ReadOnly)) return {};
    const auto lines = file.readAll().split('\n'); // earlier versions wrote only the first
    return Film{lines[0], lines.size() > 1 ? lines[1].toLongLong() : -1};
}

bool FileDownload::isOfKeptFilm(qint64 whole) const {
    const auto film = keptFilm();
    if (!film) return true;
    return film->size < 0 || whole < 0 ? !film->version.isEmpty() : film->size == whole;
}

bool FileDownload::keepFilm() const {
    // Machines that serve the same file may have other ETags for it.
    auto version = reply_->rawHeader("Last-Modified");
    if (version.isEmpty()) version = reply_->rawHeader("ETag");
    if (version.startsWith("W/")) version.clear();
    if (Film{version, total_} == keptFilm()) return true;
    // What is left of another film has to be gone from the disk before the new one is named.
    return fdatasync(part_.handle()) == 0 &&
           replaceFile(filmPath(), version + '\n' + QByteArray::number(total_));
}

void FileDownload::readAvailable() {
    listen();
    if (!isBody_ && !(bringsFile() && beginBody())) return;
    const auto bytes = reply_->readAll();
    if (part_.write(bytes) != bytes.size()) return fail(true);
    received_ += bytes.size();
    progressed();
}

void FileDownload::end() {
    if (const auto next = redirectOf(*reply_); next && ++redirects_ <= mostRedirects) {
        cookies_.setCookiesFromUrl(cookiesOf(*reply_), reply_->url());
        pause();
        return ask(*next);
    }
    const auto status = statusOf(*reply_);
    const auto error = reply_->error();
    // Nothing is missing (416), or what is here is no part of the file: then all is asked for anew.
    if (status == 416 && received_ > 0) {
        const auto whole = rangeOf(*reply_).whole;
        if (whole != received_ || !isOfKeptFilm(whole)) return askForTheWhole();
        pause();
    } else {
        if (error != QNetworkReply::NoError || (!isBody_ && !bringsFile())) return fail();
        if (!isBody_ && !beginBody()) return;
        if (total_ >= 0 && received_ != total_) return fail();
        pause();
    }
    complete();
}

/// Waiting for the disk may take seconds after a long lesson.
void FileDownload::complete() {
    const auto isSynced = std::make_shared<bool>();
    syncing_ = isSynced;
    onQueue(
        "downloads",
        [isSynced, path = part_.fileName()] {
            QFile part(path);
            *isSynced = part.open(QIODevice::ReadOnly) && fsync(part.handle()) == 0;
        },
        weakly(this, [this, isSynced] {
            if (syncing_ != isSynced) return;
            syncing_.reset();
            // Unlike QFile::rename, std::rename replaces an older file.
            if (!*isSynced ||
                std::rename(QFile::encodeName(part_.fileName()), QFile::encodeName(path_)))
                return fail(true);
            QFile::remove(filmPath());
            total_ = received_;
            finished();
        }));
}

void FileDownload::fail(bool isDiskFull) {
    pause();
    failed(isDiskFull);
}

} // namespace platform
