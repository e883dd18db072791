#include <QGuiApplication>

#include "account/Account.h"
#include "app/AppDelegate.h"
#include "app/AppScreens.h"
#include "platform/core/Device.h"
#include "platform/view/Window.h"
#include "ui/Artwork.h"

int main(int count, char** arguments) {
    QGuiApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // for the web page, once one opens
    QGuiApplication::setApplicationName("corvina");
    QGuiApplication::setApplicationDisplayName("Corvina");
    QGuiApplication::setApplicationVersion("2.1");
    QGuiApplication application(count, arguments);

    artwork::addAll();
    addAppScreens();
    addAccountScreens();
    ui::Window::shared().show();
    AppDelegate delegate;
    delegate.didFinishLaunching();
    return application.exec();
}
