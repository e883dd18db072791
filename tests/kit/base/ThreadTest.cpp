/*
 * Checks that Send() on the network and main threads hands back what the function returned.
 */
#include "kit/base/CTimerWrapper.h"
#include "kit/base/KitTest.h"

namespace {

using ThreadTest = KitTest;

TEST_F(ThreadTest, SentMessageAnswersItsResult) {
    EXPECT_EQ(networkThread()->GetMsgQueue()->Send([] { return 42; }), 42);
    EXPECT_EQ(mainThread()->GetMsgQueue()->Send([] { return 43; }), 43);
}

} // namespace
