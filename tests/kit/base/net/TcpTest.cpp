/*
 * Exercises TCP connections and name lookups from the side of a user on the main thread, with
 * servers on the same machine. A test calls AsyncConnect, beats the main thread so that the
 * results reach its ConnectSink, and works the other end through a TcpPeer. CDnsManager::setLookUp
 * puts a function of the test in place of the real lookup, and advance() moves the clock, so that
 * long timeouts cost no waiting. An empty onNetwork() call lets the network thread work off what
 * was posted to it before.
 */
#include <netdb.h>
#include <sys/resource.h>

#include <semaphore>

#include "kit/base/net/CConnectorWrapper.h"
#include "kit/base/net/CDnsManager.h"
#include "kit/base/net/CThreadProxyConnector.h"
#include "kit/base/thread/CEventWrapper.h"
#include "support/kit/KitTest.h"
#include "support/kit/Sinks.h"
#include "support/kit/TcpPeer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A colon marks the text as IPv6, so the port cannot be part of it and comes as an argument of its
// own.
sockaddr_storage addressOf(const std::string& text, uint16_t port = 0) {
    sockaddr_storage address{};
    if (text.find(':') != std::string::npos) {
        auto& v6 = reinterpret_cast<sockaddr_in6&>(address);
        v6.sin6_family = AF_INET6;
        v6.sin6_port = htons(port);
        inet_pton(AF_INET6, text.c_str(), &v6.sin6_addr);
    } else {
        auto& v4 = reinterpret_cast<sockaddr_in&>(address);
        v4.sin_family = AF_INET;
        v4.sin_port = htons(port);
        inet_pton(AF_INET, text.c_str(), &v4.sin_addr);
    }
    return address;
}

// With a backlog of 0 the address becomes a silent one: its queue is filled at once, and later
// connects get no answer.
TcpPeer listenAt(const std::string& text, uint16_t port, int backlog) {
    const sockaddr_storage address = addressOf(text, port);
    TcpPeer listener(socket(address.ss_family, SOCK_STREAM, 0));
    const auto* plain = reinterpret_cast<const sockaddr*>(&address);
    // The length has to fit the family, as sockaddr_storage is larger than either address.
    const socklen_t length =
        address.ss_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
    EXPECT_EQ(bind(listener.handle(), plain, length), 0) << text;
    EXPECT_EQ(listen(listener.handle(), backlog), 0);
    if (backlog > 0) return listener;
    // The queue has room for one, whom nobody accepts.
    static std::vector<TcpPeer> waiting;
    // The static vector keeps these sockets open after the return; a closed one would no longer
    // stand in for a waiting client.
    waiting.emplace_back(socket(address.ss_family, SOCK_STREAM, 0));
    EXPECT_EQ(::connect(waiting.back().handle(), plain, length), 0);
    return listener;
}

/// The main thread connects to servers on this machine.
class TcpTest : public KitTest {
protected:
    // Takes back the lookup function of a test, so that it does not reach into the next one.
    ~TcpTest() override { CDnsManager::setLookUp(nullptr); }

    static CSmartPointerT<IConnector> makeConnector() {
        const auto inner = makeCounted<CConnectorWrapper>();
        EXPECT_EQ(inner->Initialize(CONNECTION_TCP), RESULT_OK);
        return makeCounted<CThreadProxyConnector>(CONNECTION_TCP, false, inner);
    }
    void connect(const CNetAddress& remote, CTimeValueWrapper timeout = {}) {
        EXPECT_EQ(connector_->AsyncConnect(&user_, remote, timeout, "", nullptr), RESULT_OK);
    }
    // Clearing user_ also lets go of an earlier transport. The server can accept before the main
    // thread beats, because the network thread makes the connection; only the news of it needs the
    // beats.
    TcpPeer connected() {
        user_ = {};
        connect({"127.0.0.1", server_.port()});
        TcpPeer peer = server_.accept();
        EXPECT_TRUE(beatUntil([&] { return user_.transport; }));
        EXPECT_THAT(user_.results, ElementsAre(RESULT_OK));
        return peer;
    }
    // The package is gone after the call, so a part that was not taken cannot be sent again from
    // here.
    int send(const std::string& text) {
        CDataPackage package = CDataPackage::Copy(text);
        return user_.transport->SendData(package);
    }
    /// Sends until the connection takes no more, and answers how much that was.
    static size_t flood(TcpPeer& peer) {
        const std::string part(65536, 'x');
        size_t sent = 0;
        // The last, shorter part is counted too, since sent grows after each call. If nothing
        // holds the sender up, the limit ends the loop after 184 parts, 12,058,624 bytes.
        for (size_t taken = part.size(); taken == part.size() && sent < floodLimit; sent += taken)
            taken = peer.sendUntilFull(part);
        return sent;
    }

