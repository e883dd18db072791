#pragma once

#include <QProcess>
#include <QQuickWindow>

#include "MpvMissing.h"

/// Starts the program that our players are measured against, or ends the measurement. Call it once
/// the window is made: where that paints with the processor so does mpv, in its quickest way. Left
/// to itself it would take an imitated OpenGL, which is easy to beat; and without a sound
/// card it would search long for one, and then play no sound at all.
inline void startMpv(QProcess& mpv, const QStringList& arguments) {
    QStringList options{"--no-config", "--no-terminal", "--ytdl=no", "--osc=no",
                        "--ao=pulse,alsa,null"};
    if (QQuickWindow::sceneGraphBackend() == "software")
        options << "--vo=x11"
                << "--profile=sw-fast";
    mpv.start("mpv", options + arguments);
    if (!mpv.waitForStarted()) endWithoutMpv();
}
