#include <QPainter>

#include "platform/media/Camera.h"
#include "platform/media/PhotoScreens.h"
#include "platform/view/pictures/PictureSurface.h"

namespace ui {
namespace {

constexpr double barHeight = 110;

Image shutter() {
    return Image::painted({66, 66}, [](QPainter& painter) {
        painter.setPen(QPen(Qt::white, 4));
        painter.drawEllipse(QRectF(2, 2, 62, 62));
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        painter.drawEllipse(QRectF(7, 7, 52, 52));
    });
}

class CameraScreen : public Screen {
public:
    explicit CameraScreen(PictureTaken done) : done_(std::move(done)) {}

    void viewDidLoad() override {
        view()->setBackgroundColor(Qt::black);
        preview_ = view()->add<PictureSurface>();
        cancel_ = view()->add<Button>(QRectF(0, 0, 80, 44), "取消", systemFont(17));
        cancel_->onTap = [this] { finish({}); };
        shutter_ = view()->add<Button>(QRectF(0, 0, 66, 66));
        shutter_->setImage(shutter());
        shutter_->setEnabled(false);
        shutter_->setAlpha(0.4);
        shutter_->onTap = [this] { finish(latest_); };

        camera_.onFrame = [this](const QImage& picture) {
            latest_ = picture;
            preview_->showPicture(picture);
            shutter_->setEnabled(true);
            shutter_->setAlpha(1);
        };
    }
    void viewDidLayout() override {
        const QRectF bounds = view()->bounds();
        preview_->setFrame(bounds.adjusted(0, 0, 0, -barHeight));
        const double y = bounds.height() - barHeight / 2;
        shutter_->setCenter({bounds.width() / 2, y});
        cancel_->setCenter({50, y});
    }
    void viewWillAppear(bool) override { camera_.start(); }
    void viewDidDisappear(bool) override { camera_.stop(); }

private:
    void finish(const QImage& picture) {
        camera_.stop(); // what was taken stays in view
        if (const auto done = std::exchange(done_, {})) done(picture);
    }

    PictureTaken done_;
    platform::Camera camera_;
    QImage latest_;
    PictureSurface* preview_ = nullptr;
    Button* cancel_ = nullptr;
    Button* shutter_ = nullptr;
};

} // namespace

ScreenRef cameraScreen(PictureTaken done) {
    return std::make_shared<CameraScreen>(std::move(done));
}

} // namespace ui
