#include <benchmark/benchmark.h>
#include <malloc.h>

#include <QJsonDocument>

#include "api/account/LXSchoolCommand.h"

// Mapping the list of all schools beside Qt's parser alone on the same bytes. Memory that is new to
// the process can cost more than the work itself, and left alone the allocator would give it to one
// of the two only. So each is measured twice: in fresh memory, and in memory that was used before.

namespace {

const QByteArray& bytes() {
    static const QByteArray made = [] {
        QString text = R"({"state":1,"version":"5","res":{"list":[)";
        for (int i = 0; i < 20000; ++i) {
            if (i) text += ',';
            text += QString(R"({"id":%1,"name":"师范学院%1","pid":%2,"pname":"北京"})")
                        .arg(i)
                        .arg(i % 31);
        }
        return (text + "]}}").toUtf8();
    }();
    return made;
}

void prepareMemory(benchmark::State& state) {
    state.PauseTiming();
    bytes();
    if (state.range(0)) malloc_trim(0);
    state.ResumeTiming();
}

void mapSchools(benchmark::State& state) {
    for ([[maybe_unused]] auto run : state) {
        prepareMemory(state);
        const JsonDocument document(bytes());
        LXSchoolCommand_output answer;
        mapper::set(answer, document.root());
        if (answer.list.size() != 20000) state.SkipWithError("lost rows");
    }
}
BENCHMARK(mapSchools)->ArgName("fresh")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void qtParserAlone(benchmark::State& state) {
    for ([[maybe_unused]] auto run : state) {
        prepareMemory(state);
        benchmark::DoNotOptimize(QJsonDocument::fromJson(bytes()));
    }
}
BENCHMARK(qtParserAlone)->ArgName("fresh")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int count, char** arguments) {
    mallopt(M_MMAP_MAX, 0); // memory goes back to the system only when asked to
    mallopt(M_TRIM_THRESHOLD, -1);
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
