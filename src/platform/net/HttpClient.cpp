#include "platform/net/HttpClient.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QNetworkReply>
#include <QUuid>

#include "platform/core/Clock.h"
#include "platform/core/Text.h"
#include "platform/net/CookieStore.h"
#include "platform/net/Reachability.h"

namespace platform {
namespace {

/// The body of a request that is sent once, empty for a GET. Qt repeats a request whose connection
/// closes without an answer, and an order would be placed or a sheet made twice; but it gives up
/// when it can't go back to the start of the body.
class Body : public QIODevice {
public:
    explicit Body(const QByteArray& bytes) : bytes_(bytes) { open(ReadOnly | Unbuffered); }
    qint64 size() const override { return bytes_.size(); }
    bool reset() override { return std::exchange(isSentOn_, false) && seek(0); }

    /// One that is sent on to another address has not been acted on, and may go once more.
    void belongTo(QNetworkReply* reply) {
        setParent(reply);
        connect(reply, &QNetworkReply::metaDataChanged, this,
                [this, reply] { isSentOn_ = statusOf(*reply) == 307 || statusOf(*reply) == 308; });
    }

protected:
    qint64 readData(char* data, qint64 length) override {
        const auto part = bytes_.mid(pos(), length);
        std::copy(part.begin(), part.end(), data);
        return part.size();
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    QByteArray bytes_;
    bool isSentOn_ = false;
};

QNetworkRequest makeRequest(const HttpRequest& request) {
    auto url = request.url.toUtf8();
    if (request.method == HttpRequest::Method::Get && !request.fields.isEmpty())
        url += (url.contains('?') ? '&' : '?') + encodeFields(request.fields);
    QNetworkRequest made(QUrl::fromEncoded(url));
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

/// Null when the file of an upload can't be read.
QNetworkReply* start(QNetworkAccessManager& network, const HttpRequest& request) {
    auto made = makeRequest(request);
    made.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    // Nothing is sent twice, so no connection is kept until the other side may have dropped it.
    made.setAttribute(QNetworkRequest::ConnectionCacheExpiryTimeoutSecondsAttribute, 4);
    if (request.method == HttpRequest::Method::Get && request.mayRepeat) return network.get(made);
    std::optional<QByteArray> bytes = QByteArray();
    if (request.method == HttpRequest::Method::Post) {
        made.setHeader(QNetworkRequest::ContentTypeHeader, request.bodyType);
        bytes = request.body.value_or(encodeFields(request.fields));
    } else if (request.method == HttpRequest::Method::Upload) {
        const auto boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
        made.setRawHeader("Content-Type", "multipart/form-data; boundary=" + boundary);
        bytes = makeParts(request, boundary);
    }
    if (!bytes) return nullptr;
    auto* body = new Body(*bytes);
    auto* reply = request.method == HttpRequest::Method::Get
                      ? network.sendCustomRequest(made, "GET", body)
                      : network.post(made, body);
    body->belongTo(reply);
    return reply;
}

void storeCookies(const QNetworkReply& reply, const std::function<bool()>& takesCookies) {
    const auto cookies =
        reply.header(QNetworkRequest::SetCookieHeader).value<QList<QNetworkCookie>>();
    if (cookies.isEmpty() || (takesCookies && !takesCookies())) return;
    CookieStore::shared().setCookiesFromUrl(cookies, reply.url());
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

HttpAnswer readAnswer(QNetworkReply& reply, const QStringList& accepted) {
    HttpAnswer answer;
    answer.status = statusOf(reply);
    answer.body = reply.readAll();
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
    Completion completion;
    QNetworkReply* reply = nullptr;
    Timer silence;

    ~Running() {
        if (!reply) return;
        reply->disconnect();
        reply->abort();
        reply->deleteLater();
    }
};

HttpClient::HttpClient() {
    auto* cookies = &CookieStore::shared();
    network_.setCookieJar(cookies);
    cookies->setParent(nullptr); // it belongs to itself
    // This also ends Qt's thread for requests, which would crash while the process is taken down.
    qAddPostRoutine([] { shared().network_.clearConnectionCache(); });
}

HttpClient& HttpClient::shared() {
    static auto* client = new HttpClient; // requests may run until the very end
    return *client;
}

quint64 HttpClient::send(const HttpRequest& request, Completion completion) {
    const auto id = ++lastId_;
    const auto running = std::make_shared<Running>();
    running_[id] = running;
    running->completion = std::move(completion);
    running->reply = start(network_, request);
    if (!running->reply) {
        later([=, this] { finish(id, {.error = "can't read " + request.filePath}); });
        return id;
    }

    const auto listen = [=, this, silence = &running->silence, timeout = request.timeout] {
        silence->once(timeout, [=, this] { finish(id, {.error = "no answer in time"}); });
    };
    listen();
    QObject::connect(running->reply, &QNetworkReply::uploadProgress, listen);
    QObject::connect(running->reply, &QNetworkReply::downloadProgress,
                     [listen, tell = request.onProgress](qint64 received, qint64 total) {
                         listen();
                         if (tell) tell(received, total);
                     });
    // Cookies are stored with the whole answer, or before the next address is asked.
    auto* reply = running->reply;
    QObject::connect(reply, &QNetworkReply::metaDataChanged, [reply, takes = request.takesCookies] {
        if (statusOf(*reply) / 100 == 3) storeCookies(*reply, takes);
    });
    QObject::connect(reply, &QNetworkReply::finished,
                     [=, this, accepted = request.accepted, takes = request.takesCookies] {
                         storeCookies(*reply, takes);
                         finish(id, readAnswer(*reply, accepted));
                     });
    return id;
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

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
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
