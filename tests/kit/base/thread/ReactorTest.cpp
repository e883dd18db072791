/*
 * Drives the reactor on the test's own thread, without any loop: a handler is registered, bytes
 * are written to the far end of its socket pair, and each HandleEvents(0s) makes one pass that
 * does not wait. The handlers write down every call as text, so one string shows which events
 * came, in which order and how often.
 */
#include "kit/base/thread/CACEReactor.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <functional>

#include "kit/base/core/ResultCodes.h"
#include "support/kit/KitTest.h"

namespace {

/// One end of a local connection and what its handler was told.
struct Handler : IEventHandler {
    // The sockets don't block, so a call of OnInput without data leaves a '?' in the record
    // instead of hanging the test.
    Handler() { EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends.data()), 0); }
    ~Handler() override {
        for (const int end : ends) close(end);
    }
    int GetHandle() const override { return ends[0]; }
    int OnInput(int) override {
        char byte;
        calls += read(ends[0], &byte, 1) == 1 ? byte : '?'; // called for nothing
        return onInput();
    }
    int OnOutput(int) override {
        calls += 'w';
        return 0;
    }
    int OnClose(int, uint32_t mask) override {
        // The mask is added in decimal, as in "closed12".
        calls += "closed" + std::to_string(mask);
        return 0;
    }
    void receive(char byte) const { EXPECT_EQ(write(ends[1], &byte, 1), 1); }

    std::array<int, 2> ends;
    std::string calls;
    // The reactor keeps a handler that returns -2; it is -1 that counts as failure.
    std::function<int()> onInput = [] { return -2; };
};

class ReactorTest : public testing::Test {
protected:
    ReactorTest() { EXPECT_EQ(reactor.Open(), RESULT_OK); }
    CACEReactor reactor;
};

TEST_F(ReactorTest, WatchesForWhatWasRegisteredLast) {
    Handler handler;
    EXPECT_EQ(reactor.RegisterHandler(&handler, READ_MASK), RESULT_OK);
    handler.receive('a');
    reactor.HandleEvents(0s);
    // The code says that the handler was known, yet the new mask replaces the old one. In the next
    // pass 'b' is waiting, but only 'w' is noted; 'b' is read once reading is watched again, which
    // makes "awb".
    EXPECT_EQ(reactor.RegisterHandler(&handler, WRITE_MASK), RESULT_ALREADY_EXISTS);
    handler.receive('b');
    reactor.HandleEvents(0s);
    EXPECT_EQ(reactor.RegisterHandler(&handler, READ_MASK | WRITE_MASK), RESULT_ALREADY_EXISTS);
    EXPECT_EQ(reactor.RemoveHandler(&handler, WRITE_MASK), RESULT_OK);
    reactor.HandleEvents(0s);
    EXPECT_EQ(handler.calls, "awb");

    EXPECT_EQ(reactor.RemoveHandler(&handler, READ_MASK), RESULT_OK);
    // With its last event removed the handler itself is gone, so there is nothing left to remove.
    EXPECT_EQ(reactor.RemoveHandler(&handler, READ_MASK), RESULT_NOT_FOUND);
    handler.receive('c');
    reactor.HandleEvents(0s);
    EXPECT_EQ(handler.calls, "awb");
}

TEST_F(ReactorTest, TellsAFailedHandlerOnce) {
    Handler handler;
    // The socket is writable as well, but after the failed input no 'w' may follow, and the second
    // pass must find nobody to call.
    reactor.RegisterHandler(&handler, READ_MASK | WRITE_MASK);
    handler.onInput = [] { return -1; };
    handler.receive('a');
    reactor.HandleEvents(0s);
    reactor.HandleEvents(0s);
    EXPECT_EQ(handler.calls, "aclosed12");
}

// Both handlers are ready in the same pass, and whichever is called first deletes the other. The
// test holds for either order.
TEST_F(ReactorTest, HandlersMayGoAndTheirSocketNumbersComeBackDuringACall) {
    auto first = std::make_unique<Handler>(), second = std::make_unique<Handler>();
    std::unique_ptr<Handler> later;
    const auto replaceOther = [&](std::unique_ptr<Handler>& other) {
        return [&] {
            // The reactor was given a plain pointer, so the handler has to be removed before it is
            // deleted.
            reactor.RemoveHandler(other.get(), ALL_EVENTS_MASK);
            other.reset();
            // The system hands out the lowest free numbers, so the new sockets get those just
            // closed. The event still pending for the old socket must not reach the new handler,
            // where it would leave a '?'.
            later = std::make_unique<Handler>();
            reactor.RegisterHandler(later.get(), READ_MASK);
            return 0;
        };
    };
    first->onInput = replaceOther(second);
    second->onInput = replaceOther(first);
    for (const auto* handler : {first.get(), second.get()}) handler->receive('a');
    for (auto* handler : {first.get(), second.get()}) reactor.RegisterHandler(handler, READ_MASK);
    later = nullptr;
    reactor.HandleEvents(0s);
    ASSERT_TRUE(later);
    EXPECT_EQ(later->calls, "");
    later->receive('b');
    reactor.HandleEvents(0s);
    EXPECT_EQ(later->calls, "b");
}

TEST_F(ReactorTest, TakesSocketsWithHighNumbers) {
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    if (limit.rlim_max < 1100) GTEST_SKIP() << "this machine has no such sockets";
    // Only the soft limit is raised, and never lowered. It has to lie above 1050, or the
    // duplication below would fail.
    limit.rlim_cur = std::max<rlim_t>(limit.rlim_cur, 1100);
    setrlimit(RLIMIT_NOFILE, &limit);

    Handler handler;
    // Takes the first free number from 1050 on, which is beyond the 1024 that select can watch.
    const int high = fcntl(handler.ends[0], F_DUPFD, 1050);
    close(std::exchange(handler.ends[0], high));
    EXPECT_EQ(reactor.RegisterHandler(&handler, READ_MASK), RESULT_OK);
    handler.receive('a');
    reactor.HandleEvents(0s);
    EXPECT_EQ(handler.calls, "a");

    // The handler gives up the socket, which is closed by hand below; its destructor then closes
    // -1, which does nothing.
    handler.ends[0] = -1;
    EXPECT_EQ(reactor.RegisterHandler(&handler, READ_MASK), RESULT_INVALID_ARGUMENT);
    close(high);
}

} // namespace
