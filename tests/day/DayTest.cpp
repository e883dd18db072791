/*
 * Plays one long day of a student against the real service and application, which run as processes
 * on a virtual display. Each step is a function that acts and checks through Student, and it
 * starts from the screen, the account and the purchases that the steps before it left, so their
 * order in the test matters. The fixture owns the desktop and the programs; the service has to
 * start first, because its address goes into the application's environment. Later the application
 * starts again with the service stopped and has to play the lesson from what the first run stored.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTime>
#include <QUrl>
#include <thread>

#include "day/Student.h"

using namespace std::chrono_literals;

namespace day {
namespace {

const Thing back = iconAt(26, 42);
const Thing player = view("LXCCPlayerView");
const Thing lessons = "马克思主义基本原理";
const Thing firstLesson = "马克思主义的产生与发展";

void registers(Student& she) {
    const Thing begin = iconAt(187, 563);
    // Matches 10 to 59 only, so the countdown has to be seen before it drops to 9.
    const Thing countdown = textWith("^[1-5][0-9]$");
    she.see(view("IntroductionView")).scrollTo(begin, 1).tap(begin);
    she.tap("注册")
        .type("手机号", "13900001111")
        .type("用户名", "awen")
        .type("输入密码", "secret1");
    she.tap("发送验证码").see(countdown).type("验证码", "1234").pressEnter().see("完善资料");
}

void namesHerTarget(Student& she) {
    she.tap("本科院校").tap("北京").tap("京华师范大学");
    she.tap("报考专业").tap("哲学").tap("哲学").tap("逻辑学");
    she.tap("添加报考学校").tap("北京").tap("京华大学");
    she.tap("考研年份").tap("完成");
    she.tap("考试科目").tap("政治").tap("英语一").tap("数学一").tap("保存");
    she.see("政治,英语一,数学一").tap("开始学习");
    she.tap("我的").see("awen").see("京华大学, 逻辑学");
}

void buysTwoCourses(Student& she) {
    const Thing recorded = "考研政治全程班";
    const Thing live = textWith("直播长线班");
    she.tap("课程").see("联报优惠");
    // The numbers seen after each purchase count the cart, 1 and then 2, and the button for paying
    // repeats the 2.
    she.scrollTo(recorded).tap(recorded).tap("加入购物车").see("1").tap(back);
    she.scrollTo(live).tap(live).tap("加入购物车").see("2").tap("购物车");
    she.tap("去结算(2)").see("应付：¥2860.00").compose("请输入真实姓名", "wangwen", "王文");
    she.tap("提交订单");
    she.tap("确认支付").see("支付成功").tap("开始学习").see(lessons);
}

void watchesALesson(Student& she) {
    const Thing play = iconAt(187, 125);
    she.tap(lessons).see(firstLesson).tap(play).watch(player);
}

void downloadsIt(Student& she) {
    const Thing download = iconAt(308, 304);
    she.tap(download).tap("1").tap(back).tap(back);
    she.tap("我的").tap("课程缓存").see(lessons).see("1个视频").tap(back);
}

/// A question that comes by itself takes nothing in its first half second.
void reads(Student& she, const char* question) {
    she.see(question);
    std::this_thread::sleep_for(500ms);
}

void sitsAPaper(Student& she) {
    // The chapters take turns, so every one is among those of the last days.
    const Thing paper = "每日一练：函数、极限与连续";
    she.tap("练习").tap("数学一").tap("每日一练").see(textWith("每日一练："));
    she.scrollTo(paper).tap(paper).tap("开始做题");
    she.see("第1题").tap("B");
    reads(she, "第2题");
    she.tap("A"); // B would be right
    reads(she, "第3题");
    she.tap("下一题");
    // This question follows her own tap, so it needs no pause as in reads().
    she.see("第4题").tap("B");
    reads(she, "第5题");
    she.tap("去交卷").tap("交卷并查看结果"); // the others have no choices
    // Two of the three questions with choices are right, the first and the fourth: 2/3 is 66.67%,
    // shown cut off and not rounded to 67.
    she.see("正确率66%");
    she.tap(back).see("66%正确率").tap(back);
}

void asksAQuestion(Student& she) {
    she.tap("我的").tap("我的答疑").see("您暂时没有答疑").tap("+ 添加答疑");
    she.tap("请选择科目").tap("政治");
    she.compose("用一句话概括你的问题", "shenmeshizhexue", "什么是哲学");
    she.type("请详细描述你的问题", "Lesson 1, at 0:20").tap("提交");
    // The anchors demand the whole text, so a longer one that merely contains her question doesn't
    // count.
    she.see("未解决").see(textWith('^' + she.written() + '$')).tap(back);
}

void attendsTheClass(Student& she) {
    const Thing teacher = view("OVVideoView");
    she.tap("课程").tap(textWith("正在直播：")).tap(textWith("正在直播:")).tap("正在\n直播");
    she.watch(teacher).compose("说点什么吧", "laoshihao", "老师好").accept().pressEnter();
    she.see("awen :")
        .see(textWith('^' + she.written() + " $"))
        .see(textWith("@awen")); // the teacher has read it
    she.tap(teacher).tap(back);
}

void watchesAReplay(Student& she) {
    const Thing teacher = view("VodGLView");
    she.tap("看回放").watch(teacher).see(textWith("老师晚上好"));
    she.tap(teacher).see(textWith("/00:02:00")).tap(back).see("直播列表");
}

void watchesTheDownload(Student& she) {
    const Thing play = iconAt(333, 187); // in full screen
    // Nobody signs in after the second start: with the service gone, her name can only come from
    // the home folder that both runs share.
    she.tap("我的").see("awen").tap("课程缓存").tap(lessons).tap(firstLesson);
    she.tap(play).watch(player);
}

/// The real programs as processes on a desktop of their own.
class Day : public testing::Test {
protected:
    void startService() {
        service_ = desktop_.start("service", {LOCAL_SERVICE, "0"});
        address_ = service_->firstLine("http://.*");
    }

    void stopService() {
        // A service that ended early fails the test here; stop() alone would return quietly.
        service_->expectRunning();
        service_->stop();
        // Or the service of a test next door might get the port, and the application's requests.
        deadPort_.bind(QHostAddress::LocalHost, quint16(address_.port()), QTcpSocket::ShareAddress);
    }

    void startApplication() {
        const auto socket = folder_.filePath("onlooker");
        // The number gives each run its own output file, application-1.txt and then
        // application-2.txt, so closeApplication() judges only the run it closes.
        application_ = desktop_.start(QString("application-%1").arg(++starts_), {APPLICATION},
                                      {{"CORVINA_SERVICE", address_.authority()},
                                       {"QT_PLUGIN_PATH", PLUGIN_FOLDER},
                                       {"QT_QPA_GENERIC_PLUGINS", "onlooker:" + socket}});
        student_.emplace(desktop_, *application_, socket);
    }

    void closeApplication() {
        student_->closeWindow();
        application_->expectCleanEnd();
        student_.reset();
        // Program merges both output channels, so a single warning from the application or its
        // libraries is enough to fail the test.
        EXPECT_EQ(application_->output().toStdString(), "") << "on the terminal";
    }

    // The picture shows the state after the action. If the action throws, this one is skipped,
    // GoogleTest records the failure, and TearDown() takes the picture instead.
    void step(const QString& name, void (*action)(Student&)) {
        std::cout << qPrintable(QTime::currentTime().toString() + " She " + name) << std::endl;
        action(*student_);
        savePicture(name);
    }

    void TearDown() override {
        if (!HasFailure()) return;
        // The folder would otherwise vanish with the fixture, and the pictures and outputs with
        // it.
        folder_.setAutoRemove(false);
        savePicture("fails");
        if (student_)
            std::cout << "Last seen: " << qUtf8Printable(student_->lastSeenTexts().join(" | "));
        std::cout << "\nPictures of the steps and what the programs wrote are in "
                  << qUtf8Printable(folder_.path()) << std::endl;
    }

private:
    void savePicture(const QString& name) {
        // Two digits keep the files in the order of the steps, as in "01 registers.png".
        const auto file = QString("%1 %2.png").arg(++pictures_, 2, 10, QChar('0')).arg(name);
        desktop_.picture().save(folder_.filePath(file));
    }

    // Declared first and so destroyed last: the desktop and the programs below write into this
    // folder until they end.
    QTemporaryDir folder_;
    Desktop desktop_{folder_.path()};
    std::unique_ptr<Program> service_;
    QUrl address_;
    QTcpSocket deadPort_;
    std::unique_ptr<Program> application_;
    std::optional<Student> student_;
    int starts_ = 0;
    int pictures_ = 0;
};

TEST_F(Day, OfAStudent) {
    startService();
    startApplication();
    step("registers", registers);
    step("names her target", namesHerTarget);
    step("buys two courses", buysTwoCourses);
    step("watches a lesson", watchesALesson);
    step("downloads it", downloadsIt);
    step("sits a paper", sitsAPaper);
    step("asks a question", asksAQuestion);
    step("attends the class", attendsTheClass);
    step("watches a replay", watchesAReplay);
    closeApplication();

    stopService();
    startApplication();
    step("watches the download", watchesTheDownload);
    closeApplication();
}

} // namespace
} // namespace day

int main(int count, char** arguments) {
    // GoogleTest takes its own flags out of the arguments before Qt sees them.
    testing::InitGoogleTest(&count, arguments);
    const QCoreApplication application(count, arguments);
    return RUN_ALL_TESTS();
}
