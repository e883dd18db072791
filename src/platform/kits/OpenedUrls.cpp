#include "platform/kits/OpenedUrls.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>

#include "platform/core/Files.h"

namespace platform {
namespace {

QString socketPath() {
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/" +
           QCoreApplication::applicationName();
}

/// The system gives it back however the process ends. Where files can't be locked, nobody has it.
bool takeLock() {
    const int file =
        open(QFile::encodeName(documentsFolder() + "/Lock"), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return true;
    close(file);
    return false;
}

} // namespace

Start startAlone(const QString& url) {
    // The other one may be starting, or ending.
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

void registerSchemes(const QStringList& schemes) {
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const auto name = QCoreApplication::applicationName() + ".desktop";
    auto program = QCoreApplication::applicationFilePath();
    if (program.contains(' ')) program = '"' + program + '"'; // xdg-open takes no others
    QStringList types;
    for (const auto& scheme : schemes) types << "x-scheme-handler/" + scheme;
    const auto entry = QString(
                           "[Desktop Entry]\n"
                           "Type=Application\n"
                           "Name=%1\n"
                           "Exec=%2 %u\n"
                           "MimeType=%3;\n"
                           "NoDisplay=true\n")
                           .arg(QCoreApplication::applicationName(), program, types.join(';'))
                           .toUtf8();
    QFile file(folder + "/" + name);
    if (file.open(QIODevice::ReadOnly) && file.readAll() == entry) return;
    QDir().mkpath(folder);
    if (replaceFile(file.fileName(), entry))
        QProcess::startDetached("xdg-mime", QStringList{"default", name} + types);
}

} // namespace platform
