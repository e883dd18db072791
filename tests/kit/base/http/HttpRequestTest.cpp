/*
 * Sends requests to scripted peers and checks both sides: the bytes that the server saw and the
 * result and body that the sink was given. The sink appends each callback to a list, and end()
 * takes the one entry that a request may leave there. Connections are kept between requests of the
 * same object, so the order of the calls within a test decides which connection is used. Tests of
 * timeouts and retries move the clock rather than wait.
 */
#include "kit/base/http/CNetHttpRequest.h"

#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

namespace {

using namespace testing;

class HttpRequestTest : public KitTest, public IHttpRequestSink {
protected:
    struct End {
        int result;
        std::string body;
        bool operator==(const End&) const = default;
        friend void PrintTo(const End& end, std::ostream* out) {
            *out << end.result << " '" << end.body << "'";
        }
    };

    void OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) override {
        ends.push_back({result, data.FlattenPackage()});
    }

    /// Waits for the next end, and a little longer for one too many.
    End end() {
        EXPECT_TRUE(beatUntil([this] { return !ends.empty(); }));
        // At least four milliseconds of further beats, in which a second callback for the same
        // request would show up.
        for (int i = 0; i < 20; ++i) {
            mainThread()->OnHeartBeat();
            std::this_thread::sleep_for(200us);
        }
        EXPECT_EQ(ends.size(), 1u);
        // The expectations above do not stop the test, so an empty list must be handled here; -1
        // stands for no end at all.
        const auto result = ends.empty() ? End{-1, {}} : ends.front();
        ends.clear();
        return result;
    }
    End get(const std::string& url, int retries = 0) {
        EXPECT_EQ(request->Get(url, this, retries), RESULT_OK);
        return end();
    }

    CSmartPointerT<IHttpRequest> request = CNetHttpRequest::Create();
    std::vector<End> ends;
};

TEST_F(HttpRequestTest, SpeaksAsServersKnowIt) {
    HttpPeer server({{reply("a")}, {reply("b")}});
    const std::string host = "127.0.0.1:" + std::to_string(server.port());

    // The blank is sent as %20, and the fragment behind '#' is not sent at all.
    EXPECT_EQ(get(server.url("/x y?q=1#part")), (End{RESULT_OK, "a"}));
    EXPECT_EQ(request->Post(server.url("/form"), CDataPackage::Copy("a=1&b=2"), this, 0),
              RESULT_OK);
    EXPECT_EQ(end(), (End{RESULT_OK, "b"}));

    const std::string agent =
        "User-Agent: Mozilla/5.0 (Macintosh; Intel Mac OS X 10_10_5) AppleWebKit/600.8.9 (KHTML, "
        "like Gecko) Version/8.0.8 Safari/600.8.9\r\n";
    // Compares whole requests, so a change in the order or spelling of any header fails here. The
    // GET states a length of 0 too.
    EXPECT_THAT(server.requests(),
                ElementsAre("GET /x%20y?q=1 HTTP/1.1\r\nHost: " + host + "\r\nAccept: */*\r\n" +
                                agent + "Connection: keep-alive\r\nContent-Length: 0\r\n\r\n",
                            "POST /form HTTP/1.1\r\nHost: " + host + "\r\nAccept: */*\r\n" + agent +
                                "Connection: keep-alive\r\nContent-Length: 7\r\n"
                                "Content-Type: application/x-www-form-urlencoded\r\n\r\na=1&b=2"));
    // Both requests went over one connection, since the first reply left it open.
    EXPECT_EQ(server.connections(), 1);
}

