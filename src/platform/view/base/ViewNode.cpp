#include "platform/view/base/ViewNode.h"

#include <QPainter>
#include <QPainterPath>
#include <QSGRendererInterface>
#include <array>
#include <cmath>

namespace ui {
namespace {

constexpr int longestPart = 4096; // pixels, what every screen can take: long texts need several

std::vector<QRect> partsOf(const QSize& picture) {
    std::vector<QRect> parts;
    for (int y = 0; y < picture.height(); y += longestPart) {
        for (int x = 0; x < picture.width(); x += longestPart)
            parts.push_back(QRect(x, y, longestPart, longestPart) & QRect({0, 0}, picture));
    }
    return parts;
}

QTransform toWindow(const QSGNode* node) {
    QTransform transform;
    for (; node; node = node->parent()) {
        if (node->type() == QSGNode::TransformNodeType)
            transform *= static_cast<const QSGTransformNode*>(node)->matrix().toTransform();
    }
    return transform;
}

/// The pixels whose middle the rectangle covers, as a graphics card takes them.
QRectF wholePixels(const QRectF& rect) {
    const auto edge = [](double at) { return std::ceil(at - 0.51); };
    return {QPointF(edge(rect.left()), edge(rect.top())),
            QPointF(edge(rect.right()), edge(rect.bottom()))};
}

} // namespace

void Background::paint(QPainter& painter, const QRectF& rect, double scale) const {
    painter.fillPath(inside(rect, scale), color);
    paintBorder(painter, rect, scale);
}

/// The shape ends below the border, or its colour would show around that.
QPainterPath Background::inside(const QRectF& rect, double scale) const {
    const double inset = borderColor.alpha() == 255 ? lineWidth(border, scale) / 2 : 0;
    const double inner = std::max(0.0, radius - inset);
    QPainterPath path;
    path.addRoundedRect(rect.adjusted(inset, inset, -inset, -inset), inner, inner);
    return path;
}

void Background::paintBorder(QPainter& painter, const QRectF& rect, double scale) const {
    const double width = lineWidth(border, scale);
    if (width <= 0) return;
    const double inner = std::max(0.0, radius - width);
    QPainterPath ring;
    ring.addRoundedRect(rect, radius, radius);
    ring.addRoundedRect(rect.adjusted(width, width, -width, -width), inner, inner);
    painter.fillPath(ring, borderColor);
}

ViewNode::ViewNode(QQuickWindow* window) : window_(window) {
    setFlag(UsePreprocess,
            window->rendererInterface()->graphicsApi() == QSGRendererInterface::Software);
}

/// The software renderer blurs edges that lie between pixels: hairlines would be two pixels thick,
/// and rows and the parts of a round background would have seams. Only now is it known where the
/// view lies. What is opaque and fills no unit of the window isn't drawn again over what changes
/// below.
void ViewNode::preprocess() {
    if (!group_) return;
    const double ratio = window_->effectiveDevicePixelRatio();
    const QTransform toUnits = toWindow(this);
    const QTransform toPixels = toUnits * QTransform::fromScale(ratio, ratio);
    const QTransform toPoints = toPixels.inverted();
    if (!plain_) {
        for (size_t i = 0; i < parts_.size(); ++i) {
            const QRectF rect = sharp_
                                    ? toPoints.mapRect(wholePixels(toPixels.mapRect(partRects_[i])))
                                    : partRects_[i];
            if (rect != parts_[i]->rect()) parts_[i]->setRect(rect); // which draws it again
        }
        return;
    }
    // Scaling isn't exact, and a rectangle that ended a trace beyond a pixel would keep the
    // renderer from wiping the next one after a movement.
    const bool isScaled = toPixels.type() > QTransform::TxTranslate;
    const double trace = isScaled ? 1e-6 : 0;
    const QRectF pixels = wholePixels(toPixels.mapRect(plainRect_));
    const QRectF rect =
        sharp_ ? toPoints.mapRect(pixels.adjusted(trace, trace, -trace, -trace)) : plainRect_;
    if (rect != plain_->rect()) plain_->setRect(rect);
    const QSizeF units = toUnits.mapRect(rect).size();
    const bool isThin = std::min(units.width(), units.height()) < (isScaled ? 2 : 0.99);
    QColor color = background_.color;
    if (isThin && color.alpha() == 255) color.setAlpha(254);
    if (color != plain_->color()) plain_->setColor(color);
}

void ViewNode::setSharp(bool sharp) {
    if (sharp == sharp_) return;
    sharp_ = sharp;
    const auto filtering = sharp ? QSGTexture::Nearest : QSGTexture::Linear;
    for (QSGImageNode* part : parts_) {
        if (part) part->setFiltering(filtering);
    }
}

void ViewNode::setBackground(const Background& background, const QSizeF& size) {
    // Corners may take all of a small view, so that a circle is one.
    const double thickest = std::max(background.radius, lineWidth(background.border, scale_));
    const double half = std::min(size.width(), size.height()) * scale_ / 2;
    const int corner = int(std::min(std::ceil(thickest * scale_), std::floor(half)));
    if (background != background_ || corner != corner_ || scale_ != builtScale_) {
        build(background, corner);
    }
    if (group_) place(size);
}

void ViewNode::build(const Background& background, int corner) {
    delete std::exchange(group_, nullptr);
    parts_ = {};
    plain_ = nullptr;
    background_ = background;
    corner_ = corner;
    builtScale_ = scale_;
    if (!background.isVisible()) return;

    group_ = new QSGNode;
    if (background.isPlain()) {
        plain_ = window_->createRectangleNode();
        plain_->setColor(background.color);
        group_->appendChildNode(plain_);
        return prependChildNode(group_);
    }

    const int side = 2 * corner + 1;
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale_, scale_);
    background.paint(painter, {0, 0, side / scale_, side / scale_}, scale_);
    painter.end();
    corners_.reset(window_->createTextureFromImage(image, QQuickWindow::TextureCanUseAtlas));
    for (auto& part : parts_) part = addImage(group_, corners_.get());
    prependChildNode(group_);
}

