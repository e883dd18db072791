#include "platform/net/SingleInstance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QLocalServer>
#include <QLocalSocket>
#include <QThread>

#include "platform/core/Files.h"
#include "platform/core/Text.h"

namespace platform {
namespace {

/// The socket is in the folder that the lock protects. The path names the folder by its number, as
/// a socket's path has room for 107 bytes only.
QString socketPath() {
    static const int folder =
        open(QFile::encodeName(documentsFolder()), O_PATH | O_DIRECTORY | O_CLOEXEC);
    return format("/proc/self/fd/%d/Socket", folder);
}

/// The lock ends with the process, however that ends. Where files can't be locked, nobody has it.
bool takeLock() {
    const int file =
        open(QFile::encodeName(documentsFolder() + "/Lock"), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return true;
    close(file);
    return false;
}

} // namespace

Start startAlone(const QString& url) {
    // The process that has the lock may be starting, or ending.
    for (const QDeadlineTimer patience(20000); !patience.hasExpired(); QThread::msleep(20)) {
        if (handOver(url)) return Start::HandedOver;
        if (takeLock()) return Start::Alone;
    }
    return Start::Blocked;
}

bool handOver(const QString& url) {
    QLocalSocket running;
    running.connectToServer(socketPath());
    if (!running.waitForConnected(1000)) return false;
    running.write(url.toUtf8());
    return url.isEmpty() || running.waitForBytesWritten(1000);
}

void receiveUrls(std::function<void(const QString&)> receive) {
    auto* server = new QLocalServer(QCoreApplication::instance());
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(socketPath()); // left by a process that ended suddenly
    server->listen(socketPath());
    QObject::connect(server, &QLocalServer::newConnection, [server, receive = std::move(receive)] {
        auto* socket = server->nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::disconnected, [socket, receive] {
            socket->deleteLater();
            receive(QString::fromUtf8(socket->readAll()));
        });
    });
}

} // namespace platform
