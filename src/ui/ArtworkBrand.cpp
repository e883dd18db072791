/*
 * Draws the mark and all pictures made from it. The wings are curves in a box of 100 x 100 that
 * mark scales into any rectangle; the animations only turn a frame's number into how far the wings
 * are open and how large the spark is. brand gives these functions their names, sizes and numbers
 * of frames.
 */
#include <QLinearGradient>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/Artwork.h"

namespace artwork {
namespace {

// Starts and ends gently: 0.25 gives about 0.16, and 0.5 stays 0.5. Values outside 0 to 1 are held
// at the ends, so callers may pass times that run past them.
double eased(double t) {
    t = std::clamp(t, 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

/// One wing of the mark in a box of 100 x 100; `side` is -1 for the left and 1 for the right one.
QPainterPath wing(double side, double open, double reach, double drop) {
    // Distances count from the spine at 50. Fully open, a reach of 42 puts the tips at 8 and 92;
    // at 0 both wings fold onto the spine.
    const auto x = [side, open](double distance) { return 50 + side * open * distance; };
    QPainterPath path({50, 40 + drop});
    // The tip rises from 26 to 18 as the wing opens.
    path.cubicTo(x(12), 26 + drop, x(30), 22 + drop, x(reach), 26 - 8 * open + drop);
    path.cubicTo(x(reach - 1), 44 + drop, x(reach - 6), 60 + drop, x(reach - 16), 70 + drop);
    // The foot at 84 ignores the drop, so both layers of a wing meet there.
    path.cubicTo(x(20), 68 + drop, x(8), 72 + drop, 50, 84);
    path.closeSubpath();
    return path;
}

void star(QPainter& painter, const QPointF& center, double radius) {
    QPainterPath path(center + QPointF(0, -radius));
    for (int corner = 1; corner <= 4; ++corner) {
        const double angle = corner * std::numbers::pi / 2 - std::numbers::pi / 2;
        // With the center as control point the sides bend inwards, which makes the points sharp.
        // The corners run right, bottom, left and back to the top.
        path.quadTo(center, center + QPointF(std::cos(angle), std::sin(angle)) * radius);
    }
    fill(painter, orange);
    painter.drawPath(path);
}

/// The mark comes together in the first two thirds, then the spark appears.
void launchFrame(QPainter& painter, int frame) {
    const double t = frame / 36.0;
    // Fully visible from frame 9 on, when t is 0.25.
    painter.setOpacity(eased(t * 4));
    // Half a sine wave closes the wings by up to 8 percent around t = 0.83 and is back at 0 for
    // the last frame, which therefore shows the mark fully open.
    const double beat = t < 0.66 ? 0 : std::sin((t - 0.66) / 0.34 * std::numbers::pi) * 0.08;
    mark(painter, {20, 20, 200, 200}, eased(t / 0.66) * (1 - beat), eased((t - 0.6) / 0.3));
}

/// The mark flies on the spot.
void beat(QPainter& painter, const QRectF& area, double phase) {
    // Open is 1 at phase 0 and 0.24 at phase 0.5. A whole phase returns to the start, so the
    // frames can repeat without a jump.
    mark(painter, area, 0.62 + 0.38 * std::cos(phase * 2 * std::numbers::pi), 0);
}

/// The arrow turns with a finger that pulls, so it looks right at every angle.
void roundArrow(QPainter& painter, int) {
    stroke(painter, deepBlue, 2);
    // Angles are in sixteenths of a degree. The arc begins at 60 degrees, where the arrow's head
    // sits, and leaves a gap of 80. Its center is that of the 44 x 44 picture, so it doesn't
    // wander when turned.
    painter.drawArc(QRectF(11, 11, 22, 22), 60 * 16, 280 * 16);
    painter.drawPolyline(QPolygonF({{25.5, 6.3}, {27.5, 12.5}, {21.1, 13.9}}));
}

void wordmark(QPainter& painter, int) {
    auto font = ui::boldSystemFont(26);
    font.setLetterSpacing(QFont::AbsoluteSpacing, 5);
    painter.setFont(font);
    painter.setPen(deepBlue);
    // Spacing also follows the last letter, so the area is moved by half of it, 2.5, to center the
    // visible letters over the line below.
    painter.drawText(QRectF(2.5, 0, 205, 36), Qt::AlignCenter, "CORVINA");
    text(painter, {0, 38, 205, 20}, "考研路上 展翅同行", 13, gray);
}

} // namespace

void mark(QPainter& painter, const QRectF& area, double open, double spark) {
    // The scaling must not reach what callers draw afterwards, such as the text under the loading
    // picture.
    painter.save();
    painter.translate(area.topLeft());
    painter.scale(area.width() / 100, area.height() / 100);
    for (const double side : {-1.0, 1.0}) {
        QLinearGradient shade(50, 20, 50 + side * 46, 70);
        shade.setColorAt(0, side < 0 ? QColor(30, 128, 226) : QColor(64, 178, 250));
        shade.setColorAt(1, side < 0 ? QColor(70, 182, 250) : QColor(33, 137, 232));
        fill(painter, QColor(170, 216, 252));
        // The pale wing reaches further and lies lower; the shaded one is painted over it, so only
        // a rim of it shows, like a second page.
        painter.drawPath(wing(side, open, 46, 7));
        fill(painter, shade);
        painter.drawPath(wing(side, open, 42, 0));
    }
    if (spark > 0) star(painter, {50, 14}, 11 * spark);
    painter.restore();
}

std::vector<ui::NamedPicture> brand() {
    return {
        {"application",
         {64, 64},
         [](QPainter& p, int) {
             mark(p, {0, 0, 64, 64});
         }},
        {"launchanimate_%d", {240, 240}, launchFrame, 36},
        {"launch_animate_logo", {210, 60}, wordmark},
        {"deng-logo",
         {84, 75},
         [](QPainter& p, int) {
             mark(p, {1, -2, 82, 82});
         }},
        {"alert_default",
         {66, 66},
         [](QPainter& p, int) {
             fill(p, mist);
             p.drawRect(QRectF(0, 0, 66, 66));
             mark(p, {11, 10, 44, 44});
         }},
        {"loading_%d",
         {120, 140},
         [](QPainter& p, int frame) {
             // Frames 1 to 4 give phases 0.25, 0.5, 0.75 and 1, so the wings are open by 0.62,
             // 0.24, 0.62 and 1.
             beat(p, {25, 20, 70, 70}, frame / 4.0);
             text(p, {0, 100, 120, 20}, "加载中", 12, gray);
         },
         4},
        {"pull_release_%d",
         {44, 44},
         [](QPainter& p, int frame) {
             beat(p, {4, 2, 36, 36}, frame / 37.0);
         },
         37},
        {"pull_down_5", {44, 44}, roundArrow},
    };
}

} // namespace artwork
