/*
 * Runs the request class and the file getter against a real nginx, over plain and encrypted
 * connections. One fixture is the sink for both: a call resets `end` to -1, starts the transfer
 * and beats until a callback stores a result. The last test leaves the fixture aside and ends a
 * whole process while its network thread is still busy with requests.
 */
#include <fstream>

#include "kit/base/http/CNetHttpRequest.h"
#include "kit/base/http/IHttpGetFile.h"
#include "support/kit/KitTest.h"
#include "support/kit/Nginx.h"

namespace {

/// The same client against a server that nobody here has written.
class HttpNginxTest : public KitTest, public IHttpRequestSink, public IHttpGetFileSink {
protected:
    HttpNginxTest() {
        // Numbers in a row make misplaced or repeated pieces visible, as a run of equal bytes
        // would not. It comes to 1,988,890 bytes.
        for (int i = 0; i < 300'000; ++i) content += std::to_string(i) + ' ';
        std::ofstream(server.folder / "file") << content;
        std::filesystem::create_directory(server.folder / "list");
        std::ofstream(server.folder / "list" / "lesson-1") << "x";
    }

    void OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) override {
        end = result;
        body = data.FlattenPackage();
    }
    void OnDownloadResult(int result, IHttpGetFile*) override { end = result; }

    int get(const std::string& url) {
        // Without the reset the wait would end at once with the result of the previous request.
        end = -1;
        body.clear();
        EXPECT_EQ(request->Get(url, this, 0), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return end != -1; }));
        return end;
    }

    Nginx server;
    std::string content;
    CSmartPointerT<IHttpRequest> request = CNetHttpRequest::Create();
    int end = -1;
    std::string body;
};

TEST_F(HttpNginxTest, AnswersRequestsOnAKeptConnection) {
    for (const auto& address : {server.url(""), server.secureUrl("")}) {
        SCOPED_TRACE(address);
        EXPECT_EQ(get(address + "/file"), RESULT_OK);
        // Compared outside EXPECT_EQ, which would print both texts of nearly two megabytes on
        // failure.
        EXPECT_TRUE(body == content);
        EXPECT_EQ(get(address + "/list/"), RESULT_OK) << "in chunks";
        EXPECT_NE(body.find("lesson-1"), body.npos);
        EXPECT_EQ(get(address + "/none"), RESULT_HTTP_STATUS);
        EXPECT_EQ(get(address + "/count"), RESULT_OK);
        // The count is four for both addresses, so it belongs to the connection: /file, /list/,
        // /none and /count all went over the same one, and the error status in between did not end
        // it.
        EXPECT_EQ(body, "4");
        EXPECT_EQ(get(address + "/moved/file"), RESULT_OK);
        EXPECT_TRUE(body == content);
    }
}

TEST_F(HttpNginxTest, MustProveWhoItIs) {
    EXPECT_EQ(get(server.secureUrl("/file", "127.0.0.2")), RESULT_FAILURE);
    // Replaces "http" by "https" and keeps the port, so encryption is tried where plain text is
    // spoken.
    EXPECT_EQ(get("https" + server.url("/file").substr(4)), RESULT_FAILURE) << "speaks plain text";
}

TEST_F(HttpNginxTest, SendsTheRestOfAFile) {
    const auto path = server.folder / "copy";
    for (const auto& address : {server.url("/file"), server.secureUrl("/moved/file")}) {
        // Leaves a part of 1,000,000 bytes, so 988,890 are still to come; the second address
        // reaches them through a redirect.
        std::ofstream(path) << content.substr(0, 1'000'000);
        end = -1;
        const auto getter = CreateHttpGetFile();
        ASSERT_EQ(getter->Download(address, this, path, false, false), RESULT_OK);
        EXPECT_TRUE(beatUntil([this] { return end != -1; }));
        EXPECT_EQ(end, RESULT_OK);
        std::ifstream file(path, std::ios::binary);
        EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(file), {}) == content);
        std::filesystem::remove(path);
    }
}

[[noreturn]] void exitAmidRequests() {
    struct Asker : IHttpRequestSink {
        void ask() {
            request = CNetHttpRequest::Create();
            EXPECT_EQ(request->Get(url, this, 0), RESULT_OK);
        }
        // Every answer starts the next request, so each asker still has one under way when the
        // process ends.
        void OnRequestEnd(int, IHttpRequest*, CDataPackage&) override { ++answers, ask(); }
        std::string url;
        CSmartPointerT<IHttpRequest> request;
        // Atomic, because it is counted on the network thread and read by the thread that calls
        // exit.
        std::atomic<int> answers{0};
    };
    static const Nginx server;
    // Static, because std::exit does not unwind the stack: these objects are destroyed during the
    // exit itself.
    static Asker askers[4];
    for (auto& asker : askers) {
        asker.url = server.secureUrl("/count");
        CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue()->Post(
            [&asker] { asker.ask(); });
    }
    while (askers[0].answers < 3) std::this_thread::sleep_for(1ms);
    std::exit(0);
}

TEST(HttpsDeathTest, TheProcessMayEndAmidEncryptedRequests) {
    // Runs in a child process, which passes only if it ends with code 0; a crash during the exit
    // fails the test.
    EXPECT_EXIT(exitAmidRequests(), testing::ExitedWithCode(0), "");
}

} // namespace
