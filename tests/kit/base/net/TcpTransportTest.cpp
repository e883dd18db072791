/*
 * Tests the TCP transport without a change of threads: the user lives on the network thread, and
 * the transport calls it there directly. The constructor makes one connection, with user_ at the
 * near end and peer_ at the far end. Tests reach the transport through onNetwork(), work peer_
 * from their own thread, and wait with soon() for what the user should hear. Since user_ is
 * changed on the network thread, it is read there too.
 */
#include <linux/filter.h>

#include "kit/base/net/CConnectorWrapper.h"
#include "kit/base/net/CTcpTransport.h"
#include "kit/base/thread/CNetworkThreadManager.h"
#include "support/kit/KitTest.h"
#include "support/kit/Sinks.h"
#include "support/kit/TcpPeer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// A connection whose user lives on the network thread as well.
class TcpTransportTest : public KitTest {
protected:
    TcpTransportTest() {
        onNetwork([this] {
            connector_->Initialize(CONNECTION_TCP);
            connector_->AsyncConnect(&user_, {"127.0.0.1", server_.port()}, {}, "", nullptr);
        });
        // Accepts on the test's own thread, while the network thread is free to finish the
        // connect.
        peer_.emplace(server_.accept());
        EXPECT_TRUE(soon([this] { return user_.transport.get() != nullptr; }));
    }
    // The transport and the connector have to be released on the thread that uses them. Left to
    // the members' own destructors, they would go on the test's thread.
    ~TcpTransportTest() override {
        onNetwork([this] {
            user_.transport.reset();
            connector_.reset();
        });
    }

    /// The condition is looked at on the network thread.
    static testing::AssertionResult soon(const std::function<bool()>& condition) {
        return beatUntil([&] {
            bool result = false;
            onNetwork([&] { result = condition(); });
            return result;
        });
    }
    // Takes the package by reference, so that after RESULT_NO_ROOM the caller still holds the part
    // that was not sent.
    int send(CDataPackage& package) { return user_.transport->SendData(package); }
    int set(uint32_t option, int32_t value) { return user_.transport->SetOption(option, &value); }
    int get(uint32_t option) {
        // The -2 is still there if GetOption answers RESULT_OK without writing a value.
        int32_t value = -2;
        EXPECT_EQ(user_.transport->GetOption(option, &value), RESULT_OK);
        return value;
    }

    TcpServer server_;
    std::optional<TcpPeer> peer_;
    ConnectSink user_;
    CSmartPointerT<CConnectorWrapper> connector_ = new CConnectorWrapper;
};

TEST_F(TcpTransportTest, FullTransportTakesAPartAndTellsWhenToGoOn) {
    const std::string bytes(1'000'000, 'x');
    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
    onNetwork([&] {
        // RESULT_NO_ROOM does not mean that nothing was taken: the package has shrunk to what is
        // left. If 300,000 bytes were taken, it would hold 700,000, and sending the same package
        // again would go on from there.
        EXPECT_EQ(send(package), RESULT_NO_ROOM);
        const uint32_t left = package.GetPackageLength();
        EXPECT_GT(left, 0u);
        EXPECT_LT(left, bytes.size());
        EXPECT_EQ(send(package), RESULT_NO_ROOM);
        // A full transport must leave the package as it is; otherwise bytes would be lost.
        EXPECT_EQ(package.GetPackageLength(), left);
    });
    // Being full in one direction must not stop the other.
    peer_->send("heard meanwhile");
    EXPECT_TRUE(soon([&] { return user_.sink.received == "heard meanwhile"; }));

    uint32_t sent = 0;
    onNetwork([&] { sent = bytes.size() - package.GetPackageLength(); });
    // Reading exactly what was taken makes room again, and that is told by a single OnSend.
    EXPECT_EQ(peer_->receive(sent).size(), sent);
    EXPECT_TRUE(soon([&] { return user_.sink.sends == 1; }));
}

