#include "platform/net/HttpClient.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLocale>
#include <QNetworkReply>
#include <QUuid>
#include <algorithm>
#include <cassert>

#include "kit/base/thread/MainThread.h"
#include "platform/core/Addresses.h"
#include "platform/core/Clock.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/net/Reachability.h"

namespace platform {
namespace {

constexpr int longestRest = 30;                    // seconds
constexpr qint64 longestAnswer = 32 * 1024 * 1024; // of an answer that is kept in memory
constexpr qint64 receiveWindow = 256 * 1024;

/// The body of a request that is sent once, empty for a GET. Qt repeats a request whose connection
/// closes without an answer, and an order would be placed or a sheet made twice; but it gives up
/// when it can't go back to the start of the body.
class Body : public QIODevice {
public:
    explicit Body(const QByteArray& bytes) : bytes_(bytes) { open(ReadOnly | Unbuffered); }
    qint64 size() const override { return bytes_.size(); }
    bool reset() override { return false; }

protected:
    qint64 readData(char* data, qint64 length) override {
        const auto part = bytes_.mid(pos(), length);
        std::copy(part.begin(), part.end(), data);
        return part.size();
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    QByteArray bytes_;
};

/// What goes to one address; a redirect makes the next from it.
struct Hop {
    QNetworkRequest request;
    std::optional<QByteArray> form{}; // none for a GET
    int redirects = 0;                // that have led here
    bool beganEncrypted = isEncrypted(request.url());
};

QNetworkRequest makeRequest(const HttpRequest& request) {
    auto url = request.url.toUtf8();
    if (request.method == HttpRequest::Method::Get && !request.fields.isEmpty())
        url += (url.contains('?') ? '&' : '?') + encodeFields(request.fields);
    auto made = requestTo(QUrl::fromEncoded(url));
    for (const auto& [name, value] : request.headers) {
        if (value.isNull()) continue;
        // Qt sends a value as it is, and a line break would begin another header.
        const auto line = value.toUtf8().replace('\r', ' ').replace('\n', ' ');
        made.setRawHeader(name.toUtf8(), line.isEmpty() ? QByteArray("") : line);
    }
    return made;
}

/// Nothing when the file can't be read.
std::optional<QByteArray> makeParts(const HttpRequest& request, const QByteArray& boundary) {
    QFile file(request.filePath);
    if (request.filePath.isEmpty() || !file.open(QIODevice::ReadOnly)) return {};
    const auto content = file.readAll();
    if (file.error() != QFile::NoError) return {};

    QByteArray parts;
    const auto add = [&](const QString& head, const QByteArray& body) {
        parts += "--" + boundary + "\r\nContent-Disposition: form-data; " + head.toUtf8() +
                 "\r\n\r\n" + body + "\r\n";
    };
    for (const auto& [name, value] : request.fields)
        add(QString("name=\"%1\"").arg(name), value.toUtf8());
    const auto fileName = QFileInfo(file).fileName();
    add(QString("name=\"%1\"; filename=\"%2\"\r\nContent-Type: %3")
            .arg(request.filePart, fileName, mimeType(fileName)),
        content);
    return parts + "--" + boundary + "--\r\n";
}

/// Nothing when the file of an upload can't be read.
std::optional<Hop> firstHop(const HttpRequest& request) {
    Hop hop{makeRequest(request)};
    if (request.method == HttpRequest::Method::Post) {
        hop.request.setHeader(QNetworkRequest::ContentTypeHeader, request.bodyType);
        hop.form = request.body.value_or(encodeFields(request.fields));
    } else if (request.method == HttpRequest::Method::Upload) {
        const auto boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
        hop.request.setRawHeader("Content-Type", "multipart/form-data; boundary=" + boundary);
        hop.form = makeParts(request, boundary);
        if (!hop.form) return {};
    }
    return hop;
}

bool keepsForm(int redirect) { return redirect == 307 || redirect == 308; }

/// Nothing when the answer is no redirect, or one that isn't followed.
std::optional<Hop> nextHop(Hop hop, const QNetworkReply& reply) {
    const auto to = redirectOf(reply);
    if (!to || ++hop.redirects > mostRedirects) return {};
    hop.request.setUrl(*to);
    if (!keepsForm(statusOf(reply))) {
        hop.form.reset();
        hop.request.setHeader(QNetworkRequest::ContentTypeHeader, {});
    }
    return hop;
}

QNetworkReply* sendOnce(const Hop& hop, QNetworkAccessManager& network) {
    auto* body = new Body(hop.form.value_or(QByteArray()));
    auto* reply = hop.form ? network.post(hop.request, body)
                           : network.sendCustomRequest(hop.request, "GET", body);
    body->setParent(reply);
    return reply;
}

QNetworkReply* sendAgainIfLost(const Hop& hop, QNetworkAccessManager& network) {
    return hop.form ? network.post(hop.request, *hop.form) : network.get(hop.request);
}

/// Max-Age wins over Expires. Qt takes the one that stands last, and reads Expires by this
/// machine's clock, which may be hours from the other side's.
QNetworkCookie readCookie(const QByteArray& line, const QDateTime& sentAt) {
    auto parts = line.split(';');
    const auto isPart = [](const char* name) {
        return [name](const QByteArray& part) { return part.trimmed().toLower().startsWith(name); };
    };
    const bool hasAge = std::ranges::any_of(parts, isPart("max-age="));
    if (hasAge) parts.removeIf(isPart("expires="));
    auto cookie = QNetworkCookie::parseCookies(parts.join(';')).value(0);
    if (!hasAge && !cookie.isSessionCookie() && sentAt.isValid())
        cookie.setExpirationDate(cookie.expirationDate().addSecs(sentAt.secsTo(Clock::date())));
    return cookie;
}

QDateTime sentAt(const QNetworkReply& reply) {
    auto date = QLocale::c().toDateTime(QString::fromLatin1(reply.rawHeader("Date")),
                                        "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    date.setTimeSpec(Qt::UTC);
    return date;
}

bool isServiceEncrypted() { return isEncrypted(setting("apiUrl")); }

void storeCookies(const QNetworkReply& reply, const std::function<bool()>& takesCookies,
                  QNetworkCookieJar& jar) {
    const auto cookies = cookiesOf(reply);
    if (cookies.isEmpty() || (takesCookies && !takesCookies())) return;
    jar.setCookiesFromUrl(cookies, reply.url());
}

HttpAnswer::Failure failureOf(const QNetworkReply& reply) {
    using enum HttpAnswer::Failure;
    if (statusOf(reply) != 0) return Other;
    if (!Reachability::shared().isReachable()) return NoNetwork;
    return reply.error() == QNetworkReply::HostNotFoundError ? HostNotFound : Other;
}

/// When an answer and the end of its connection come at once, Qt reads it all, but also sets out to
/// repeat the request and reports that it couldn't.
bool endsByClosing(const QNetworkReply& reply) {
    return reply.error() == QNetworkReply::ContentReSendError && statusOf(reply) != 0 &&
           !reply.hasRawHeader("Content-Length") && !reply.hasRawHeader("Transfer-Encoding");
}

HttpAnswer readAnswer(QNetworkReply& reply, const QByteArray& body, const QStringList& accepted) {
    HttpAnswer answer;
    answer.status = statusOf(reply);
    answer.body = body + reply.readAll();
    answer.sentAt = sentAt(reply);
    for (const auto& [name, value] : reply.rawHeaderPairs())
        answer.headers.append({QString::fromUtf8(name), QString::fromUtf8(value)});

    const auto type = reply.header(QNetworkRequest::ContentTypeHeader).toString();
    const auto isAccepted =
        accepted.isEmpty() || accepted.contains(type.section(';', 0, 0).trimmed().toLower());
    if (reply.error() != QNetworkReply::NoError && !endsByClosing(reply)) {
        answer.error = reply.errorString();
    } else if (!isAccepted) {
        answer.error = "unexpected content type: " + type;
    }
    answer.ok = answer.error.isEmpty() && answer.status >= 200 && answer.status <= 299;
    answer.failure = answer.ok ? HttpAnswer::Failure::None : failureOf(reply);
    return answer;
}

} // namespace

struct HttpClient::Running {
    HttpRequest request;
    Completion completion;
    Hop hop{};
    QByteArray body{}; // what has come of it
    Network network{};
    QNetworkReply* reply = nullptr;
    Timer silence{};

