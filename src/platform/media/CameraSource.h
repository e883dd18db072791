#pragma once

#include <QImage>
#include <QString>

namespace platform {

/// Where a camera's frames come from: a device, a picture file that lies on a table, or a moving
/// pattern. Opened by the first frame; not for the main thread.
class CameraSource {
public:
    static constexpr auto pattern = "pattern"; // in place of a path

    CameraSource(const QString& path, const QSize& wanted) : path_(path), size_(wanted) {}
    ~CameraSource();
    CameraSource(const CameraSource&) = delete;
    CameraSource& operator=(const CameraSource&) = delete;

    QImage frame(); // as large as the source makes it; null while there is no new one
    bool hasFailed() const;

    static bool isCamera(const QString& path); // a camera has further devices without pictures

private:
    void open();

    QString path_;
    QSize size_;
    bool isOpen_ = false;
    int frames_ = 0;
    QImage picture_;
    int device_ = -1;
    int rowLength_ = 0;
    QByteArray bytes_;
};

} // namespace platform
