#pragma once

#include <QSizeF>
#include <QString>

#include "platform/core/Signal.h"

namespace platform {

enum class DataNetwork { None, Mobile2G, Mobile3G, Mobile4G, Wifi, Unknown };

/// What the application runs on. Tests set it.
struct Device {
    QString applicationVersion;
    QString systemVersion; // all its parts, "12.5"
    QString model;
    QSizeF screen{375, 667}; // points
    bool hasCamera = false;
    bool allowsNotifications = true; // unless the setting "notifications" is "off"
    DataNetwork dataNetwork = DataNetwork::Unknown;

    /// The version's first two parts as a number, for "%0.1f".
    double systemVersionNumber() const { return systemVersion.section('.', 0, 1).toDouble(); }

    static Device& current();
};

/// What happens to the application as a whole.
struct Lifecycle {
    Signal<> willResignActive;
    Signal<> didBecomeActive; // also once after launch
    Signal<> willEnterForeground;
    Signal<> didEnterBackground;
    Signal<> willTerminate;

    static Lifecycle& shared();
};

} // namespace platform
