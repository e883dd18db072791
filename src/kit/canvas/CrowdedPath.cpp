/*
 * Fills a path by adding up how much each edge changes the coverage, without comparing edges with
 * each other. fillCrowdedPath paints the brush into an image of the visible box, maskOf turns the
 * path into an alpha mask of the same box, and the mask cuts the image to shape before it is drawn
 * in device pixels. In Coverage all edges must be added first; mask then sums their changes along
 * each row.
 */
#include "kit/canvas/CrowdedPath.h"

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
        const auto xAt = [&](double y) {
            const double passed = (y - from.y()) / (to.y() - from.y());
            // An edge left of the box moves to column 0 and still covers the row; one to the right
            // moves to the spare entries, which mask doesn't read.
            return float(std::clamp(std::lerp(from.x(), to.x(), passed), 0., double(width_)));
        };
        const double bottom = std::min(to.y(), double(height_));
        // A level edge never enters the loop, so xAt doesn't divide by zero. An edge from 2.3 down
        // to 4.5 gives pieces of height 0.7, 1 and 0.5.
        for (double y = std::max(from.y(), 0.), next; y < bottom; y = next) {
            next = std::min(std::floor(y) + 1, bottom);
            // The list form returns copies; with two arguments, std::minmax would return
            // references to temporaries.
            const auto [left, right] = std::minmax({xAt(y), xAt(next)});
            addPiece(int(y), left, right, direction * float(next - y));
        }
    }

    QImage mask(Qt::FillRule rule) const {
        QImage mask(width_, height_, QImage::Format_Alpha8);
        for (int y = 0; y < height_; ++y) {
            uchar* pixels = mask.scanLine(y);
            float wound = 0;
            for (int x = 0; x < width_; ++x) {
                wound += changes_[index(x, y)];
                // The odd-even rule folds the sum: 1 and 3 give 1, 2 gives 0, and 1.25 gives 0.75.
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
        float* change = &changes_[index(int(left), row)];
        float passed = 0, covered = 0; // parts of the height, and of the last pixel
        // A piece from 1.5 to 2.5 of height 1 adds 0.125, 0.75 and 0.125 to entries 1 to 3, which
        // mask sums to 0.125, 0.875 and 1.
        for (float x = std::floor(left); x <= right; ++x) {
            const float from = std::max(left, x), to = std::min(right, x + 1);
            const float here = right > left ? (to - from) / (right - left) : 1;
            const float now = passed + here * (x + 1 - (from + to) / 2);
            *change++ += height * (now - covered);
            covered = now;
            passed += here;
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
        // Starting from the last point closes a subpath that was left open; in a closed one this
        // edge has no length.
        QPointF last = place(polygon.last());
        for (const QPointF& point : polygon)
            coverage.addEdge(std::exchange(last, place(point)), place(point));
    }
    return coverage.mask(path.fillRule());
}

} // namespace

void fillCrowdedPath(QPainter& painter, const QPainterPath& path, const QBrush& brush) {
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
    // The shift makes the box's corner the image's origin, so that the brush's pattern stays where
    // the painter itself would put it.
    placed.setTransform(brush.transform() * toDevice *
                        QTransform::fromTranslate(-box.x(), -box.y()));
    inside.fillRect(filled.rect(), placed);
    // Keeps the brush's colours, multiplied by the mask's alpha.
    inside.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    inside.drawImage(0, 0, maskOf(path, toDevice, box));
    inside.end();

    const QTransform transform = painter.worldTransform();
    painter.setWorldTransform({});
    // With no world transform set, deviceTransform holds only what else leads to the device, such
    // as a viewport. Its inverse cancels that, so the image lands pixel on pixel.
    painter.setWorldTransform(painter.deviceTransform().inverted());
    painter.drawImage(box.topLeft(), filled);
    painter.setWorldTransform(transform);
}
