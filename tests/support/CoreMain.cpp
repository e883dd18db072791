#include <gtest/gtest.h>

#include <QCoreApplication>

int main(int count, char** arguments) {
    testing::InitGoogleTest(&count, arguments);
    QCoreApplication application(count, arguments);
    const int result = RUN_ALL_TESTS();
    // What waits to be deleted is no leak.
    QCoreApplication::sendPostedEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return result;
}
