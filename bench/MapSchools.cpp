#include <benchmark/benchmark.h>

#include <QJsonDocument>

#include "api/LXSchoolCommand.h"

// Mapping the list of all schools beside Qt's parser alone on the same bytes.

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

void mapSchools(benchmark::State& state) {
    for (auto _ : state) {
        const JsonDocument document(bytes());
        LXSchoolCommand_output answer;
        mapper::set(answer, document.root());
        if (answer.list.size() != 20000) state.SkipWithError("lost rows");
    }
}
BENCHMARK(mapSchools)->Unit(benchmark::kMillisecond);

void qtParserAlone(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(QJsonDocument::fromJson(bytes()));
}
BENCHMARK(qtParserAlone)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
