#include <QGuiApplication>
#include <QTimer>
#include <cstdio>

#include "kit/room/Routine.h"
#include "local-service/http/Service.h"
#include "local-service/live/LiveServer.h"
#include "local-service/live/class/SampleClasses.h"

/// local-service [PORT]: runs until it is stopped.
int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(count, arguments);
    const auto port = application.arguments().value(1, "8642").toUShort();
    local::Service service(port);
    if (!service.isListening()) {
        std::fprintf(stderr, "local-service: port %d is in use\n", port);
        return 1;
    }
    if (!service.live().isListening())
        std::fprintf(stderr, "local-service: no live classes, as 127.0.0.2 can't be listened at\n");

    // The teachers live on this thread, which rests while there is no class.
    QTimer heartbeat;
    heartbeat.callOnTimeout([&heartbeat, &classes = service.sampleClasses()] {
        RoutineHeartBeat();
        if (!classes.isBusy()) heartbeat.stop();
    });
    service.liveClassEntered.connect(&service, [&](const QString&) { heartbeat.start(20ms); });

    std::printf("http://%s\n", qPrintable(service.address()));
    std::fflush(stdout);
    return application.exec();
}
