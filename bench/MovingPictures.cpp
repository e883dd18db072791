// What a frame of video costs in processor time of all threads: on the picture surface, against an
// image view that is given finished RGB pictures. Run it on a screen, or with
// QT_QPA_PLATFORM=offscreen QT_QUICK_BACKEND=software.

#include <QGuiApplication>
#include <QQuickWindow>
#include <cstdio>

#include "platform/view/base/Window.h"
#include "platform/view/pictures/PictureSurface.h"
#include "support/Figures.h"

namespace {

constexpr int frames = 90;

void measure(const char* what, const QSize& size, const std::function<void()>& showNext) {
    QEventLoop loop;
    QObject::connect(ui::Window::shared().quickWindow(), &QQuickWindow::frameSwapped, &loop,
                     &QEventLoop::quit, Qt::QueuedConnection);
    const double start = processorMilliseconds();
    for (int frame = 0; frame < frames; ++frame) {
        showNext();
        loop.exec();
    }
    std::printf("%4d x %4d  %-16s %5.2f ms\n", size.width(), size.height(), what,
                (processorMilliseconds() - start) / frames);
}

} // namespace

int main(int count, char** arguments) {
    QGuiApplication application(count, arguments);
    auto& window = ui::Window::shared();
    window.show();
    const QRectF frame(0, 64, 375, 211);
    auto* surface = window.rootView()->add<ui::PictureSurface>(frame);
    auto* view = window.rootView()->add<ui::ImageView>(frame);
    view->setContentMode(ui::ContentMode::Fit);
    measure("empty frame", {0, 0}, [&] { window.quickWindow()->update(); });
    for (const QSize size : {QSize(320, 240), QSize(1280, 720), QSize(1920, 1080)}) {
        const int pixels = size.width() * size.height();
        const platform::PlanarPicture planes{size, QByteArray(pixels, 'Q'),
                                             QByteArray(pixels / 4, 'Z'),
                                             QByteArray(pixels / 4, '\xf0')};
        std::array<QImage, 2> images;
        for (auto& image : images) (image = QImage(size, QImage::Format_RGB32)).fill(Qt::blue);
        size_t next = 0;
        measure("surface, planes", size, [&] { surface->showPicture(planes); });
        measure("surface, RGB", size, [&] { surface->showPicture(images[++next % 2]); });
        surface->showPicture(QImage());
        measure("image view", size, [&] { view->setImage(ui::Image(images[++next % 2])); });
        view->setImage({});
    }
}
