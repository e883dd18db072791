#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QIcon>
#include <QTimer>

#include "api/client/DeviceIdentity.h"
#include "app/AppDelegate.h"
#include "features/Features.h"
#include "kit/base/core/CLogWrapper.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Heaps.h"
#include "platform/core/Settings.h"
#include "platform/media/MoviePlayer.h"
#include "platform/net/HttpClient.h"
#include "platform/net/SingleInstance.h"
#include "platform/view/base/Renderer.h"
#include "platform/view/base/Window.h"

/// What is still on its way to the service may take another second; the window is gone by then.
static void finishRequests() {
    const QDeadlineTimer end(1000);
    QCoreApplication::processEvents(); // the screens go, and have something to send
    QTimer::singleShot(1000, [] {});   // ends the last wait
    while (platform::HttpClient::shared().isBusy() && !end.hasExpired())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

/// What the first frame needn't wait for.
static void joinDesktop() {
    QGuiApplication::setWindowIcon(QPixmap::fromImage(ui::Image::named("application").pixels(2)));
    platform::registerSchemes({"velmar", platform::setting("wechatId")});
    ui::MoviePlayer::loadAtRest();
}

/// application [ADDRESS]: one that is already running comes to the front and gets the address. A
/// second one would write the same files.
int main(int count, char** arguments) {
    platform::tuneHeaps();
    // In the system's list of what sounds.
    setenv("PULSE_PROP_OVERRIDE", "application.name=Corvina", 0);
    // For the web page, once one opens. Only where OpenGL draws: it loads the graphics driver.
    QGuiApplication::setAttribute(Qt::AA_ShareOpenGLContexts, !ui::drawsInSoftware());
    QGuiApplication::setApplicationName("corvina");
    QGuiApplication::setApplicationDisplayName("Corvina");
    QGuiApplication::setApplicationVersion("2.1");
    QGuiApplication application(count, arguments);
    const auto address = application.arguments().value(1);
    const auto start = platform::startAlone(address);
    if (start == platform::Start::Blocked)
        qCritical("Corvina is running already, and doesn't answer.");
    if (start != platform::Start::Alone) return start == platform::Start::Blocked;

    if (platform::setting("kitLog") == "on") CLogWrapper::Instance().SetLevel(LEVEL_FUNC);
    recoverUUID();
    auto& window = ui::Window::shared();
    window.show(platform::Device::current().screen);
    AppDelegate delegate;
    addFeatures(delegate);
    delegate.didFinishLaunching();
    window.leadLifecycle();
    if (!address.isEmpty()) delegate.openUrl(address);

    platform::receiveUrls([&](const QString& url) {
        window.comeToFront();
        if (!url.isEmpty()) delegate.openUrl(url);
    });
    window.firstFrame.connect(&delegate, joinDesktop);
    const int result = application.exec();
    platform::Lifecycle::shared().willTerminate();
    delegate.closeTabs();
    finishRequests();
    return result;
}
