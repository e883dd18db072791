// From a mapped paper to its first drawn question: 200 questions against 10.

#include "practice/sheet/LXPracticeViewController.h"
#include "support/Measuring.h"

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
    LXPracticeData data;
    std::shared_ptr<LXPracticeViewController> screen;
    const auto prepare = [&] {
        data = paper(questions);
        screen = std::make_shared<LXPracticeViewController>(routes::Practice{});
        window.setRoot(std::make_shared<ui::NavigationStack>(screen));
    };
    return medianMilliseconds(prepare, [&] {
        screen->show(std::move(data));
        tapStart(screen->view());
        window.renderNow();
    });
}

} // namespace

int main(int count, char** arguments) {
    const MeasuredWindow headless(count, arguments);
    const double small = milliseconds(10);
    const double large = milliseconds(200);
    std::printf("10 questions %.2f ms, 200 questions %.2f ms: %.2f times\n", small, large,
                large / small);
}