void ViewNode::place(const QSizeF& size) {
    if (plain_) {
        plainRect_ = {0, 0, lineWidth(size.width(), scale_), lineWidth(size.height(), scale_)};
        return plain_->setRect(plainRect_);
    }
    const double corner = corner_ / scale_;
    const std::array x{0.0, corner, size.width() - corner, size.width()};
    const std::array y{0.0, corner, size.height() - corner, size.height()};
    const std::array from{0, corner_, corner_ + 1, 2 * corner_ + 1};
    for (size_t i = 0; i < parts_.size(); ++i) {
        const size_t row = i / 3;
        const size_t column = i % 3;
        partRects_[i] = nudged({QPointF(x[column], y[row]), QPointF(x[column + 1], y[row + 1])});
        parts_[i]->setRect(partRects_[i]);
        parts_[i]->setSourceRect(
            {QPointF(from[column], from[row]), QPointF(from[column + 1], from[row + 1])});
    }
}

QSGImageNode* ViewNode::addImage(QSGNode* parent, QSGTexture* texture) {
    auto* image = window_->createImageNode();
    image->setTexture(texture);
    image->setFiltering(sharp_ ? QSGTexture::Nearest : QSGTexture::Linear);
    parent->appendChildNode(image);
    return image;
}

void ViewNode::setPicture(const QImage& picture) {
    pictureSize_ = picture.size();
    const auto parts = partsOf(pictureSize_);
    while (picture_.size() > parts.size()) removeLastPart();
    for (size_t i = 0; i < parts.size(); ++i) {
        const QImage part = parts.size() == 1 ? picture : picture.copy(parts[i]);
        auto* texture = window_->createTextureFromImage(part, QQuickWindow::TextureCanUseAtlas);
        if (i < picture_.size()) {
            picture_[i]->setTexture(texture);
            continue;
        }
        picture_.push_back(addImage(this, texture));
        picture_.back()->setOwnsTexture(true);
    }
}

void ViewNode::placePicture(const QRectF& target) {
    // One that would have been too large has fewer pixels, and is stretched.
    const bool isCopied = sharp_ && std::abs(target.width() * scale_ - pictureSize_.width()) < 1;
    const auto toTarget = QTransform::fromScale(target.width() / pictureSize_.width(),
                                                target.height() / pictureSize_.height());
    const auto parts = partsOf(pictureSize_);
    for (size_t i = 0; i < parts.size(); ++i) {
        const QRectF place = toTarget.mapRect(QRectF(parts[i])).translated(target.topLeft());
        // Rounded by a trace, a picture would be scaled instead of copied.
        picture_[i]->setRect(nudged(parts.size() == 1 ? target : place));
        picture_[i]->setFiltering(isCopied ? QSGTexture::Nearest : QSGTexture::Linear);
    }
}

void ViewNode::removePicture() {
    while (!picture_.empty()) removeLastPart();
}

void ViewNode::setOwn(QSGNode* node) {
    if (node == own_) return;
    delete std::exchange(own_, node);
    if (node) appendChildNode(node);
}

void ViewNode::removeLastPart() {
    delete picture_.back();
    picture_.pop_back();
}

/// Moves by less than a pixel can show: where pixels of a picture lie exactly between two of the
/// screen, a graphics card then takes each the same way.
QRectF ViewNode::nudged(const QRectF& rect) const {
    if (flags() & UsePreprocess) return rect;
    const double step = 1.0 / 64 / scale_;
    return rect.translated(step, step);
}

} // namespace ui
