/*
 * Drives an HTTP client against a scripted HttpPeer and checks what its callers rely on: back
 * pressure, a resent body, the age of the last received bytes and the refusal of malformed input.
 * The fixture is itself the client's sink, so the callbacks just set its fields, and the tests
 * beat until a field has the awaited value. Each test opens its client first and uses it once it
 * is connected.
 */
#include "kit/base/http/CHttpFactory.h"
#include "kit/base/proxy/CGetAuthInfoByUpperLayer.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

namespace {

using namespace testing;

class HttpClientTest : public KitTest, public IHttpClientSink {
protected:
    CSmartPointerT<IHttpClient> open(const std::string& address) {
        CSmartPointerT<CHttpUrl> url;
        CSmartPointerT<IHttpClient> client;
        EXPECT_EQ(CHttpFactory::Instance().CreateHttpUrl(url, address), RESULT_OK);
        EXPECT_EQ(CHttpFactory::Instance().CreateHttpClient(client, url, 0), RESULT_OK);
        EXPECT_EQ(client->AsyncOpen(this), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return connected; }));
        return client;
    }

    void OnConnect(int result, IHttpClient*) override { connected = result == RESULT_OK; }
    void OnReceive(CDataPackage& data, ITransport*) override { body = data.FlattenPackage(); }
    void OnSend(ITransport*) override { full = false; }
    void OnDisconnect(int, ITransport*) override { connected = false; }

    bool connected = false;
    bool full = false;
    std::string body;
};

TEST_F(HttpClientTest, SendsABodyInPartsAsFastAsTheServerTakesIt) {
    constexpr int parts = 32;
    const std::string part(256 * 1024, 'x');
    CSingletonT<CGetAuthInfoByUpperLayer>::Instance().SetAuthInfo("user", "password");
    HttpPeer server(
        {{reply("who?", "WWW-Authenticate: Basic realm=\"x\"\r\n", "401 No")}, {reply("thanks")}});
    // The server must not read yet, or the parts might drain as fast as they come and SendData
    // would have no cause to refuse one.
    server.setReading(false);
    const auto client = open(server.url("/upload"));
    uint8_t on = 1;
    client->SetOption(HTTP_OPT_NO_CONTENT_LENGTH, &on);
    client->SetOption(HTTP_OPT_BODY_IN_PARTS, &on);
    client->SetMethod("Post");
    // The caller states the length itself, because the body comes piecemeal: 32 parts of 262,144
    // bytes are 8,388,608 bytes.
    client->SetRequestHeader("content-length", std::to_string(parts * part.size()));

    int refused = 0;
    // Counts accepted parts only, so a refused part is offered again, in a new package over the
    // same bytes.
    for (int sent = 0; sent < parts;) {
        auto package = CDataPackage::View(part.data(), part.size());
        const int result = client->SendData(package);
        if (result == RESULT_OK) {
            ++sent;
            continue;
        }
        ASSERT_EQ(result, RESULT_NO_ROOM);
        ++refused;
        // Raised before the wait, since OnSend lowers it again as soon as there is room.
        full = true;
        server.setReading(true);
        ASSERT_TRUE(beatUntil([this] { return !full; }));
    }
    EXPECT_TRUE(beatUntil([this] { return body == "thanks"; }));
    EXPECT_GT(refused, 0) << "what waits is bounded";
    ASSERT_EQ(server.requests().size(), 2u) << "asked who we are, it sends the whole body again";
    for (const auto& request : server.requests())
        EXPECT_EQ(request.size() - request.find("\r\n\r\n") - 4, parts * part.size());
}

TEST_F(HttpClientTest, TellsWhenBytesCameLastAsATickAndAsATime) {
    HttpPeer server({{reply("")}});
    const auto client = open(server.url());
    // The second element is a guard: a client that wrote eight bytes instead of four would
    // overwrite the 7.
    uint32_t tick[] = {0, 7};
    CTimeValueWrapper time{};
    EXPECT_EQ(client->GetOption(HTTP_OPT_LAST_RECEIVED, tick), RESULT_OK);
    EXPECT_EQ(client->GetOption(HTTP_OPT_RECEIVED_AT, &time), RESULT_OK);
    EXPECT_EQ(tick[1], 7u) << "a tick has four bytes";
    // Both values are compared as ages in milliseconds, so the two clocks need not start from the
    // same zero.
    EXPECT_NEAR(GetTickCount() - tick[0], (steadyNow() - time) / 1ms, 50);
}

TEST_F(HttpClientTest, RefusesWhatWouldBeAnotherRequest) {
    HttpPeer server({{reply("")}});
    const auto client = open(server.url());
    // Sent as it is, this value would end its own header line and add a second Host line.
    EXPECT_EQ(client->SetRequestHeader("X-Name", "a\r\nHost: other"), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(client->SetRequestHeader("X-Name\n", "a"), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(client->SetRequestHeader("", "a"), RESULT_NOT_FOUND);
    EXPECT_EQ(client->SetMethod("GET / HTTP/1.1\r\n"), RESULT_NOT_FOUND);
    EXPECT_EQ(client->SetMethod("Accept"), RESULT_FAILURE) << "a header's name";
}

} // namespace
