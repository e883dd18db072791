/*
 * Drives the proxy connector over real sockets against an HttpPeer that plays the proxy with
 * prepared answers. A test hands the proxy's address to CProxyManager or
 * CGetProxyInfoFromUpperLayer, starts a connect, and beats the main thread until
 * OnConnectIndication has stored the outcome. Then it compares the requests the peer has recorded.
 * The fixture is the sink of both the connector and the transport, so result, transport and
 * received carry the state from step to step.
 */
#include "kit/base/proxy/CGetAuthInfoByUpperLayer.h"
#include "kit/base/proxy/CGetProxyInfoFromUpperLayer.h"
#include "kit/base/tp/CTPMgr.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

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
        received += package.FlattenPackage();
    }
    void OnSend(ITransport*) override {}
    void OnDisconnect(int, ITransport*) override {}

    // As the table below shows, types 1 and 2 lead to a CONNECT request, 3 to SOCKS 4 and 4 to
    // SOCKS 5.
    static void useProxy(const HttpPeer& proxy, int type) {
        const auto info = makeCounted<CHttpProxyInfo>();
        info->Set("127.0.0.1", proxy.port(), type);
        CProxyManager::Instance().SetProxyInfo(info);
    }
    // The -1 means "not told yet" and must be set before AsyncConnect. The connector is released
    // on return, so the transport kept in the fixture has to work without it.
    int connect(const std::string& host, uint16_t port) {
        result = -1;
        CSmartPointerT<IConnector> connector;
        EXPECT_EQ(CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_PROXY, connector),
                  RESULT_OK);
        EXPECT_EQ(connector->AsyncConnect(this, CNetAddress(host, port)), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return result != -1; }));
        return result;
    }

    int result = -1;
    CSmartPointerT<ITransport> transport;
    std::string received;
};

TEST_F(ProxyConnectorTest, ReachesTheOtherEndAsTheProxyAllows) {
    // The s suffix keeps zero bytes, at which a plain literal would end. In the SOCKS requests the
    // port is sent high byte first: \x01\xbb is 1 * 256 + 187 = 443, and \x7f\0\0\x01 is
    // 127.0.0.1. The dots only fill the answers up to their full length, 8 bytes for SOCKS 4 and
    // 10 for SOCKS 5.
    struct {
        const char* what;
        int type;
        std::vector<HttpPeer::Answer> answers;
        int result;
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
        useProxy(proxy, row.type);

        EXPECT_EQ(connect("127.0.0.1", 443), row.result);
        const auto requests = proxy.requests();
        // This has to stop the test, because the loop below uses the index of a request for starts
        // as well.
        ASSERT_EQ(requests.size(), row.starts.size());
        for (size_t i = 0; i < requests.size(); ++i)
            EXPECT_THAT(requests[i], StartsWith(row.starts[i]));
        if (row.result != RESULT_OK) continue;

        proxy.answer({"pong"});
        EXPECT_EQ(transport->Open(this), RESULT_OK);
        auto ping = CDataPackage::Copy("ping\r\n\r\n");
        EXPECT_EQ(transport->SendData(ping), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return received == "pong"; })) << received;
        // The fixture outlives the row: without this the next tunnel would end up with "pongpong"
        // and never match.
        received.clear();
        transport->Disconnect(RESULT_OK);
    }
    // Null takes the proxy away again, and the connect then fails instead of going to the host
    // directly.
    CProxyManager::Instance().SetProxyInfo(nullptr);
    EXPECT_EQ(connect("127.0.0.1", 443), RESULT_CONNECT_FAILED) << "there is no proxy";
}

