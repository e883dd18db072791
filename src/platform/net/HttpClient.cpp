#include "platform/net/HttpClient.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QHttpMultiPart>
#include <QJsonArray>
#include <QJsonDocument>
#include <QNetworkReply>

#include "platform/core/Clock.h"
#include "platform/core/Text.h"
#include "platform/net/CookieStore.h"

namespace platform {
namespace {

/// A form that is sent once. Qt repeats a request whose connection closes without an answer, and an
/// order would then be placed twice; but it gives up when it can't go back to the start of the
/// body.
class Form : public QIODevice {
public:
    explicit Form(const QByteArray& bytes) : bytes_(bytes) { open(ReadOnly | Unbuffered); }
    qint64 size() const override { return bytes_.size(); }
    bool reset() override { return std::exchange(isSentOn_, false) && seek(0); }

    /// A form that is sent on to another address has not been acted on, and may go once more.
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

QHttpPart part(const QString& disposition, const QByteArray& content) {
    QHttpPart made;
    made.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; " + disposition);
    made.setBody(content);
    return made;
}

/// Nothing when the file can't be read.
std::unique_ptr<QHttpMultiPart> makeParts(const HttpRequest& request) {
    QFile file(request.filePath);
    if (request.filePath.isEmpty() || !file.open(QIODevice::ReadOnly)) return nullptr;
    const auto content = file.readAll();
    if (file.error() != QFile::NoError) return nullptr;

    auto parts = std::make_unique<QHttpMultiPart>(QHttpMultiPart::FormDataType);
    for (const auto& [name, value] : request.fields)
        parts->append(part(QString("name=\"%1\"").arg(name), value.toUtf8()));
    const auto fileName = QFileInfo(file).fileName();
    auto last =
        part(QString("name=\"%1\"; filename=\"%2\"").arg(request.filePart, fileName), content);
    last.setHeader(QNetworkRequest::ContentTypeHeader, mimeType(fileName));
    parts->append(last);
    return parts;
}

QNetworkReply* start(QNetworkAccessManager& network, const HttpRequest& request) {
    auto made = makeRequest(request);
    if (request.method == HttpRequest::Method::Get) return network.get(made);
    if (request.method == HttpRequest::Method::Post) {
        made.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
        auto* form = new Form(encodeFields(request.fields));
        auto* reply = network.post(made, form);
        form->belongTo(reply);
        return reply;
    }
    auto parts = makeParts(request);
    if (!parts) return nullptr;
    auto* reply = network.post(made, parts.get());
    parts.release()->setParent(reply);
    return reply;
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
    if (reply.error() != QNetworkReply::NoError) {
        answer.error = reply.errorString();
    } else if (!isAccepted) {
        answer.error = "unexpected content type: " + type;
    }
    answer.ok = answer.error.isEmpty() && answer.status >= 200 && answer.status <= 299;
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
    QObject::connect(running->reply, &QNetworkReply::finished,
                     [=, this, reply = running->reply, accepted = request.accepted] {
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
