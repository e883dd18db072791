/*
 * Paints the symbols of the practice screens and lists them by name and size. A painter draws in
 * the coordinates of the size listed for it, so the two must be changed together. star and node
 * have two looks, and each look is listed under its own name.
 */
#include <cmath>
#include <numbers>

#include "practice/PracticeLook.h"

using namespace artwork;

namespace {

void star(QPainter& p, bool isFavourite) {
    QPolygonF points;
    for (int corner = 0; corner < 10; ++corner) {
        // Ten points 36 degrees apart, starting at the top, alternate between the radii 10 and
        // 4.8. The centre is at 11.8 rather than 11 because the lower tips reach down only 8.1:
        // the star then spans 1.8 to 19.9 of the 22.
        const double angle = corner * std::numbers::pi / 5;
        const double radius = corner % 2 ? 4.8 : 10;
        points << QPointF(11 + radius * std::sin(angle), 11.8 - radius * std::cos(angle));
    }
    stroke(p, isFavourite ? orange : ink, 1.4);
    if (isFavourite) p.setBrush(orange);
    p.drawPolygon(points);
}

void pause(QPainter& p, int) {
    stroke(p, ink, 1.4);
    p.drawEllipse(QRectF(1.5, 1.5, 19, 19));
    // The bars lie 2.3 to either side of 11, the middle of the ring.
    for (const double x : {8.7, 13.3}) p.drawLine(QPointF(x, 7.5), QPointF(x, 14.5));
}

void pencil(QPainter& p, int) {
    stroke(p, blue, 1.4);
    p.drawPolygon(QPolygonF({{3, 16}, {4, 11.5}, {13.5, 2}, {17, 5.5}, {7.5, 15}}));
    p.drawLine(QPointF(2, 19), QPointF(18, 19));
}

void node(QPainter& p, bool isExpanded) {
    fill(p, blue);
    p.drawEllipse(QRectF(0, 0, 18, 18));
    stroke(p, Qt::white, 1.6);
    p.drawLine(QPointF(5, 9), QPointF(13, 9));
    // The upright line turns the minus of an open node into the plus of a closed one.
    if (!isExpanded) p.drawLine(QPointF(9, 5), QPointF(9, 13));
}

void leaf(QPainter& p, int) {
    fill(p, paleGray);
    p.drawEllipse(QPointF(9, 9), 4, 4);
}

void play(QPainter& p, int) {
    stroke(p, blue, 1.3);
    p.drawEllipse(QRectF(1, 1, 16, 16));
    fill(p, blue);
    // The centre of mass is at 7 + 5.6 / 3, about 8.9, close to the ring's middle of 9.
    p.drawPolygon(QPolygonF({{7, 5.5}, {12.6, 9}, {7, 12.5}}));
}

void addPicture(QPainter& p, int) {
    stroke(p, paleGray, 1);
    // Half a unit of inset keeps the whole 1 wide line inside the 72.
    p.drawRoundedRect(QRectF(0.5, 0.5, 71, 71), 4, 4);
    stroke(p, gray, 1.4);
    p.drawLine(QPointF(26, 30), QPointF(46, 30));
    p.drawLine(QPointF(36, 20), QPointF(36, 40));
    text(p, {0, 46, 72, 18}, "添加图片", 11, gray);
}

} // namespace

std::vector<ui::NamedPicture> practice::pictures() {
    return {
        {"practice_star", {22, 22}, [](QPainter& p, int) { star(p, false); }},
        {"practice_starred", {22, 22}, [](QPainter& p, int) { star(p, true); }},
        {"practice_pause", {22, 22}, pause},
        {"practice_pencil", {20, 20}, pencil},
        {"practice_collapsed", {18, 18}, [](QPainter& p, int) { node(p, false); }},
        {"practice_expanded", {18, 18}, [](QPainter& p, int) { node(p, true); }},
        {"practice_leaf", {18, 18}, leaf},
        {"practice_play", {18, 18}, play},
        {"practice_add_picture", {72, 72}, addPicture},
    };
}
