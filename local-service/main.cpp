#include <QGuiApplication>
#include <cstdio>

#include "Service.h"

/// local-service [PORT]: runs until it is stopped.
int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(count, arguments);
    const local::Service service(count > 1 ? quint16(atoi(arguments[1])) : 8642);
    std::printf("http://%s\n", qPrintable(service.address()));
    std::fflush(stdout);
    return application.exec();
}
