#include <gtest/gtest.h>

#include <QCoreApplication>

int main(int count, char** arguments) {
    testing::InitGoogleTest(&count, arguments);
    QCoreApplication application(count, arguments);
    const int result = RUN_ALL_TESTS();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // they are no leaks
    return result;
}
