// Fetches files from a local nginx, beside curl: one of 200 MB, and a small one a thousand times on
// a kept connection.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <vector>

#include "kit/base/CEventWrapper.h"
#include "kit/base/CNetHttpRequest.h"
#include "kit/base/CThreadManager.h"
#include "kit/base/IHttpGetFile.h"
#include "kit/base/Nginx.h"

namespace {

constexpr int requests = 1000;
constexpr int fileSize = 200'000'000;

double seconds(auto&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long peakMemory() { // kB
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::atol(line.c_str() + 6);
    return 0;
}

struct Download : IHttpGetFileSink {
    Download(const std::string& url, const std::string& path) {
        getter->Download(url, this, path, false, false);
    }
    void OnDownloadResult(int result, IHttpGetFile*) override {
        if (result != RESULT_OK) std::abort();
        ended.Signal();
    }
    CSmartPointerT<IHttpGetFile> getter = CreateHttpGetFile();
    CEventWrapper ended;
};

struct Requests : IHttpRequestSink {
    explicit Requests(std::string address) : url(std::move(address)) { request->Get(url, this, 0); }
    void OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) override {
        if (result != RESULT_OK || data.GetPackageLength() == 0) std::abort();
        if (--left > 0) request->Get(url, this, 0);
        else ended.Signal();
    }
    const std::string url;
    int left = requests;
    CSmartPointerT<IHttpRequest> request = CNetHttpRequest::Create();
    CEventWrapper ended;
};

// Runs on a thread of its own, as the downloads of a module do.
template <class Work, class... Arguments>
void run(CThreadWrapper& thread, const Arguments&... arguments) {
    std::unique_ptr<Work> work;
    thread.GetMsgQueue()->Send([&] { work = std::make_unique<Work>(arguments...); });
    work->ended.Wait();
    thread.GetMsgQueue()->Send([&] { work.reset(); });
}

void curl(const std::string& arguments) {
    if (std::system(("curl -sSf --cacert $SSL_CERT_FILE " + arguments).c_str()) != 0) std::abort();
}

void report(const char* what, std::vector<double> ours, std::vector<double> reference) {
    std::sort(ours.begin(), ours.end());
    std::sort(reference.begin(), reference.end());
    const double middle = ours[ours.size() / 2], curls = reference[reference.size() / 2];
    std::printf("%-28s kit %7.1f ms   curl %7.1f ms   speed %.2f of curl's\n", what, middle * 1e3,
                curls * 1e3, curls / middle);
}

} // namespace

int main() {
    CLogWrapper::Instance().SetLevel(0);
    CThreadManager::Instance();
    CSmartPointerT<CThreadWrapper> thread;
    CThreadManager::Instance()->CreateTaskThread(thread, true);
    {
        const Nginx server;
        std::ofstream(server.folder / "small") << "a short answer";
        std::ofstream large(server.folder / "large");
        for (int i = 0; i < fileSize; i += 100'000) large << std::string(100'000, 'x');
        large.close();
        const std::string copy = server.folder / "copy";

        const long before = peakMemory();
        for (const auto& [what, address] : {std::pair("200 MB", server.url("/large")),
                                            std::pair("200 MB, TLS", server.secureUrl("/large"))}) {
            std::vector<double> ours, reference;
            for (int round = 0; round < 7; ++round) {
                std::filesystem::remove(copy);
                ours.push_back(seconds([&] { run<Download>(*thread, address, copy); }));
                std::filesystem::remove(copy);
                reference.push_back(seconds([&] { curl("-o " + copy + " " + address); }));
            }
            report(what, ours, reference);
        }
        std::printf("%-28s %ld kB more at the peak\n", "memory", peakMemory() - before);

        std::vector<double> ours, reference;
        for (int round = 0; round < 7; ++round) {
            ours.push_back(seconds([&] { run<Requests>(*thread, server.url("/small")); }));
            reference.push_back(seconds([&] {
                curl("-o /dev/null '" + server.url("/small?[1-") + std::to_string(requests) + "]'");
            }));
        }
        report("1,000 small requests", ours, reference);
    }
    thread->Destory(0);
    CThreadManager::Shutdown();
}
