/*
 * Checks that the request to keep the screen on is withdrawn even if its object is gone before the
 * desktop has answered. A private D-Bus daemon stands in for the session bus, and ScreenSaver
 * notes the calls and grants a fixed number.
 */
#include "platform/core/ScreenAwake.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QScopeGuard>

#include "support/WaitFor.h"

namespace {

struct ScreenSaver : QDBusVirtualObject {
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        // Runs in the thread that this object lives in, so the lists are not changed under the
        // test while it reads them.
        QMetaObject::invokeMethod(this, [this, message] {
            asked << message.member() + " " + message.signature();
            lastArguments = message.arguments();
        });
        return bus.send(message.createReply(42u));
    }
    QStringList asked;
    QVariantList lastArguments;
};

TEST(ScreenAwake, GivesBackWhatTheDesktopGrantedAlsoWhenItEndsBeforeTheAnswer) {
    QProcess daemon;
    daemon.start("dbus-daemon", {"--session", "--print-address"});
    ASSERT_TRUE(daemon.waitForReadyRead());
    const auto end = qScopeGuard([&] {
        daemon.terminate();
        daemon.waitForFinished();
    });
    const auto address = daemon.readLine().trimmed();
    // Has to be set before the session bus is first used, or the calls would go to the real
    // desktop.
    qputenv("DBUS_SESSION_BUS_ADDRESS", address);
    auto bus = QDBusConnection::connectToBus(address, "desktop");
    ScreenSaver saver;
    ASSERT_TRUE(bus.registerVirtualObject("/org/freedesktop/ScreenSaver", &saver));
    ASSERT_TRUE(bus.registerService("org.freedesktop.ScreenSaver"));

    { const platform::ScreenAwake awake; }
    waitFor([&] { return saver.asked.size() == 2; });
    EXPECT_EQ(saver.asked, (QStringList{"Inhibit ss", "UnInhibit u"}));
    // The number handed back must be the one granted in the reply.
    EXPECT_EQ(saver.lastArguments, QVariantList{42u});
}

} // namespace
