/*
 * Downloads files from scripted servers and checks the reported result, the file left on disk and
 * the ranges that were asked for. Downloads are started on the getter, whose callbacks append to a
 * list of results, and result() takes them out in the order in which they came. Each test works in
 * a temporary folder of its own. Where a stall or a pause matters, the tests move the clock
 * instead of waiting.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "kit/base/http/IHttpGetFile.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitTest.h"

namespace {

using namespace testing;

// Builds the reply to a request for everything from byte `first` on. With "0123456789" and 4 the
// body is "456789" and the header says "bytes 4-9/10".
std::string partOf(const std::string& file, size_t first, const std::string& headers = "") {
    return reply(file.substr(first),
                 "Content-Range: bytes " + std::to_string(first) + "-" +
                     std::to_string(file.size() - 1) + "/" + std::to_string(file.size()) + "\r\n" +
                     headers,
                 "206 Partial Content");
}

// Gives one entry per request, so the position in the list tells which request asked for what.
// "Range: bytes=4-" becomes "4-", and a request without a range becomes an empty string.
std::vector<std::string> rangesOf(const std::vector<std::string>& requests) {
    std::vector<std::string> ranges;
    for (const auto& request : requests) {
        const std::string name = "\r\nRange: bytes=";
        const auto start = request.find(name);
        ranges.push_back(start == request.npos ? "" : request.substr(start + name.size()));
        // Cuts at the end of the header line. Without a '\r' find gives npos, and the minimum then
        // leaves the string as it is.
        ranges.back().resize(std::min(ranges.back().find('\r'), ranges.back().size()));
    }
    return ranges;
}

class HttpGetFileTest : public KitTest, public IHttpGetFileSink {
protected:
    HttpGetFileTest() {
        // A writable array, because mkdtemp puts the real name in place of the X's.
        char name[] = "/tmp/get-file-XXXXXX";
        folder = mkdtemp(name);
        path = folder / "file";
    }
    ~HttpGetFileTest() override { std::filesystem::remove_all(folder); }

    void OnDownloadResult(int result, IHttpGetFile*) override { results.push_back(result); }
    void OnDownloadProgress(int, IHttpGetFile*) override { onProgress(); }

    // An error may come from the call itself or later through the sink; both end up as the return
    // value. Waiting after a refused start would be waiting for a callback that need not come.
    int download(const std::string& url, bool keepRetrying = false) {
        const int started = getter->Download(url, this, path, keepRetrying, false);
        return started == RESULT_OK ? result() : started;
    }
    // Takes the oldest result and leaves later ones for the next call. -1 stands for no result at
    // all, after the expectation has already failed.
    int result() {
        EXPECT_TRUE(beatUntil([this] {
            // Asked again on every poll, since one download may pause several times between its
            // tries.
            if (results.empty()) skipPause();
            return !results.empty();
        }));
        if (results.empty()) return -1;
        const int first = results.front();
        results.erase(results.begin());
        return first;
    }

    void write(const std::string& text) { std::ofstream(path) << text; }
    std::string content() const {
        std::ifstream file(path, std::ios::binary);
        // The marker tells a missing file from an empty one, which the tables below treat as
        // different outcomes.
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(no file)";
    }

    std::filesystem::path folder;
    std::filesystem::path path;
    CSmartPointerT<IHttpGetFile> getter = CreateHttpGetFile();
    std::vector<int> results;
    // Does nothing by default but must be callable: an empty std::function would throw in the
    // callback.
    std::function<void()> onProgress = [] {};
};

TEST_F(HttpGetFileTest, FetchesWhatIsMissing) {
    const std::string ranges = "Accept-Ranges: bytes\r\n";
    // Each row has the file before, the server's answers in order, the result, the file after and
    // the range of each request. In "cut off twice" the first answer loses 9 of 10 bytes, which
    // leaves "0", so the next request asks for "1-". That answer loses 4 of its 9 bytes, the file
    // then holds "012345", and the last request asks for "6-". In "another file by now" the total
    // changes from 10 to 7, so the download starts again without a range.
    struct {
        const char* what;
        const char* before;
        std::vector<HttpPeer::Answer> answers;
        int result;
        const char* after;
        std::vector<std::string> ranges; // of the requests
    } const cases[] = {
        {"all", "", {{reply("0123456789")}}, RESULT_OK, "0123456789", {""}},
        {"the rest", "0123", {{partOf("0123456789", 4)}}, RESULT_OK, "0123456789", {"4-"}},
        {"the rest, cut off",
         "01",
         {cutOff(partOf("0123456789", 2), 3), {partOf("0123456789", 7)}},
         RESULT_OK,
         "0123456789",
         {"2-", "7-"}},
        {"cut off twice",
         "",
         {cutOff(reply("0123456789", ranges), 9),
          cutOff(partOf("0123456789", 1), 4),
          {partOf("0123456789", 6)}},
         RESULT_OK,
         "0123456789",
         {"", "1-", "6-"}},
        {"cut off behind the head",
         "",
         {cutOff(reply("abc", ranges), 3), {reply("abc")}},
         RESULT_OK,
         "abc",
         {"", ""}},
        {"cut off behind the last byte",
         "a",
         {{"HTTP/1.1 206 Part\r\nContent-Range: bytes 1-2/3\r\nTransfer-Encoding: chunked\r\n\r\n"
           "2\r\nbc",
           HttpPeer::Close}},
         RESULT_OK,
         "abc",
         {"1-"}},
        {"less than the rest",
         "",
         {cutOff(reply("0123456789", ranges), 8),
          {reply("234", "Content-Range: bytes 2-4/*\r\n", "206 Part")},
          {partOf("0123456789", 5)}},
         RESULT_OK,
         "0123456789",
         {"", "2-", "5-"}},
        {"ranges ignored", "0123", {{reply("abcdef")}}, RESULT_OK, "abcdef", {"4-"}},
        {"ranges refused",
         "0123",
         {{reply("", "", "416 No")}, {reply("abc")}},
         RESULT_OK,
         "abc",
         {"4-", ""}},
        {"another file by now",
         "",
         {cutOff(reply("0123456789", ranges), 5), {partOf("abcdefg", 5)}, {reply("abcdefg")}},
         RESULT_OK,
         "abcdefg",
         {"", "5-", ""}},
        {"no ranges, cut off",
         "",
         {cutOff(reply("0123456789"), 5)},
         RESULT_FAILURE,
         "(no file)",
         {""}},
        {"to the end",
         "",
         {{"HTTP/1.1 200 OK\r\n\r\nabc", HttpPeer::Close}},
         RESULT_OK,
         "abc",
         {""}},
        {"to the end, lost",
         "",
         {{"HTTP/1.1 200 OK\r\n\r\nabc", HttpPeer::Reset}},
         RESULT_SOCKET_FAILED,
         "abc",
         {""}},
        {"chunks",
         "",
         {{"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n"
           "3\r\nabc\r\n0\r\n\r\n"}},
         RESULT_OK,
         "abc",
         {""}},
        {"nothing", "", {{reply("")}}, RESULT_OK, "", {""}},
        {"no such file",
         "01",
         {cutOff(reply("x", "", "404 No"), 1)},
         RESULT_NOT_FOUND,
         "01",
         {"2-"}},
        {"no reply", "", {{"", HttpPeer::Close}}, RESULT_SOCKET_FAILED, "", {""}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        // An empty `before` still creates a file, so those rows start with zero bytes on disk and
        // are expected to ask without a range.
        write(row.before);
        // A new server for each row, so its list of requests holds nothing from the row before.
        HttpPeer server(row.answers);
        EXPECT_EQ(download(server.url()), row.result);
        EXPECT_EQ(content(), row.after);
        EXPECT_EQ(rangesOf(server.requests()), row.ranges);
        std::filesystem::remove(path);
    }
}

TEST_F(HttpGetFileTest, GivesUpAServerThatNeverGetsFurther) {
    const auto tooLong = cutOff(reply("abcdef", "Accept-Ranges: bytes\r\n"), 3);
    // Every round keeps the download from completing: a full reply that breaks off after "abc"
    // each time, the same in turn with a refused range, a part that starts at byte 2 though byte 0
    // is missing, and a range of three bytes around a body of six.
    const std::vector<HttpPeer::Answer> rounds[] = {
        {tooLong},
        {tooLong, {reply("", "", "416 No")}},
        {{partOf("abcdef", 2)}},
        {{reply("abcdef", "Content-Range: bytes 0-2/3\r\n", "206 Part")}},
    };
    for (const auto& round : rounds) {
        HttpPeer server;
        // The answers of a round are repeated in turn. In the second round the even ones break off
        // and the odd ones are 416, so there is an answer at hand for many tries.
        for (size_t i = 0; i < 30; ++i) server.answer(round[i % round.size()]);
        // An empty path keeps the data in memory, so no file from an earlier round can be
        // continued.
        ASSERT_EQ(getter->Download(server.url(), this, "", false, false), RESULT_OK);
        EXPECT_EQ(result(), RESULT_FAILURE) << round.back().bytes;
    }
}

TEST_F(HttpGetFileTest, ServesOneAfterTheOtherWhateverBecomesOfThem) {
    HttpPeer server({{reply("", "", "404 No")}, {reply("in memory")}, {reply("last")}});
    HttpPeer nobody;
    nobody.refuseConnections();
    // All four are started before the first has ended. Their results must come in the order of the
    // calls, although the second could be turned down at once.
    EXPECT_EQ(getter->Download(server.url("/1"), this, path, false, false), RESULT_OK);
    EXPECT_EQ(getter->Download("no address", this, path, false, false), RESULT_OK);
    EXPECT_EQ(getter->Download(nobody.url(), this, path, false, false), RESULT_OK);
    EXPECT_EQ(getter->Download(server.url("/2"), this, "", false, false), RESULT_OK);
    EXPECT_EQ(result(), RESULT_NOT_FOUND);
    EXPECT_EQ(result(), RESULT_INVALID_ARGUMENT);
    EXPECT_NE(result(), RESULT_OK);
    EXPECT_EQ(result(), RESULT_OK);
    ASSERT_TRUE(getter->GetMemoryData());
    EXPECT_EQ(getter->GetMemoryData()->FlattenPackage(), "in memory");
    EXPECT_EQ(getter->GetUrlText(false), "/2");

    // The proxy refuses connections, yet the download must succeed, with the server's third
    // answer.
    EXPECT_EQ(getter->DownloadViaProxy(server.url("/3"), nobody.url(), this, path, false, false),
              RESULT_OK);
    EXPECT_EQ(result(), RESULT_OK);
    EXPECT_EQ(content(), "last");
}

TEST_F(HttpGetFileTest, TwoDownloadsDoNotMixInOneFile) {
    const std::string body(200'000, 'x');
    HttpPeer server({{reply(body)}, {reply(body)}});
    const auto other = CreateHttpGetFile();
    for (const auto& each : {getter, other})
        ASSERT_EQ(each->Download(server.url(), this, path, false, false), RESULT_OK);
    // Both downloads are accepted, and which of them gets the file is left open, hence the
    // comparison without order. The loser must not have touched the content.
    EXPECT_THAT((std::vector{result(), result()}), UnorderedElementsAre(RESULT_OK, RESULT_FAILURE));
    EXPECT_EQ(content(), body);
}

TEST_F(HttpGetFileTest, WaitsForAFileThatIsNotThereYetWhenAsked) {
    HttpPeer server({{"", HttpPeer::Close}, {reply("", "", "404 No")}, {reply("abc")}});
    // With the last flag set, a 404 is a reason to ask again; the tests above, which leave it
    // unset, get RESULT_NOT_FOUND for it. The three requests counted below are the closed
    // connection, the 404 and the file.
    ASSERT_EQ(getter->Download(server.url(), this, path, true, true), RESULT_OK);
    EXPECT_EQ(result(), RESULT_OK);
    EXPECT_EQ(content(), "abc");
    EXPECT_EQ(server.requests().size(), 3u);
}

TEST_F(HttpGetFileTest, GoesOnAfterAStall) {
    // Promises six bytes, sends three and keeps the connection open, so that nothing but the clock
    // can reveal the stall.
    HttpPeer server({{"HTTP/1.1 200 OK\r\nContent-Length: 6\r\nAccept-Ranges: bytes\r\n\r\nabc"},
                     {partOf("abcdef", 3)},
                     {""}});
    ASSERT_EQ(getter->Download(server.url(), this, path, false, false), RESULT_OK);
    // 50 percent is three of six bytes. The clock may move only after they have arrived, or there
    // would be nothing to go on from.
    ASSERT_TRUE(beatUntil([this] { return getter->GetProgress() == 50; }));
    advance(61s);
    EXPECT_EQ(result(), RESULT_OK);
    EXPECT_EQ(content(), "abcdef");

    ASSERT_EQ(getter->Download(server.url(), this, "", false, false), RESULT_OK);
    // The third request must have reached the server before the clock jumps, so that the silence
    // measured is the server's.
    ASSERT_TRUE(beatUntil([&] { return server.requests().size() == 3; }));
    advance(61s);
    EXPECT_EQ(result(), RESULT_TIMEOUT) << "without a word from the server";
}

TEST_F(HttpGetFileTest, StopTakesBackWhatIsUnfinished) {
    HttpPeer server({{reply("done")}, {"HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\nabc"}});
    EXPECT_EQ(download(server.url()), RESULT_OK);
    // Stopping after the end must leave the finished file alone.
    getter->Stop();
    EXPECT_EQ(content(), "done");

    std::filesystem::remove(path);
    // Asks for retries, so that a try which outlives Stop would show as a third request.
    ASSERT_EQ(getter->Download(server.url(), this, path, true, false), RESULT_OK);
    ASSERT_TRUE(beatUntil([this] { return getter->GetProgress() == 50; }));
    getter->Stop();
    EXPECT_EQ(content(), "(no file)");
    // Gives a forgotten retry both the time to fall due and the beats to run in.
    advance(10s);
    beatFor(10ms);
    EXPECT_THAT(results, IsEmpty());
    EXPECT_EQ(server.requests().size(), 2u);
}

TEST_F(HttpGetFileTest, SaysNothingMoreOnceItIsReleased) {
    HttpPeer server({{reply("all at once")}});
    // Lets go of the getter from inside its own callback. The whole reply comes at once, so the
    // result would be next in line, and it must not reach the sink any more.
    onProgress = [this] { getter = nullptr; };
    ASSERT_EQ(getter->Download(server.url(), this, path, false, false), RESULT_OK);
    ASSERT_TRUE(beatUntil([this] { return !getter; }));
    EXPECT_THAT(results, IsEmpty());
}

TEST_F(HttpGetFileTest, ReportsADiskThatTakesNoMore) {
    // By default this signal ends the process when a file grows past the limit. Ignored, it lets
    // the write fail with an error that can be reported.
    signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Lowers the soft limit and keeps the hard one, because an ordinary process may not raise a
    // hard limit again.
    const rlimit small{100'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    HttpPeer server({{reply(std::string(500'000, 'x'))}});
    EXPECT_EQ(download(server.url()), RESULT_FAILURE);
    // The limit holds for the whole process, so it is put back before anything else is written.
    setrlimit(RLIMIT_FSIZE, &before);

    path = folder / "no folder" / "file";
    EXPECT_EQ(download(server.url()), RESULT_OPEN_FAILED);
}

} // namespace
