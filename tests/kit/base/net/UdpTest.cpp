/*
 * Tests UDP from two sides. The first three tests go through a connector behind a thread proxy, so
 * the test calls from its own thread and waits with beatUntil for what reaches user_. The last one
 * skips the connector and calls the port manager on the network thread, where onNetwork runs a
 * block and returns once it is done. UdpPeer plays the other end with a real socket. The name
 * lookup is a process-wide hook, so each test leaves it as it found it.
 */
#include <netdb.h>

#include "kit/base/net/CConnectorWrapper.h"
#include "kit/base/net/CDnsManager.h"
#include "kit/base/net/CThreadProxyConnector.h"
#include "kit/base/net/CUdpPortManager.h"
#include "support/kit/KitTest.h"
#include "support/kit/Sinks.h"
#include "support/kit/UdpPeer.h"

namespace {

using testing::ElementsAre;

class UdpTest : public KitTest {
protected:
    // The hook outlives the fixture, so a replaced lookup would otherwise answer for the tests
    // that follow.
    ~UdpTest() override { CDnsManager::setLookUp(nullptr); }

    static CSmartPointerT<IConnector> makeConnector() {
        const auto inner = makeCounted<CConnectorWrapper>();
        EXPECT_EQ(inner->Initialize(CONNECTION_UDP), RESULT_OK);
        return makeCounted<CThreadProxyConnector>(CONNECTION_UDP, false, inner);
    }
    // Replacing user_ first drops the results and the transport of an earlier connection. The wait
    // can then only be ended by the answer to this attempt, which lets a test connect several
    // times in a row.
    int connect(const CNetAddress& remote) {
        user_ = {};
        EXPECT_EQ(connector_->AsyncConnect(&user_, remote, 0s, "", nullptr), RESULT_OK);
        EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
        return user_.results[0];
    }
    // Fills in the socket address itself instead of a host name, as the port manager is called
    // here without the connector that would look a name up.
    static CNetAddress resolved(const UdpPeer& peer) {
        CNetAddress address;
        address.address = loopback(peer.address().GetPort());
        return address;
    }
    static int send(ITransport& transport, const std::string& bytes) {
        CDataPackage package = CDataPackage::Copy(bytes);
        return transport.SendData(package);
    }

    ConnectSink user_;
    CSmartPointerT<IConnector> connector_ = makeConnector();
};

TEST_F(UdpTest, CarriesDatagramsBothWays) {
    UdpPeer peer;
    ASSERT_EQ(connect(peer.address()), RESULT_OK);
    send(*user_.transport, "one");
    // An empty datagram is still a message: it must arrive as one of its own between its
    // neighbours, neither dropped nor merged.
    send(*user_.transport, "");
    send(*user_.transport, "two");
    EXPECT_EQ(peer.receive(), "one");
    EXPECT_EQ(peer.receive(), "");
    EXPECT_EQ(peer.receive(), "two");
    peer.send("three");
    EXPECT_TRUE(beatUntil([&] { return user_.sink.received == "three"; }));
}

TEST_F(UdpTest, NobodyThereEndsTheConnectionOnce) {
    // The temporary peer is destroyed at the end of this statement, so its port is closed before
    // anybody connects to it. Connecting still succeeds, as UDP has no handshake that could fail.
    const CNetAddress nobody = UdpPeer().address();
    ASSERT_EQ(connect(nobody), RESULT_OK);
    onNetwork([&] { // where nobody else takes note of the answer to the first
        EXPECT_EQ(send(*user_.transport, "x"), RESULT_OK);
        // The system reports the refusal of the first datagram with the next call on the socket,
        // so it is the second send that fails.
        EXPECT_EQ(send(*user_.transport, "x"), RESULT_SOCKET_FAILED);
    });
    EXPECT_TRUE(beatUntil([&] { return !user_.sink.ends.empty(); }));
    EXPECT_THAT(user_.sink.ends, ElementsAre(RESULT_SOCKET_FAILED));
}

TEST_F(UdpTest, NamesAreLookedUpOnce) {
    // The lookup function captures nothing and can reach the counter only because it is static.
    // The value therefore survives a repeated run of the test and is set to 0 by hand.
    static std::atomic<int> lookUps;
    lookUps = 0;
    CDnsManager::setLookUp([](const std::string& host, HostAddresses& addresses) {
        ++lookUps;
        addresses.resize(2);
        addresses[0].ss_family = AF_INET6; // which the port can't use
        // Port 0 here is only a filler: the datagrams reach the peer, so the port is taken from
        // the address that was asked for.
        reinterpret_cast<sockaddr_in&>(addresses[1]) = loopback(0);
        return host == "known.test" ? 0 : EAI_NONAME;
    });
    UdpPeer peer;
    const CNetAddress known{"known.test", peer.address().GetPort()};
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(connect(known), RESULT_OK);
        send(*user_.transport, "hello");
        EXPECT_EQ(peer.receive(), "hello");
    }
    EXPECT_EQ(lookUps, 1);
    // Seven seconds are more than an answer is kept, so the same name costs a second lookup.
    advance(7s);
    EXPECT_EQ(connect(known), RESULT_OK);
    EXPECT_EQ(lookUps, 2);

