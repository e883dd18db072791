/*
 * Logs the steps of a run and prints the latest ones when a test part fails, the process aborts, a
 * step takes too long or a sanitiser reports. start() installs the handlers and has to come first;
 * after that each step() adds a line and sets the alarm anew. Warnings of Qt go through fault(),
 * which makes them test failures, and the listener then prints the steps that led there.
 */
#include "bench/monkey/Journal.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QSet>
#include <csignal>
#include <cstdio>
#include <deque>
#include <map>
#include <mutex>

#include "platform/view/base/Window.h"
#include "support/Seen.h"

// Weak, so that the program also links without a sanitiser; the address is then null, which die()
// tests.
extern "C" [[gnu::weak]] void __sanitizer_print_stack_trace();

namespace {

constexpr size_t keptSteps = 40;
constexpr unsigned longestStep = 180; // seconds, on a loaded machine

// Recursive because Qt may warn while step() or fault() holds it, and the message handler then
// calls fault() on the same thread.
std::recursive_mutex lock; // warnings come from any thread
std::deque<std::string> lastSteps;
std::map<QString, int> inFront;
int stepCount = 0;

void printLastSteps() {
    for (const auto& step : lastSteps) std::fprintf(stderr, "  %s\n", step.c_str());
}

void die(int signal) {
    std::fprintf(stderr, "%s after:\n", signal == SIGALRM ? "Hangs" : "Aborted");
    printLastSteps();
    if (__sanitizer_print_stack_trace) __sanitizer_print_stack_trace();
    // Ends at once, without destructors or exit handlers, which could hang or fail again.
    _exit(1);
}

/// Tells what led to a failure, also to one that the drivers find.
class Witness : public testing::EmptyTestEventListener {
    void OnTestPartResult(const testing::TestPartResult& result) override {
        if (result.failed()) printLastSteps();
    }
};

/// What Qt says about a machine without screen and graphics card.
bool isAboutTheMachine(const QString& message) {
    return message.startsWith("This plugin does not support");
}

} // namespace

// The sanitisers call these before they end the process.
extern "C" void __asan_on_error() { printLastSteps(); }
extern "C" void __ubsan_on_report() { printLastSteps(); }

namespace journal {

void start() {
    std::signal(SIGABRT, die);
    std::signal(SIGALRM, die);
    // The list of listeners takes ownership.
    testing::UnitTest::GetInstance()->listeners().Append(new Witness);
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& message) {
        if (type != QtDebugMsg && type != QtInfoMsg && !isAboutTheMachine(message))
            fault("Qt warns: " + message.left(300));
    });
}

void step(const QString& what) {
    const std::scoped_lock guard(lock);
    const auto screen = frontScreen();
    ++inFront[screen];
    // Screen and text are filled in by one call, which does not look for markers in what it
    // inserts: a written "%1" stays as it is.
    lastSteps.push_back(QString("%1 %2: %3").arg(++stepCount).arg(screen, what).toStdString());
    if (lastSteps.size() > keptSteps) lastSteps.pop_front();
    // Replaces the alarm of the step before, so the time counts from the latest step.
    alarm(longestStep);
}

int steps() { return stepCount; }

void fault(const QString& what) {
    const std::scoped_lock guard(lock);
    // Compares whole messages, so texts that differ in a number are told separately.
    static QSet<QString> told;
    if (told.contains(what)) return;
    told << what;
    ADD_FAILURE() << what.toStdString();
}

void printScreens() {
    for (const auto& [screen, count] : inFront) std::printf("%7d %s\n", count, qPrintable(screen));
    std::printf("%d steps on %zu screens\n", stepCount, inFront.size());
}

QString frontScreen() {
    // The reference makes typeid give the actual class and not the declared one.
    const auto* screen = ui::Window::shared().topScreen();
    return screen ? seen::nameOf(typeid(*screen)) : "none";
}

} // namespace journal
