/*
 * Draws annotations and tells whether a point touches them. The tools gather their points in
 * pointAry, and reGetPath() always computes from these unscaled points, so scaling again and again
 * adds no error. Pens, lines and unfilled shapes are drawn through stroke(), which sets the
 * opacity and leaves out lines that are too thin.
 */
#include "kit/replay-facade/documents/QdDrawingTools.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

#include "kit/facade-base/AnnoPainting.h"
#include "platform/view/base/Look.h"

namespace {

constexpr double fingerReach = 10;
constexpr double thinnest = 0.01;
constexpr double largest = 255; // of widths and fonts, as on SWF pages

void paintMouse(QPainter& painter) {
    painter.setPen(QPen(Qt::white, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(ui::rgb(229, 57, 53));
    painter.drawPolygon(
        QPolygonF({{1, 1}, {1, 24}, {7, 18.5}, {11, 28}, {15, 26}, {11, 17}, {19, 17}}));
}

void paintMoveHandle(QPainter& painter) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(ui::rgb(229, 57, 53, 0.3));
    painter.drawEllipse(QRectF(0, 0, 30, 30));
    painter.setBrush(ui::rgb(229, 57, 53));
    painter.drawEllipse(QRectF(9, 9, 12, 12));
}

void paintAt(QPainter& painter, const ui::Image& image, const QPointF& corner) {
    const QRectF place(corner, image.size());
    if (!image.isNull() && isWithinReach(place)) image.paint(painter, place);
}

} // namespace

QPen QdDrawingTool::pen(Qt::PenCapStyle cap) const {
    return {lineColor, std::min(lineWidth, largest), Qt::SolidLine, cap, Qt::MiterJoin};
}

void QdDrawingTool::stroke(QPainter& painter, const QPainterPath& path, const QPen& pen) const {
    // Written as a negation so that a width that is not a number is refused as well.
    if (!(lineWidth >= thinnest)) return;
    painter.setOpacity(lineAlpha);
    strokeLine(painter, path, pen);
}

void QdDrawingPenTool::moveFromPoint(const QPointF& from, const QPointF& to) {
    pointAry << from << to;
    path_.moveTo(from);
    path_.lineTo(to);
}

QRectF QdDrawingPenTool::addPathPreviousPreviousPoint(const QPointF& beforePrevious,
                                                      const QPointF& previous,
                                                      const QPointF& current) {
    // The curve runs between the middles of the two segments, with the point between them as its
    // control, so successive pieces join smoothly. For (0, 0), (10, 0), (10, 10) it goes from (5,
    // 0) to (10, 5), where the next piece begins. The returned rectangle holds the curve but not
    // the width of the pen.
    QPainterPath piece((beforePrevious + previous) / 2);
    piece.quadTo(previous, (previous + current) / 2);
    path_.addPath(piece);
    pointAry << previous << current;
    return piece.controlPointRect();
}

bool QdDrawingPenTool::isContaintPoint(const QPointF& point) const {
    // Only the gathered points count, not the line between them: if two are 30 apart, the middle
    // is 15 from both and isn't touched.
    return std::ranges::any_of(
        pointAry, [&](const QPointF& own) { return QLineF(own, point).length() < fingerReach; });
}

void QdDrawingPenTool::draw(QPainter& painter) const { stroke(painter, path_, pen(Qt::RoundCap)); }

void QdDrawingPenTool::reGetPath(float scale) {
    path_.clear();
    // The rebuilt path has straight pieces instead of curves. A single point gives an empty path.
    for (qsizetype i = 1; i < pointAry.size(); ++i) {
        path_.moveTo(scaled(pointAry[i - 1], scale));
        path_.lineTo(scaled(pointAry[i], scale));
    }
}

void QdDrawingEraserTool::draw(QPainter& painter) const {
    // Takes away what is already painted beneath the stroke; the line's opacity counts, its colour
    // doesn't. The mode stays set on the painter.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    QdDrawingPenTool::draw(painter);
}

void QdDrawingSpanTool::setInitialPoint(const QPointF& point) {
    pointAry << (firstPoint = lastPoint = point);
}

void QdDrawingSpanTool::moveFromPoint(const QPointF&, const QPointF& to) {
    pointAry << (lastPoint = to);
}

void QdDrawingSpanTool::reGetPath(float scale) {
    if (pointAry.isEmpty()) return;
    firstPoint = scaled(pointAry.first(), scale);
    lastPoint = scaled(pointAry.last(), scale);
}

bool QdDrawingLineTool::isContaintPoint(const QPointF& point) const {
    const QLineF line(firstPoint, lastPoint);
    const QPointF way = point - firstPoint;
    const double cross = std::trunc(line.dx() * way.y() - line.dy() * way.x());
    // The cross product is the distance times the length, which saves a division. On a line from
    // (0, 0) to (100, 0), the point (50, 9) gives 900, less than 1000, and is a hit; (50, 10)
    // isn't. A line of length 0 is never hit.
    return std::abs(cross) < fingerReach * line.length();
}

void QdDrawingLineTool::draw(QPainter& painter) const {
    QPainterPath path(firstPoint);
    path.lineTo(lastPoint);
    const QLineF line(firstPoint, lastPoint);
    const QPen round = pen(Qt::RoundCap);
    if (lineType == OVAnnoLineEx::Dashed) path = dashed(painter, line, round, 10, 5);
    if (lineType == OVAnnoLineEx::Arrow) addArrowHead(path, line, 8);
    stroke(painter, path, round);
}

void QdDrawingShapeTool::draw(QPainter& painter) const {
    QPainterPath path;
    addOutline(path);
    // A filled shape has no border, so lineWidth doesn't matter for it.
    if (!fill) return stroke(painter, path, pen(Qt::FlatCap));
    painter.setOpacity(lineAlpha);
    painter.fillPath(path, lineColor);
}

bool QdDrawingRectangleTool::isContaintPoint(const QPointF& point) const {
    const QRectF border(rect().topLeft(),
                        QSizeF(std::trunc(rect().width()), std::trunc(rect().height())));
    const QMarginsF band(5, 5, 5, 5);
    // A hit is up to 5 outside the border or less than 5 inside it. For 100 by 60 at (0, 0), the
    // part from (5, 5) to (95, 55) is no hit. With a side of 10 or less nothing is left inside,
    // and the whole shape counts.
    const QRectF inside = border - band;
    return (border + band).contains(point) && !(inside.isValid() && inside.contains(point));
}

bool QdDrawingEllipseTool::isContaintPoint(const QPointF& point) const {
    const auto share = [](double place, double centre, double extent) {
        return std::pow(place - std::trunc(centre), 2) / std::trunc(extent * extent / 4);
    };
    const QRectF box = rect();
    // The sum is 1 on the outline and 0 at the centre. In a box of 100 by 100 at (0, 0), the point
    // (97, 50) gives 2209 / 2500, about 0.88, and is a hit; (90, 50) gives 0.64 and isn't. A side
    // below 2 makes the divisor 0, and the result fails the test.
    const auto t = float(share(point.x(), box.center().x(), box.width()) +
                         share(point.y(), box.center().y(), box.height()));
    return t >= 0.8F && t <= 1;
}

void QdDrawingWordTool::draw(QPainter& painter) const {
    if (!(fontSize >= 1) || !isWithinReach(drawRect)) return;
    painter.setPen(lineColor);
    painter.setFont(ui::systemFont(std::min(fontSize, largest)));
    painter.drawText(drawRect, Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, drawString);
}

void QdDrawingWordTool::reGetPath(float scale) {
    if (pointAry.size() < 2) return;
    // The second point holds the width and height of the text's box, not a corner.
    const QPointF size = scaled(pointAry[1], scale);
    drawRect = {scaled(pointAry[0], scale), QSizeF(size.x(), size.y())};
}

bool QdDrawingPointTool::isContaintPoint(const QPointF& point) const {
    // drawPoint is the top left corner, and the target is 30 by 30 whatever the size of the image.
    return QRectF(drawPoint, QSizeF(30, 30)).contains(point);
}

void QdDrawingPointTool::draw(QPainter& painter) const { paintAt(painter, drawImage, drawPoint); }

void QdDrawImageTool::draw(QPainter& painter) const {
    paintAt(painter, ui::Image::painted({30, 30}, imgType == 0 ? paintMouse : paintMoveHandle),
            drawPoint);
}
