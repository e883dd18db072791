/*
 * Prepares a process to measure the live class in a real window: it starts the local service,
 * takes its address from the first line that it prints, shows the window and then calls the
 * measurement. The measurement runs before the main loop does, so it has to process events itself.
 */
#pragma once

#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>

#include "api/client/UserDataCenter.h"
#include "kit/facade/OVBroadcastManager.h"
#include "live/LiveLook.h"
#include "live/room/LXVideoLiveChatViewController.h"
#include "platform/core/Files.h"
#include "platform/core/Heaps.h"
#include "platform/core/Settings.h"
#include "platform/view/base/Window.h"
#include "player/PlayerArtwork.h"

inline OVBroadcastManager& manager() { return OVBroadcastManager::sharedBroadcastManager(); }

inline void enterClass() {
    ui::Window::shared().setRoot(
        std::make_shared<LXVideoLiveChatViewController>(ClassEntry{"1", "123456"}));
}

/// The main of a measurement in the window, with the local service in a process of its own.
inline int measureInClass(int count, char** arguments, const std::function<void()>& measure) {
    platform::tuneHeaps();
    const QTemporaryDir home;
    // Comes before the settings are written below, so that they land in the temporary folder.
    platform::setHomeFolder(home.path());
    const QGuiApplication application(count, arguments);
    QProcess service;
    service.start(LOCAL_SERVICE, {"0"});
    // Blocks until the service has printed its address, which the next line needs.
    if (!service.waitForReadyRead()) return 1;
    platform::setSetting("liveSite", QUrl(service.readLine().trimmed()).authority());
    UserDataCenter::defaultCenter().uname = "小雨";
    ui::addPictures(playerPictures());
    ui::addPictures(live::pictures());
    ui::Window::shared().show();

    measure();
    service.kill();
    service.waitForFinished();
    // Queued, because quit() has no effect before exec() runs.
    QTimer::singleShot(0, &application, &QCoreApplication::quit); // the kits end with the main loop
    return application.exec();
}
