#pragma once

// A program of Qt Quick as a process of its own, up to its first frame.

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

#include "platform/core/Files.h"
#include "support/WaitFor.h"

namespace started {

/// The folders of the programs that are started from now on.
inline void useHome(const QString& folder) {
    for (const QByteArray kind : {"DATA", "CACHE", "CONFIG"})
        qputenv("XDG_" + kind + "_HOME", folder.toUtf8() + "/" + kind);
}

inline void useService(const QString& address, const QString& settingsFile) {
    QJsonObject settings{{"loghits", address}};
    for (const auto name : {"apiUrl", "backupListUrl", "partners"})
        settings[name] = "http://" + address;
    platform::replaceFile(settingsFile, QJsonDocument(settings).toJson());
    qputenv("CORVINA_SETTINGS", settingsFile.toUtf8());
}

/// A program that has shown its first frame, which Qt Quick's own log tells.
class Running {
public:
    explicit Running(const char* program, const char* renderer = nullptr) {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_LOGGING_RULES", "qt.scenegraph.time.renderloop=true");
        environment.insert("QT_FORCE_STDERR_LOGGING", "1");
        if (renderer) environment.insert("QT_QUICK_BACKEND", renderer);
        process_.setProcessEnvironment(environment);

        QElapsedTimer time;
        time.start();
        process_.start(program, {});
        QByteArray log;
        waitFor([&] {
            log += process_.readAllStandardError().toLower();
            return log.contains("frame rendered");
        });
        milliseconds = double(time.nsecsElapsed()) / 1e6;
    }
    ~Running() {
        process_.kill();
        process_.waitForFinished();
    }

    /// One of its files in /proc.
    QByteArray read(const QString& name) const {
        QFile file(QString("/proc/%1/%2").arg(process_.processId()).arg(name));
        if (!file.open(QIODevice::ReadOnly)) qFatal("the program has ended");
        return file.readAll();
    }

    double milliseconds = 0;

private:
    QProcess process_;
};

} // namespace started
