// The application as it ships beside an empty window of Qt Quick: the time from the start of the
// process to its first frame, and the memory of a signed-in student's first tab.
// Headless, unless QT_QPA_PLATFORM says otherwise.

#include <QGuiApplication>
#include <QTemporaryDir>
#include <QTimer>
#include <cstdio>

#include "api/account/LXLoginCommand.h"
#include "api/client/ServerConfig.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Renderer.h"
#include "support/Figures.h"
#include "support/Started.h"

using namespace started;

namespace {

constexpr int rounds = 21;

// Signs in from this process, in the home folder that the application is later started with, so
// that it finds the login there.
void signIn() {
    setDefaultConfig();
    platform::UserDefaults::set("firstLaunch", true);
    bool done = false;
    // Only a login that did not fail ends the wait below.
    LXLoginCommand().requestWithDictionary({.email = "小雨", .passwd = "123456"},
                                           [&](auto*, bool failed) { done = !failed; });
    waitFor([&] { return done; });
}

/// With the renderer that the application chooses for itself.
Running emptyWindow() {
    return Running(EMPTY_WINDOW, ui::drawsInSoftware() ? "software" : nullptr);
}

double megabytes(const Running& program, const QByteArray& kind) {
    // A line such as "VmRSS:   102400 kB" is reduced to single spaces, so its second word is the
    // number; 102400 kB make 100 MB. A kind that is not listed gives 0.
    for (const auto& line : program.read("status").split('\n')) {
        const auto words = line.simplified().split(' ');
        if (words[0] == kind + ":") return words[1].toDouble() / 1024;
    }
    return 0;
}

void compareTimes(const QString& home) {
    std::vector<double> empty, later, first;
    for (int round = 0; round < rounds; ++round) { // by turns, so that a busy machine slows all
        // Each program is a temporary that is gone at the end of its statement, so no two of them
        // run at once.
        empty.push_back(emptyWindow().milliseconds);
        later.push_back(Running(APPLICATION).milliseconds);
        // A folder that no earlier round has used makes this a very first start. The signed-in
        // home comes back afterwards for the next round.
        useHome(home + "/new" + QString::number(round));
        first.push_back(Running(APPLICATION).milliseconds);
        useHome(home);
    }
    std::printf("first frame, medians of %d\n", rounds);
    // The ratio is to the empty window's median, so its own line shows 1.00.
    const auto print = [&](const char* name, const std::vector<double>& times) {
        std::printf("  %-18s%7.1f ms  %.2f times\n", name, median(times),
                    median(times) / median(empty));
    };
    print("empty window", empty);
    print("signed in", later);
    print("very first start", first);
}

void compareMemory(local::Service& service) {
    const Running empty = emptyWindow();
    // Has to come before the application starts: the wait below would otherwise be met by a
    // request from compareTimes.
    service.forgetRequests();
    const Running application(APPLICATION);
    waitFor([&] { return !service.requests("/partner/analytics/begin").isEmpty(); });
    bool settled = false;
    // Gives the tab two more seconds after that request, so that memory is read once loading has
    // calmed down.
    QTimer::singleShot(2000, [&] { settled = true; });
    waitFor([&] { return settled; });

    std::printf("resident memory, and the part that is no shared file\n");
    const auto print = [](const char* name, const Running& program) {
        std::printf("  %-18s%7.1f MB  %.1f MB\n", name, megabytes(program, "VmRSS"),
                    megabytes(program, "RssAnon"));
    };
    print("empty window", empty);
    print("first tab", application);
}

} // namespace

int main(int count, char** arguments) {
    // Set before the QGuiApplication below, which reads it when it is made. The programs started
    // later inherit it too.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qunsetenv("DISPLAY");
    }
    // Declared first, so the folder is removed last, after the service and the application object
    // are gone.
    const QTemporaryDir home;
    useHome(home.path());
    qputenv("XDG_RUNTIME_DIR", home.path().toUtf8());
    QGuiApplication::setApplicationName("corvina"); // its folders are the application's
    const QGuiApplication application(count, arguments);

    local::Service service;
    useService(service.address(), home.filePath("settings.json"));
    platform::setSetting("apiUrl", "http://" + service.address());
    // Needs the service's address from the lines above, and has to come before both comparisons,
    // which start the application signed in.
    signIn();
    compareTimes(home.path());
    compareMemory(service);
}