    for (int i = 0; i < 2; ++i) // failures are not remembered
        EXPECT_EQ(connect({"unknown.test", 80}), RESULT_HOST_NOT_FOUND);
    // Two lookups from before and one for each of the two failed attempts.
    EXPECT_EQ(lookUps, 4);
}

TEST_F(UdpTest, PeersShareAPort) {
    UdpPeer a, b, stranger;
    TransportSink fromA, fromB;
    CSmartPointerT<ITransport> toA, toB, again;
    CNetAddress local;
    auto& ports = CUdpPortManager::Instance();
    onNetwork([&] {
        ASSERT_EQ(ports.CreateTransport(resolved(a), nullptr, toA), RESULT_OK);
        EXPECT_EQ(toA->Open(&fromA), RESULT_OK);
        toA->GetOption(TP_OPT_TRANSPORT_LOCAL_ADDR, &local);
        // Asks for the port that toA was given. Two transports may share it as long as their peers
        // differ, since the sender's address tells which of them a datagram is for. A second one
        // for b is therefore refused below.
        ASSERT_EQ(ports.CreateTransport(resolved(b), &local, toB), RESULT_OK);
        EXPECT_EQ(toB->Open(&fromB), RESULT_OK);
        EXPECT_EQ(ports.CreateTransport(resolved(b), &local, again), RESULT_ALREADY_EXISTS);
        send(*toA, "for a");
        send(*toB, "for b");
    });
    EXPECT_EQ(a.receive(), "for a");
    EXPECT_EQ(b.receive(), "for b");
    // Sent ahead of the others, so that a datagram wrongly handed to one of the transports would
    // show up in the text compared below.
    stranger.sendTo(local.address, "from nobody");
    a.send("from a");
    b.send("from b");
    EXPECT_TRUE(beatUntil([&] {
        bool all = false;
        // The sinks are filled on the network thread, so they are looked at there while datagrams
        // may still come in.
        onNetwork([&] { all = !fromA.received.empty() && !fromB.received.empty(); });
        return all;
    }));
    EXPECT_EQ(fromA.received + fromB.received, "from afrom b");

    onNetwork([&] {
        toA->Disconnect(0);
        toB->Disconnect(0);
        EXPECT_EQ(send(*toA, "late"), RESULT_NOT_AVAILABLE);
        EXPECT_EQ(toA->GetOption(TP_OPT_TRANSPORT_LOCAL_ADDR, &local), RESULT_UDP_PORT_LOST);
        toA.reset();
        toB.reset();
        // The port was given back, and can be asked for by its address.
        ASSERT_EQ(ports.CreateTransport(resolved(a), &local, toA), RESULT_OK);
        send(*toA, "again");
        // Dropping the transport right after the send must not take back the datagram, which the
        // peer still receives below.
        toA.reset();
    });
    EXPECT_EQ(a.receive(), "again");
}

} // namespace
