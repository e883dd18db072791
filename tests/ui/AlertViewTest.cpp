/*
 * Checks where LXAlertView puts its buttons and when it closes. The tests show alerts on a Page,
 * find views by their text, compare their frames and tap them.
 */
#include "ui/LXAlertView.h"

#include "Page.h"

namespace {

QRectF place(const QString& text) {
    auto* view = Page::find(text);
    // A missing view gives an empty rectangle, so the comparison fails instead of the test
    // crashing.
    return view ? view->frame() : QRectF();
}

struct AlertViewTest : Page {
    void tap(const QString& text) {
        Clock::advance(1s); // no double click
        Page::tap(text);
    }
};

TEST_F(AlertViewTest, ItsButtonsStandInARowOrBelowEachOther) {
    auto* row = new LXAlertView("", "确定删除吗？");
    row->addAction({"取消", LXAlertAction::Outlined});
    row->addAction({"确定"});
    row->show(page);
    window.renderNow();
    const auto message = place("确定删除吗？");
    EXPECT_EQ(message.topLeft(), QPointF(16, 20 + 66 + 16)); // right below the picture
    // Two buttons of 82 with a gap of 16 fill 180, the width of a single stacked button below: the
    // second starts at 16 + 82 + 16 = 114.
    EXPECT_EQ(place("取消"), QRectF(16, message.bottom() + 20, 82, 40));
    EXPECT_EQ(place("确定"), QRectF(114, message.bottom() + 20, 82, 40));
    EXPECT_EQ(find("确定")->superview()->frame().center(), window.rootView()->bounds().center());
    tap("取消");

    // The message is only white space and takes no room: the buttons start 20 below the title.
    auto* stack = new LXAlertView("选择", " \n", {}, LXAlertView::Stacked);
    for (const auto title : {"一", "二", "三"}) stack->addAction({title});
    stack->show(page);
    window.renderNow();
    const double y = place("选择").bottom() + 20;
    EXPECT_EQ(place("一"), QRectF(16, y, 180, 40));
    // Each button is 40 high with a gap of 10, so the third starts at y + 100 and ends at y + 140;
    // a margin of 16 makes y + 156.
    EXPECT_EQ(place("三"), QRectF(16, y + 100, 180, 40));
    EXPECT_EQ(find("三")->superview()->height(), y + 156);
    tap("三");
    EXPECT_TRUE(window.overlay()->subviews().empty());
}

TEST_F(AlertViewTest, RunsTheActionWhileItIsStillShownAndThenCloses) {
    int below = 0;
    // Fills the page beneath the alerts and counts the taps that get through to it.
    page->add<ui::Button>(page->bounds(), "页面")->onTap = [&] { ++below; };
    QString ran;
    const auto handler = [&](const LXAlertAction& action) {
        ran += action.actionTitle;
        EXPECT_TRUE(find("提示"));
    };
    auto* alert = new LXAlertView("提示", "");
    alert->addAction({"好", LXAlertAction::Filled, handler});
    alert->show(page);
    // Neither closes the alert nor reaches the button beneath, as the count of 0 near the end
    // confirms.
    hands::tap({10, 10}); // beside it
    EXPECT_TRUE(find("提示"));
    tap("好");
    EXPECT_EQ(ran, "好");
    EXPECT_FALSE(find("提示"));

    (new LXAlertView("无按钮", ""))->showInView(page); // still can be closed
    // An alert without actions brings a cancel button of its own.
    tap("取消");
    EXPECT_FALSE(find("无按钮"));

    auto* part = page->add<ui::View>(page->bounds());
    auto* last = new LXAlertView("离开", "");
    last->addAction({"走", LXAlertAction::Filled, [&](auto&) {
                         // The alert is gone when its handler returns, so closing must not touch
                         // it afterwards.
                         delete part; // with the alert in it
                     }});
    last->showInView(part);
    tap("走");
    EXPECT_EQ(below, 0);
    // With every alert closed, the page gets taps again.
    tap("页面");
    EXPECT_EQ(below, 1);
}

} // namespace
