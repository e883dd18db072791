#include "platform/media/Camera.h"

#include <fcntl.h>
#include <libv4l2.h>
#include <linux/videodev2.h>

#include <QFile>
#include <QFileInfo>
#include <QPainter>
#include <utility>

#include "platform/core/Callback.h"
#include "platform/core/Settings.h"

namespace platform {
namespace {

/// A picture that lies on a table, as the camera of a phone sees it.
QImage onTable(const QImage& picture) {
    QImage view(720, 1280, QImage::Format_RGB32);
    view.fill(QColor(90, 84, 78));
    const QSizeF size = QSizeF(picture.size()).scaled(420, 420, Qt::KeepAspectRatio);
    QPainter painter(&view);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRectF({360 - size.width() / 2, 590 - size.height() / 2}, size), picture);
    return view;
}

} // namespace

class Camera::Source {
public:
    explicit Source(const QString& path) : path_(path) {}
    ~Source() {
        if (device_ >= 0) v4l2_close(device_);
    }

    QImage frame() { // null while there is no new one
        if (!std::exchange(isOpen_, true)) open();
        if (!picture_.isNull() || bytes_.isEmpty()) return picture_;
        if (v4l2_read(device_, bytes_.data(), size_t(bytes_.size())) != bytes_.size()) return {};
        return QImage(reinterpret_cast<const uchar*>(bytes_.constData()), int(pixels_.width),
                      int(pixels_.height), int(pixels_.bytesperline), QImage::Format_RGB888)
            .copy();
    }

    bool hasFailed() const { return isOpen_ && picture_.isNull() && bytes_.isEmpty(); }

private:
    void open() {
        // Only a plain file is tried as a picture: reading from a device waits for its frames.
        if (QFileInfo(path_).isFile()) {
            if (const QImage picture(path_); !picture.isNull()) picture_ = onTable(picture);
            return;
        }
        device_ = v4l2_open(QFile::encodeName(path_).constData(), O_RDWR | O_NONBLOCK);
        v4l2_format format{};
        format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        format.fmt.pix.width = 1280;
        format.fmt.pix.height = 720;
        format.fmt.pix.pixelformat = V4L2_PIX_FMT_RGB24; // made from whatever the camera has
        if (device_ < 0 || v4l2_ioctl(device_, VIDIOC_S_FMT, &format) != 0) return;
        if (format.fmt.pix.pixelformat != V4L2_PIX_FMT_RGB24) return;
        pixels_ = format.fmt.pix;
        bytes_.resize(qsizetype(pixels_.bytesperline) * pixels_.height);
    }

    QString path_;
    bool isOpen_ = false;
    QImage picture_;
    int device_ = -1;
    v4l2_pix_format pixels_{};
    QByteArray bytes_;
};

void Camera::start() {
    source_ = std::make_shared<Source>(setting("camera"));
    timer_.every(50ms, [this] { askForFrame(); });
}

void Camera::askForFrame() {
    if (std::exchange(asked_, true)) return;
    const auto frame = std::make_shared<QImage>();
    const auto failed = std::make_shared<bool>();
    inBackground(
        [frame, failed, source = source_] {
            *frame = source->frame();
            *failed = source->hasFailed();
        },
        weakly(this, [this, frame, failed] {
            asked_ = false;
            if (!isRunning()) return;
            if (*failed) return fail();
            if (!frame->isNull()) call(onFrame, *frame);
        }));
}

void Camera::fail() {
    stop();
    call(onFailure);
}

void Camera::stop() {
    timer_.stop();
    if (source_) inBackground([source = std::move(source_)]() mutable { source.reset(); });
}

} // namespace platform
