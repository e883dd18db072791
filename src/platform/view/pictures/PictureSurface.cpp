/*
 * Shows the newest of a run of frames, which arrive as brightness and colour planes or as a
 * QImage. Taking a frame only stores it and raises number_; the costly conversion to RGB waits
 * until drawing. There updateOwnNode works out the place in device pixels, picks the size to
 * convert to, and hands pixels to a SurfaceNode, which remembers the number and size it holds so
 * that an unchanged picture isn't converted again. The draw method goes the same way with a
 * QPainter, but keeps nothing between calls.
 */
#include "platform/view/pictures/PictureSurface.h"

#include <libyuv.h>
#include <private/qsgplaintexture_p.h>

#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>
#include <QSGRendererInterface>

using platform::PlanarPicture;

namespace ui {
namespace {

constexpr int longestSide = 4096; // pixels, what every screen can take

const uchar* bytes(const QByteArray& plane) { return reinterpret_cast<const uchar*>(plane.data()); }
uchar* room(QByteArray& plane) { return reinterpret_cast<uchar*>(plane.data()); }

// Clears the lowest bit: 641 by 361 becomes 640 by 360, and a side of 1 becomes 0, which makes the
// size empty.
QSize roundedDownToEven(const QSize& size) { return {size.width() & ~1, size.height() & ~1}; }

/// Scales the planes, which hold less than half the bytes of the result, and converts them then.
/// The last row or column of an odd picture has no colour, and is left out.
QImage converted(const PlanarPicture& picture, const QSize& size) {
    const QSize from = roundedDownToEven(picture.size);
    const uchar* planes[] = {bytes(picture.luma), bytes(picture.chromaB), bytes(picture.chromaR)};
    // Rows are stepped over at their stored length, odd column included, though only the even part
    // is read. For a width of 641 that is 641 bytes of luma and 320 of each chroma.
    int lumaRow = picture.size.width();
    int chromaRow = from.width() / 2;
    QByteArray scaled;
    if (size != from) {
        // The target may be odd, and its chroma is rounded up then. For 5 by 3 that makes 15 bytes
        // of luma and twice 3 * 2 of chroma, 27 in all.
        const int width = size.width(), halfWidth = (width + 1) / 2;
        const int lumaSize = width * size.height();
        const int chromaSize = halfWidth * ((size.height() + 1) / 2);
        scaled.resize(lumaSize + 2 * chromaSize);
        uchar* const to[] = {room(scaled), room(scaled) + lumaSize,
                             room(scaled) + lumaSize + chromaSize};
        libyuv::I420Scale(planes[0], lumaRow, planes[1], chromaRow, planes[2], chromaRow,
                          from.width(), from.height(), to[0], width, to[1], halfWidth, to[2],
                          halfWidth, width, size.height(), libyuv::kFilterBox);
        // From here on the planes point into `scaled`, which is declared outside this block
        // because the conversion below still reads it.
        std::ranges::copy(to, planes);
        lumaRow = width;
        chromaRow = halfWidth;
    }
    QImage image(size, QImage::Format_RGB32);
    // Full range spreads brightness over 0 to 255, the other over 16 to 235. The wrong choice
    // gives washed-out or too harsh pictures.
    const auto toRgb = picture.fullRange ? libyuv::J420ToARGB : libyuv::I420ToARGB;
    toRgb(planes[0], lumaRow, planes[1], chromaRow, planes[2], chromaRow, image.bits(),
          int(image.bytesPerLine()), size.width(), size.height());
    return image;
}

QImage converted(const QImage& picture, const QSize& size) {
    QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    if (size == opaque.size()) return opaque;
    // Thin lines and small print of a desktop survive only when every pixel counts.
    if (size.width() * 2 < opaque.width())
        return opaque.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // From 1920 wide, 960 still comes here, while 900 has taken the slower way above.
    QImage image(size, QImage::Format_RGB32);
    libyuv::ARGBScale(opaque.constBits(), int(opaque.bytesPerLine()), opaque.width(),
                      opaque.height(), image.bits(), int(image.bytesPerLine()), size.width(),
                      size.height(), libyuv::kFilterBilinear);
    return image;
}

/// Keeps one texture for all pictures.
class SurfaceNode : public QSGNode {
public:
    explicit SurfaceNode(QQuickWindow& window) : image_(window.createImageNode()) {
        image_->setTexture(&texture_);
        image_->setFiltering(QSGTexture::Linear);
        appendChildNode(image_);
    }
    // A deleted node leaves its parent, so the base class doesn't delete it a second time.
    ~SurfaceNode() override { delete image_; } // before its texture

    // A new node holds 0, while the surface counts its first picture as 1, so the first one is
    // sure to be converted.
    bool shows(quint64 number, const QSize& size) const {
        return number == number_ && size == texture_.textureSize();
    }
    void show(quint64 number, const QImage& pixels) {
        number_ = number;
        texture_.setImage(pixels);
        // The texture object stays the same, so the node has to be told that its content changed.
        image_->markDirty(QSGNode::DirtyMaterial);
    }