TEST_F(ProxyConnectorTest, ATunnelWaitsUntilItIsOpened) {
    HttpPeer proxy({{"\0\x5a......"s}});
    useProxy(proxy, 3);
    CSmartPointerT<IConnector> connector;
    EXPECT_EQ(CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_PROXY, connector),
              RESULT_OK);
    // The connector is called on the network thread here, so its user lives there too, and result,
    // transport and received are touched on that thread.
    onNetwork([&] {
        EXPECT_EQ(connector->AsyncConnect(this, CNetAddress("127.0.0.1", 443)), RESULT_OK);
    });
    // Looks at the condition on the network thread, where the callbacks change what it reads,
    // while the main thread goes on beating.
    const auto until = [&](auto condition) {
        return beatUntil([&] {
            bool holds = false;
            onNetwork([&] { holds = condition(); });
            return holds;
        });
    };
    ASSERT_TRUE(until([this] { return result == RESULT_OK; }));

    // These bytes come when the tunnel stands but has no sink yet. They must be kept and handed
    // over after Open.
    proxy.say("early");
    beatFor(10ms);
    onNetwork([this] { EXPECT_EQ(transport->Open(this), RESULT_OK); });
    EXPECT_TRUE(until([this] { return received == "early"; }));
    onNetwork([this] { transport = nullptr; });
}

TEST_F(ProxyConnectorTest, AsksTheUserOnTheMainThread) {
    // Answers from inside the call: the login is set before OnObserve returns. Other topics are
    // passed over, so that questions holds only requests for a login.
    struct User : IObserver {
        void OnObserve(const std::string& topic, int, const std::string& text) override {
            if (topic != "HttpAuthInfoGetterByUpperLayer_g") return;
            questions.push_back(text);
            getter.SetAuthInfo("joe", "secret");
        }
        CGetAuthInfoByUpperLayer& getter = CSingletonT<CGetAuthInfoByUpperLayer>::Instance();
        std::vector<std::string> questions;
    } user;
    user.getter.SetObserver(&user);

    // The first CONNECT is turned down with 407, which raises the question to the user; the second
    // one, with the login, gets the tunnel.
    HttpPeer proxy({{reply("who?", "Proxy-Authenticate: Basic realm=\"corp\"\r\n", "407 No")},
                    {"HTTP/1.1 200 Made\r\n\r\n"}});
    const auto address = "127.0.0.1:" + std::to_string(proxy.port());
    CSingletonT<CGetProxyInfoFromUpperLayer>::Instance().SetProxies("", address);
    EXPECT_EQ(connect("school.example", 8443), RESULT_OK);
    // The question is the proxy's address and the realm, parted by a line break. ElementsAre also
    // proves that it was asked just once.
    EXPECT_THAT(user.questions, ElementsAre(address + "\ncorp"));
    EXPECT_THAT(proxy.requests(), Each(StartsWith("CONNECT school.example:8443 HTTP/1.1\r\n")));
    // Basic authentication sends the name and the password joined by a colon, in Base64.
    EXPECT_THAT(proxy.requests().back(), HasSubstr("Proxy-Authorization: Basic am9lOnNlY3JldA=="));
}

TEST_F(ProxyConnectorTest, ProxyIsOfferedUntilThereIsNone) {
    auto& manager = CProxyManager::Instance();
    auto& proxies = CSingletonT<CGetProxyInfoFromUpperLayer>::Instance();
    CSmartPointerT<CHttpProxyInfo> first, second;
    EXPECT_EQ(manager.GetProxyInfo("a", 80, first), ProxyAnswer::None);
    EXPECT_EQ(manager.OnProxyFailed("a", 80), RESULT_OK) << "starts over";

    proxies.SetProxies("10.0.0.2:3128", "10.0.0.3");
    // The failure reported before the proxies were set must not keep this one from being offered.
    EXPECT_EQ(manager.GetProxyInfo("a", 80, first), ProxyAnswer::Given);
    EXPECT_EQ(first->GetPort(), 3128);
    // While a proxy is still set, a failure is answered with RESULT_ALREADY_EXISTS; once there is
    // none, with RESULT_OK.
    EXPECT_EQ(manager.OnProxyFailed("a", 80), RESULT_ALREADY_EXISTS);
    EXPECT_EQ(manager.GetProxyInfo("b", 80, second), ProxyAnswer::Given);
    // Compares the pointers: both hosts share one info object.
    EXPECT_EQ(first, second);

    proxies.SetProxies("", "");
    EXPECT_EQ(manager.OnProxyFailed("a", 80), RESULT_OK);
    EXPECT_EQ(manager.GetProxyInfo("a", 80, second), ProxyAnswer::None);
}

} // namespace
