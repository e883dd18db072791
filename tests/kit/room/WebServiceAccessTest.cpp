/*
 * Drives the web service client against a small HTTP peer in the same process and checks both
 * ends: the requests the peer received and the results the client reported to its sink. A test
 * first queues the peer's answers, which are used up in the order of the requests, then calls Init
 * and posts. The clock is held, so ticks, repeats and timeouts happen only when a test lets time
 * pass, while the network is awaited by polling.
 */
#include "kit/room/web/CWebServiceAccess.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitClock.h"
#include "support/kit/KitTest.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

class WebServiceAccess : public KitTest, public IWebServiceAccessSink {
protected:
    WebServiceAccess() { KitClock::hold(); }

    // Both callbacks write into one list, so a test can check the order of results across the two
    // kinds. A line holds the result, the tag or "question", and the answer or id.
    void OnSubmitQuestionResult(int result, const std::string& id) override {
        heard.push_back(std::to_string(result) + " question " + id);
    }
    void OnPostMessageResult(int result, const std::string& tag,
                             const std::string& answer) override {
        heard.push_back(std::to_string(result) + ' ' + tag + ' ' + answer);
    }

    // Waits for at least this many results; a test that needs the exact number compares the whole
    // list afterwards.
    testing::AssertionResult hears(size_t count) {
        return beatUntil([&] { return heard.size() >= count; });
    }
    testing::AssertionResult isAsked(size_t count) {
        return beatUntil([&] { return site.requests().size() >= count; });
    }

    HttpPeer site;
    CWebServiceAccess access;
    std::vector<std::string> heard;
};

TEST_F(WebServiceAccess, SendsOneRequestAfterTheOtherTheUrgentFirst) {
    // Four answers that keep the connection open, then a 404 for the fifth request.
    for (const char* body : {"1", "2", "3", "4"})
        site.answer({reply(body, "Connection: keep-alive\r\n")});
    site.answer({reply("", "", "404 Not Found")});
    access.Init("http://127.0.0.1:1/old", this, {});
    // The second Init replaces the address of the first, to which nothing is ever sent.
    access.Init(site.url("/api"), this, {});

    access.PostMessage("a", "first", false);
    access.PostMessageByPath("/more", "third");
    access.PostMessage("never", "cancelled", false);
    // Urgent, so it overtakes "third" but not "first", which was posted before it and gets answer
    // 1.
    access.PostMessage("b", "second", true);
    access.CancelPostMessage("never");
    access.SendMessageByGet("/ask?x=1");
    ASSERT_TRUE(isAsked(4));
    access.PostMessage("c", "last", false);

    ASSERT_TRUE(hears(4));
    // The GET uses up answer 4 without a result of its own. The 404 shows up as result 2 with an
    // empty text.
    EXPECT_THAT(heard, ElementsAre("0 a 1", "0 b 2", "0 /more 3", "2 c "));
    EXPECT_THAT(site.requests(),
                ElementsAre(AllOf(StartsWith("POST /api "), EndsWith("first")), EndsWith("second"),
                            StartsWith("POST /api/more "), StartsWith("GET /api/ask?x=1 "),
                            StartsWith("POST /api ")));
    EXPECT_EQ(site.connections(), 1);
}

TEST_F(WebServiceAccess, CollectsReportsUntilItsNextTick) {
    site.answer({reply("<r><qaId>42</qaId></r>")});
    site.answer({reply("")});
    access.Init(site.url(), this, {});
    const WebConference conference{"a&b", 7, 2};
    access.ReportConfStatus(conference, 1);
    // Reports may come from another thread; joining it at once keeps the order 1, 0 certain.
    std::thread([&] { access.ReportConfStatus(conference, 0); }).join();
    access.SubmitQuestion(conference, UserId{8}, "x]]>y");
    KitClock::pass(5s);

    ASSERT_TRUE(isAsked(2));
    const std::string declaration = R"(<?xml version="1.0" encoding="UTF-8"?>)";
    const std::string status = R"(<confStatus siteId="7" confId="a&amp;b" servicetype="2" status=)";
    // The question goes out ahead of the reports made before it, and both reports share one
    // request. In the question "]]>" is split over two CDATA sections, as it would otherwise end
    // the first one early.
    EXPECT_THAT(
        site.requests(),
        ElementsAre(
            EndsWith(declaration +
                     "<qaSubmit><siteId>7</siteId><confId>a&amp;b</confId><userId>8</userId>"
                     "<question><![CDATA[x]]]]><![CDATA[>y]]></question></qaSubmit>"),
            EndsWith(declaration + "<confStatusReport>" + status + "\"1\"/>" + status +
                     "\"0\"/></confStatusReport>")));
    EXPECT_THAT(heard, ElementsAre("0 question 42"));
}

TEST_F(WebServiceAccess, SendsAKeptRequestAgainBeforeAnyOther) {
    site.answer({reply("", "", "500 Oops")});
    site.answer({reply("ok")});
    access.Init(site.url(), this, {.keepFailed = true});
    access.PostMessage("a", "first", false);
    ASSERT_TRUE(beatUntil([&] {
        // The repeat waits for the held clock, so each poll moves it by a second.
        KitClock::pass(1s);
        return !heard.empty();
    }));
    EXPECT_THAT(heard, ElementsAre("0 a ok"));
    EXPECT_THAT(site.requests(), ElementsAre(EndsWith("first"), EndsWith("first")));
}

TEST_F(WebServiceAccess, EndsAPostOnceWhenItsTimeIsUpOrItsAddressIsNone) {
    // The peer leaves the request unread, so no answer can come. The 50 seconds are more than
    // twice the timeout of 20, yet just one result is reported.
    site.setReading(false);
    access.Init(site.url(), this, {.timeout = 20s});
    access.PostMessage("slow", "x", false);
    KitClock::pass(50s);
    EXPECT_THAT(heard, ElementsAre("10014 slow "));

    access.Init("nowhere", this, {});
    access.PostMessage("lost", "x", false);
    // An address that can't be used also ends in a result, 1 with an empty text, instead of
    // silence.
    ASSERT_TRUE(hears(2));
    EXPECT_EQ(heard[1], "1 lost ");
}

} // namespace
