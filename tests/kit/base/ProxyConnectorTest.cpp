/*
 * Connects through a proxy that plays back prepared answers, and checks the reported result, what
 * the proxy was sent and, where a connection was made, that data passes both ways. The test itself
 * is the sink: the callbacks leave outcome, transport and data in its fields, and connect() beats
 * until the outcome is there. The proxy is a setting of the one CProxyManager, so the rows replace
 * it in turn and the end clears it.
 */
#include "kit/base/CHttpProxyInfo.h"
#include "kit/base/CProxyManager.h"
#include "kit/base/CTPMgr.h"
#include "kit/base/HttpPeer.h"
#include "kit/base/KitTest.h"

namespace {

using namespace testing;
using namespace std::string_literals;

class ProxyConnectorTest : public KitTest, public IAcceptorConnectorSink, public ITransportSink {
protected:
    void OnConnectIndication(int outcome, ITransport* made, IAcceptorConnectorId*) override {
        result = outcome;
        transport = made;
    }
    void OnReceive(CDataPackage& package, ITransport*) override {
        // Added up, since the answer may come in pieces.
        received += package.FlattenPackage();
    }
    void OnSend(ITransport*) override {}
    void OnDisconnect(int, ITransport*) override {}

    int connect(const std::string& host, uint16_t port) {
        // Stands for "no report yet", so it must not be the value of a real outcome.
        result = -1;
        CSmartPointerT<IConnector> connector;
        CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_PROXY, connector);
        connector->AsyncConnect(this, CNetAddress(host, port));
        EXPECT_TRUE(beatUntil([this] { return result != -1; }));
        return result;
    }

    int result = -1;
    CSmartPointerT<ITransport> transport;
    std::string received;
};

TEST_F(ProxyConnectorTest, ReachesTheOtherEndAsTheProxyAllows) {
    // Types 1 and 2 are asked with CONNECT, 3 speaks SOCKS 4 and 4 speaks SOCKS 5. In the expected
    // bytes 01 bb is port 443 and 7f 00 00 01 is 127.0.0.1. The suffix s keeps zero bytes inside a
    // literal.
    struct {
        const char* what;
        int type;
        std::vector<HttpPeer::Answer> answers;
        int result;
        // One for each request, so their number is checked too: SOCKS 5 first offers its methods
        // and then names the target.
        std::vector<std::string> starts; // of what the proxy is sent
    } const cases[] = {
        {"tunnel",
         1,
         {{"HTTP/1.1 200 Made\r\n\r\n"}},
         RESULT_OK,
         {"CONNECT 127.0.0.1:443 HTTP/1.1\r\nHost: 127.0.0.1\r\n"}},
        {"no tunnel", 2, {{reply("no", "", "403 No")}}, RESULT_FAILURE, {"CONNECT "}},
        {"broken proxy", 1, {{reply("no", "", "502 No")}}, RESULT_PROXY_REFUSED, {"CONNECT "}},
        {"SOCKS 4",
         3,
         {{"\0\x5a......"s, HttpPeer::Keep, 3}},
         RESULT_OK,
         {"\x04\x01\x01\xbb\x7f\0\0\x01"s}},
        {"SOCKS 4, refused", 3, {{"\0\x5b......"s}}, RESULT_SOCKET_FAILED, {"\x04"}},
        {"SOCKS 5",
         4,
         {{"\x05\0"s}, {"\x05\0\0\x01......"s}},
         RESULT_OK,
         {"\x05\x01\0"s, "\x05\x01\0\x01\x7f\0\0\x01\x01\xbb"s}},
        {"SOCKS 5, who are you", 4, {{"\x05\x02"}}, RESULT_SOCKET_FAILED, {"\x05"}},
        {"closed", 4, {{"", HttpPeer::Close}}, RESULT_SOCKET_FAILED, {"\x05"}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        HttpPeer proxy(row.answers);
        const auto info = makeCounted<CHttpProxyInfo>();
        info->Set("127.0.0.1", proxy.port(), row.type);
        CProxyManager::Instance().SetProxyInfo(info);

        EXPECT_EQ(connect("127.0.0.1", 443), row.result);
        const auto requests = proxy.requests();
        // Has to stop the test on a difference, as the loop uses the same index for both lists.
        ASSERT_EQ(requests.size(), row.starts.size());
        for (size_t i = 0; i < requests.size(); ++i)
            EXPECT_THAT(requests[i], StartsWith(row.starts[i]));
        if (row.result != RESULT_OK) continue;

        // Prepared before the ping goes out, so that the proxy has something to answer with.
        proxy.answer({"pong"});
        transport->Open(this);
        auto ping = CDataPackage::Copy("ping\r\n\r\n");
        EXPECT_EQ(transport->SendData(ping), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return received == "pong"; })) << received;
        // The next row compares the whole text again and needs it empty.
        received.clear();
        transport->Disconnect(RESULT_OK);
    }
    CProxyManager::Instance().SetProxyInfo(nullptr);
    EXPECT_EQ(connect("127.0.0.1", 443), RESULT_CONNECT_FAILED) << "there is no proxy";
}

} // namespace
