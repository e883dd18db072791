#include "platform/media/CameraSource.h"

#include <fcntl.h>
#include <libv4l2.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>

#include <QFile>
#include <QFileInfo>
#include <QPainter>
#include <utility>

#include "kit/base/core/CSharedLibrary.h"

namespace platform {
namespace {

struct V4l2 : CSharedLibrary {
    V4l2() : CSharedLibrary("v4l2", 0) {}

    decltype(v4l2_open)* const open = Find("v4l2_open");
    decltype(v4l2_close)* const close = Find("v4l2_close");
    decltype(v4l2_ioctl)* const ioctl = Find("v4l2_ioctl");
    decltype(v4l2_read)* const read = Find("v4l2_read");
};

const V4l2* v4l2() { return loadLibrary<V4l2>(); }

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

/// Bars of colour with a line that wanders over them.
QImage patternAt(int frame, const QSize& size) {
    QImage view(size, QImage::Format_RGB32);
    QPainter painter(&view);
    constexpr int bars = 6;
    for (int bar = 0; bar < bars; ++bar) {
        painter.fillRect(size.width() * bar / bars, 0, size.width(), size.height(),
                         QColor::fromHsv(360 * bar / bars, 150, 220));
    }
    painter.fillRect(0, frame % size.height() * 4 % size.height(), size.width(), 4, Qt::white);
    return view;
}

} // namespace

CameraSource::~CameraSource() {
    if (device_ >= 0) v4l2()->close(device_);
}

QImage CameraSource::frame() {
    if (path_ == pattern) return patternAt(frames_++, size_);
    if (!std::exchange(isOpen_, true)) open();
    if (!picture_.isNull() || bytes_.isEmpty()) return picture_;
    if (v4l2()->read(device_, bytes_.data(), size_t(bytes_.size())) != bytes_.size()) return {};
    return QImage(reinterpret_cast<const uchar*>(bytes_.constData()), size_.width(), size_.height(),
                  rowLength_, QImage::Format_RGB888)
        .convertToFormat(QImage::Format_RGB32);
}

bool CameraSource::hasFailed() const { return isOpen_ && picture_.isNull() && bytes_.isEmpty(); }

bool CameraSource::isCamera(const QString& path) {
    QFile device(path);
    v4l2_capability abilities{};
    return device.open(QIODevice::ReadOnly) &&
           ioctl(device.handle(), VIDIOC_QUERYCAP, &abilities) == 0 &&
           (abilities.device_caps & V4L2_CAP_VIDEO_CAPTURE);
}

void CameraSource::open() {
    // Only a plain file is tried as a picture: reading from a device waits for its frames.
    if (QFileInfo(path_).isFile()) {
        if (const QImage picture(path_); !picture.isNull()) picture_ = onTable(picture);
        return;
    }
    if (!v4l2()) return;
    device_ = v4l2()->open(QFile::encodeName(path_).constData(), O_RDWR | O_NONBLOCK);
    v4l2_format format{};
    auto& pixels = format.fmt.pix;
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    pixels.width = uint(size_.width());
    pixels.height = uint(size_.height());
    pixels.pixelformat = V4L2_PIX_FMT_RGB24; // made from whatever the camera has
    if (device_ < 0 || v4l2()->ioctl(device_, VIDIOC_S_FMT, &format) != 0) return;
    if (pixels.pixelformat != V4L2_PIX_FMT_RGB24) return;
    size_ = {int(pixels.width), int(pixels.height)};
    rowLength_ = int(pixels.bytesperline);
    bytes_.resize(qsizetype(rowLength_) * size_.height());
}

} // namespace platform