    /// `place` is that of the whole picture, of which only what lies in `bounds` is drawn.
    void place(const QRectF& place, const QRectF& bounds, double pixelsPerPoint) {
        const QRectF seen = place & bounds;
        const QSizeF size = texture_.textureSize();
        const auto toTexture =
            QTransform::fromScale(size.width() / place.width(), size.height() / place.height());
        image_->setRect(seen);
        // The source is counted from the corner of the whole picture. With a place from -50 to
        // 150, bounds from 0 to 100 and a texture 400 wide, the part from 50 to 150 is seen, which
        // is 100 to 300 in the texture.
        image_->setSourceRect(toTexture.mapRect(seen.translated(-place.topLeft())));
        // A picture of the right size is merely copied.
        const bool fits = size == place.size() * pixelsPerPoint;
        image_->setFiltering(fits ? QSGTexture::Nearest : QSGTexture::Linear);
    }

private:
    QSGPlainTexture texture_;
    QSGImageNode* image_;
    quint64 number_ = 0;
};

/// Where a picture lies in a view of that size, on whole pixels.
QRect pixelPlace(const QSize& picture, const QSizeF& view, ContentMode mode, double scale) {
    const QRectF place = placeIn({{0, 0}, view * scale}, picture * scale, mode);
    // At least one pixel each way, since SurfaceNode::place divides by this size.
    return {place.topLeft().toPoint(), place.size().toSize().expandedTo({1, 1})};
}

} // namespace

PictureSurface::PictureSurface(const QRectF& frame) : View(frame) { setTouchable(false); }

void PictureSurface::showPicture(const PlanarPicture& picture) {
    if (!picture.isWhole()) return;
    planes_ = picture;
    image_ = {};
    ++number_;
    setNeedsDisplay();
}

void PictureSurface::showPicture(const QImage& picture) {
    // The same image again needs no work. While planes are held, image_ is null and has the key of
    // a null picture, so without the first test a null picture couldn't clear them.
    if (!planes_.isWhole() && picture.cacheKey() == image_.cacheKey()) return;
    planes_ = {};
    image_ = picture;
    ++number_;
    setNeedsDisplay();
}

QSize PictureSurface::pictureSize() const {
    // The size that the conversion reads from, so a picture asked for at this size isn't scaled.
    return planes_.isWhole() ? roundedDownToEven(planes_.size) : image_.size();
}

void PictureSurface::setContentMode(ContentMode mode) {
    mode_ = mode;
    setNeedsDisplay();
}

bool PictureSurface::scalesForFree() const {
    return window() &&
           window()->rendererInterface()->graphicsApi() != QSGRendererInterface::Software;
}

QImage PictureSurface::pixels(const QSize& size) const {
    // Each side is cut on its own: 5000 by 1000 becomes 4096 by 1000, and is stretched back to its
    // place when drawn.
    const QSize most = size.boundedTo({longestSide, longestSide});
    return planes_.isWhole() ? converted(planes_, most) : converted(image_, most);
}

void PictureSurface::draw(QPainter& painter) {
    const double scale = painter.transform().m11();
    const QRect place = pixelPlace(pictureSize(), bounds().size(), mode_, scale);
    // The place is in device pixels already, so the painter's own scale is undone.
    painter.scale(1 / scale, 1 / scale);
    painter.drawImage(place, pixels(place.size()));
}

QSGNode* PictureSurface::updateOwnNode(QSGNode* old, const QSizeF& seenSize) {
    if (!draws() || seenSize.isEmpty()) return nullptr;
    auto* node = old ? static_cast<SurfaceNode*>(old) : new SurfaceNode(*window());
    // Measures how long one point of the view is in the scene, which also holds when it is turned.
    const double zoom = QLineF(mapToScene({0, 0}), mapToScene({1, 0})).length();
    // The lower limit keeps a view zoomed to nothing from causing a division by zero below.
    const double scale = std::max(zoom, 0.01) * window()->effectiveDevicePixelRatio();
    const QRect place = pixelPlace(pictureSize(), seenSize, mode_, scale);
    // A graphics card mixes four pixels into one, and would skip the rest of a larger picture.
    const bool goesWhole = scalesForFree() && pictureSize().width() <= 2 * place.width();
    // Has the same limit as pixels(). Otherwise the texture of a larger picture would differ from
    // this size each time, and be converted at every update.
    const QSize size =
        (goesWhole ? pictureSize() : place.size()).boundedTo({longestSide, longestSide});
    if (!node->shows(number_, size)) node->show(number_, pixels(size));
    node->place(QTransform::fromScale(1 / scale, 1 / scale).mapRect(QRectF(place)),
                {{0, 0}, seenSize}, scale);
    return node;
}

} // namespace ui
