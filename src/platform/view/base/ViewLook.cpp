/*
 * Gives a view its look twice over: once for the scene graph on the screen, once for a painter
 * that makes an image. Setters store the wanted value, then either ask for a drawing pass or go
 * through moved(), which hands the change to the animator or sets it on the item at once. So
 * wanted values (box_, alpha_, backgroundColor_) can differ for a while from those seen.
 * drawIfNeeded() walks down the tree and paints pictures, and updatePaintNode() later passes them
 * to the node with the background. snapshot() goes around both and paints the tree from the wanted
 * values.
 */
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "platform/view/base/Animator.h"
#include "platform/view/base/View.h"
#include "platform/view/base/ViewNode.h"
#include "platform/view/base/Window.h"

namespace ui {
namespace {

// Pixels. Long pictures need many, and a painter reaches no farther than 32,767.
constexpr double longestPicture = 32'000;
// Pixels in all: at four bytes each, about 100 MB.
constexpr double largestPicture = 25'000'000;

// Paths are filled by the odd-even rule, so with a rectangle added the fill covers what lies
// between that and the shape. The rectangle takes in the whole shape, or parts sticking out of the
// area would be erased too. Of the black, just the opacity counts.
void eraseAround(QPainter& painter, QPainterPath shape, const QRectF& area) {
    shape.addRect(area | shape.boundingRect());
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    painter.fillPath(shape, Qt::black);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

QPainterPath roundedRect(const QRectF& rect, double radius) {
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

} // namespace

void View::setBackgroundColor(const QColor& color) {
    if (color == backgroundColor_) return;
    backgroundColor_ = color;
    // A cut view has its background in the picture, where a new colour needs a new drawing.
    // Otherwise the node colours it.
    if (cut_) need(DrawingPass);
    moved(Moving::Color);
}

void View::setBackgroundPattern(const Image& image) {
    backgroundPattern_ = image;
    need(DrawingPass);
}

void View::setAlpha(double alpha) {
    alpha_ = std::clamp(alpha, 0.0, 1.0);
    moved(Moving::Alpha);
}

void View::setHidden(bool hidden) {
    if (hidden == hidden_) return;
    hidden_ = hidden;
    setVisible(!hidden);
    // A drawing pass skips hidden views but still clears the mark above them, so what this one
    // needs has to be told again.
    if (!hidden) tellAbove();
}

void View::setBorder(double width, const QColor& color) {
    borderWidth_ = width;
    borderColor_ = color;
    need(DrawingPass);
    // The pass updates the item just where there is or was a picture. A border on a mere
    // background gets to the node through this.
    update();
}

void View::setCornerRadius(double radius) {
    cornerRadius_ = radius;
    // Qt clips to the rectangle. The round corners are cut out of the pictures below, which
    // therefore have to be drawn again.
    if (clips_) redrawAll();
    need(DrawingPass);
    update();
}

void View::setClips(bool clips) {
    clips_ = clips;
    setClip(clips);
    if (cornerRadius_ > 0) redrawAll();
}

void View::setNeedsDisplay() { need(DrawingPass); }

void View::itemChange(ItemChange change, const ItemChangeData& data) {
    // Hidden or out of the window, a view has no picture: it is drawn anew when it comes back.
    if (change == ItemVisibleHasChanged) {
        update();
        picture_ = {};
        if (data.boolValue) need(DrawingPass);
    } else if (change == ItemSceneChange && data.window) {
        need(DrawingPass);
    }
    QQuickItem::itemChange(change, data);
}

// What is seen

void View::moved(Moving what) {
    // Any movement may bring the view to a rounded corner or away from it.
    if (inRounded_) mayMeetCorners();
    auto& animator = Animator::shared();
    if (animated_ || animator.isRecording()) return animator.moved(this, what);
    setSeen(what, target(what));
}

// The order of the numbers has to be the same here, in seen() and in setSeen(), which reads them
// by index.
View::Numbers View::target(Moving what) const {
    const auto& color = backgroundColor_;
    switch (what) {
        case Moving::Place:
            return {box_.x(), box_.y(), box_.width(), box_.height()};
        case Moving::Rotation:
            return {rotation_};
        case Moving::Zoom:
            return {zoom_};
        case Moving::Alpha:
            return {alpha_};
        case Moving::Color:
            return {color.redF(), color.greenF(), color.blueF(), color.alphaF()};
    }
    return {};
}

View::Numbers View::seen(Moving what) const {
    const auto& color = seenColor_;
    switch (what) {
        case Moving::Place:
            return {QQuickItem::x(), QQuickItem::y(), QQuickItem::width(), QQuickItem::height()};
        case Moving::Rotation:
            return {QQuickItem::rotation()};
        case Moving::Zoom:
            return {scale()};
        case Moving::Alpha:
            return {opacity()};
        case Moving::Color:
            return {color.redF(), color.greenF(), color.blueF(), color.alphaF()};
    }
    return {};
}

void View::setSeen(Moving what, const Numbers& numbers) {
    // Tells the views below just when sharpness is won or lost: turning from 10 to 20 degrees
    // changes nothing, from 80 to 90 it does.
    const auto slant = [this](const auto& change) {
        const bool wasSharp = isSharp();
        change();
        if (isSharp() != wasSharp) sharpnessChanged();
    };
    switch (what) {
        case Moving::Place:
            // While shrinking, the picture is finer than the final size needs. At the last step it
            // is asked for anew, which has to be checked before setSize() overwrites the former
            // width.
            if (QQuickItem::width() > numbers[2] && numbers[2] == box_.width()) need(DrawingPass);
            setPosition({numbers[0], numbers[1]});
            return QQuickItem::setSize({numbers[2], numbers[3]});
        case Moving::Rotation:
            return slant([&] { QQuickItem::setRotation(numbers[0]); });
        case Moving::Zoom:
            return slant([&] { setScale(numbers[0]); });
        case Moving::Alpha:
            return setOpacity(numbers[0]);
        case Moving::Color:
            seenColor_ = QColor::fromRgbF(float(numbers[0]), float(numbers[1]), float(numbers[2]),
                                          float(numbers[3]));
            return update();
    }
}

bool View::isSharp() const {
    for (const View* view = this; view; view = view->superview_) {
        const auto* item = static_cast<const QQuickItem*>(view);
        // The scale of the topmost view doesn't count, its rotation does. Quarter turns keep
        // pixels on pixels.
        if (view->superview_ && item->scale() != 1) return false;
        if (std::fmod(item->rotation(), 90) != 0) return false;
    }
    return true;
}

void View::sharpnessChanged() {
    update();
    for (View* view : subviews_) view->sharpnessChanged();
}

// Own drawing

/// How much finer than the screen a zoomed view is drawn: in steps, so that a pinch needs few
/// pictures.
double View::sharpness(double zoom) { return zoom > 0 ? std::exp2(std::ceil(std::log2(zoom))) : 1; }

void View::drawIfNeeded(double scale, const View* rounded) {
    // Multiplies on the way down, with the wanted zoom and not the one seen: a zoom of 3 counts as
    // 4, one of 0.3 as 0.5.
    scale *= sharpness(zoom_);
    inRounded_ = rounded != nullptr;
    if (const auto cut = cornersMet(rounded); cut != cut_) {
        cut_ = cut;
        needed_ |= DrawingPass;
    }
    if (needed_ & DrawingPass) {
        // Cleared before the painting, so that a need which arises in draw() stays for the next
        // pass.
        needed_ &= quint8(~DrawingPass);
        // Taken before both are overwritten: a picture that vanishes needs an update as well.
        const bool had = hasPicture_ || showsOwnNode_;
        // A node of its own can't be cut or get a border from here, so such views are painted into
        // a picture instead.
        showsOwnNode_ = hasOwnNode() && draws() && !cut_ && cornerRadius_ <= 0 && borderWidth_ <= 0;
        // A shrinking view is drawn as fine as its present size needs, and again at the end.
        const double shrinks = box_.isEmpty() ? 1 : QQuickItem::width() / box_.width();
        picture_ =
            showsOwnNode_ ? QImage() : picture(scale * std::max(1.0, shrinks), pictureArea_, cut_);
        hasPicture_ = !picture_.isNull();
        if (had || hasPicture_ || showsOwnNode_) update();
    }
    if (clips_ && cornerRadius_ > 0) rounded = this;
    // Below a rounded view the walk goes on even where nothing was asked for, as a cut depends on
    // where views lie.
    if (!rounded && !(neededBelow_ & DrawingPass)) return;
    neededBelow_ &= quint8(~DrawingPass);
    for (View* view : subviews_) {
        if (!view->hidden_) view->drawIfNeeded(scale, rounded);
    }
}

// Looks for a cut in this view's coordinates. In a rounded view of 100 x 100 with radius 10, a row
// from y 20 to 40 lies within the band from 10 to 90 and needs none, while one from 0 to 40 across
// the full width fits neither band and is cut.
std::optional<View::Corners> View::cornersMet(const View* rounded) const {
    if (!rounded) return {};
    const QRectF around = rounded->convertTo(this, rounded->bounds());
    const double radius = rounded->cornerRadius_;
    const QRectF seen = bounds() & around;
    const bool besideCorners = around.adjusted(radius, 0, -radius, 0).contains(seen) ||
                               around.adjusted(0, radius, 0, -radius).contains(seen);
    if (seen.isEmpty() || besideCorners) return {};
    return Corners{around, radius};
}

/// Leads the next drawing pass here, which looks at all that a rounded view holds.
void View::mayMeetCorners() {
    neededBelow_ |= DrawingPass;
    tellAbove();
}

/// For another scale of the window. Hidden views are drawn when they come back.
void View::redrawAll() {
    if (hidden_) return;
    need(DrawingPass);
    update();
    for (View* view : subviews_) view->redrawAll();
}

/// Sets `area` to where the picture belongs, in whole pixels.
QImage View::picture(double scale, QRectF& area, const std::optional<Corners>& cut) {
    const Background background{backgroundColor_, cornerRadius_, borderWidth_, borderColor_};
    // The node can't cut its background to another view's corners, so the picture takes it over,
    // and updatePaintNode() leaves it out there.
    const bool withBackground = cut && background.isVisible();
    // A border alone makes no picture: the node draws it.
    if (box_.isEmpty() || (!draws() && backgroundPattern_.isNull() && !withBackground)) return {};
    area = drawnArea();
    if (borderWidth_ > 0 || withBackground || !backgroundPattern_.isNull()) area |= bounds();
    if (cut) area &= cut->rect.toAlignedRect();
    // Gives up fineness rather than length: 300 x 20,000 points at scale 2 get 32,000 / 20,000 =
    // 1.6, so 480 x 32,000 pixels.
    scale = std::min({scale, longestPicture / std::max(area.width(), area.height()),
                      std::sqrt(largestPicture / area.width() / area.height())});
    // The hundredth absorbs rounding errors: 100 points at 1.1 come out a trace above 110 and
    // would take 111 pixels.
    const QSize pixels(int(std::ceil(area.width() * scale - 0.01)),
                       int(std::ceil(area.height() * scale - 0.01)));
    if (pixels.isEmpty()) return {};

    // The pixels were rounded up, so the area grows to what they cover. Otherwise the picture
    // would be squeezed a little when placed.
    area.setSize(QSizeF(pixels) / scale);

    QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    painter.translate(-area.topLeft());
    if (withBackground) painter.fillRect(bounds(), backgroundColor_);
    paintOwn(painter, scale);
    // The order matters: the drawing is trimmed first, then the border goes over its edge, and the
    // cut comes last because it takes from the border too.
    if (cornerRadius_ > 0) eraseAround(painter, background.inside(bounds(), scale), area);
    background.paintBorder(painter, bounds(), scale);
    if (cut) eraseAround(painter, roundedRect(cut->rect, cut->radius), area);
    return image;
}

void View::paintOwn(QPainter& painter, double scale) {
    if (!backgroundPattern_.isNull()) {
        QBrush brush(backgroundPattern_.pixels(scale));
        // Undoes the painter's scale, so that a pixel of the pattern is one of the picture.
        brush.setTransform(QTransform::fromScale(1 / scale, 1 / scale));
        painter.fillRect(bounds(), brush);
    }
    if (!draws()) return;
    painter.save();
    draw(painter);
    painter.restore();
}

QSGNode* View::updatePaintNode(QSGNode* old, UpdatePaintNodeData*) {
    auto* node = static_cast<ViewNode*>(old);
    // The picture has a border too, which lies over the view's own drawing. Below that, the one of
    // the background keeps the colour from showing around it.
    const bool hasOneBorder = seenColor_.alpha() == 0 || borderColor_.alpha() < 255;
    Background background{seenColor_, cornerRadius_, hasPicture_ && hasOneBorder ? 0 : borderWidth_,
                          borderColor_};
    if (cut_) background = {Qt::transparent, 0, 0, {}};
    if (!isVisible() || (!hasPicture_ && !showsOwnNode_ && !background.isVisible())) {
        delete node;
        return nullptr;
    }
    if (!node) node = new ViewNode(window());
    const QSizeF seenSize(QQuickItem::width(), QQuickItem::height());
    const double scale = Window::shared().pixelsPerPoint();
    // Comes before setBackground(), which computes corners and line widths with it.
    node->setScale(scale);
    node->setSharp(isSharp() && seenSize == box_.size());
    node->setBackground(background, seenSize);
    // Handed over once. From then on picture_ is empty though the node has one, which is why
    // hasPicture_ is kept apart.
    if (!picture_.isNull()) node->setPicture(std::exchange(picture_, {}));
    if (!hasPicture_) node->removePicture();
    node->setOwn(showsOwnNode_ ? updateOwnNode(node->own(), seenSize) : nullptr);
    if (node->hasPicture()) {
        // The area is in points of the final box. Seen at 150 instead of 100 wide, a picture from
        // 10 with width 80 is placed at 15 with width 120.
        const double x = seenSize.width() / box_.width();
        const double y = seenSize.height() / box_.height();
        node->placePicture({pictureArea_.x() * x, pictureArea_.y() * y, pictureArea_.width() * x,
                            pictureArea_.height() * y});
    }
    return node;
}

// Into an image

QImage View::snapshot(double scale) {
    layoutIfNeeded();
    if (scale <= 0) scale = Window::shared().pixelsPerPoint();
    QImage image((box_.size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    // An empty box gives a null image, which no painter can open.
    if (image.isNull()) return image;
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    paintTree(painter, scale);
    return image;
}

void View::paintTree(QPainter& painter, double scale) {
    QRectF area;
    // Without a cut, as the clip path set by the views above does that here.
    const QImage own = picture(scale, area, {});
    const Background background{backgroundColor_, cornerRadius_, own.isNull() ? borderWidth_ : 0,
                                borderColor_};
    if (background.isVisible()) background.paint(painter, bounds(), scale);
    if (!own.isNull()) painter.drawImage(area, own);
    // Set after the view's own look, so it limits just the subviews. The caller's restore() ends
    // it, and for the first view the painter's end.
    if (clips_) painter.setClipPath(roundedRect(bounds(), cornerRadius_), Qt::IntersectClip);
    for (View* view : subviews_) {
        if (view->hidden_) continue;
        painter.save();
        // Multiplies down the tree: 0.5 within 0.5 gives 0.25. The view that the snapshot starts
        // from doesn't apply its own alpha.
        painter.setOpacity(painter.opacity() * view->alpha_);
        painter.setTransform(view->toSuperview(), true);
        view->paintTree(painter, scale);
        painter.restore();
    }
}

} // namespace ui