TEST_F(HttpRequestTest, TellsHowEachReplyEnded) {
    const std::string head = "HTTP/1.1 200 OK\r\n";
    const std::string chunked = head + "Transfer-Encoding: chunked\r\n\r\n";
    // A complete reply with a status like 404 still brings its body, and here 204 counts as
    // RESULT_HTTP_STATUS too. Bytes beyond the stated length are left out of the body. A reply
    // that breaks off gives an empty body, even if "hello" had already come.
    struct {
        HttpPeer::Answer answer;
        End end;
    } const cases[] = {
        {{reply("")}, {RESULT_OK, ""}},
        {{reply("hello"), HttpPeer::Keep, 17}, {RESULT_OK, "hello"}},
        {{chunked + "2\r\nab\r\n1\r\nc\r\n0\r\n\r\n", HttpPeer::Keep, 49}, {RESULT_OK, "abc"}},
        {{head + "\r\nto the end", HttpPeer::Close, 19}, {RESULT_OK, "to the end"}},
        {{reply("lost", "", "404 Not Found")}, {RESULT_HTTP_STATUS, "lost"}},
        {{reply("", "", "204 No Content")}, {RESULT_HTTP_STATUS, ""}},
        {{reply("hello") + "surplus"}, {RESULT_OK, "hello"}},
        // What is cut off is no answer, wherever it is cut.
        {{"", HttpPeer::Close}, {RESULT_FAILURE, ""}},
        {{"HTTP/1.1 200", HttpPeer::Close}, {RESULT_FAILURE, ""}},
        {{head + "Content-Length: 9\r\n\r\nhello", HttpPeer::Close}, {RESULT_FAILURE, ""}},
        {{chunked + "9\r\nhello", HttpPeer::Close}, {RESULT_FAILURE, ""}},
        {{head + "\r\nto the end", HttpPeer::Reset, 19}, {RESULT_FAILURE, ""}},
        {{"SSH-2.0-server\r\n"}, {RESULT_FAILURE, ""}},
        {{"HTTP/1.1 301 Moved\r\nContent-Length: 0\r\n\r\n"}, {RESULT_FAILURE, ""}},
        // Neither does what never ends.
        {{head + "X: y\r\n", HttpPeer::GoOnForEver, 17}, {RESULT_FAILURE, ""}},
        {{chunked + "0\r\nX: y\r\n", HttpPeer::GoOnForEver, 50}, {RESULT_FAILURE, ""}},
    };
    for (const auto& [answer, expected] : cases) {
        // A new server for each row, so that no row runs on a connection which the previous one
        // kept or broke.
        HttpPeer server({answer});
        EXPECT_EQ(get(server.url()), expected) << answer.bytes;
    }
    HttpPeer nobody;
    nobody.refuseConnections();
    EXPECT_EQ(get(nobody.url()), (End{RESULT_FAILURE, ""}));
}

TEST_F(HttpRequestTest, AsksTheServerThatItWasTold) {
    // The second reply closes its connection, which the client finds out no earlier than its next
    // request to this server.
    HttpPeer first({{reply("1")}, {reply("3"), HttpPeer::Close}, {reply("4")}});
    HttpPeer second({{reply("2")}});
    EXPECT_EQ(get(first.url()).body, "1");
    EXPECT_EQ(get(second.url()).body, "2");
    EXPECT_EQ(get(first.url()).body, "3");
    // The server has closed the kept connection meanwhile.
    EXPECT_EQ(get(first.url()).body, "4");
    // One connection for each reply: "1" came over the first, which was given up for the other
    // server, "3" over the second, and "4" over a third, because the second was closed. No retry
    // was allowed, so a kept connection that has died does not count as a failed try.
    EXPECT_EQ(first.connections(), 3);
}

TEST_F(HttpRequestTest, DoesNotPostAgainWhatTheServerHasBegunToAnswer) {
    // The second reply loses two of its four bytes, so the client sees "pa" and the end. The third
    // answer is there to expose a repeated payment and must stay unused.
    HttpPeer server({{reply("1")}, cutOff(reply("paid"), 2), {reply("paid twice")}});
    EXPECT_EQ(get(server.url()).body, "1");
    // Goes over the kept connection, where a lost request may be sent again, but not once a reply
    // has begun.
    EXPECT_EQ(request->Post(server.url(), CDataPackage::Copy("pay"), this, 0), RESULT_OK);
    EXPECT_EQ(end(), (End{RESULT_FAILURE, ""}));
    EXPECT_EQ(server.requests().size(), 2u);
}

