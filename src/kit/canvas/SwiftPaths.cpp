#include "kit/canvas/SwiftPaths.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// How much of each pixel lies inside a path. Each edge notes, in every row that it crosses, by how
/// much it changes the coverage from one pixel to the next.
class Coverage {
public:
    explicit Coverage(QSize size)
        : width_(size.width()),
          height_(size.height()),
          changes_(size_t(width_ + 2) * size_t(height_)) {}

    void addEdge(QPointF from, QPointF to) {
        const float direction = from.y() < to.y() ? 1 : -1;
        if (direction < 0) std::swap(from, to);
        const double slope = (to.x() - from.x()) / (to.y() - from.y());
        const auto xAt = [&](double y) {
            return float(std::clamp(from.x() + (y - from.y()) * slope, 0., double(width_)));
        };
        const double top = std::max(from.y(), 0.), bottom = std::min(to.y(), double(height_));
        if (!(top < bottom)) return;
        float x = xAt(top);
        for (double y = top, next; y < bottom; y = next) {
            next = std::min(int(y) + 1., bottom);
            const float last = std::exchange(x, xAt(next));
            addPiece(int(y), std::min(last, x), std::max(last, x), direction * float(next - y));
        }
    }

    QImage mask(Qt::FillRule rule) const {
        QImage mask(width_, height_, QImage::Format_Alpha8);
        for (int y = 0; y < height_; ++y) {
            uchar* pixels = mask.scanLine(y);
            float wound = 0;
            for (int x = 0; x < width_; ++x) {
                wound += changes_[index(x, y)];
                const float inside = rule == Qt::WindingFill
                                         ? std::min(std::abs(wound), 1.f)
                                         : std::abs(wound - 2 * std::nearbyint(wound / 2));
                pixels[x] = uchar(inside * 255 + 0.5f);
            }
        }
        return mask;
    }

private:
    size_t index(int x, int y) const { return size_t(width_ + 2) * size_t(y) + size_t(x); }

    /// A piece of an edge within one row. What lies to its right is covered.
    void addPiece(int row, float left, float right, float height) {
        const int first = int(left), last = int(right);
        float* change = &changes_[index(first, row)];
        const float middle = (left + right) / 2, half = 0.5f / (right - left);
        float area = 0, covered = 0; // up to here, and of the last pixel
        for (int x = first; x <= last; ++x) {
            const float to = float(x + 1);
            const float now = (to < right ? (to - left) * (to - left) * half : to - middle) - area;
            *change++ += height * (now - covered);
            covered = now;
            area += now;
        }
        *change += height * (1 - covered);
    }

    int width_, height_;
    std::vector<float> changes_; // each row has two more, for edges at its right end
};

QImage maskOf(const QPainterPath& path, const QTransform& toDevice, const QRect& box) {
    constexpr double finer = 4; // than a polygon's usual distance from its curve
    Coverage coverage(box.size());
    const auto place = [&](QPointF point) { return point / finer - box.topLeft(); };
    for (const QPolygonF& polygon :
         path.toSubpathPolygons(toDevice * QTransform::fromScale(finer, finer))) {
        QPointF last = place(polygon.last());
        for (const QPointF& point : polygon)
            coverage.addEdge(std::exchange(last, place(point)), place(point));
    }
    return coverage.mask(path.fillRule());
}

/// The most by which the transform stretches an axis.
double scaleOf(const QTransform& transform) {
    return std::max(std::hypot(transform.m11(), transform.m12()),
                    std::hypot(transform.m21(), transform.m22()));
}

/// Whether the painter would take longer than fillCrowded. The scale leads to pixels.
bool isCrowded(const QPainterPath& path, const QSizeF& room, double scale) {
    double length = 0, slanted = 0;
    QPointF last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const auto to = path.elementAt(i);
        const QPointF way = to - std::exchange(last, to);
        if (to.isMoveTo()) continue;
        const double edge = way.manhattanLength();
        length += edge;
        if (way.x() != 0 && way.y() != 0) slanted += edge;
    }
    // The painter goes over a slanting edge again for each few hundred pixels on all edges.
    return length * scale > 500 &&
           length * (slanted + length / 100) > 200 * room.width() * room.height();
}

void fillCrowded(QPainter& painter, const QPainterPath& path, const QBrush& brush) {
    const QTransform toDevice = painter.deviceTransform();
    const QRectF device(0, 0, painter.device()->width(), painter.device()->height());
    const QRectF place = toDevice.mapRect(path.controlPointRect());
    const QRect box = (place & device).toAlignedRect();
    const bool isFinite = place.width() < 1e9 && place.height() < 1e9; // matrices can overflow
    if (!isFinite || box.isEmpty()) return;

    QImage filled(box.size(), QImage::Format_ARGB32_Premultiplied);
    filled.fill(Qt::transparent);
    QPainter inside(&filled);
    inside.setRenderHints(painter.renderHints());
    QBrush placed = brush;
    placed.setTransform(brush.transform() * toDevice *
                        QTransform::fromTranslate(-box.x(), -box.y()));
    inside.fillRect(filled.rect(), placed);
    inside.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    inside.drawImage(0, 0, maskOf(path, toDevice, box));
    inside.end();

    const QTransform transform = painter.worldTransform();
    painter.setWorldTransform({});
    painter.setWorldTransform(painter.deviceTransform().inverted());
    painter.drawImage(box.topLeft(), filled);
    painter.setWorldTransform(transform);
}

/// The path keeps to that room, but for the tips of its corners.
void fill(QPainter& painter, const QPainterPath& path, const QSizeF& room, const QBrush& brush) {
    if (isCrowded(path, room, scaleOf(painter.deviceTransform())))
        fillCrowded(painter, path, brush);
    else painter.fillPath(path, brush);
}

} // namespace

void fillSwiftly(QPainter& painter, const QPainterPath& path, const QBrush& brush) {
    fill(painter, path, path.controlPointRect().size(), brush);
}

void strokeSwiftly(QPainter& painter, const QPainterPath& path, const QPen& pen) {
    const double scale = scaleOf(painter.deviceTransform()), width = pen.widthF();
    if (width * scale <= 1) return painter.strokePath(path, pen); // without an outline
    QPainterPathStroker stroker(pen);
    stroker.setCurveThreshold(0.5 / scale); // the painter takes more pieces than are seen
    QPainterPath outline = stroker.createStroke(path);
    outline.setFillRule(Qt::WindingFill);
    fill(painter, outline, path.controlPointRect().size() + QSizeF(width, width), pen.brush());
}
