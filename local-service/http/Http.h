#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QMap>
#include <QString>
#include <QTcpServer>
#include <functional>

class QTcpSocket;

namespace local {

struct Request {
    QString method;
    QString path;
    QMap<QString, QString> headers; // names in lower case
    QMap<QString, QString> fields;  // query, form and the text parts of an upload
    QMap<QString, QByteArray> files;
    QByteArray body;

    QString operator[](const QString& field) const { return fields.value(field); }
    bool has(const QString& field) const { return fields.contains(field); }
    QString cookie(const QString& name) const;
};

struct Answer;
using Reply = std::function<void(const Answer&)>;

struct Answer {
    int status = 200;
    QByteArray type = "text/html; charset=utf-8";
    QByteArray body{};
    QList<QPair<QByteArray, QByteArray>> headers{};
    /// In place of all these, for what takes long to make: replies once it is there.
    std::function<void(const Reply&)> later{};
};

inline Answer notFound() { return {404, "text/plain", "not found"}; }

/// What a test wants to go wrong, by path ("" stands for every path).
struct Trouble {
    int delay = 0;       // milliseconds before the answer
    int cutAt = -1;      // the connection closes after so many bytes of the body
    bool refuse = false; // the connection closes without an answer
};

/// A small web server: one handler for everything, ranges for long answers, kept connections.
class HttpServer : public QTcpServer {
public:
    using Handler = std::function<Answer(const Request&)>;

    explicit HttpServer(Handler handler) : handler_(std::move(handler)) {}

    void setTrouble(const QString& path, const Trouble& trouble) { troubles_[path] = trouble; }
    void clearTroubles() { troubles_.clear(); }

protected:
    void incomingConnection(qintptr handle) override;

private:
    void read(QTcpSocket* socket, QByteArray& pending);
    void answer(QTcpSocket* socket, const Request& request);
    void send(QTcpSocket* socket, const Request& request, const Trouble& trouble, Answer answer);

    Handler handler_;
    QHash<QString, Trouble> troubles_;
};

} // namespace local
