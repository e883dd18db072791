// What a long thread of comments costs, in processor time: appending a page to 2,000 comments
// against appending it to 20, and a frame while it is flung through (compare with scroll-table,
// run with QT_QPA_PLATFORM=offscreen QT_QUICK_BACKEND=software).

#include "FlingFrames.h"
#include "comments/LXStudyCommentTableView.h"
#include "support/Measuring.h"

namespace {

QList<LXCourseCommentFatherData> comments(int first, int count) {
    const QString sentence = "之前自己看书没懂的地方，这节课十分钟就明白了。";
    QList<LXCourseCommentFatherData> list(count);
    for (int number = first; auto& comment : list) {
        comment.uname = QString("同学 %1").arg(++number);
        comment.content = QString("第 %1 天：").arg(number) + sentence.repeated(1 + number % 2);
        comment.son.resize(number % 4);
        for (auto& reply : comment.son) {
            reply.uname = "晚风";
            reply.funame = comment.uname;
            reply.content = "一起加油！";
        }
    }
    return list;
}

void measureAppending(LXStudyCommentTableView& table, int loaded) {
    const auto page = comments(loaded, 10);
    const auto scrollToEnd = [&] {
        table.setSourceDataArray(comments(0, loaded));
        table.setOffset({0, table.rectForRow({loaded - 2, 0}).top() - table.height()});
    };
    const auto append = [&] {
        table.appendComments(page);
        table.layoutIfNeeded();
    };
    std::printf("a page after %4d comments: median %.2f ms\n", loaded,
                medianMilliseconds(scrollToEnd, append));
}

} // namespace

int main(int count, char** arguments) {
    const MeasuredWindow measured(count, arguments);
    auto& window = ui::Window::shared();
    auto* table = window.rootView()->add<LXStudyCommentTableView>(QRectF(0, 0, 375, 667));
    table->setShowsIndicators(false); // as the plain table

    for (const int loaded : {20, 2000}) measureAppending(*table, loaded);
    for (const double step : {5.0, 40.0, 200.0}) {
        measure("comments", window.quickWindow(), step, [&](double offset) {
            table->setOffset({0, offset});
        });
    }
    table->removeFromSuperview();
}
