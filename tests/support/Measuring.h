#pragma once

#include <QGuiApplication>
#include <QTemporaryDir>
#include <cstdio>
#include <optional>

#include "app/AppDelegate.h"
#include "features/Features.h"
#include "platform/core/Files.h"
#include "platform/view/base/Window.h"
#include "support/Figures.h"

/// The window without a screen and with a home folder of its own and everything that features put
/// into it, for a measurement.
class MeasuredWindow {
public:
    MeasuredWindow(int& count, char** arguments) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_QUICK_BACKEND", "software");
        qputenv("XDG_RUNTIME_DIR", home_.path().toUtf8());
        platform::setHomeFolder(home_.path());
        application_.emplace(count, arguments);
        addFeatures(delegate_.emplace());
        ui::Window::shared().show();
    }

private:
    QTemporaryDir home_;
    std::optional<QGuiApplication> application_;
    std::optional<AppDelegate> delegate_;
};

/// Processor time of the work alone.
double medianMilliseconds(const auto& prepare, const auto& work) {
    std::vector<double> times;
    for (int round = 0; round < 41; ++round) {
        prepare();
        ui::Window::shared().renderNow();
        QCoreApplication::processEvents();
        const double start = processorMilliseconds();
        work();
        times.push_back(processorMilliseconds() - start);
    }
    return median(times);
}