TEST_F(TcpTransportTest, ReadsNothingBeforeItIsOpened) {
    // The transport is built by hand here, because one that comes from the connector already has
    // its sink.
    CIPCSap socket;
    EXPECT_EQ(socket.Open(AF_INET, SOCK_STREAM, 0), RESULT_OK);
    const sockaddr_in address = loopback(server_.port());
    ASSERT_EQ(
        connect(socket.GetHandle(), reinterpret_cast<const sockaddr*>(&address), sizeof address),
        0);
    // Set only after the connect, which would otherwise return at once with EINPROGRESS.
    socket.EnableNonBlocking();
    // A small send buffer makes sure that the package of 1,000,000 bytes below does not fit.
    socket.SetOption(SOL_SOCKET, SO_SNDBUF, 4096);
    peer_.emplace(server_.accept());
    peer_->send("early");
    onNetwork([&] {
        user_.transport = new CTcpTransport(networkThread(), std::move(socket));
        CDataPackage package = CDataPackage::Copy(std::string(1'000'000, 'x'));
        EXPECT_EQ(send(package), RESULT_NO_ROOM); // so the reactor watches it
    });
    // Time for a wrong read: without a sink, "early" would be lost if the transport took it now.
    std::this_thread::sleep_for(20ms);
    onNetwork([&] { EXPECT_EQ(user_.transport->Open(&user_.sink), RESULT_OK); });
    EXPECT_TRUE(soon([&] { return user_.sink.received == "early"; }));
}

TEST_F(TcpTransportTest, WhatStaysBelowTheLowWaterMarkComesAllTheSame) {
    // The six bytes of "little" stay far below the mark of 1000, so the system alone would not
    // report them as readable.
    onNetwork([&] { set(TP_OPT_TRANSPORT_RCVLOWAT, 1000); });
    peer_->send("little");
    EXPECT_TRUE(soon([&] { return user_.sink.received == "little"; }));
}

TEST_F(TcpTransportTest, PauseKeepsTheDataAndTheEndBack) {
    onNetwork([&] {
        set(TP_OPT_TRANSPORT_PAUSE, 1);
        set(TP_OPT_TRANSPORT_TELL_END, 1);
    });
    peer_->send("last words");
    peer_->close();
    // Both the data and the end have arrived by now, and neither may get through the pause.
    std::this_thread::sleep_for(50ms);
    onNetwork([&] {
        EXPECT_EQ(user_.sink.received, "");
        EXPECT_THAT(user_.sink.ends, IsEmpty());
        set(TP_OPT_TRANSPORT_PAUSE, 0);
    });
    EXPECT_TRUE(soon([&] { return !user_.sink.ends.empty(); }));
    // Only the end was waited for, so this also proves that the data came before it.
    EXPECT_EQ(user_.sink.received, "last words");
    // With TP_OPT_TRANSPORT_TELL_END set, the orderly end has a code of its own and not that of a
    // failed socket.
    EXPECT_THAT(user_.sink.ends, ElementsAre(RESULT_END_OF_DATA));
}

TEST_F(TcpTransportTest, LastReleaseEndsAllCalls) {
    onNetwork([&] { set(TP_OPT_TRANSPORT_PAUSE, 1); }); // only a send notices the end
    peer_->reset();
    onNetwork([&] {
        // The first sends may still succeed, so it goes on until one meets the reset. The release
        // follows in the same task, and no report can run in between.
        for (int result = RESULT_OK; result == RESULT_OK;) {
            CDataPackage package = CDataPackage::Copy("x");
            result = send(package);
        }
        user_.transport.reset(); // just before it would tell
    });
    std::this_thread::sleep_for(10ms);
    onNetwork([&] { EXPECT_THAT(user_.sink.ends, IsEmpty()); });
}