    static constexpr size_t floodLimit = 12'000'000; // more than the kits and the system hold
    TcpServer server_;
    ConnectSink user_;
    CSmartPointerT<IConnector> connector_ = makeConnector();
};

TEST_F(TcpTest, CarriesDataBothWaysAndTellsTheEndOnce) {
    using End = void (*)(TcpPeer&);
    // An orderly close, a reset and a mere end of sending must look the same to the user.
    for (const End end : std::initializer_list<End>{
             [](TcpPeer& peer) { peer.close(); }, [](TcpPeer& peer) { peer.reset(); },
             [](TcpPeer& peer) { shutdown(peer.handle(), SHUT_WR); }}) {
        TcpPeer peer = connected();
        EXPECT_EQ(send("hello "), RESULT_OK);
        EXPECT_EQ(send("world"), RESULT_OK);
        // TCP keeps no message borders, so the two sends are read as one run of 6 + 5 = 11 bytes.
        EXPECT_EQ(peer.receive(11), "hello world");

        peer.send("answer");
        EXPECT_TRUE(beatUntil([&] { return user_.sink.received == "answer"; }));

        end(peer);
        EXPECT_TRUE(beatUntil([&] { return !user_.sink.ends.empty(); }));
        EXPECT_EQ(send("late"), RESULT_WRONG_STATE);
        // Gives a second report of the same end the time to show up.
        beatFor(20ms);
        EXPECT_THAT(user_.sink.ends, ElementsAre(RESULT_SOCKET_FAILED));
    }
}

TEST_F(TcpTest, FailedConnectIsToldOnce) {
    CDnsManager::setLookUp([](const std::string&, HostAddresses&) { return EAI_NONAME; });
    const ClosedPort closed;

    // The rows fail at different stages: the port refuses, the lookup knows no such name, and
    // there is no name to look up.
    const struct {
        CNetAddress remote;
        int result;
    } cases[] = {
        {{"127.0.0.1", closed.port()}, RESULT_SOCKET_FAILED},
        {{"nowhere.test", 80}, RESULT_CONNECT_FAILED},
        {{"", 80}, RESULT_CONNECT_FAILED},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.remote.ToString());
        user_ = {};
        connect(c.remote, 60s);
        EXPECT_THAT(user_.results, IsEmpty()); // never from inside AsyncConnect
        EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
        // The timeout of the failed connect passes now. If its timer were still running, it would
        // add a second result.
        advance(60s);
        beatFor(50ms);
        EXPECT_THAT(user_.results, ElementsAre(c.result));
        EXPECT_FALSE(user_.transport);
    }
}

TEST_F(TcpTest, SilentServerTimesOutOrIsCancelled) {
    TcpServer full(0); // its queue has room for one, whom nobody accepts
    const TcpPeer first = TcpPeer::connect(full.port());
    const CNetAddress silent{"127.0.0.1", full.port()};

    connect(silent, 10s);
    onNetwork([] {}); // the time runs from here
    // The clock has not moved, so nothing may be reported yet, neither a timeout nor a connection.
    beatFor(50ms);
    EXPECT_THAT(user_.results, IsEmpty());
    advance(11s);
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    EXPECT_THAT(user_.results, ElementsAre(RESULT_CONNECT_TIMEOUT));

    user_ = {};
    connect(silent, 10s);
    // The cancelled connect must stay silent, and its timeout must not hit the connect that
    // follows on the same connector.
    connector_->CancelConnect();
    connect({"127.0.0.1", server_.port()}); // the connector serves again at once
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    advance(11s);
    connect(silent, 10s);
    // Releasing the connector cancels as well. The one result expected below belongs to the
    // connect to server_, so neither of the two silent attempts has reported.
    connector_.reset();
    advance(11s);
    beatFor(50ms);
    EXPECT_THAT(user_.results, ElementsAre(RESULT_OK));
}