TEST_F(HttpRequestTest, FollowsRedirectsToTheEnd) {
    const auto moved = [](const std::string& where) {
        return HttpPeer::Answer{reply("moved", "Location: " + where + "\r\n", "302 Found")};
    };
    HttpPeer target({{reply("there")}});
    // The first target is relative: "next?a=1" seen from /dir/page is /dir/next?a=1. The second is
    // absolute and leads to another server.
    HttpPeer server({moved("next?a=1"), moved(target.url("/x"))});
    EXPECT_EQ(request->Post(server.url("/dir/page"), CDataPackage::Copy("form"), this, 0),
              RESULT_OK);
    EXPECT_EQ(end(), (End{RESULT_OK, "there"}));
    EXPECT_THAT(server.requests(),
                ElementsAre(StartsWith("POST /dir/page "), StartsWith("POST /dir/next?a=1 ")));
    // Method and form survive both redirects, across the change of server too.
    EXPECT_THAT(target.requests(), ElementsAre(AllOf(StartsWith("POST /x "), EndsWith("form"))));

    HttpPeer circle(std::vector(50, moved("/")));
    EXPECT_EQ(get(circle.url()), (End{RESULT_FAILURE, ""}));
    // The first request and ten redirects; the peer had 50 answers ready, so it was the client
    // that stopped.
    EXPECT_EQ(circle.requests().size(), 11u);
    HttpPeer wrong({moved("ftp://a/")});
    EXPECT_EQ(get(wrong.url()), (End{RESULT_FAILURE, ""}));
}

TEST_F(HttpRequestTest, TriesAgainASecondLaterWhileTriesAreLeft) {
    // Two tries fail and the third succeeds, within the three retries allowed below.
    HttpPeer server({{"", HttpPeer::Close}, {"", HttpPeer::Close}, {reply("ok")}});
    EXPECT_EQ(request->Post(server.url(), CDataPackage::Copy("body"), this, 3), RESULT_OK);
    const auto start = GetTickCount();
    EXPECT_TRUE(beatUntil([&] {
        skipPause();
        return !ends.empty();
    }));
    // Two pauses of a second each lie between three tries, so at least 2000 ticks must have
    // passed.
    EXPECT_GE(GetTickCount() - start, 2000u);
    EXPECT_EQ(end(), (End{RESULT_OK, "ok"}));
    // Each try sends the whole body, so the request must still have it after a failure.
    EXPECT_THAT(server.requests(), AllOf(SizeIs(3), Each(EndsWith("\r\n\r\nbody"))));
}

TEST_F(HttpRequestTest, GivesUpAServerThatIsSilentForAMinute) {
    HttpPeer server({{"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhel"}});
    ASSERT_EQ(request->Get(server.url(), this, -1), RESULT_OK);
    // Turned down by the call itself; the request under way goes on and reports its own end below.
    EXPECT_EQ(request->Get(server.url(), this, -1), RESULT_NOT_INITIALIZED) << "one at a time";
    // The request has to be with the server before the clock jumps, so that the silence falls into
    // the wait for the reply.
    ASSERT_TRUE(beatUntil([&] { return server.requests().size() == 1; }));
    advance(61s);
    // The three bytes that did arrive are not handed out.
    EXPECT_EQ(end(), (End{RESULT_TIMEOUT, ""}));
}

TEST_F(HttpRequestTest, BringsTheBodyInPartsWhenAsked) {
    // The first answer is empty, so the test itself speaks for the server and decides which bytes
    // come together.
    HttpPeer server({{""}, cutOff(reply("abcdef"), 3)});
    ASSERT_EQ(request->GetInParts(server.url(), this), RESULT_OK);
    ASSERT_TRUE(beatUntil([&] { return server.requests().size() == 1; }));
    server.say("HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\n");
    // The head alone must not cause a callback. Beating here gives a wrong one time to arrive, and
    // end() would then count two.
    beatFor(10ms);
    server.say("abcd");
    // Four of six bytes are passed on at once; the final result comes together with the last two.
    EXPECT_EQ(end(), (End{RESULT_MORE_FOLLOWS, "abcd"}));
    server.say("ef");
    EXPECT_EQ(end(), (End{RESULT_OK, "ef"}));

    ASSERT_EQ(request->GetInParts(server.url(), this), RESULT_OK);
    // Waits for both callbacks directly, because end() accepts just one. Parts already passed on
    // cannot be taken back, so "abc" stays delivered and the failure follows with an empty body.
    EXPECT_TRUE(beatUntil([&] { return ends.size() == 2; }));
    EXPECT_THAT(ends, ElementsAre(End{RESULT_MORE_FOLLOWS, "abc"}, End{RESULT_FAILURE, ""}));
}

} // namespace
