#pragma once

#include <QColor>
#include <QImage>
#include <QPainterPath>
#include <QQuickWindow>
#include <QRectF>
#include <QSGImageNode>
#include <QSGRectangleNode>
#include <QSGTexture>
#include <array>
#include <memory>
#include <vector>

class QPainter;

namespace ui {

/// The background of a view with its border, as it is painted and as the scene graph gets it.
struct Background {
    QColor color;
    double radius = 0;
    double border = 0;
    QColor borderColor;

    bool operator==(const Background&) const = default;
    bool isPlain() const { return radius <= 0 && border <= 0; }
    bool isVisible() const { return color.alpha() > 0 || (border > 0 && borderColor.alpha() > 0); }
    void paint(QPainter& painter, const QRectF& rect, double scale) const;
    QPainterPath inside(const QRectF& rect, double scale) const;
    void paintBorder(QPainter& painter, const QRectF& rect, double scale) const;
};

/// Lines of up to half a point are one pixel thick on every screen.
inline double lineWidth(double points, double scale) {
    return points > 0 && points <= 0.5 ? 1 / scale : points;
}

/// What a view gives to the scene graph: its background and, over that, its own drawing. All is
/// made of rectangles and pictures, which every renderer draws. Pictures are copied pixel by pixel
/// where they can be, so that text is sharp wherever it lies. A transform node, though it moves
/// nothing: under a plain one Qt's software renderer loses the place of what is added later.
class ViewNode : public QSGTransformNode {
public:
    explicit ViewNode(QQuickWindow* window);

    void setScale(double scale) { scale_ = scale; } // pixels a point
    void setSharp(bool sharp);
    void setBackground(const Background& background, const QSizeF& size);
    void setPicture(const QImage& picture);
    bool hasPicture() const { return !picture_.empty(); }
    void placePicture(const QRectF& target);
    void removePicture();
    QSGNode* own() const { return own_; }
    void setOwn(QSGNode* node); // in place of a picture; destroys the one before

private:
    void preprocess() override;
    void build(const Background& background, int corner);
    void place(const QSizeF& size);
    void removeLastPart();
    QSGImageNode* addImage(QSGNode* parent, QSGTexture* texture);
    QRectF nudged(const QRectF& rect) const;

    QQuickWindow* window_;
    double scale_ = 1;
    bool sharp_ = true;

    QSGNode* group_ = nullptr; // all of the background
    Background background_;
    int corner_ = 0; // pixels
    double builtScale_ = 0;
    QSGRectangleNode* plain_ = nullptr;
    QRectF plainRect_;
    std::unique_ptr<QSGTexture> corners_; // a small one, whose middle is stretched
    std::array<QSGImageNode*, 9> parts_{};
    std::array<QRectF, 9> partRects_;

    std::vector<QSGImageNode*> picture_; // in parts, row by row
    QSize pictureSize_;                  // pixels
    QSGNode* own_ = nullptr;
};

} // namespace ui
