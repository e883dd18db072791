/*
 * Reads and writes secrets in the desktop's secret service through QtKeychain without holding up
 * the caller. A request moves to one resident thread, which asks over D-Bus whether the default
 * collection is unlocked and only then starts a job. When the job finishes, later() carries the
 * answer to the main loop, where the callback runs.
 */
#include "platform/core/Keyring.h"

#include <qt6keychain/keychain.h>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <QThread>

#include "platform/core/Clock.h"

namespace platform {
namespace {

bool isServiceOpen() {
    auto question = QDBusMessage::createMethodCall("org.freedesktop.secrets",
                                                   "/org/freedesktop/secrets/aliases/default",
                                                   "org.freedesktop.DBus.Properties", "Get");
    question << "org.freedesktop.Secret.Collection"
             << "Locked";
    // Keeps the bus from launching the service just to answer. If it is absent, or silent for 1000
    // ms, the reply is invalid, which counts as not open.
    question.setAutoStartService(false);
    const QDBusReply<QVariant> isLocked =
        QDBusConnection::sessionBus().call(question, QDBus::Block, 1000);
    return isLocked.isValid() && !isLocked.value().toBool();
}

/// QtKeychain's jobs load libraries and wait for the bus as they start, so they have a thread of
/// their own, which ends with the application.
void onOwnThread(std::function<void()> work) {
    struct Thread : QThread {
        using QThread::QThread;
        // Runs as the application object deletes its children. A QThread must not be destroyed
        // while it runs, so this waits for the step in progress.
        ~Thread() override {
            quit();
            wait();
        }
    };
    // Gives invokeMethod() a target on the thread, so that work from other threads is queued there
    // and started in order.
    static QObject* const resident = [] {
        auto* thread = new Thread(QCoreApplication::instance());
        auto* object = new QObject;
        object->moveToThread(thread);
        thread->start();
        return object;
    }();
    QMetaObject::invokeMethod(resident, std::move(work));
}

template <class Job>
Job* makeJob(const QString& key) {
    auto* job = new Job(QCoreApplication::applicationName()); // deletes itself
    job->setKey(key);
    return job;
}

class DesktopKeyring : public Keyring {
    void read(const QString& key, Read done) override {
        onOwnThread([key, done = std::move(done)] {
            if (!isServiceOpen()) return later([done] { done(Answer::Away, {}); });
            auto* job = makeJob<QKeychain::ReadPasswordJob>(key);
            QObject::connect(job, &QKeychain::Job::finished, [job, done] {
                // Only a definite EntryNotFound becomes NotFound. Other errors are Away, so that a
                // failure isn't taken for a missing secret.
                const auto answer = job->error() == QKeychain::NoError         ? Answer::Found
                                    : job->error() == QKeychain::EntryNotFound ? Answer::NotFound
                                                                               : Answer::Away;
                // The value is taken out now, as the job may be gone when the main loop gets here.
                later([done, answer, value = job->binaryData()] { done(answer, value); });
            });
            job->start();
        });
    }

    void write(const QString& key, const QByteArray& value,
               std::function<void(bool)> done) override {
        onOwnThread([key, value, done = std::move(done)] {
            if (!isServiceOpen()) return later([done] { done(false); });
            auto* job = makeJob<QKeychain::WritePasswordJob>(key);
            job->setBinaryData(value);
            QObject::connect(job, &QKeychain::Job::finished, [job, done] {
                later([done, written = job->error() == QKeychain::NoError] { done(written); });
            });
            job->start();
        });
    }
};

} // namespace

Keyring& Keyring::desktop() {
    static DesktopKeyring keyring;
    return keyring;
}

} // namespace platform
