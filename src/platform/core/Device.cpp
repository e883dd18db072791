/*
 * Describes the machine once per process, from Qt, the firmware's product name and the settings,
 * and hands out the shared lifecycle signals.
 */
#include "platform/core/Device.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSysInfo>

#include "platform/core/Settings.h"

namespace platform {

static QString hardwareModel() {
    QFile file("/sys/devices/virtual/dmi/id/product_name");
    // Without a readable product name, or with a blank one, the system's name stands in.
    if (!file.open(QIODevice::ReadOnly)) return QSysInfo::prettyProductName();
    const auto name = QString::fromUtf8(file.readAll()).trimmed();
    return name.isEmpty() ? QSysInfo::prettyProductName() : name;
}

Device& Device::current() {
    // Runs at the first call only, so the application's version and the settings have to be in
    // place before it.
    static Device device = [] {
        Device found;
        found.applicationVersion = QCoreApplication::applicationVersion();
        found.systemVersion = QSysInfo::productVersion();
        found.model = hardwareModel();
        if (setting("screen") == "small") found.screen = {320, 568};
        found.hasCamera = QFileInfo(setting("camera")).isReadable();
        found.allowsNotifications = setting("notifications") != "off";
        return found;
    }();
    return device;
}

Lifecycle& Lifecycle::shared() {
    static Lifecycle lifecycle;
    return lifecycle;
}

} // namespace platform
