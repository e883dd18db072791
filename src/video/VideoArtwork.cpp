/*
 * Draws the icons of the lesson and download screens in code and hands them out as a table of
 * names, sizes and painters. The round ones share one grid of 20 by 20 units, which disc() sets up
 * on the painter; the others draw directly in the points of their picture.
 */
#include "video/VideoLook.h"

using namespace artwork;

namespace {

/// Scales a square of that side to 20 points, and returns the disc that fills it.
QRectF disc(QPainter& p, double side) {
    // The scale stays on the painter, so later coordinates are in the grid too, and a second call
    // would shrink them again. With a side of 10 the factor is 0.5, and the disc of 18.4 becomes
    // 9.2 wide.
    p.scale(side / 20, side / 20);
    return {0.8, 0.8, 18.4, 18.4};
}

void ring(QPainter& p, double side, const QColor& color) {
    const auto area = disc(p, side);
    stroke(p, color, 1.4);
    p.drawEllipse(area);
}

void ticked(QPainter& p, double side, const QColor& color) {
    fill(p, color);
    p.drawEllipse(disc(p, side));
    stroke(p, Qt::white, 1.8);
    p.drawPolyline(QPolygonF({{5.8, 10.3}, {8.8, 13.3}, {14.3, 7.2}}));
}

void halfWatched(QPainter& p, int) {
    // ring() has already scaled the painter, so the pie below is given in grid units.
    ring(p, 15, deepBlue);
    fill(p, deepBlue);
    // Qt counts in sixteenths of a degree, counterclockwise from three o'clock: from 90 degrees on
    // through 180 fills the left half.
    p.drawPie(QRectF(3.5, 3.5, 13, 13), 90 * 16, 180 * 16);
}

void playing(QPainter& p, int) {
    fill(p, deepBlue);
    p.drawEllipse(disc(p, 15));
    fill(p, Qt::white);
    p.drawPolygon(QPolygonF({{7.5, 5.5}, {14.5, 10}, {7.5, 14.5}}));
}

void arrowDown(QPainter& p, const QPointF& tip, double length, double wing) {
    p.drawLine(tip - QPointF(0, length), tip);
    p.drawPolyline(QPolygonF({tip + QPointF(-wing, -wing), tip, tip + QPointF(wing, -wing)}));
}

void loadingBadge(QPainter& p, int) {
    fill(p, orange);
    p.drawEllipse(disc(p, 10));
    stroke(p, Qt::white, 2.2);
    arrowDown(p, {10, 14.5}, 9, 4);
}

void download(QPainter& p, int) {
    stroke(p, noteGray, 1.4);
    arrowDown(p, {9.5, 12}, 11, 4);
    p.drawPolyline(QPolygonF({{1.5, 12}, {1.5, 17}, {17.5, 17}, {17.5, 12}}));
}

void tiles(QPainter& p, int) {
    stroke(p, noteGray, 1.3);
    for (const double x : {1.0, 11.0}) {
        for (const double y : {1.0, 9.5}) p.drawRoundedRect(QRectF(x, y, 7, 5.5), 1, 1);
    }
}

void folder(QPainter& p, const QColor& color) {
    // The darker back goes first; the front then covers it from y = 5 down and leaves a tab.
    fill(p, color.darker(115));
    p.drawRoundedRect(QRectF(0, 0, 22, 14), 3, 3);
    fill(p, color);
    p.drawRoundedRect(QRectF(0, 5, 51, 32), 3, 3);
}

void loadingFolder(QPainter& p, int) {
    folder(p, orange);
    stroke(p, Qt::white, 2.2);
    arrowDown(p, {25.5, 28}, 14, 5.5);
}

void loadedFolder(QPainter& p, int) {
    folder(p, blue);
    fill(p, Qt::white);
    p.drawPolygon(QPolygonF({{21, 14}, {33, 21}, {21, 28}}));
}

} // namespace

// A side passed to a painter must agree with the size beside it, or the disc won't fill the
// picture.
std::vector<ui::NamedPicture> video::pictures() {
    return {
        {"study_notpublish",
         {15, 15},
         [](QPainter& p, int) { ring(p, 15, QColor(190, 196, 202)); }},
        {"study_watchhalf", {15, 15}, halfWatched},
        {"study_watched", {15, 15}, [](QPainter& p, int) { ticked(p, 15, green); }},
        {"study_playing", {15, 15}, playing},
        {"study_video_cached", {10, 10}, [](QPainter& p, int) { ticked(p, 10, green); }},
        {"study_video_caching", {10, 10}, loadingBadge},
        {"down.png", {19, 18}, download},
        {"switch.png", {19, 16}, tiles},
        {"study_caching", {51, 37}, loadingFolder},
        {"study_cached", {51, 37}, loadedFolder},
        {"study_unselected", {20, 20}, [](QPainter& p, int) { ring(p, 20, paleGray); }},
        {"study_selected", {20, 20}, [](QPainter& p, int) { ticked(p, 20, blue); }},
    };
}
