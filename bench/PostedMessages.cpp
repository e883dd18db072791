// 10,000 messages from one thread to another: through the kits, and through the plainest queue that
// the standard library gives.

#include <benchmark/benchmark.h>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "kit/base/thread/CEventWrapper.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

constexpr int messages = 10'000;

class PlainThread {
public:
    ~PlainThread() {
        post({});
        thread_.join();
    }
    void post(std::function<void()> work) {
        std::scoped_lock lock(lock_);
        pending_.push_back(std::move(work));
        posted_.notify_one();
    }

private:
    void run() {
        for (;;) {
            std::unique_lock lock(lock_);
            posted_.wait(lock, [this] { return !pending_.empty(); });
            const auto batch = std::exchange(pending_, {});
            lock.unlock();
            for (const auto& work : batch) {
                if (!work) return;
                work();
            }
        }
    }

    std::mutex lock_;
    std::condition_variable posted_;
    std::vector<std::function<void()>> pending_;
    std::thread thread_{[this] { run(); }};
};

template <class Post>
void postAll(benchmark::State& state, Post post) {
    for (auto _ : state) {
        int handled = 0;
        CEventWrapper done;
        for (int i = 0; i < messages; ++i)
            post([&] {
                if (++handled == messages) done.Signal();
            });
        done.Wait();
    }
    state.SetItemsProcessed(state.iterations() * messages);
}

void plainQueue(benchmark::State& state) {
    PlainThread thread;
    postAll(state, [&](auto work) { thread.post(work); });
}

void taskThread(benchmark::State& state) {
    CSmartPointerT<CThreadWrapper> thread;
    std::ignore = CThreadManager::Instance()->CreateTaskThread(thread, true);
    postAll(state, [&](auto work) { thread->GetMsgQueue()->Post(work); });
    thread->Destory(0);
}

void networkThread(benchmark::State& state) {
    CThreadWrapper* thread = CThreadManager::Instance()->GetDefaultNetworkThread();
    postAll(state, [&](auto work) { thread->GetMsgQueue()->Post(work); });
}

BENCHMARK(plainQueue)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(taskThread)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(networkThread)->UseRealTime()->MeasureProcessCPUTime();

} // namespace

int main(int count, char** arguments) {
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