TEST_F(TcpTest, NetworkThreadMayCancelAConnectThatItHasNotBegun) {
    CEventWrapper asked;
    // Keeps the network thread busy until Signal. The connect is queued behind this task, so the
    // cancel runs before the connect has begun and must still stop it.
    networkThread()->GetMsgQueue()->Post([&] {
        asked.Wait();
        connector_->CancelConnect();
    });
    connect({"127.0.0.1", server_.port()});
    asked.Signal();
    onNetwork([] {});
    beatFor(20ms);
    EXPECT_THAT(user_.results, IsEmpty());
}

TEST_F(TcpTest, TriesTheAddressesOfAHostInOrder) {
    CDnsManager::setLookUp([](const std::string& host, HostAddresses& addresses) {
        EXPECT_EQ(host, "example.test");
        for (const char* text : {"127.0.0.2", "127.0.0.1"}) addresses.push_back(addressOf(text));
        return 0;
    });
    connect({"example.test", server_.port()}); // which listens at the second address only
    EXPECT_TRUE(beatUntil([&] { return user_.transport; }));
    CNetAddress peer;
    EXPECT_EQ(user_.transport->GetOption(TP_OPT_TRANSPORT_PEER_ADDR, &peer), RESULT_OK);
    EXPECT_EQ(peer.ToString(), "127.0.0.1:" + std::to_string(server_.port()));
}

TEST_F(TcpTest, AnAddressThatSwallowsEverythingHoldsNobodyUp) {
    // Static, so that the lookup function can read it without a capture.
    static std::vector<std::string> addresses;
    CDnsManager::setLookUp([](const std::string&, HostAddresses& found) {
        for (const std::string& text : addresses) found.push_back(addressOf(text));
        return 0;
    });
    // With the clock held, the steps of 300 ms below decide when the next address is tried, not
    // the speed of the machine.
    KitClock::hold();
    const struct {
        std::vector<std::string> addresses;
        std::string working;
        int silent; // before the working one
    } cases[] = {
        {{"::1", "127.0.0.2"}, "127.0.0.2", 0}, // IPv4 comes first
        {{"::1", "127.0.0.2"}, "::1", 1},
        {{"127.0.0.2", "127.0.0.3", "127.0.0.4", "::1"}, "127.0.0.4", 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.working);
        std::vector<TcpPeer> listeners;
        // Has to be set before the connect, since the lookup reads it then.
        addresses = c.addresses;
        for (const std::string& text : addresses)
            listeners.push_back(listenAt(text, server_.port(), text == c.working ? 10 : 0));
        user_ = {};
        // Each row asks for a name of its own, host0 to host2, so that an answer kept from an
        // earlier row cannot serve it.
        connect({"host" + std::to_string(&c - cases), server_.port()}, 10s);
        for (int silent = 0; silent < c.silent; ++silent) {
            beatFor(50ms);
            EXPECT_FALSE(user_.transport);
            advance(300ms);
        }
        EXPECT_TRUE(beatUntil([&] { return user_.transport; }));
        // Goes past the limit of 10 s: neither the timeout nor the attempts that were given up may
        // report after the success.
        advance(11s);
        beatFor(50ms);
        EXPECT_THAT(user_.results, ElementsAre(RESULT_OK));
        EXPECT_THAT(user_.sink.ends, IsEmpty());
    }
}

