#include "platform/media/Camera.h"

#include <libyuv.h>

#include <QFileInfo>
#include <mutex>
#include <utility>

#include "platform/core/Callback.h"
#include "platform/core/DeviceFiles.h"
#include "platform/core/Settings.h"
#include "platform/media/CameraSource.h"

namespace platform {
namespace {

const QString queue = "camera";

/// The largest middle part of the frame that has the shape of `size`, at that size.
QImage filling(const QImage& frame, const QSize& size) {
    if (frame.size() == size) return frame;
    const QSize part = size.scaled(frame.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    return frame
        .copy((frame.width() - part.width()) / 2, (frame.height() - part.height()) / 2,
              part.width(), part.height())
        .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

PlanarPicture planesOf(const QImage& frame) {
    const int width = frame.width(), height = frame.height();
    const auto plane = [](int bytes) { return QByteArray(bytes, Qt::Uninitialized); };
    const auto room = [](QByteArray& bytes) { return reinterpret_cast<uchar*>(bytes.data()); };
    PlanarPicture planes{frame.size(), plane(width * height), plane(width * height / 4),
                         plane(width * height / 4)};
    libyuv::ARGBToI420(frame.constBits(), int(frame.bytesPerLine()), room(planes.luma), width,
                       room(planes.chromaB), width / 2, room(planes.chromaR), width / 2, width,
                       height);
    return planes;
}

} // namespace

/// From one start to its stop.
struct Camera::Run {
    explicit Run(Video wanted)
        : video(std::move(wanted)), source(std::in_place, video.device, video.size) {}

    QImage takeFrame() {
        QImage frame = source->frame();
        const std::lock_guard lock(mutex);
        if (frame.isNull() || !video.onPicture) return frame;
        QImage sized = filling(frame, video.size);
        video.onPicture(planesOf(sized));
        return sized;
    }

    std::mutex mutex; // for video.onPicture
    Video video;
    std::optional<CameraSource> source; // on the queue only
    bool isAsked = false;               // on the main thread only
};

QStringList Camera::devices() {
    QStringList found;
    const auto first = setting("camera");
    if (QFileInfo(first).isFile() || CameraSource::isCamera(first)) found << first;
    for (const auto& device : deviceFiles("/dev", {"video*"})) {
        if (CameraSource::isCamera(device)) found << device;
    }
    found.removeDuplicates();
    return found.isEmpty() ? QStringList{CameraSource::pattern} : found;
}

void Camera::start() { start({setting("camera"), {1280, 720}, 20, {}}); }

void Camera::start(Video video) {
    stop();
    video.size = QSize(video.size.width() & ~1, video.size.height() & ~1).expandedTo({2, 2});
    timer_.every(Clock::duration(1s) / std::max(video.rate, 1), [this] { askForFrame(); });
    run_ = std::make_shared<Run>(std::move(video));
}

void Camera::askForFrame() {
    if (std::exchange(run_->isAsked, true)) return;
    const auto frame = std::make_shared<QImage>();
    const auto failed = std::make_shared<bool>();
    onQueue(
        queue,
        [frame, failed, run = run_] {
            *frame = run->takeFrame();
            *failed = run->source->hasFailed();
        },
        weakly(this, [this, frame, failed, run = run_] {
            if (run != run_) return;
            run->isAsked = false;
            if (!frame->isNull()) return call(onFrame, *frame);
            if (!*failed) return;
            stop();
            call(onFailure);
        }));
}

void Camera::stop() {
    timer_.stop();
    const auto run = std::exchange(run_, {});
    if (!run) return;
    onQueue(queue, [run] { run->source.reset(); }); // before the next start opens the device
    const std::lock_guard lock(run->mutex);
    run->video.onPicture = {};
}

} // namespace platform
