#pragma once

#include <QColor>
#include <QImage>
#include <QMarginsF>
#include <QSizeF>
#include <QString>
#include <functional>
#include <memory>
#include <vector>

class QIODevice;
class QPainter;

namespace ui {

/// A picture with a size in points, sharp at every scale: either pixels or a function that paints.
/// Cheap to copy.
class Image {
public:
    Image() = default;
    explicit Image(const QImage& pixels);            // one pixel a point
    Image(const QImage& pixels, const QSizeF& size); // may have come with more pixels

    /// The picture of that name from the tables; an empty one, with a warning, when none has it.
    static Image named(const QString& name);
    static Image solid(const QColor& color, const QSizeF& size = {1, 1});
    static Image painted(const QSizeF& size, std::function<void(QPainter&)> paint);

    bool isNull() const { return !data_; }
    QSizeF size() const; // points; 0 x 0 when empty
    double width() const { return size().width(); }
    double height() const { return size().height(); }

    /// The margins keep their size when it is stretched.
    Image stretchable(const QMarginsF& caps) const;
    Image scaled(const QSizeF& size) const;
    Image blurred(double radius, const QColor& tint, double saturation) const;

    void paint(QPainter& painter, const QRectF& target) const;
    QImage pixels(double scale = 1) const;
    QByteArray jpeg(double quality) const; // empty when it can't be encoded

    /// Equal for copies of one picture.
    const void* identity() const { return data_.get(); }

private:
    struct Data;
    explicit Image(std::shared_ptr<const Data> data) : data_(std::move(data)) {}
    void paintStretched(QPainter& painter, const QRectF& target) const;

    std::shared_ptr<const Data> data_;
};

struct DecodedPicture {
    QImage pixels;
    QSize size; // as it came
};
/// Reads a picture, upright, with no more pixels than it takes to fill that size (empty: all). A
/// few kilobytes can hold hundreds of megabytes.
DecodedPicture decodePicture(QIODevice& file, const QSize& fills);

/// One drawn picture of the artwork. Its painter works in a coordinate system of its own size. A
/// name with "%d" stands for `frames` pictures numbered from 1; the painter is told which.
struct NamedPicture {
    const char* name;
    QSizeF size;
    void (*paint)(QPainter& painter, int frame);
    int frames = 0;
};

/// Adds a table of named pictures. Later tables win.
void addPictures(const std::vector<NamedPicture>& table);

} // namespace ui