TEST_F(TcpTest, PeerThatStopsReadingHoldsUpTheSender) {
    TcpPeer peer = connected();
    const std::string part(100'000, 'x');
    std::string sent;
    int result;
    // Each message starts with another character, so that a lost or swapped one shows in the
    // comparison. Only those accepted are added to sent; the refused one must not arrive.
    for (char mark = 'a'; (result = send(mark + part)) == RESULT_OK; ++mark) {
        sent += mark + part;
        // Ends the test if the sender is never held up.
        ASSERT_LT(sent.size(), 50'000'000);
        std::this_thread::sleep_for(100us);
    }
    EXPECT_EQ(result, RESULT_NO_ROOM);
    EXPECT_EQ(user_.sink.sends, 0);

    // EXPECT_TRUE keeps megabytes of text out of the message when this fails.
    EXPECT_TRUE(peer.receive(sent.size()) == sent);
    onNetwork([] {}); // the peer may have the last bytes before their sender has returned
    EXPECT_TRUE(beatUntil([&] { return user_.sink.sends > 0; }));
    EXPECT_EQ(send("more"), RESULT_OK);
    EXPECT_EQ(peer.receive(4), "more");
}

TEST_F(TcpTest, UserWhoStopsReadingHoldsUpThePeer) {
    TcpPeer peer = connected();
    // The main thread does not beat here, so the user takes nothing. That flood stops below its
    // limit shows that the reading stops too and the peer feels it.
    const size_t sent = flood(peer);
    EXPECT_LT(sent, floodLimit);

    // What has been counted is cleared after each round, so no byte counts twice. Each beat that
    // takes data makes room for more.
    for (size_t seen = 0; seen < sent; user_.sink.received.clear()) {
        ASSERT_TRUE(beatUntil([&] { return !user_.sink.received.empty(); }));
        seen += user_.sink.received.size();
    }
    peer.send("more");
    EXPECT_TRUE(beatUntil([&] { return user_.sink.received == "more"; }));
}

TEST_F(TcpTest, DisconnectEndsAllCalls) {
    TcpPeer peer = connected();
    peer.send("late");
    std::this_thread::sleep_for(20ms); // it waits for the main thread now
    EXPECT_EQ(user_.transport->Disconnect(0), RESULT_OK);
    // An empty answer means that the stream has ended: the disconnect closes the socket although
    // data still waits for the user.
    EXPECT_EQ(peer.receive(1), "");
    peer.close();
    beatFor(50ms);
    EXPECT_EQ(user_.sink.received, "");
    EXPECT_THAT(user_.sink.ends, IsEmpty());

    // The same again, but here the transport is only released and never told to disconnect.
    TcpPeer second = connected();
    second.send("late");
    user_.transport.reset(); // so does the last release
    EXPECT_EQ(second.receive(1), "");
    beatFor(50ms);
    EXPECT_EQ(user_.sink.received, "");
}

TEST_F(TcpTest, WorksBesideAThousandOpenFiles) {
    rlimit limit;
    getrlimit(RLIMIT_NOFILE, &limit);
    // The soft limit may be raised up to the hard one without special rights. Many systems start
    // with 1024, too few for this test.
    limit.rlim_cur = std::min<rlim_t>(limit.rlim_max, 4096);
    setrlimit(RLIMIT_NOFILE, &limit);
    // 1100 copies of standard input push the numbers of later sockets past 1024, the size of an
    // fd_set, where select() could no longer watch them.
    std::vector<TcpPeer> files;
    while (files.size() < 1100) files.emplace_back(dup(0));
    ASSERT_GT(files.back().handle(), 1024);

    TcpPeer peer = connected();
    send("hello");
    EXPECT_EQ(peer.receive(5), "hello");
}

TEST_F(TcpTest, SlowLookUpHoldsUpNobodyElse) {
    static std::binary_semaphore answer(0);
    static std::atomic<int> lookUps;
    lookUps = 0;
    CDnsManager::setLookUp([](const std::string&, HostAddresses& addresses) {
        ++lookUps;
        // Blocks the lookup until the test releases it. There is one release for the whole test,
        // so a second lookup would hang and show in lookUps.
        answer.acquire();
        // The port is 0 here; the one to connect to has to come from the CNetAddress.
        reinterpret_cast<sockaddr_in&>(addresses.emplace_back()) = loopback(0);
        return 0;
    });
    const CNetAddress slow{"slow.test", server_.port()};
    ConnectSink second, cancelled, impatient;
    const auto secondConnector = makeConnector(), cancelledConnector = makeConnector(),
               impatientConnector = makeConnector();
    EXPECT_EQ(impatientConnector->AsyncConnect(&impatient, slow, 10s), RESULT_OK);
    EXPECT_EQ(secondConnector->AsyncConnect(&second, slow), RESULT_OK);
    EXPECT_EQ(cancelledConnector->AsyncConnect(&cancelled, slow), RESULT_OK);
    // Proves that a connect by address gets through while the lookup is still blocked.
    TcpPeer peer = connected(); // meanwhile, by address
    user_ = {};
    connect(slow);
    EXPECT_TRUE(beatUntil([&] { return lookUps == 1; }));
    cancelledConnector->CancelConnect();
    onNetwork([] {});
    // Only impatient has set a timeout. It must be told while the lookup hangs, and the others go
    // on waiting.
    advance(10s);
    EXPECT_TRUE(beatUntil([&] { return !impatient.results.empty(); }));

    answer.release();
    EXPECT_TRUE(beatUntil([&] { return user_.transport && second.transport; }));
    beatFor(20ms);
    // Four connects asked for the same name and shared one lookup.
    EXPECT_EQ(lookUps, 1);
    EXPECT_THAT(cancelled.results, IsEmpty());
    EXPECT_THAT(impatient.results, ElementsAre(RESULT_CONNECT_TIMEOUT));
}

TEST_F(TcpTest, NoLookUpBeginsThatNobodyCouldHearOf) {
    struct : IObserver {
        // Both calls are refused by their return value, so the observer must not be called as
        // well.
        void OnObserve(const std::string&, int, const std::string&) override { FAIL(); }
    } observer;
    CDnsManager::setLookUp([](const std::string&, HostAddresses&) { return EAI_NONAME; });
    const auto resolve = [](IObserver* told) {
        HostAddresses addresses;
        return CDnsManager::Instance().AsyncResolve(addresses, "a.test", told);
    };
    EXPECT_EQ(resolve(nullptr), RESULT_INVALID_ARGUMENT);
    // A plain std::thread has no message queue of the kit, so an answer could not be brought back
    // to it.
    std::thread([&] { EXPECT_EQ(resolve(&observer), RESULT_NO_MSG_QUEUE); }).join();
}

TEST_F(TcpTest, KitsCanEndWhileEverythingIsBusy) {
    CDnsManager::setLookUp([](const std::string&, HostAddresses&) {
        std::this_thread::sleep_for(100ms);
        return EAI_AGAIN;
    });
    TcpPeer peer = connected();
    ConnectSink others;
    std::vector<CSmartPointerT<IConnector>> connectors;
    // The 100 names take 100 ms each, 10 s if looked up one after another. The bound of 5 s below
    // therefore shows that the waiting ones are dropped.
    for (int i = 0; i < 100; ++i) {
        connectors.push_back(makeConnector());
        EXPECT_EQ(connectors.back()->AsyncConnect(&others, {"host" + std::to_string(i), 80}),
                  RESULT_OK);
        connectors.push_back(makeConnector());
        EXPECT_EQ(connectors.back()->AsyncConnect(&others, {"127.0.0.1", server_.port()}),
                  RESULT_OK);
    }
    // Fills the way out, as flood does with the way in, so that the shutdown meets full queues on
    // both sides.
    while (send(std::string(10000, 'x')) == RESULT_OK) {
    }
    flood(peer);

    const auto start = std::chrono::steady_clock::now();
    CThreadManager::Shutdown();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s); // no further name is looked up
    EXPECT_NE(send("late"), RESULT_OK);
    EXPECT_THAT(user_.sink.ends, IsEmpty());
    // The main thread has not beaten since these connects began, and the shutdown must not deliver
    // their results itself.
    EXPECT_THAT(others.results, IsEmpty());
}

} // namespace