    ~Running() { dropReply(); }
    void dropReply() {
        if (!reply) return;
        reply->disconnect(&shared().network_);
        reply->abort();
        reply->deleteLater();
        reply = nullptr;
    }
};

HttpClient::HttpClient() {
    // Clearing also ends Qt's threads for requests, which would crash while the process ends.
    qAddPostRoutine([] {
        auto& network = shared().network_;
        for (auto* own : network.findChildren<QNetworkAccessManager*>())
            own->clearConnectionCache();
        network.clearConnectionCache();
    });
}

HttpClient& HttpClient::shared() {
    assert(isMainThread());
    static auto* client = new HttpClient; // requests may run until the very end
    return *client;
}

quint64 HttpClient::send(const HttpRequest& request, Completion completion) {
    const auto id = ++lastId_;
    auto& running = *(running_[id] = std::make_shared<Running>());
    running.request = request;
    running.completion = std::move(completion);
    if (const auto hop = firstHop(request)) {
        running.hop = *hop;
        ask(id, running);
    } else {
        later([=, this] { finish(id, {.error = "can't read " + request.filePath}); });
    }
    return id;
}

HttpClient::Network HttpClient::makeNetwork() {
    return {new QNetworkAccessManager(&network_), [](auto* unused) { unused->deleteLater(); }};
}

/// A connection that has served before may have been closed by the other side just now, and what
/// must go only once would be lost with it. One that has rested may be dead without a word, as
/// after a sleep or in another network.
HttpClient::Network HttpClient::networkFor(const HttpRequest& request) {
    if (!request.mayRepeat) return makeNetwork();
    auto& shared = request.isPicture ? pictures_ : answers_;
    const auto now = Clock::date();
    if (!shared.network || shared.usedAt.secsTo(now) >= longestRest) shared.network = makeNetwork();
    shared.usedAt = now;
    return shared.network;
}

QNetworkCookieJar& HttpClient::jarFor(const Running& running) {
    if (running.hop.beganEncrypted || !isServiceEncrypted()) return CookieStore::shared();
    return foreignCookies_;
}

void HttpClient::ask(quint64 id, Running& running) {
    running.dropReply();
    running.body.clear();
    addCookies(running.hop.request, jarFor(running));
    const auto& request = running.request;
    running.network = networkFor(request);
    auto* reply = request.mayRepeat ? sendAgainIfLost(running.hop, *running.network)
                                    : sendOnce(running.hop, *running.network);
    running.reply = reply;

    const auto listen = [=, this, silence = &running.silence, timeout = request.timeout] {
        silence->once(timeout, [=, this] {
            answers_ = pictures_ = {}; // the next ones try new connections
            finish(id, {.error = "no answer in time"});
        });
    };
    listen();
    // Qt's thread hears that a request was cancelled only when its buffer is full, so readyRead
    // makes that small. Until then it has room for the longest answer: when the connection ends
    // with the first data, what doesn't fit is lost without an error.
    const auto limit = [reply] { reply->setReadBufferSize(longestAnswer + 1); };
    limit();
    // Qt takes the size only from a request that has started: one with a body starts in the next
    // turn. Told while it sends the body, Qt often closes the connection behind the answer, so a
    // request that shares its connection does without.
    if (!request.mayRepeat) QMetaObject::invokeMethod(reply, limit, Qt::QueuedConnection);
    QObject::connect(reply, &QNetworkReply::metaDataChanged, &network_, [=, this] {
        if (hasLostHead(*reply)) finish(id, {.error = "too many header fields"});
    });
    QObject::connect(reply, &QNetworkReply::readyRead, &network_, [=, this, body = &running.body] {
        if (body->isEmpty()) reply->setReadBufferSize(receiveWindow);
        // In parts, as a compressed answer is unpacked while it is read.
        while (reply->bytesAvailable() > 0 && body->size() <= longestAnswer) {
            const auto part = reply->read(receiveWindow);
            if (part.isEmpty()) break; // the rest of a compressed one is still to come
            *body += part;
        }
        if (body->size() > longestAnswer) finish(id, {.error = "too long an answer"});
    });
    QObject::connect(reply, &QNetworkReply::uploadProgress, &network_, listen);
    QObject::connect(reply, &QNetworkReply::downloadProgress, &network_,
                     [reply, listen, tell = request.onProgress](qint64 received, qint64 total) {
                         listen();
                         if (tell && statusOf(*reply) / 100 != 3) tell(received, total);
                     });
    QObject::connect(reply, &QNetworkReply::finished, &network_, [=, this] { receive(id); });
}

void HttpClient::receive(quint64 id) {
    const auto running = running_.at(id);
    auto& reply = *running->reply;
    storeCookies(reply, running->request.takesCookies, jarFor(*running));
    if (!running_.contains(id)) return; // cancelled by somebody who heard of a cookie
    const auto next = nextHop(running->hop, reply);
    if (!next) return finish(id, readAnswer(reply, running->body, running->request.accepted));
    running->hop = *next;
    ask(id, *running);
}

void HttpClient::cancel(quint64 id) { running_.erase(id); }

void HttpClient::finish(quint64 id, const HttpAnswer& answer) {
    const auto running = running_.extract(id);
    if (running) running.mapped()->completion(answer);
}

std::optional<QJsonValue> HttpAnswer::json() const {
    // Qt takes only lists and objects for documents.
    const auto list = QJsonDocument::fromJson("[" + body + "]").array();
    if (list.size() != 1) return {};
    return list.first();
}

QNetworkRequest requestTo(const QUrl& url) {
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::ManualRedirectPolicy);
    return request;
}

std::optional<QUrl> redirectOf(const QNetworkReply& reply) {
    const auto status = statusOf(reply);
    const auto location = reply.rawHeader("Location");
    const bool isRedirect = (status >= 301 && status <= 303) || keepsForm(status);
    if (!isRedirect || location.isEmpty()) return {};
    const auto to = reply.url().resolved(QUrl::fromEncoded(location));
    return mayRedirect(reply.url(), to) ? std::optional(to) : std::nullopt;
}

void addCookies(QNetworkRequest& request, const QNetworkCookieJar& jar) {
    const auto url = request.url();
    const auto cookies = isServiceEncrypted() ? ownCookies(jar, url) : jar.cookiesForUrl(url);
    // A redirect has taken over those of the request before it.
    request.setHeader(QNetworkRequest::CookieHeader,
                      cookies.isEmpty() ? QVariant() : QVariant::fromValue(cookies));
}

QList<QNetworkCookie> cookiesOf(const QNetworkReply& reply) {
    QList<QNetworkCookie> cookies;
    for (const auto& line : reply.rawHeader("Set-Cookie").split('\n')) {
        const auto cookie = readCookie(line, sentAt(reply));
        if (!cookie.name().isEmpty()) cookies << cookie;
    }
    return cookies;
}

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

bool hasLostHead(const QNetworkReply& reply) {
    return statusOf(reply) != 0 && reply.rawHeaderPairs().isEmpty();
}

bool mayRedirect(const QUrl& from, const QUrl& to) {
    return isEncrypted(to) || (to.scheme() == "http" && from.scheme() == "http");
}

QByteArray encodeFields(const Fields& fields) {
    QByteArray encoded;
    for (const auto& [name, value] : fields) {
        if (!encoded.isEmpty()) encoded += '&';
        encoded += QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
    }
    return encoded;
}

} // namespace platform
