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

/// Only an answer shows that the other process takes the address: one that is ending or stopped
/// still gets connections.
bool handOver(const QString& url, const QDeadlineTimer& patience) {
    QLocalSocket running;
    running.connectToServer(socketPath());
    if (!running.waitForConnected(1000)) return false;
    running.write(url.toUtf8() + '\n');
    return running.waitForReadyRead(int(patience.remainingTime()));
}

} // namespace

Start startAlone(const QString& url) {
    // The process that has the lock may be starting, or ending.
    for (const QDeadlineTimer patience(20000); !patience.hasExpired(); QThread::msleep(20)) {
        if (handOver(url, patience)) return Start::HandedOver;
        if (takeLock()) return Start::Alone;
    }
    return Start::Blocked;
}

void receiveUrls(std::function<void(const QString&)> receive) {
    auto* application = QCoreApplication::instance();
    auto* server = new QLocalServer(application);
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(socketPath()); // left by a process that ended suddenly
    server->listen(socketPath());
    QObject::connect(server, &QLocalServer::newConnection, [server, receive = std::move(receive)] {
        auto* socket = server->nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QLocalSocket::readyRead, [socket, receive] {
            if (!socket->canReadLine()) return;
            const auto url = QString::fromUtf8(socket->readLine()).trimmed();
            socket->write("1");
            socket->flush();
            receive(url);
        });
    });
    // Whoever starts from then on waits for the end of this process, and runs itself.
    QObject::connect(application, &QCoreApplication::aboutToQuit, [server] { delete server; });
}

} // namespace platform
