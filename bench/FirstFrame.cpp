// The application as it ships beside an empty window of Qt Quick: the time from the start of the
// process to its first frame, and the memory of a signed-in student's first tab.
// Headless, unless QT_QPA_PLATFORM says otherwise.

#include <QElapsedTimer>
#include <QFile>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <cstdio>

#include "api/account/LXLoginCommand.h"
#include "api/client/ServerConfig.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"

namespace {

constexpr int rounds = 21;

/// The service goes on answering meanwhile.
void waitUntil(const std::function<bool()>& condition) {
    QTimer patience;
    patience.setSingleShot(true);
    patience.start(60'000);
    while (!condition()) {
        if (!patience.isActive()) qFatal("waited in vain");
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

/// The folders of the programs that are started from now on.
void useHome(const QString& folder) {
    for (const QByteArray kind : {"DATA", "CACHE", "CONFIG"})
        qputenv("XDG_" + kind + "_HOME", folder.toUtf8() + "/" + kind);
}

void useService(const QString& address, const QString& settingsFile) {
    QJsonObject settings{{"loghits", address}};
    for (const auto name : {"apiUrl", "backupListUrl", "partners"})
        settings[name] = "http://" + address;
    platform::replaceFile(settingsFile, QJsonDocument(settings).toJson());
    qputenv("CORVINA_SETTINGS", settingsFile.toUtf8());
    platform::setSetting("apiUrl", "http://" + address);
}

void signIn() {
    setDefaultConfig();
    platform::UserDefaults::set("firstLaunch", true);
    bool done = false;
    LXLoginCommand().requestWithDictionary({{"email", "小雨"}, {"passwd", "123456"}},
                                           [&](auto*, bool failed) { done = !failed; });
    waitUntil([&] { return done; });
}

/// A program that has shown its first frame, which Qt Quick's own log tells.
class Running {
public:
    explicit Running(const char* program) {
        QElapsedTimer time;
        time.start();
        process_.start(program, {});
        QByteArray log;
        waitUntil([&] {
            log += process_.readAllStandardError().toLower();
            return log.contains("frame rendered");
        });
        milliseconds = double(time.nsecsElapsed()) / 1e6;
    }
    ~Running() {
        process_.kill();
        process_.waitForFinished();
    }

    double megabytes(const QByteArray& kind) const {
        QFile file(QString("/proc/%1/status").arg(process_.processId()));
        if (!file.open(QIODevice::ReadOnly)) qFatal("the program has ended");
        for (const auto& line : file.readAll().split('\n')) {
            const auto words = line.simplified().split(' ');
            if (words[0] == kind + ":") return words[1].toDouble() / 1024;
        }
        return 0;
    }

    double milliseconds = 0;

private:
    QProcess process_;
};

double median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

void compareTimes(const QString& home) {
    std::vector<double> empty, later, first;
    for (int round = 0; round < rounds; ++round) { // by turns, so that a busy machine slows all
        empty.push_back(Running(EMPTY_WINDOW).milliseconds);
        later.push_back(Running(APPLICATION).milliseconds);
        useHome(home + "/new" + QString::number(round));
        first.push_back(Running(APPLICATION).milliseconds);
        useHome(home);
    }
    std::printf("first frame, medians of %d\n", rounds);
    const auto print = [&](const char* name, const std::vector<double>& times) {
        std::printf("  %-18s%7.1f ms  %.2f times\n", name, median(times),
                    median(times) / median(empty));
    };
    print("empty window", empty);
    print("signed in", later);
    print("very first start", first);
}

void compareMemory(local::Service& service) {
    const Running empty(EMPTY_WINDOW);
    service.forgetRequests();
    const Running application(APPLICATION);
    waitUntil([&] { return !service.requests("/partner/analytics/begin").isEmpty(); });
    bool settled = false;
    QTimer::singleShot(2000, [&] { settled = true; });
    waitUntil([&] { return settled; });

    std::printf("resident memory, and the part that is no shared file\n");
    const auto print = [](const char* name, const Running& program) {
        std::printf("  %-18s%7.1f MB  %.1f MB\n", name, program.megabytes("VmRSS"),
                    program.megabytes("RssAnon"));
    };
    print("empty window", empty);
    print("first tab", application);
}

} // namespace

int main(int count, char** arguments) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_QUICK_BACKEND", "software");
        qunsetenv("DISPLAY");
    }
    const QTemporaryDir home;
    useHome(home.path());
    qputenv("XDG_RUNTIME_DIR", home.path().toUtf8());
    qputenv("QT_LOGGING_RULES", "qt.scenegraph.time.renderloop=true");
    qputenv("QT_FORCE_STDERR_LOGGING", "1");
    QGuiApplication::setApplicationName("corvina"); // its folders are the application's
    const QGuiApplication application(count, arguments);

    local::Service service;
    useService(service.address(), home.filePath("settings.json"));
    signIn();
    compareTimes(home.path());
    compareMemory(service);
}
