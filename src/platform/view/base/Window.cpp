#include "platform/view/base/Window.h"

#include <qpa/qwindowsysteminterface.h>

#include <QCoreApplication>
#include <QScreen>
#include <cmath>

#include "platform/core/Device.h"
#include "platform/view/base/QuickWindow.h"
#include "platform/view/base/Renderer.h"
#include "platform/view/screens/Covering.h"
#include "platform/view/text/InputPanel.h"

namespace ui {
namespace {

/// A layer as large as the window that takes no touches itself.
class Clear : public View {
public:
    Clear() { setStretch(FlexibleWidth | FlexibleHeight); }
    View* hitTest(const QPointF& point) override {
        View* hit = View::hitTest(point);
        return hit == this ? nullptr : hit;
    }
};

Window* made = nullptr;

/// What the desktop puts around a window isn't known until it is there.
constexpr int titleBar = 40;

/// As large as the screen has room for.
QSize fitting(const QSizeF& points, const QScreen& screen) {
    const QSizeF room = screen.availableSize() - QSize(0, titleBar);
    const double scale =
        std::min({1.0, room.width() / points.width(), room.height() / points.height()});
    return (points * scale).toSize();
}

} // namespace

Window& Window::shared() {
    if (made) return *made;
    if (drawsInSoftware()) QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    made = new Window;
    // The window has to go before the application does. Its views may still ask for it meanwhile.
    qAddPostRoutine([] {
        delete made;
        made = nullptr;
    });
    return *made;
}

Window::Window() : window_(std::make_unique<QuickWindow>(willDraw)) {
    for (View*& layer : layers_) layer = window_->root()->add<Clear>();
    window_->setPoints(screenSize());
    QObject::connect(
        window_.get(), &QQuickWindow::frameSwapped, window_.get(), [this] { firstFrame(); },
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

Window::~Window() { InputPanel::shared().dismiss(); } // while its screen is still there to be told

void Window::show(const QSizeF& points) {
    platform::Device::current().screen = points;
    window_->setPoints(points);
    window_->resize(fitting(points, *window_->screen()));
    window_->setMinimumSize((points / 2).toSize());
    for (Screen* screen = root(); screen; screen = screen->presented()) {
        screen->place(layer(Layer::Screens)->bounds());
    }
    window_->show();
}

void Window::beSeen() {
    const Qt::WindowStates states = window_->windowStates();
    // The desktop gives the keyboard to a window that comes back.
    if (states & Qt::WindowMinimized) InputPanel::shared().dismiss();
    window_->setWindowStates(states & ~Qt::WindowMinimized);
    window_->raise();
}

void Window::comeToFront() {
    beSeen();
    window_->requestActivate();
}

bool Window::isMinimised() const { return window_->windowState() == Qt::WindowMinimized; }

void Window::leadLifecycle() {
    auto& lifecycle = platform::Lifecycle::shared();
    QObject::connect(window_.get(), &QWindow::windowStateChanged,
                     [&lifecycle, wasAway = false](Qt::WindowState state) mutable {
                         const bool isAway = state == Qt::WindowMinimized;
                         if (isAway == wasAway) return;
                         wasAway = isAway;
                         if (isAway) {
                             lifecycle.willResignActive();
                             lifecycle.didEnterBackground();
                         } else {
                             lifecycle.willEnterForeground();
                             lifecycle.didBecomeActive();
                         }
                     });
    lifecycle.didBecomeActive();
}

QSizeF Window::size() const { return window_->root()->size(); }

void Window::setBackgroundColor(const QColor& color) { window_->setColor(color); }

View* Window::rootView() const { return window_->root(); }

void Window::showOverlay(const platform::Living* owner, View* view) {
    layer(Layer::Overlay)->addSubview(view);
    owner->atEnd(view, [view] { view->removeFromSuperview(); });
    const Screen* screen = screenOf(owner);
    if (!screen) return;
    const auto follow = weakly(screen, [screen, view] { view->setHidden(!screen->isShown()); });
    coveringChanged().connect(view, follow);
    view->setHidden(!screen->isShown());
}

void Window::turnDialogs(double degrees) {
    View* dialogs = layer(Layer::Dialogs);
    dialogs->setRotation(degrees);
    dialogs->setFrame(rootView()->bounds());
    window_->setUpright(degrees);
}

void Window::setRoot(const ScreenRef& screen) {
    if (const auto old = std::exchange(root_, screen)) old->leaveWindow();
    if (!screen || root_ != screen) return;
    View* screens = layer(Layer::Screens);
    View* view = screen->view();
    if (root_ != screen) return;
    screens->insertSubview(view, 0);
    screen->appear(false);
    if (root_ != screen) return;
    screen->place(screens->bounds());
    screen->didAppear(false);
}

Screen* Window::topScreen() const { return root_ ? root_->frontmost() : nullptr; }

void Window::touchBegan(const QPointF& at) { window_->sendTouch(QEvent::MouseButtonPress, at); }

void Window::touchMoved(const QPointF& at) { window_->sendTouch(QEvent::MouseMove, at); }

void Window::touchEnded(const QPointF& at) { window_->sendTouch(QEvent::MouseButtonRelease, at); }

void Window::turnWheel(const QPointF& at, const QPointF& delta) {
    window_->turnWheel(at, {delta, false});
}

void Window::pinch(const QPointF& center, double factor) {
    touches().pinched(factor, center);
    touches().pinchEnded();
}

void Window::endPress() { window_->endPress(); }

QImage Window::picture(double scale) {
    const double upright = window_->upright();
    window_->setUpright(0);
    const QSize before = window_->size();
    resizeNow((size() * scale / window_->devicePixelRatio()).toSize());
    window_->prepareFrame();
    QImage picture = window_->grabWindow();
    resizeNow(before);
    window_->setUpright(upright);
    return picture;
}

/// Without waiting for the display to say that the size is a new one.
void Window::resizeNow(const QSize& size) {
    using System = QWindowSystemInterface;
    using Now = System::SynchronousDelivery;
    if (size == window_->size()) return;
    window_->resize(size);
    System::handleGeometryChange<Now>(window_.get(), {window_->position(), size});
    System::handleExposeEvent<Now>(window_.get(), QRect({0, 0}, size));
}

void Window::renderNow() {
    window_->prepareFrame();
    window_->grabWindow();
}

double Window::pixelsPerPoint() const { return window_->pixelsPerPoint(); }

double Window::inWholePixels(double points) const {
    const double scale = pixelsPerPoint();
    // Broken scales aren't exact: what lies in the middle of a pixel would fall to either side. In
    // a window of 375 x 667 points, whole and half ones lie at multiples of 1/750 or 1/1334 of a
    // pixel (in one of 320 x 568, of 1/640 or 1/1136), and this is between those.
    const double aside = scale == std::round(scale) ? 0 : 0.0137;
    return (std::round(points * scale) + aside) / scale;
}

QQuickWindow* Window::quickWindow() const { return window_.get(); }

TouchDispatcher& Window::touches() const { return window_->touches(); }

} // namespace ui
