#include "platform/view/pictures/Image.h"

#include <QBuffer>
#include <QHash>
#include <QImageReader>
#include <QMutex>
#include <QPainter>
#include <array>
#include <cmath>
#include <optional>

namespace ui {

struct Image::Data {
    QSizeF size;
    std::function<void(QPainter&)> paint; // in a coordinate system of its size
    QImage pixels;                        // in place of the function
    QMarginsF caps;
};

namespace {

// libjpeg holds all of a picture that comes in several scans, as progressive ones do, and gives up
// where that takes more than this. It reads the limit from the environment, which mustn't change
// once there are threads.
[[maybe_unused]] const bool jpegsAreLimited = qputenv("JPEGMEM", "400M");

struct Tables {
    QHash<QString, NamedPicture> pictures; // of frames, by the pattern of their names
    QHash<QString, Image> made;
};

Tables& tables() {
    static Tables tables;
    return tables;
}

double deviceScale(const QPainter& painter) {
    const QTransform& transform = painter.combinedTransform();
    return std::hypot(transform.m11(), transform.m12());
}

/// "loading_12" is frame 12 of "loading_%d".
std::optional<std::pair<NamedPicture, int>> find(const QString& name) {
    const auto& pictures = tables().pictures;
    if (const auto found = pictures.find(name); found != pictures.end()) return {{*found, 0}};
    qsizetype digits = name.size();
    while (digits > 0 && name[digits - 1].isDigit()) --digits;
    const int frame = name.mid(digits).toInt();
    const auto found = pictures.find(name.left(digits) + "%d");
    if (found == pictures.end() || frame < 1 || frame > found->frames) return {};
    return {{*found, frame}};
}

/// Made smaller in one step a picture would flicker, so the larger part is done by averaging.
QImage shrunk(const QImage& image, const QSizeF& pixels) {
    if (image.width() < 2 * pixels.width() || image.height() < 2 * pixels.height()) return image;
    return image.scaled(pixels.toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                        Qt::SmoothTransformation);
}

/// How much of a picture's width and height is ever needed: photos fit on every screen, and long
/// pictures, which are rolled, keep the width of a page.
double mostOf(const QSizeF& size) {
    const auto [shorter, longer] = std::minmax({size.width(), size.height()});
    const double needed = std::max(4096 / longer, 1200 / shorter);
    // Qt reads no more than 128 MB, and JPEG files in eighths of their size.
    const double readable = std::sqrt(double(128 << 20) / 4 / shorter / longer);
    return std::min({1.0, needed, std::max(1.0, std::floor(readable * 8)) / 8});
}

/// Files also come grey or with a palette; blurring needs four bytes a pixel.
QImage withFourBytes(const QImage& image) {
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

void blurLines(QImage& image, int radius, bool columns) {
    const int lines = columns ? image.width() : image.height();
    const int length = columns ? image.height() : image.width();
    const qsizetype step = columns ? image.bytesPerLine() : 4;
    std::vector<uchar> line(size_t(length) * 4);
    for (int i = 0; i < lines; ++i) {
        uchar* start = image.bits() + (columns ? qsizetype(i) * 4 : i * image.bytesPerLine());
        for (int channel = 0; channel < 4; ++channel) {
            const auto at = [&](int x) {
                return int(start[std::clamp(x, 0, length - 1) * step + channel]);
            };
            int sum = 0;
            for (int x = -radius; x <= radius; ++x) sum += at(x);
            for (int x = 0; x < length; ++x) {
                line[size_t(x)] = uchar(sum / (2 * radius + 1));
                sum += at(x + radius + 1) - at(x - radius);
            }
            for (int x = 0; x < length; ++x) start[x * step + channel] = line[size_t(x)];
        }
    }
}

void saturate(QImage& image, double saturation) {
    for (int y = 0; y < image.height(); ++y) {
        auto* pixel = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x, ++pixel) {
            const int alpha = qAlpha(*pixel);
            const double grey =
                0.2126 * qRed(*pixel) + 0.7152 * qGreen(*pixel) + 0.0722 * qBlue(*pixel);
            const auto channel = [&](int value) {
                return std::clamp(int(std::lround(grey + (value - grey) * saturation)), 0, alpha);
            };
            *pixel = qRgba(channel(qRed(*pixel)), channel(qGreen(*pixel)), channel(qBlue(*pixel)),
                           alpha);
        }
    }
}

} // namespace

void addPictures(const std::vector<NamedPicture>& table) {
    for (const auto& picture : table) tables().pictures.insert(picture.name, picture);
    tables().made.clear();
}

DecodedPicture decodePicture(QIODevice& file, const QSize& fills) {
    QImageReader reader(&file);
    reader.setAutoTransform(true);
    const bool isTurned = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const QSize stored = reader.size();
    const QSize size = isTurned ? stored.transposed() : stored;
    QSize needed = size;
    if (!fills.isEmpty() && !size.isEmpty()) {
        const double filling =
            QSizeF(size).scaled(fills, Qt::KeepAspectRatioByExpanding).width() / size.width();
        needed = (QSizeF(size) * std::min(filling, mostOf(size))).toSize().expandedTo({1, 1});
        // Made smaller by the reader, a picture of two colours would get black and white dots.
        if (needed.width() < size.width() && reader.imageFormat() != QImage::Format_Mono)
            reader.setScaledSize(isTurned ? needed.transposed() : needed);
    }
    // Most formats need all their pixels for a moment, so very large pictures take turns with that.
    // Photos from a phone, which are read smaller, needn't wait.
    static QMutex turn;
    const qint64 many = reader.format() == "jpeg" ? 16'000'000 : 4'000'000;
    const bool isLarge = qint64(size.width()) * size.height() >= many;
    const QMutexLocker lock(isLarge ? &turn : nullptr);
    const QImage pixels = withFourBytes(reader.read());
    if (size.isEmpty()) return {pixels, pixels.size()};
    return {shrunk(pixels, needed), size};
}

Image::Image(const QImage& pixels) : Image(pixels, pixels.size()) {}

Image::Image(const QImage& pixels, const QSizeF& size) {
    if (pixels.isNull()) return;
    QImage own = withFourBytes(pixels);
    own.setDevicePixelRatio(1);
    data_ = std::make_shared<Data>(Data{size, {}, std::move(own), {}});
}

Image Image::named(const QString& name) {
    auto& made = tables().made;
    if (const auto found = made.find(name); found != made.end()) return *found;
    const auto found = find(name);
    if (!found) {
        if (!name.isEmpty()) qWarning("No picture is named %s", qUtf8Printable(name));
        return {};
    }
    const auto [picture, frame] = *found;
    const auto image = painted(picture.size, [paint = picture.paint, frame = frame](
                                                 QPainter& painter) { paint(painter, frame); });
    return *made.insert(name, image);
}

Image Image::solid(const QColor& color, const QSizeF& size) {
    return painted(size, [color, size](QPainter& painter) {
        painter.fillRect(QRectF({0, 0}, size), color);
    });
}

Image Image::painted(const QSizeF& size, std::function<void(QPainter&)> paint) {
    return Image(std::make_shared<Data>(Data{size, std::move(paint), {}, {}}));
}

QSizeF Image::size() const { return data_ ? data_->size : QSizeF(0, 0); }

Image Image::stretchable(const QMarginsF& caps) const {
    if (!data_) return {};
    auto data = *data_;
    data.caps = caps;
    return Image(std::make_shared<Data>(std::move(data)));
}

Image Image::scaled(const QSizeF& size) const {
    if (!data_) return {};
    return painted(size, [source = *this, size](QPainter& painter) {
        source.paint(painter, QRectF({0, 0}, size));
    });
}

Image Image::blurred(double radius, const QColor& tint, double saturation) const {
    if (!data_) return {};
    QImage image = data_->pixels.isNull() || !data_->caps.isNull() ? pixels(1) : data_->pixels;
    radius *= image.width() / width();
    // Three passes of a running mean come close to a true blur of that radius.
    const int box = std::max(0, int(std::lround(radius * 3 * std::sqrt(2 * M_PI) / 8)));
    if (box > 0) {
        for (int pass = 0; pass < 3; ++pass) {
            blurLines(image, box, false);
            blurLines(image, box, true);
        }
    }
    if (saturation != 1) saturate(image, saturation);
    QPainter painter(&image);
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
    if (tint.isValid()) painter.fillRect(image.rect(), tint);
    painter.end();
    return Image(image, size());
}

void Image::paint(QPainter& painter, const QRectF& target) const {
    if (!data_ || target.isEmpty() || data_->size.isEmpty()) return;
    painter.save();
    if (!data_->caps.isNull()) {
        paintStretched(painter, target);
    } else if (!data_->pixels.isNull()) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(target, shrunk(data_->pixels, target.size() * deviceScale(painter)));
    } else {
        painter.translate(target.topLeft());
        painter.scale(target.width() / width(), target.height() / height());
        data_->paint(painter);
    }
    painter.restore();
}

