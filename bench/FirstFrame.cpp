// From the start of the process to its first frame: the application's launch animation, beside an
// empty window of Qt Quick. Then what 3,000 labels cost to set up and to move.

#include <QGuiApplication>
#include <QProcess>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "account/Account.h"
#include "app/AppDelegate.h"
#include "app/AppScreens.h"
#include "platform/core/Files.h"
#include "platform/view/Label.h"
#include "platform/view/Window.h"
#include "ui/Artwork.h"

namespace {

double now() {
    return std::chrono::duration<double, std::milli>(
               std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

/// What one process of that kind reports, in milliseconds.
double measure(const QString& kind) {
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(QCoreApplication::applicationFilePath(), {kind, QString::number(now(), 'f', 3)});
    process.waitForFinished();
    return process.readAllStandardOutput().toDouble();
}

void compare() {
    std::vector<double> empty, ours;
    for (int i = 0; i < 21; ++i) { // by turns, so that a busy machine slows both
        empty.push_back(measure("empty"));
        ours.push_back(measure("launch"));
    }
    std::ranges::sort(empty);
    std::ranges::sort(ours);
    std::printf("first frame: %.1f ms, empty Qt Quick window %.1f ms (medians of %zu)\n",
                ours[ours.size() / 2], empty[empty.size() / 2], ours.size());
}

void moveLabels() {
    auto& window = ui::Window::shared();
    window.show();
    window.renderNow();

    const double start = now();
    auto* page = window.rootView()->add<ui::View>(window.rootView()->bounds());
    for (int i = 0; i < 3000; ++i) {
        page->add<ui::Label>(QRectF(i % 5 * 75, i / 5 % 60 * 11, 75, 11),
                             QString("第 %1 题").arg(i), ui::systemFont(9));
    }
    const double made = now();
    window.renderNow();
    const double shown = now();
    constexpr int frames = 100;
    for (int i = 0; i < frames; ++i) {
        page->setY(i % 7);
        window.renderNow();
    }
    std::printf("3000 labels: made in %.1f ms, first frame %.1f ms, then %.2f ms a frame\n",
                made - start, shown - made, (now() - shown) / frames);
}

} // namespace

int main(int count, char** arguments) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_QUICK_BACKEND", "software");
    }
    QGuiApplication application(count, arguments);
    if (count < 3) {
        if (count < 2) compare();
        moveLabels();
        return 0;
    }
    const double started = QString(arguments[2]).toDouble();
    const auto report = [started] {
        std::printf("%.2f", now() - started);
        std::fflush(stdout);
        std::_Exit(0);
    };
    if (QString(arguments[1]) == "empty") {
        QQuickWindow window;
        window.resize(375, 667);
        QObject::connect(&window, &QQuickWindow::frameSwapped, &application, report,
                         Qt::DirectConnection);
        window.show();
        return QGuiApplication::exec();
    }
    const QTemporaryDir home; // a first start, with everything that it does
    platform::setHomeFolder(home.path());
    artwork::addAll();
    addAppScreens();
    addAccountScreens();
    auto& window = ui::Window::shared();
    QObject::connect(window.quickWindow(), &QQuickWindow::frameSwapped, &application, report,
                     Qt::DirectConnection);
    window.show();
    AppDelegate delegate;
    delegate.didFinishLaunching();
    return QGuiApplication::exec();
}
