/*
 * Tests the connector that tries several routes to a server in turn and keeps the first that
 * connects. The fixture offers three kinds of local port: one that accepts, one that refuses at
 * once and one that never answers. Connecting takes place on the network thread and the outcome
 * reaches user_ by way of the main thread, so the tests move the clock to let a route run out of
 * time and then beat until the result is there.
 */
#include "kit/base/tp/CDetectionConnector.h"

#include "kit/base/tp/CTPMgr.h"
#include "support/kit/KitTest.h"
#include "support/kit/Sinks.h"
#include "support/kit/TcpPeer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class DetectionConnectorTest : public KitTest {
protected:
    void addRoutes(const std::vector<uint16_t>& ports) {
        // Ends what the former connector may still be doing before it is replaced, so that no late
        // result of it gets into user_.
        connector_->CancelConnect();
        CTPMgr::Instance().CreateDetectionConnector(connector_);
        // The order of the ports is the order in which the routes are tried.
        for (const uint16_t port : ports)
            connector_->AddConnection(CONNECTION_TCP, {"127.0.0.1", port});
    }
    // Without a transport this gives the text of an empty address, so a failed connection shows as
    // a mismatch.
    std::string peerAddress() {
        CNetAddress peer;
        if (user_.transport) user_.transport->GetOption(TP_OPT_TRANSPORT_PEER_ADDR, &peer);
        return peer.ToString(0);
    }
    static std::string addressOf(const TcpServer& server) {
        return "127.0.0.1:" + std::to_string(server.port());
    }

    TcpServer server_;
    ClosedPort closed_;
    TcpServer silent_{0}; // its queue has room for one, whom nobody accepts
    // Members are made in the order of their declaration, so silent_ is listening by now. This
    // connection takes the only place in its queue, and later ones are left without any answer.
    const TcpPeer first_ = TcpPeer::connect(silent_.port());
    ConnectSink user_;
    CSmartPointerT<CDetectionConnector> connector_ = new CDetectionConnector;
};

TEST_F(DetectionConnectorTest, KeepsTheFirstRouteThatConnects) {
    addRoutes({closed_.port(), server_.port(), silent_.port()});
    EXPECT_EQ(connector_->StartConnect(&user_, 0s, ""), RESULT_OK);
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    EXPECT_EQ(peerAddress(), addressOf(server_));

    user_ = {};
    // Both routes refuse, so a connection can only come from the address that is passed to
    // AsyncConnect.
    addRoutes({closed_.port(), closed_.port()});
    connector_->AsyncConnect(&user_, {"127.0.0.1", server_.port()}, 0s, "", nullptr);
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    EXPECT_EQ(peerAddress(), addressOf(server_)); // which replaced those of the routes

    user_ = {};
    CSmartPointerT<IConnector> automatic; // no proxy is configured, so it goes direct
    EXPECT_EQ(CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_DETECTION, automatic),
              RESULT_OK);
    EXPECT_EQ(automatic->AsyncConnect(&user_, {"127.0.0.1", server_.port()}), RESULT_OK);
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    EXPECT_EQ(peerAddress(), addressOf(server_));
}

TEST_F(DetectionConnectorTest, SilentRouteGivesWayToTheNext) {
    for (const CTimeValueWrapper timeout : {0s, 16s}) { // of which each route has the half
        user_ = {};
        addRoutes({silent_.port(), server_.port()});
        EXPECT_EQ(connector_->StartConnect(&user_, timeout, ""), RESULT_OK);
        onNetwork([] {}); // the route's time runs from here
        // With 16 s for two routes the silent one has 8: nothing may be told after 5 s, and the
        // next route is tried at 5 + 3. Without a timeout the route is still waited for at 7 s and
        // given up by 10.
        advance(timeout == 0s ? 7s : 5s);
        // Gives a result that comes too early some real time to show itself.
        beatFor(50ms);
        EXPECT_THAT(user_.results, IsEmpty());
        advance(3s);
        EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
        EXPECT_EQ(peerAddress(), addressOf(server_));
    }
}

TEST_F(DetectionConnectorTest, TellsTheLastFailureOnceAndNothingAfterACancel) {
    addRoutes({silent_.port(), closed_.port()});
    EXPECT_EQ(connector_->StartConnect(&user_, 16s, ""), RESULT_OK);
    onNetwork([] {});
    // Uses up the silent route's half. The closed port then refuses at once, and its failure is
    // the one told, not the timeout of the first.
    advance(8s);
    EXPECT_TRUE(beatUntil([&] { return !user_.results.empty(); }));
    // Goes past the whole time allowed, so that a timer left running would add a second result.
    advance(11s);
    beatFor(50ms);
    EXPECT_THAT(user_.results, ElementsAre(RESULT_SOCKET_FAILED));

    user_ = {};
    EXPECT_EQ(connector_->StartConnect(&user_, 2s, ""), RESULT_OK);
    connector_->CancelConnect();
    EXPECT_EQ(connector_->StartConnect(&user_, 2s, ""), RESULT_OK);
    // Letting go of a connector in the middle of an attempt has to silence it just as
    // CancelConnect does.
    connector_.reset();
    advance(11s);
    beatFor(50ms);
    EXPECT_THAT(user_.results, IsEmpty());
    connector_ = new CDetectionConnector;
}

} // namespace
