#include <QGuiApplication>
#include <cstdio>

#include "local-service/http/Service.h"

/// local-service [PORT]: runs until it is stopped.
int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(count, arguments);
    const auto port = application.arguments().value(1, "8642").toUShort();
    const local::Service service(port);
    if (!service.isListening()) {
        std::fprintf(stderr, "local-service: port %d is in use\n", port);
        return 1;
    }
    std::printf("http://%s\n", qPrintable(service.address()));
    std::fflush(stdout);
    return application.exec();
}
