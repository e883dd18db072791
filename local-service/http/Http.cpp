/*
 * Reads HTTP requests from sockets, passes them to a handler and writes the answers, with optional
 * faults on the way. Bytes gather in a buffer that belongs to one connection; read() takes whole
 * requests off its front until none is left. answer() looks up the trouble for the path and calls
 * the handler, which replies at once or later through a callback. send() then narrows the answer
 * to the range asked for and writes it, perhaps delayed or cut short.
 */
#include "local-service/http/Http.h"

#include <QPointer>
#include <QRegularExpression>
#include <QTcpSocket>
#include <QTimer>
#include <QUrl>

namespace local {
namespace {

// 64 KiB for a head and 64 MiB for a body; read() drops a connection whose waiting bytes exceed
// the sum.
constexpr qsizetype longestHead = qsizetype(64) << 10;
constexpr qsizetype longestBody = qsizetype(64) << 20;

// Plus signs turn into blanks before decoding, so an encoded %2B still comes out as a plus.
QString decoded(QByteArray text) { return QUrl::fromPercentEncoding(text.replace('+', ' ')); }

void addFields(const QByteArray& encoded, QMap<QString, QString>& fields) {
    for (const auto& pair : encoded.split('&')) {
        if (pair.isEmpty()) continue;
        // Without an equals sign the whole pair is the name and the value is empty; "a=b=c" gives
        // a the value "b=c".
        const auto equals = pair.contains('=') ? pair.indexOf('=') : pair.size();
        fields[decoded(pair.left(equals))] = decoded(pair.mid(equals + 1));
    }
}

void addParts(const QByteArray& body, const QByteArray& boundary, Request& request) {
    static const QRegularExpression name("name=\"([^\"]*)\"");
    auto start = body.indexOf("--" + boundary);
    while (start >= 0) {
        start += boundary.size() + 4; // the dashes before and the line end after it
        const auto end = body.indexOf("\r\n--" + boundary, start);
        const auto gap = body.indexOf("\r\n\r\n", start);
        // The closing boundary has no further one after it, so the loop ends here.
        if (end < 0 || gap < 0 || gap > end) return;
        const auto head = QString::fromUtf8(body.mid(start, gap - start));
        const auto content = body.mid(gap + 4, end - gap - 4);
        const auto key = name.match(head).captured(1);
        if (head.contains("filename=")) {
            request.files[key] = content;
        } else {
            request.fields[key] = QString::fromUtf8(content);
        }
        start = end + 2;
    }
}

/// The request at the front of the bytes, taken away from them once it is whole.
std::optional<Request> takeRequest(QByteArray& pending) {
    const auto headEnd = pending.indexOf("\r\n\r\n");
    if (headEnd < 0) return {};
    const auto lines = pending.left(headEnd).split('\n');
    const auto first = lines.first().trimmed().split(' ');
    if (first.size() < 2) return {};

    Request request;
    request.method = first[0];
    for (qsizetype i = 1; i < lines.size(); ++i) {
        const auto colon = lines[i].indexOf(':');
        request.headers[lines[i].left(colon).trimmed().toLower()] =
            QString::fromUtf8(lines[i].mid(colon + 1).trimmed());
    }
    const auto length =
        std::clamp<qsizetype>(request.headers.value("content-length").toLongLong(), 0, longestBody);
    // pending stays untouched until the body is complete; the next read parses the head again with
    // more bytes behind it.
    if (pending.size() < headEnd + 4 + length) return {};
    request.body = pending.mid(headEnd + 4, length);
    pending.remove(0, headEnd + 4 + length);

    // Splitting before decoding keeps an encoded question mark in the path.
    const auto path = first[1].split('?').first();
    request.path = QUrl::fromPercentEncoding(path);
    addFields(first[1].mid(path.size() + 1), request.fields);
    const auto type = request.headers.value("content-type");
    if (type.startsWith("application/x-www-form-urlencoded")) {
        // Body fields overwrite query fields of the same name.
        addFields(request.body, request.fields);
    } else if (type.startsWith("multipart/form-data")) {
        addParts(request.body, type.section("boundary=", 1).remove('"').toLatin1(), request);
    }
    return request;
}

/// Whether the part of a file that somebody has is one of this answer.
bool isSameVersion(const Request& request, const Answer& answer) {
    const auto version = request.headers.value("if-range").toUtf8();
    return version.isEmpty() || answer.headers.contains({"ETag", version}) ||
           answer.headers.contains({"Last-Modified", version});
}

/// Serves the part of a long answer that was asked for.
void applyRange(const Request& request, Answer& answer) {
    // A suffix such as "bytes=-500" or a list of ranges doesn't match and gets the whole answer.
    static const QRegularExpression range("^bytes=(\\d+)-(\\d*)$");
    const auto match = range.match(request.headers.value("range"));
    if (answer.status != 200 || !match.hasMatch() || !isSameVersion(request, answer)) return;
    const auto size = answer.body.size();
    const auto from = match.captured(1).toLongLong();
    // The end is inclusive and capped: of 1000 bytes, "bytes=200-" and "bytes=200-5000" both give
    // 200 to 999, which is 800 bytes.
    const auto to = match.captured(2).isEmpty()
                        ? size - 1
                        : std::min<qsizetype>(match.captured(2).toLongLong(), size - 1);
    // A start at or past the end lands here, as does any range of an empty body.
    if (from > to) {
        answer = {
            416, "text/plain", {}, {{"Content-Range", "bytes */" + QByteArray::number(size)}}};
        return;
    }
    answer.status = 206;
    answer.headers.append({"Content-Range", "bytes " + QByteArray::number(from) + "-" +
                                                QByteArray::number(to) + "/" +
                                                QByteArray::number(size)});
    answer.body = answer.body.mid(from, to - from + 1);
}

} // namespace

QString Request::cookie(const QString& name) const {
    for (const auto& cookie : headers.value("cookie").split(';')) {
        if (cookie.section('=', 0, 0).trimmed() == name) return cookie.section('=', 1).trimmed();
    }
    return {};
}

void HttpServer::incomingConnection(qintptr handle) {
    auto* socket = new QTcpSocket(this);
    auto pending = std::make_shared<QByteArray>();
    connect(socket, &QTcpSocket::readyRead, this, [=, this] { read(socket, *pending); });
    connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    socket->setSocketDescriptor(handle);
    // Or a short body waits 40 ms behind its head, while the held clock of a test runs on.
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
}

void HttpServer::read(QTcpSocket* socket, QByteArray& pending) {
    pending += socket->readAll();
    if (pending.size() > longestBody + longestHead) return socket->abort();
    while (auto request = takeRequest(pending)) answer(socket, *request);
}

void HttpServer::answer(QTcpSocket* socket, const Request& request) {
    const auto trouble = troubles_.value(request.path, troubles_.value(QString("")));
    if (trouble.refuse) return socket->abort();

    // A late reply may find the socket gone; the QPointer is then null and the answer is dropped.
    // Request and trouble are copied because the originals may be gone too.
    const Reply reply = [=, this, socket = QPointer(socket)](const Answer& answer) {
        if (socket) send(socket, request, trouble, answer);
    };
    const auto answer = handler_(request);
    answer.later ? answer.later(reply) : reply(answer);
}

void HttpServer::send(QTcpSocket* socket, const Request& request, const Trouble& trouble,
                      Answer answer) {
    // This comes first, since it changes the status, headers and body size that the head reports.
    applyRange(request, answer);
    QByteArray head = "HTTP/1.1 " + QByteArray::number(answer.status) + " " +
                      (answer.status < 400 ? "OK" : "Error") + "\r\nContent-Type: " + answer.type +
                      "\r\nContent-Length: " + QByteArray::number(answer.body.size()) +
                      "\r\nAccept-Ranges: bytes\r\n";
    for (const auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
    head += "\r\n";

    const auto send = [socket, head, body = answer.body, trouble,
                       isHead = request.method == "HEAD"] {
        socket->write(head);
        if (isHead) return;
        // Content-Length still names the full size: with cutAt 100 and a body of 1000, the client
        // gets 100 bytes and then a closed connection.
        socket->write(trouble.cutAt < 0 ? body : body.left(trouble.cutAt));
        if (trouble.cutAt >= 0) socket->disconnectFromHost();
    };
    if (trouble.delay > 0) {
        // With the socket as context, the timer doesn't fire into a deleted socket.
        QTimer::singleShot(trouble.delay, socket, send);
    } else {
        send();
    }
}

} // namespace local
