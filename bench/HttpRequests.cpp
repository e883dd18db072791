// Fetches files from a local nginx, beside curl: one of 200 MB, and a small one a thousand times on
// a kept connection. Prints the median times.

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <vector>

#include "kit/base/http/CNetHttpRequest.h"
#include "kit/base/http/IHttpGetFile.h"
#include "kit/base/thread/CEventWrapper.h"
#include "kit/base/thread/CThreadManager.h"
#include "support/Figures.h"
#include "support/kit/Nginx.h"

namespace {

constexpr int rounds = 9;
constexpr int requests = 1000;
// A multiple of the 100,000 bytes that measure writes at a time, 2,000 pieces here. Otherwise the
// file would come out larger and checked would abort.
constexpr int fileSize = 200'000'000;

double seconds(auto&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long peakMemory() { // kB
    std::ifstream status("/proc/self/status");
    // VmHWM is the highest resident size so far, so it does not fall when memory is freed. atol
    // skips the blanks after the six characters of the name and stops before the unit.
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::atol(line.c_str() + 6);
    return 0;
}

struct Download : IHttpGetFileSink {
    // Only starts the download; ended tells when it is over. Both members are initialised before
    // this body runs, so the sink is ready for an early result.
    Download(const std::string& url, const std::string& path) {
        std::ignore = getter->Download(url, this, path, false, false);
    }
    void OnDownloadResult(int result, IHttpGetFile*) override {
        // A failure must not pass for a quick download.
        if (result != RESULT_OK) std::abort();
        ended.Signal();
    }
    CSmartPointerT<IHttpGetFile> getter = CreateHttpGetFile();
    CEventWrapper ended;
};

// A chain of requests, one at a time: the constructor sends the first, and each answer sends the
// next through the same request object.
struct Requests : IHttpRequestSink {
    explicit Requests(std::string address) : url(std::move(address)) {
        std::ignore = request->Get(url, this, 0);
    }
    void OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) override {
        if (result != RESULT_OK || data.GetPackageLength() == 0) std::abort();
        // The first answer leaves 999 to go; the thousandth leaves 0 and ends the wait in run.
        if (--left > 0) std::ignore = request->Get(url, this, 0);
        else ended.Signal();
    }
    const std::string url;
    int left = requests;
    CSmartPointerT<IHttpRequest> request = CNetHttpRequest::Create();
    CEventWrapper ended;
};

// The seconds on a thread of its own: the main thread would go at the pace of its heartbeat.
template <class Work, class... Arguments>
double run(CThreadWrapper& thread, const Arguments&... arguments) {
    return seconds([&] {
        std::unique_ptr<Work> work;
        // The work is made and destroyed on the given thread, while the calling one waits. Send
        // has to return after the closure has run, as work is used right after it.
        thread.GetMsgQueue()->Send([&] { work = std::make_unique<Work>(arguments...); });
        work->ended.Wait();
        thread.GetMsgQueue()->Send([&] { work.reset(); });
    });
}

// The seconds without those that the program takes to start.
double curl(const std::string& arguments) {
    const auto call = [](const std::string& what) {
        // -q ignores the user's own settings for curl, and -f turns an HTTP error into a failed
        // exit, which aborts below. The shell fills in SSL_CERT_FILE, so it has to be set.
        const auto command =
            "curl -q -sSf --noproxy '*' --cacert $SSL_CERT_FILE >/dev/null " + what;
        return seconds([&] {
            if (std::system(command.c_str()) != 0) std::abort();
        });
    };
    // Fetching an empty file takes only the time to start: 0.110 s less 0.010 s count as 0.100 s.
    return call(arguments) - call("file:///dev/null");
}

/// Both answer the seconds that they took, and take turns.
void compare(const char* what, auto&& ours, auto&& reference) {
    std::vector<double> kit, curls;
    for (int round = 0; round < rounds; ++round) {
        kit.push_back(ours());
        curls.push_back(reference());
    }
    // Speed is the inverse of time: 300 ms for curl and 200 ms for the kit print as 1.50.
    std::printf("%-28s kit %7.1f ms   curl %7.1f ms   speed %.2f of curl's\n", what,
                median(kit) * 1e3, median(curls) * 1e3, median(curls) / median(kit));
}

void measure(CThreadWrapper& thread) {
    const Nginx server;
    std::ofstream(server.folder / "small") << "a short answer";
    std::ofstream large(server.folder / "large");
    for (int i = 0; i < fileSize; i += 100'000) large << std::string(100'000, 'x');
    // Writes out what is still buffered; without it the server could send a file that lacks its
    // end.
    large.close();

    const std::string copy = server.folder / "copy";
    // Takes a time that is already measured, so the check costs nothing. Removing the copy makes
    // the next run, which writes to the same path, prove itself anew.
    const auto checked = [&copy](double time) {
        if (std::filesystem::file_size(copy) != fileSize) std::abort();
        std::filesystem::remove(copy);
        return time;
    };
    const auto download = [&](const char* what, const std::string& url) {
        compare(
            what, [&] { return checked(run<Download>(thread, url, copy)); },
            [&] { return checked(curl("-o " + copy + " " + url)); });
    };
    // curl runs in processes of its own, so the growth of the peak is this process's alone.
    const long before = peakMemory();
    download("200 MB", server.url("/large"));
    download("200 MB, TLS", server.secureUrl("/large"));
    std::printf("%-28s %ld kB more at the peak\n", "memory", peakMemory() - before);

    const auto small = server.url("/small");
    const auto ask = [&](const char* what, CThreadWrapper& from) {
        // curl expands the range into 1,000 addresses within one process and can keep its
        // connection. The quotes keep the shell away from the question mark and the brackets.
        compare(
            what, [&] { return run<Requests>(from, small); },
            [&] { return curl("'" + small + "?[1-" + std::to_string(requests) + "]'"); });
    };
    ask("1,000 small requests", thread);
    ask("  from the network thread", *CThreadManager::Instance()->GetDefaultNetworkThread());
}

} // namespace

int main() {
    CSmartPointerT<CThreadWrapper> thread;
    std::ignore = CThreadManager::Instance()->CreateTaskThread(thread, true);
    measure(*thread);
    CThreadManager::Shutdown();
}
