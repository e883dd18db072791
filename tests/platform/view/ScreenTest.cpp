#include <gmock/gmock.h>

#include "platform/core/Clock.h"
#include "platform/view/Label.h"
#include "platform/view/Window.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;
using testing::ElementsAre;
using testing::IsEmpty;

QStringList events;

/// Writes down what happens to it.
class Page : public Screen {
public:
    explicit Page(const QString& name) : name_(name) { setTitle(name); }
    ~Page() override { tell("gone"); }

    void viewDidLoad() override {
        view()->setBackgroundColor(rgb(238, 238, 238));
        view()->add<Label>(QRectF(20, 20, 200, 30), name_);
        tell("load");
    }
    void viewWillAppear(bool) override {
        tell("will appear");
        if (hidesBar) navigation()->setBarHidden(true);
    }
    void viewDidLayout() override { tell("layout"); }
    void viewDidAppear(bool) override { tell("appeared"); }
    void viewWillDisappear(bool) override {
        tell("will disappear");
        if (hidesBar) navigation()->setBarHidden(false);
    }
    void viewDidDisappear(bool) override { tell("disappeared"); }
    bool goesBack() override { return mayGo; }

    bool hidesBar = false;
    bool mayGo = true;

private:
    void tell(const QString& event) { events.append(name_ + " " + event); }
    QString name_;
};

struct ScreenTest : testing::Test {
    ScreenTest() {
        Clock::hold(QDateTime(QDate(2020, 1, 1), QTime(12, 0)));
        window.show({375, 667});
        window.setRoot(stack);
        events.clear();
    }

    QStringList take() { return std::exchange(events, {}); }

    Window& window = Window::shared();
    std::shared_ptr<Page> first = std::make_shared<Page>("first");
    std::shared_ptr<NavigationStack> stack = std::make_shared<NavigationStack>(first);
};

TEST_F(ScreenTest, PushesAndPopsInOrderAndLetsGo) {
    stack->push(std::make_shared<Page>("second"));
    EXPECT_THAT(take(), ElementsAre("first will disappear", "second load", "second will appear",
                                    "second layout"));
    Clock::advance(150ms);
    Clock::advance(1s);
    EXPECT_THAT(take(), ElementsAre("first disappeared", "second appeared"));

    stack->tapBack();
    Clock::advance(1s);
    EXPECT_THAT(take(), ElementsAre("second will disappear", "first will appear",
                                    "second disappeared", "first appeared", "second gone"));
}

} // namespace
} // namespace ui
