/*
 * Feeds replies to the response parser in two deliveries and compares status, body and unread
 * bytes with what is expected. The helper parse() turns a run into one comparable Reply, so the
 * tests are tables: complete or cut-off replies at every cut, and malformed ones cut in the
 * middle. The last test goes past the parser and gives lines straight to the header manager.
 */
#include <gtest/gtest.h>

#include "kit/base/http/CHttpParserT.h"

namespace {

struct Reply {
    int result = RESULT_NO_ROOM; // RESULT_OK when the reply is complete
    int status = -1;
    std::string body;
    std::string rest;

    bool operator==(const Reply&) const = default;
    friend void PrintTo(const Reply& reply, std::ostream* out) {
        *out << reply.result << " status " << reply.status << " body '" << reply.body << "' rest '"
             << reply.rest << "'";
    }
};

// Parses what arrives as two deliveries, cut behind `cut` bytes, and then the end if asked.
Reply parse(std::string_view bytes, size_t cut, bool inParts, bool closes) {
    CHttpResponseHeaderMgr headers;
    CHttpParserT<CHttpResponseHeaderMgr> parser(headers);
    parser.m_bPartCallback = inParts;
    Reply reply;
    std::string keeper;
    for (auto input : {bytes.substr(0, cut), bytes.substr(cut)}) {
        // Parse moves the view past what it has used, so `input` afterwards holds the surplus.
        // With a length of 2 and "hiXY", "XY" goes to `rest`. Once the reply is complete, later
        // bytes go there unparsed.
        if (!parser.IsFinished() && !input.empty()) reply.result = parser.Parse(input);
        // In parts, the body has to be collected after each delivery; otherwise it is taken once,
        // after the loop.
        if (inParts) reply.body += parser.TakeBody(keeper);
        reply.rest += input;
        // A failure gives the same Reply however far the parser had come, so a test need not know
        // where it stopped.
        if (reply.result != RESULT_OK && reply.result != RESULT_NO_ROOM)
            return {reply.result, -1, "", ""};
    }
    // End() is asked only about a reply that is still open. It completes a body without length or
    // chunks, but not one that misses announced bytes.
    const bool finished = parser.IsFinished() || (closes && parser.End());
    reply.result = finished ? RESULT_OK : RESULT_NO_ROOM;
    reply.status = headers.status;
    if (!inParts) reply.body = parser.TakeBody(keeper);
    return reply;
}

TEST(HttpParser, ReadsRepliesWhereverTheyAreCut) {
    // Some rows show which rule wins. A 204 has no body despite its length of 7, a 100 is skipped
    // in favour of the reply behind it, and chunks count more than a length of 0. Chunk sizes are
    // hexadecimal: "00a" stands for the ten bytes "0123456789".
    struct {
        const char* bytes;
        Reply reply;
    } const cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello", {RESULT_OK, 200, "hello", ""}},
        {"HTTP/1.1 200\r\ncontent-length:2\r\n\r\nhiXY", {RESULT_OK, 200, "hi", "XY"}},
        {"HTTP/1.1 204 No Content\r\nContent-Length: 7\r\n\r\n", {RESULT_OK, 204, "", ""}},
        {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 404 No\r\nContent-Length: 1\r\n\r\nx",
         {RESULT_OK, 404, "x", ""}},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: CHUNKED\r\n\r\n"
         "3;name=value\r\nabc\r\n00a\r\n0123456789\r\n0\r\nTrailer: x\r\n\r\nrest",
         {RESULT_OK, 200, "abc0123456789", "rest"}},
        {"HTTP/1.1 200 OK\r\nContent-Length:\t0\r\nTransfer-Encoding:\tchunked\r\n\r\n"
         "1\r\na\r\n0\r\n\r\n",
         {RESULT_OK, 200, "a", ""}},
        {"HTTP/1.1 304 Same\r\nTransfer-Encoding: chunked\r\n\r\n", {RESULT_OK, 304, "", ""}},
        {"HTTP/1.0 200 OK\r\n\r\nuntil the end", {RESULT_OK, 200, "until the end", ""}},
        {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\ncut off",
         {RESULT_NO_ROOM, 200, "cut off", ""}},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nabc",
         {RESULT_NO_ROOM, 200, "abc", ""}},
    };
    // Tries every cut, including 0 and the full length, where one delivery is empty. The outcome
    // must not depend on the cut or on the way the body is collected.
    for (const auto& [bytes, reply] : cases)
        for (size_t cut = 0; cut <= strlen(bytes); ++cut)
            for (const bool inParts : {false, true})
                ASSERT_EQ(parse(bytes, cut, inParts, true), reply)
                    << "cut " << cut << " in parts " << inParts << "\n"
                    << bytes;
}

TEST(HttpParser, RefusesWhatCannotBeAReply) {
    const std::string head = "HTTP/1.1 200 OK\r\n";
    const std::string chunked = head + "Transfer-Encoding: chunked\r\n\r\n";
    // The sizes are chosen around limits: seventeen f's need 68 bits, and the chunk size 12000000
    // is hexadecimal for 301,989,888 bytes, above the length refused a few rows earlier. Endless
    // headers, size lines and trailers must fail as well, not wait for more.
    const std::string cases[] = {
        "\r\n",
        "SSH-2.0-server\r\n",
        "HTTP/2.0 200 OK\r\n",
        "HTTP/1.1 200 OK\nContent-Length: 1\n\nx",
        head + "Content-Length: -1\r\n\r\n",
        head + "Content-Length: 99999999999999999999\r\n\r\n",
        head + "Content-Length: 12x\r\n\r\n",
        head + "Content-Length: 300000000\r\n\r\n", // more than is collected for anybody
        head + "X: " + std::string(300'000, 'x'),
        head + "Transfer-Encoding: gzip, chunked\r\n\r\n0\r\n\r\n",
        chunked + "\r\n",
        chunked + "zz\r\n",
        chunked + "-3\r\nabc",
        chunked + "3\r\nabcd\r\n",
        chunked + "fffffffffffffffff\r\n",
        chunked + "12000000\r\n",
        chunked + std::string(20'000, '0'),
        chunked + "0\r\n" + std::string(70'000, 'x') + "\r\n",
    };
    for (const auto& bytes : cases)
        EXPECT_EQ(parse(bytes, bytes.size() / 2, false, true), (Reply{RESULT_FAILURE, -1, "", ""}))
            << bytes.substr(0, 100);
}

TEST(HttpParser, JoinsRepeatedHeadersByTheirMeaning) {
    CHttpResponseHeaderMgr headers;
    // Names are matched without regard to case and keep their first position. Repeated cookies are
    // joined by a line feed, because a comma may be part of a cookie, Via is joined by commas, and
    // of two Locations the last one counts. A line without a colon is split at its blank.
    for (const char* line :
         {"HTTP/1.1 200 OK\r\n", "set-cookie: a=1\r\n", "Set-Cookie: b=2\r\n", "Via: x\r\n",
          "via: y\r\n", "Location: /a\r\n", "Location: /b\r\n", "no separator\r\n", "\r\n"})
        EXPECT_TRUE(headers.ParseLine(line)) << line;
    EXPECT_TRUE(headers.HaveAllHeaders());
    EXPECT_EQ(headers.HeadersText(),
              "Set-Cookie: a=1\nb=2\r\nVia: x, y\r\nLocation: /b\r\nno: separator\r\n");
}

} // namespace
