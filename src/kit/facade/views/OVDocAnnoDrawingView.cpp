/*
 * Paints one annotation above the page: a stroke with a pencil at its last point, or a pointer as
 * an arrow or a cross. The annotation keeps page coordinates, and pageToView_ maps them when
 * painting, so a new transform needs only a repaint. The marks themselves are drawn in view units
 * after moving the painter, and keep their size at every zoom of the page.
 */
#include "kit/facade/views/OVDocAnnoDrawingView.h"

#include <QPainter>

#include "kit/facade-base/AnnoPainting.h"

namespace {

// The three marks, each in a square whose top left corner is its place.
constexpr double markSize = 16;
const QColor markRed(235, 60, 48);

void paintShape(QPainter& painter, const QList<QPointF>& corners, const QColor& color) {
    painter.setPen(QPen(Qt::white, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(color);
    painter.drawPolygon(corners);
}

void paintCross(QPainter& painter) {
    paintShape(painter,
               {{5, 1},
                {8, 1},
                {8, 5},
                {12, 5},
                {12, 8},
                {8, 8},
                {8, 12},
                {5, 12},
                {5, 8},
                {1, 8},
                {1, 5},
                {5, 5}},
               markRed);
}

void paintArrow(QPainter& painter) {
    paintShape(painter, {{0.5, 0.5}, {13, 5}, {9.5, 7.5}, {15, 13}, {13, 15}, {7.5, 9.5}, {5, 13}},
               markRed);
}

void paintPencil(QPainter& painter) {
    paintShape(painter, {{6, 2}, {15.5, 11.5}, {11.5, 15.5}, {2, 6}}, QColor(255, 168, 76));
    paintShape(painter, {{0.5, 0.5}, {6, 2}, {2, 6}}, QColor(51, 51, 51));
}

} // namespace

void OVDocAnnoDrawingView::drawSomeSpecialAnnos(std::shared_ptr<const OVAnnoBase> anno) {
    anno_ = std::move(anno);
    setNeedsDisplay();
}

void OVDocAnnoDrawingView::setPageToView(const QTransform& pageToView) {
    // Layout passes the transform again and again, and an equal one costs no repaint.
    if (std::exchange(pageToView_, pageToView) != pageToView) setNeedsDisplay();
}

/// A pointer moves all the time, and needs no picture of the whole page for that.
QRectF OVDocAnnoDrawingView::drawnArea() const {
    const auto* pointer = anno_ ? anno_->as<OVAnnoPoint>() : nullptr;
    if (!pointer) return bounds();
    // A pointer mapped to (100, 50) claims the square up to (116, 66), cut off at the edge of the
    // view.
    return QRectF(pageToView_.map(pointer->point), QSizeF(markSize, markSize)) & bounds();
}

void OVDocAnnoDrawingView::draw(QPainter& painter) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // There is an annotation here, since draws() answers false without one. An empty stroke has no
    // last point for the pencil and paints nothing.
    if (const auto* stroke = anno_->as<OVAnnoFreePen>(); stroke && !stroke->points.isEmpty()) {
        paintAnno(painter, *stroke, pageToView_);
        // The stroke is painted before the painter moves, as its points go through pageToView_
        // from the view's own origin.
        painter.translate(pageToView_.map(stroke->points.last()));
        paintPencil(painter);
    } else if (const auto* pointer = anno_->as<OVAnnoPoint>()) {
        const auto* shaped = pointer->as<OVAnnoPointEx>();
        painter.translate(pageToView_.map(pointer->point));
        // A plain OVAnnoPoint has no pointType and gets the cross, as does an extended one of type
        // 0.
        if (shaped && shaped->pointType != 0) paintArrow(painter);
        else paintCross(painter);
    }
    painter.restore();
}
