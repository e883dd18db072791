// From a mapped paper to its first drawn question: 200 questions against 10.

#include <QGuiApplication>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <ctime>

#include "platform/core/Files.h"
#include "platform/view/base/Window.h"
#include "practice/sheet/LXPracticeViewController.h"

namespace {

QVariantList text(const QString& value) { return {QVariantMap{{"type", "txt"}, {"value", value}}}; }

LXPracticeData paper(int questions) {
    LXPracticeData data;
    for (int number = 1; number <= questions; ++number) {
        LXAnswerSectionData question;
        question.answerType = 1;
        for (const QString letter : {"A", "B", "C", "D"}) {
            question.answer.emplace_back().title = letter;
            question.answer.last().appcontent = text("函数在该点连续但不可导");
        }
        auto& group = data.qlist.emplace_back();
        group.appcontent = text(QString("设函数在闭区间上连续，则下列说法正确的是").repeated(5));
        group.answerdata = {question};
    }
    return data;
}

void tapStart(ui::View* view) {
    if (view->shownText() == "开始做题") return static_cast<ui::Control*>(view)->tap();
    for (auto* below : std::vector(view->subviews())) tapStart(below);
}

double milliseconds(int questions) {
    auto& window = ui::Window::shared();
    std::vector<double> times;
    for (int round = 0; round < 41; ++round) {
        auto data = paper(questions);
        const auto screen = std::make_shared<LXPracticeViewController>(routes::Practice{});
        window.setRoot(std::make_shared<ui::NavigationStack>(screen));
        window.renderNow();
        QCoreApplication::processEvents();
        const auto start = std::clock();
        screen->show(std::move(data));
        tapStart(screen->view());
        window.renderNow();
        times.push_back(1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

} // namespace

int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    const QTemporaryDir home;
    platform::setHomeFolder(home.path());
    const QGuiApplication application(count, arguments);
    ui::Window::shared().show();
    const double small = milliseconds(10);
    const double large = milliseconds(200);
    std::printf("10 questions %.2f ms, 200 questions %.2f ms: %.2f times\n", small, large,
                large / small);
}
