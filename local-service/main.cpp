#include <QGuiApplication>
#include <cstdio>

#include "local-service/http/Service.h"
#include "local-service/live/LiveServer.h"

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
    CLogWrapper::Instance().SetLevel(LEVEL_WARN);
    if (!service.live().isListening())
        std::fprintf(stderr, "local-service: no live classes, as 127.0.0.2 can't be listened at\n");
    std::printf("http://%s\n", qPrintable(service.address()));
    std::fflush(stdout);
    return application.exec();
}
