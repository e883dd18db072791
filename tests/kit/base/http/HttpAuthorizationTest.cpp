/*
 * Checks how HTTP requests answer authentication challenges, first on the authenticators alone,
 * then against scripted local servers and a proxy. answerTo() gives a challenge straight to the
 * authenticator of its scheme. post() sends through the fixture's request object, waits in
 * beatUntil() until OnRequestEnd() has filled end, and returns result and body. The user comes
 * from the CGetAuthInfoByUpperLayer singleton, so setUser() affects the requests that follow.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/base/http/CHttpClient.h"
#include "kit/base/http/CNetHttpRequest.h"
#include "kit/base/proxy/CGetAuthInfoByUpperLayer.h"
#include "kit/base/proxy/CProxyManager.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

namespace {

using namespace testing;

class HttpAuthorizationTest : public KitTest, public IHttpRequestSink {
protected:
    HttpAuthorizationTest() { setUser("Mufasa", "Circle Of Life"); }

    static void setUser(const std::string& user, const std::string& password) {
        CSingletonT<CGetAuthInfoByUpperLayer>::Instance().SetAuthInfo(user, password);
    }
    static std::string answerTo(const std::string& challenge) {
        const auto url = makeCounted<CHttpUrl>();
        url->Initialize("http://www.nowhere.org/dir/index.html");
        const auto client = makeCounted<CHttpClient>(url);
        const auto authenticator =
            IAuthenticator::GetAuthenticatorFromScheme(GetChallengeScheme(challenge));
        // "no answer" means that no authenticator was found for the scheme; an empty text means
        // that one was found but couldn't answer.
        return authenticator ? authenticator->GenerateCredentials(*client, challenge, "Mufasa",
                                                                  "Circle Of Life")
                             : "no answer";
    }

    void OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) override {
        end = {result, data.FlattenPackage()};
    }
    std::pair<int, std::string> post(const std::string& url, const char* form = "form") {
        // -1 stands for a request still under way; it must be set before Post(), as end keeps the
        // result of the last one.
        end = {-1, ""};
        EXPECT_EQ(request->Post(url, CDataPackage::Copy(form), this, 0), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return end.first != -1; }));
        return end;
    }

    CSmartPointerT<IHttpRequest> request = CNetHttpRequest::Create();
    std::pair<int, std::string> end;
};

std::string between(const std::string& text, const std::string& start, const std::string& stop) {
    // start must occur in the text: npos plus its size would wrap to a small offset and return the
    // wrong part.
    const auto first = text.find(start) + start.size();
    return text.substr(first, text.find(stop, first) - first);
}

TEST_F(HttpAuthorizationTest, AnswersTheChallengesItKnows) {
    EXPECT_EQ(answerTo("basic realm=\"x\""), "Basic TXVmYXNhOkNpcmNsZSBPZiBMaWZl");
    EXPECT_EQ(answerTo("NTLM"), "no answer");

    const std::string nonce = "nonce=\"dcd98b7102dd2f0e8b11d0f600bfb0c093\"";
    const std::string head = "Digest username=\"Mufasa\", realm=\"testrealm@host.com\", " + nonce +
                             ", uri=\"/dir/index.html\", ";
    const std::string response = "response=\"670fd8c2df070c60b045671b8b24ff02\"";
    const std::string challenge = "Digest realm=\"testrealm@host.com\", " + nonce;
    // "auth-int" alone isn't taken up: the answer has the older form without qop and cnonce, and
    // the same response as a challenge without qop. opaque goes back as it came.
    EXPECT_EQ(answerTo(challenge + ", qop=\"auth-int\", opaque=\"5c\""),
              head + response + ", opaque=\"5c\"");
    EXPECT_EQ(answerTo(challenge + ",algorithm=md5"), head + "algorithm=MD5, " + response);

    const auto value = answerTo(challenge + ", qop=\"auth,auth-int\"");
    const auto clientNonce = between(value, "cnonce=\"", "\"");
    EXPECT_EQ(clientNonce.size(), 16u);
    // The client nonce isn't known in advance, so the expected hash is built from the one sent:
    // user hash, nonce, count, client nonce, qop and request hash, joined by colons.
    EXPECT_EQ(between(value, "response=\"", "\""),
              MD5Hex("939e7578ed9e3c518a452acee763bce9:dcd98b7102dd2f0e8b11d0f600bfb0c093:"
                     "00000001:" +
                     clientNonce + ":auth:39aff3a2bab6126f332b942af96d3366"));
    EXPECT_THAT(value, HasSubstr("\", qop=auth, nc=00000001, cnonce=\""));

    // An unsupported algorithm, an open quote, a name without a value and an empty value each
    // leave the challenge unanswered.
    for (const char* unanswerable : {", algorithm=SHA-256", ", opaque=\"5c", ", stale", ", x="})
        EXPECT_EQ(answerTo(challenge + unanswerable), "") << unanswerable;
}

TEST_F(HttpAuthorizationTest, SaysWhoWeAreWhereItIsAsked) {
    const std::string basic = "WWW-Authenticate: NTLM\r\nWWW-Authenticate: Basic realm=\"x\"\r\n";
    const std::string refusal = reply("who?", basic, "401 No");
    HttpPeer elsewhere({{reply("hello")}});
    HttpPeer server({{reply("")},
                     {refusal},
                     {reply("", "Location: " + elsewhere.url() + "\r\n", "302 Found")}});
    EXPECT_EQ(post(server.url(), "an earlier one").first, RESULT_OK);
    EXPECT_EQ(post(server.url()), (std::pair<int, std::string>{RESULT_OK, "hello"}));
    EXPECT_THAT(server.requests(),
                ElementsAre(_, Not(HasSubstr("Authorization")),
                            AllOf(HasSubstr("\r\nAuthorization: Basic TXVm"), EndsWith("form"))));
    // The earlier request, the refused one and its repetition with credentials share one
    // connection.
    EXPECT_EQ(server.connections(), 1);
    // The redirect leads to another server, which must not receive the credentials.
    EXPECT_THAT(elsewhere.requests(), ElementsAre(Not(HasSubstr("Authorization"))));

    // Neither asks for ever: a wrong answer is given four times, and without a user none.
    HttpPeer strict(std::vector<HttpPeer::Answer>(10, {refusal}));
    EXPECT_EQ(post(strict.url()).first, RESULT_FAILURE);
    // One request without credentials and four with them make 5; without a user there is one more,
    // which ends at the refusal.
    EXPECT_EQ(strict.requests().size(), 5u);
    setUser("", "");
    EXPECT_EQ(post(strict.url()).first, RESULT_FAILURE);
    EXPECT_EQ(strict.requests().size(), 6u);
}

TEST_F(HttpAuthorizationTest, GoesThroughAProxyWhenTheServerIsOutOfReach) {
    HttpPeer server;
    server.refuseConnections();
    EXPECT_EQ(post(server.url()).first, RESULT_FAILURE) << "there is no proxy";

    const auto part = reply("who?", "Proxy-Authenticate: Basic realm=\"x\"\r\n", "407 No");
    HttpPeer near({{reply("through")}});
    HttpPeer proxy({{part, HttpPeer::Keep, part.size() - 2},
                    {reply("", "Location: " + near.url() + "\r\n", "302 Found")}});
    const auto info = makeCounted<CHttpProxyInfo>();
    info->Set("127.0.0.1", proxy.port(), 1);
    CProxyManager::Instance().SetProxyInfo(info);
    EXPECT_EQ(post(server.url("/x")), (std::pair<int, std::string>{RESULT_OK, "through"}));
    // A request to a proxy names the full URL and has Proxy-Connection in place of Connection; the
    // credentials come with the second try, which repeats the form.
    EXPECT_THAT(proxy.requests(),
                ElementsAre(AllOf(StartsWith("POST " + server.url("/x") + " HTTP/1.1\r\n"),
                                  HasSubstr("\r\nProxy-Connection: keep-alive\r\n"),
                                  Not(HasSubstr("\r\nConnection:"))),
                            AllOf(HasSubstr("\r\nProxy-Authorization: Basic "), EndsWith("form"))));
    // The redirect target is in reach, so it is asked directly, with a bare path and without proxy
    // headers.
    EXPECT_THAT(near.requests(),
                ElementsAre(AllOf(StartsWith("POST / "), Not(HasSubstr("Proxy-")))));
}

} // namespace