TEST_F(TcpTransportTest, ASilentConnectionIsNotTrustedForLong) {
    // A filter that returns 0 drops each packet whole. The peer's socket stays open, but it never
    // acknowledges what it is sent.
    sock_filter nothing{BPF_RET | BPF_K, 0, 0, 0};
    const sock_fprog deaf{1, &nothing};
    if (setsockopt(peer_->handle(), SOL_SOCKET, SO_ATTACH_FILTER, &deaf, sizeof deaf))
        GTEST_SKIP() << "no filter for a socket here: " << strerror(errno);
    int limit = 0;
    socklen_t length = sizeof limit;
    onNetwork([&] {
        // Reads the limit that the transport has set, 30,000 ms, and then lowers it to 300 ms so
        // that the test need not wait for it.
        const int handle = get(TP_OPT_TRANSPORT_HANDLE);
        EXPECT_EQ(getsockopt(handle, IPPROTO_TCP, TCP_USER_TIMEOUT, &limit, &length), 0);
        const int soon = 300;
        EXPECT_EQ(setsockopt(handle, IPPROTO_TCP, TCP_USER_TIMEOUT, &soon, sizeof soon), 0);
        // The limit counts only while sent data is unacknowledged, so something has to be on its
        // way.
        CDataPackage package = CDataPackage::Copy("x");
        EXPECT_EQ(send(package), RESULT_OK);
    });
    EXPECT_EQ(limit, 30'000);
    // Comes from the system's own timer, which advance() could not move.
    EXPECT_TRUE(soon([&] { return !user_.sink.ends.empty(); }));
}

TEST_F(TcpTransportTest, SocketCanBeTakenOver) {
    int handle = -1;
    onNetwork([&] {
        EXPECT_EQ(set(TP_OPT_TRANSPORT_HANDLE, 5), RESULT_INVALID_ARGUMENT);
        handle = get(TP_OPT_TRANSPORT_HANDLE);
        // Only -1 is accepted: it makes the transport give up its socket, so that the release
        // below does not close it. The handle must be read before.
        EXPECT_EQ(set(TP_OPT_TRANSPORT_HANDLE, -1), RESULT_OK);
        user_.transport.reset();
    });
    // From here on TcpPeer holds the socket.
    TcpPeer taken(handle);
    taken.send("still there");
    EXPECT_EQ(peer_->receive(11), "still there");
}

TEST_F(TcpTransportTest, AnswersItsOptions) {
    onNetwork([&] {
        EXPECT_EQ(get(TP_OPT_TRANSPORT_TYPE), 1);
        EXPECT_EQ(get(1016), 0);
        EXPECT_EQ(set(1021, 0), RESULT_NOT_SUPPORTED);
        EXPECT_EQ(set(4711, 0), RESULT_INVALID_ARGUMENT);
        EXPECT_EQ(user_.transport->SetOption(TP_OPT_TRANSPORT_RCVBUF, nullptr),
                  RESULT_INVALID_ARGUMENT);
        // Checks that the values are accepted, not what they do.
        for (const uint32_t option :
             {TP_OPT_TRANSPORT_KEEPALIVE, TP_OPT_TRANSPORT_TOS, TP_OPT_TRANSPORT_TCP_NODELAY,
              TP_OPT_TRANSPORT_RCVLOWAT, TP_OPT_TRANSPORT_SNDBUF})
            EXPECT_EQ(set(option, 1), RESULT_OK) << option;

        CNetAddress address("host", 1);
        user_.transport->GetOption(TP_OPT_TRANSPORT_PEER_ADDR, &address);
        EXPECT_EQ(address.host, "host"); // only the address part is filled
        EXPECT_EQ(address.GetPort(), server_.port());
        EXPECT_EQ(CNetAddress::IpToString(address.address.sin_addr.s_addr), "127.0.0.1");

        // This option is read into a single byte, so get() with its four does not serve here.
        uint8_t alive = 0;
        user_.transport->GetOption(TP_OPT_TRANSPORT_SOCK_ALIVE, &alive);
        EXPECT_EQ(alive, 1);
    });
}

TEST_F(TcpTransportTest, CountsAsLoadOfItsThreadUntilItIsClosed) {
    const auto load = [] {
        int count = -1;
        EXPECT_EQ(networkThread()->GetThreadLoad(count), RESULT_OK);
        return count;
    };
    onNetwork([&] {
        CBindThreadArg binding{mainThread(), 0, ""};
        // The transport can be bound only to the thread on which it runs.
        EXPECT_EQ(user_.transport->SetOption(TP_OPT_BIND_THREAD, &binding), RESULT_NOT_FOUND);
        binding.thread = networkThread();
        // Binding it twice must count once, or the load would not fall back to 0 after one
        // Disconnect.
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(user_.transport->SetOption(TP_OPT_BIND_THREAD, &binding), RESULT_OK);
        EXPECT_EQ(load(), 1);
        user_.transport->Disconnect(0);
        EXPECT_EQ(load(), 0);
    });
    int count = -1;
    EXPECT_EQ(mainThread()->GetThreadLoad(count), RESULT_NOT_SUPPORTED);
}

TEST_F(TcpTransportTest, MulticastIdsAreCounted) {
    auto& loads = CNetworkThreadManager::Instance();
    const CThreadId thread = networkThread()->GetId();
    // This kind of load is kept by id, so an empty one is refused.
    EXPECT_EQ(loads.IncreaseThreadLoad(thread, 2, ""), RESULT_FAILURE);
    EXPECT_EQ(loads.IncreaseThreadLoad(thread, 2, "id"), RESULT_OK);
    EXPECT_EQ(loads.IncreaseThreadLoad(thread, 2, "id"), RESULT_OK);
    EXPECT_EQ(loads.DecreaseThreadLoad(thread, 2, "id"), RESULT_OK);
    EXPECT_EQ(loads.DecreaseThreadLoad(thread, 2, "id"), RESULT_OK);
    // Two increases are used up by two decreases; the third finds no entry.
    EXPECT_EQ(loads.DecreaseThreadLoad(thread, 2, "id"), RESULT_NOT_FOUND);
}

} // namespace
