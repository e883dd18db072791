#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QJsonValue>
#include <QList>
#include <QNetworkAccessManager>
#include <QStringList>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "platform/net/CookieStore.h"

namespace platform {

using Fields = QList<std::pair<QString, QString>>;

struct HttpRequest {
    enum class Method { Get, Post, Upload };

    Method method = Method::Get;
    QString url{};    // scheme, host and path; the query is made from the fields
    Fields headers{}; // a null value leaves the header out, an empty one is sent empty
    Fields fields{};  // query of a GET, form of a POST, text parts of an upload
    std::optional<QByteArray> body{}; // of a POST, sent as it is in place of the fields
    QString bodyType = "application/x-www-form-urlencoded";
    QString filePart{};     // upload: name of the part that carries the file
    QString filePath{};     //         read whole; a file that can't be read fails the request
    QStringList accepted{}; // content types; empty takes all
    std::chrono::milliseconds timeout{30000};                        // without any data
    std::function<void(qint64 received, qint64 total)> onProgress{}; // total is -1 while unknown
    /// A request that changes nothing shares connections, and goes again when one is lost. Every
    /// other one pays for a connection of its own.
    bool mayRepeat = false;
    /// Pictures share connections among themselves, so that no answer waits behind them.
    bool isPicture = false;
    /// Asked just before the cookies of an answer would be stored, and may refuse them.
    std::function<bool()> takesCookies{};
};

struct HttpAnswer {
    enum class Failure { None, NoNetwork, HostNotFound, Other };

    bool ok = false; // an answer with a status of 200 to 299 and an accepted type
    int status = 0;  // 0 when none came
    QByteArray body{};
    Fields headers{};
    QDateTime sentAt{}; // by the clock of the other side; invalid when it doesn't say
    QString error{};
    Failure failure = Failure::Other; // none when it is ok

    /// The body as JSON, texts and numbers on their own included; nothing when it is no JSON.
    std::optional<QJsonValue> json() const;
};

/// Sends each request once, follows redirects, and answers on the main thread, later and exactly
/// once, unless cancelled.
class HttpClient {
public:
    using Completion = std::function<void(const HttpAnswer&)>;

    static HttpClient& shared();

    quint64 send(const HttpRequest& request, Completion completion);
    void cancel(quint64 id); // the completion is not called

    bool isBusy() const { return !running_.empty(); }
    QNetworkAccessManager& network() { return network_; } // for downloads

private:
    struct Running;
    using Network = std::shared_ptr<QNetworkAccessManager>; // has connections of its own
    struct Shared {
        Network network;
        QDateTime usedAt;
    };

    HttpClient();
    Network makeNetwork();
    Network networkFor(const HttpRequest& request);
    QNetworkCookieJar& jarFor(const Running& running);
    void ask(quint64 id, Running& running);
    void receive(quint64 id);
    void finish(quint64 id, const HttpAnswer& answer);

    QNetworkAccessManager network_;
    Shared answers_, pictures_;
    ForeignCookies foreignCookies_;
    quint64 lastId_ = 0;
    std::map<quint64, std::shared_ptr<Running>> running_;
};

/// A request over HTTP/1.1: over HTTP/2, Qt loses what it sends while the other side ends a
/// connection that has rested. Redirects and cookies are its sender's: Qt would often ask the old
/// address a second time, and send its cookies on to wherever it is led.
QNetworkRequest requestTo(const QUrl& url);

constexpr int mostRedirects = 50;
/// Nothing when the answer is no redirect, or one that isn't followed.
std::optional<QUrl> redirectOf(const QNetworkReply& reply);

void addCookies(QNetworkRequest& request, const QNetworkCookieJar& jar);
QList<QNetworkCookie> cookiesOf(const QNetworkReply& reply);

int statusOf(const QNetworkReply& reply); // 0 while none came

/// Qt drops the head of an answer that has more than a hundred fields. Without that it doesn't know
/// where the answer ends, or takes the marks between its parts for content.
bool hasLostHead(const QNetworkReply& reply);

/// Only to the web, and never from https to http.
bool mayRedirect(const QUrl& from, const QUrl& to);

/// "name=value&..." with every name and value percent-encoded ("+" included).
QByteArray encodeFields(const Fields& fields);

} // namespace platform
