/*
 * Checks that a second start hands its address to the one already running and doesn't end before
 * that one takes it. One process plays both parts: the second start runs in a thread, the first in
 * the test's own.
 */
#include "platform/net/SingleInstance.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <future>

#include "platform/core/Files.h"
#include "support/WaitFor.h"

using namespace platform;

namespace {

TEST(SingleInstance, TheSecondWaitsUntilTheFirstTakesItsAddress) {
    const QTemporaryDir home;
    setHomeFolder(home.path() + "/" + QString(120, 'x')); // longer than a socket's path may be
    ASSERT_EQ(startAlone({}), Start::Alone);
    auto second = std::async(std::launch::async, startAlone, "velmar://?act=cart");
    const auto isWaiting = [&] {
        return second.wait_for(std::chrono::milliseconds(50)) == std::future_status::timeout;
    };
    EXPECT_TRUE(isWaiting());

    QString received;
    receiveUrls([&](const QString& url) { received = url; });
    EXPECT_TRUE(isWaiting()) << "a process that doesn't turn its events may be ending";
    // Waiting turns the events, which lets the address arrive and the second start end.
    waitFor([&] { return !received.isEmpty(); });
    EXPECT_EQ(received, "velmar://?act=cart");
    EXPECT_EQ(second.get(), Start::HandedOver);
}

} // namespace
