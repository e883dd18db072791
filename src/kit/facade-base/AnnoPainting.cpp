/*
 * Paints annotations, whose points and sizes are in page units, into a painter with view units.
 * paintAnno sorts them: lines, shapes and pen strokes become a path in the view that strokeLine
 * draws, while text goes its own way. Widths, arrowheads and fonts are scaled by m11 alone, so the
 * transform must scale both axes alike and not turn. isWithinReach has to accept the coordinates
 * before anything is drawn; what fails is left out silently.
 */
#include "kit/facade-base/AnnoPainting.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "kit/canvas/SwiftPaths.h"
#include "platform/view/base/Look.h"

namespace {

constexpr double highlightAlpha = 0.3;
constexpr double reach = 1 << 16; // twice the largest page

QColor orBlack(const QColor& color) { return color.isValid() ? color : QColor(Qt::black); }

/// A stroke that crosses itself a million times would take many minutes to paint. One drawn by hand
/// has its points so close together that it looks the same with fewer.
QPolygonF thinned(const QList<QPointF>& points) {
    constexpr qsizetype most = 2000;
    if (points.size() <= most) return points;
    QPolygonF kept;
    // Keeps the first and the last point and spaces the rest evenly: of 4000 points, i = 1 takes
    // 2, i = 1000 takes 2000 and i = 1999 takes 3999.
    for (qsizetype i = 0; i < most; ++i) kept << points[i * (points.size() - 1) / (most - 1)];
    return kept;
}

QPainterPath pathOf(const OVAnnoStroked& anno, const QTransform& pageToView) {
    QPainterPath path;
    if (const auto* stroke = anno.as<OVAnnoFreePen>()) {
        path.addPolygon(pageToView.map(thinned(stroke->points)));
    } else if (const auto* shape = anno.as<OVAnnoShape>()) {
        // A rectangle dragged up or to the left has a negative size until it is normalized.
        const QRectF rect = pageToView.mapRect(shape->rect.normalized());
        if (anno.type == AnnoType::Circle) path.addEllipse(rect);
        else path.addRect(rect);
    } else if (const auto* line = anno.as<OVAnnoLine>()) {
        const QLineF seen = pageToView.map(QLineF(line->startPoint, line->endPoint));
        // At a scale of 1.3 the head measures trunc(10.4) = 10, below 0.125 nothing.
        const auto* styled = anno.as<OVAnnoLineEx>();
        if (styled && styled->lineType == OVAnnoLineEx::Arrow)
            addArrowHead(path, seen, std::trunc(pageToView.m11() * 8));
        path.moveTo(seen.p1());
        path.lineTo(seen.p2());
    }
    return path;
}

void paintStroked(QPainter& painter, const OVAnnoStroked& anno, const QTransform& pageToView) {
    // Qt draws a pen of width 0 one pixel wide, so this size has to be caught here.
    if (anno.lineSize == 0) return;
    QColor color = orBlack(anno.lineColor);
    const auto* stroke = anno.as<OVAnnoFreePen>();
    if (stroke && stroke->isHighlight) color.setAlphaF(float(color.alphaF() * highlightAlpha));
    const QPen pen(color, anno.lineSize * pageToView.m11(), Qt::SolidLine, Qt::FlatCap,
                   Qt::MiterJoin);
    QPainterPath path = pathOf(anno, pageToView);
    const auto* styled = anno.as<OVAnnoLineEx>();
    // Dashes are 3 view units long at any zoom, since the line is mapped first.
    if (styled && styled->lineType == OVAnnoLineEx::Dashed)
        path = dashed(painter, pageToView.map(QLineF(styled->startPoint, styled->endPoint)), pen, 3,
                      3);
    strokeLine(painter, path, pen);
}

void paintText(QPainter& painter, const OVAnnoText& anno, const QTransform& pageToView) {
    const QRectF corner(pageToView.map(anno.point), QSizeF(1, 1));
    if (anno.fontSize == 0 || !isWithinReach(corner)) return;
    // Fonts have whole sizes, so the text is set in the page's units and scaled.
    painter.save();
    painter.translate(corner.topLeft());
    painter.scale(pageToView.m11(), pageToView.m11());
    painter.setFont(ui::systemFont(anno.fontSize));
    painter.setPen(orBlack(anno.textColor));
    // The rectangle only sets the corner: TextDontClip lets the text run out of it.
    painter.drawText(QRectF(0, 0, 1, 1), Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip,
                     anno.text);
    painter.restore();
}

} // namespace

void paintAnno(QPainter& painter, const OVAnnoBase& anno, const QTransform& pageToView) {
    if (const auto* stroked = anno.as<OVAnnoStroked>()) paintStroked(painter, *stroked, pageToView);
    if (const auto* text = anno.as<OVAnnoText>()) paintText(painter, *text, pageToView);
}

void addArrowHead(QPainterPath& path, const QLineF& line, double size) {
    const double angle = std::atan2(line.dy(), line.dx());
    const QPointF along = QPointF(std::cos(angle), std::sin(angle)) * size;
    const QPointF across(-along.y(), along.x());
    // For a line to the right with its tip at (100, 0) and size 10, the sides start at (90, 10)
    // and (90, -10).
    for (const QPointF& side : {across, -across}) {
        path.moveTo(line.p2() - along + side);
        path.lineTo(line.p2());
    }
}

QPainterPath dashed(const QPainter& painter, const QLineF& line, const QPen& pen, double on,
                    double off) {
    QPainterPath dashes;
    if (!isWithinReach({line.p1(), line.p2()})) return dashes;
    const QRectF shown = painter.deviceTransform().inverted().mapRect(
        QRectF(0, 0, painter.device()->width(), painter.device()->height()));
    // Half the diagonal reaches from the centre of the shown area to its corners, so dashes
    // further along the line than this can't be seen.
    const double around = std::hypot(shown.width(), shown.height()) / 2 + pen.widthF();
    const QPointF along = (line.p2() - line.p1()) / line.length();
    const double nearest = QPointF::dotProduct(shown.center() - line.p1(), along);
    const double end = std::min(line.length(), nearest + around), step = on + off;
    // Starting at a multiple of step keeps the pattern fixed to the line while the view moves:
    // with step 6 and a lower bound of 100, the first dash starts at 96.
    for (double at = std::floor(std::max(0., nearest - around) / step) * step; at < end;
         at += step) {
        dashes.moveTo(line.p1() + along * at);
        dashes.lineTo(line.p1() + along * std::min(at + on, line.length()));
    }
    return dashes;
}

void strokeLine(QPainter& painter, const QPainterPath& path, const QPen& pen) {
    if (isWithinReach(path.controlPointRect())) strokeSwiftly(painter, path, pen);
}

bool isWithinReach(const QRectF& area) {
    const auto near = [](double value) { return std::abs(value) <= reach; }; // never a NaN
    // One coordinate beyond 65536 is enough to refuse.
    return near(area.left()) && near(area.top()) && near(area.right()) && near(area.bottom());
}
