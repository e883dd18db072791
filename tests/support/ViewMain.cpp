#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QTemporaryDir>
#include <optional>

#include "platform/core/Files.h"

/// For tests with a window: no screen, no graphics card, and a home folder of their own.
int main(int count, char** arguments) {
    testing::InitGoogleTest(&count, arguments);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    qunsetenv("QT_SCALE_FACTOR");
    std::optional<QTemporaryDir> home;
    // What dies in a test is a new process, and leaves its files to the first.
    if (!qEnvironmentVariableIsSet("TEST_HOME"))
        qputenv("TEST_HOME", home.emplace().path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", qgetenv("TEST_HOME"));
    platform::setHomeFolder(qEnvironmentVariable("TEST_HOME"));
    QGuiApplication application(count, arguments);
    const int result = RUN_ALL_TESTS();
    // What waits to be deleted is no leak, nor what that lets go of in its turn.
    for (int turn = 0; turn < 5; ++turn) QCoreApplication::sendPostedEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return result;
}
