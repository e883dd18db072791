#include <benchmark/benchmark.h>

#include <QJsonDocument>

#include "api/Mapper.h"

// Mapping a long list beside Qt's parser alone on the same bytes.

namespace {

struct School {
    QString id;
    QString name;
    QString sname;
    std::optional<int> pid;
    QString pname;

    static void fields(auto&& field) {
        field("id", &School::id);
        field("name", &School::name);
        field("sname", &School::sname);
        field("pid", &School::pid);
        field("pname", &School::pname);
    }
};

struct Answer {
    QList<School> list;
    static void fields(auto&& field) { field("res.list", &Answer::list); }
};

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
        Answer answer;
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