/// The corners keep their size, the edges one of theirs.
void Image::paintStretched(QPainter& painter, const QRectF& target) const {
    const double scale = deviceScale(painter);
    const QImage image = pixels(scale);
    const QMarginsF& caps = data_->caps;
    // Parts that meet between two pixels would leave a light line there.
    const QTransform& toPixels = painter.combinedTransform();
    const auto meet = [scale](double at, double shift) {
        return (std::round(at * scale + shift) - shift) / scale;
    };
    const auto meetX = [&](double at) { return meet(at, toPixels.dx()); };
    const auto meetY = [&](double at) { return meet(at, toPixels.dy()); };
    const std::array x{target.left(), meetX(target.left() + caps.left()),
                       meetX(target.right() - caps.right()), target.right()};
    const std::array y{target.top(), meetY(target.top() + caps.top()),
                       meetY(target.bottom() - caps.bottom()), target.bottom()};
    const std::array fromX{0.0, caps.left() * scale, image.width() - caps.right() * scale,
                           double(image.width())};
    const std::array fromY{0.0, caps.top() * scale, image.height() - caps.bottom() * scale,
                           double(image.height())};
    for (size_t row = 0; row < 3; ++row) {
        for (size_t column = 0; column < 3; ++column) {
            const QRectF part(QPointF(x[column], y[row]), QPointF(x[column + 1], y[row + 1]));
            const QRectF from(QPointF(fromX[column], fromY[row]),
                              QPointF(fromX[column + 1], fromY[row + 1]));
            if (!part.isEmpty() && !from.isEmpty()) painter.drawImage(part, image, from);
        }
    }
}

QImage Image::pixels(double scale) const {
    if (!data_) return {};
    const QSize size(int(std::ceil(width() * scale - 0.01)),
                     int(std::ceil(height() * scale - 0.01)));
    if (!data_->pixels.isNull() && data_->pixels.size() == size) return data_->pixels;
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    if (image.isNull()) return {};
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    auto whole = *this;
    if (!data_->caps.isNull()) whole = stretchable({});
    whole.paint(painter, QRectF({0, 0}, this->size()));
    return image;
}

QByteArray Image::jpeg(double quality) const {
    const QImage image = data_ && !data_->pixels.isNull() ? data_->pixels : pixels(1);
    if (image.isNull()) return {};
    QImage opaque(image.size(), QImage::Format_RGB32); // the format has no transparency
    opaque.fill(Qt::white);
    QPainter painter(&opaque);
    painter.drawImage(0, 0, image);
    painter.end();
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    if (!opaque.save(&buffer, "JPG", int(std::lround(quality * 100)))) return {};
    return buffer.data();
}

} // namespace ui
