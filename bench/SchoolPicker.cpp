// From the arrival of the list of schools to the drawn picker, beside mapping that answer alone.

#include "account/target/LXNodeTableView.h"
#include "support/Measuring.h"

static QByteArray answerWith(int schools) {
    QStringList rows;
    for (int i = 0; i < schools; ++i)
        rows << QString(R"({"id":%1,"name":"师范学院%1","pid":%2,"pname":"北京"})")
                    .arg(i)
                    .arg(i % 31 + 1);
    return (R"({"state":1,"res":{"list":[)" + rows.join(',') + "]}}").toUtf8();
}

int main(int count, char** arguments) {
    const MeasuredWindow headless(count, arguments);
    auto& window = ui::Window::shared();
    auto* list = window.rootView()->add<LXNodeTableView>(
        window.rootView()->bounds(), LXNodeTableView::TwoLevel, QStringList("7"), OnChoice());
    for (const int schools : {2'000, 20'000}) {
        const auto bytes = answerWith(schools);
        const auto map = [&] {
            LXSchoolCommand_output answer;
            mapper::set(answer, JsonDocument(bytes).root());
            return answer;
        };
        const double mapping = medianMilliseconds([] {}, map);
        const double whole = medianMilliseconds([&] { list->showSchools({}); },
                                                [&] {
                                                    list->showSchools(map().list);
                                                    window.renderNow();
                                                });
        std::printf("%d schools: mapped %.2f ms, drawn %.2f ms: %.2f times\n", schools, mapping,
                    whole, whole / mapping);
    }
}
