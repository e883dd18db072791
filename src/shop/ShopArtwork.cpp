/*
 * Draws the shop's small pictures with the shared pens and fills: the marks for picking goods, the
 * badges of the ways to pay and the signs for a payment's result. Each entry pairs a name and a
 * size with a function that paints in that size.
 */
#include "shop/ShopLook.h"

using namespace artwork;

namespace {

/// A tick in a disc that fills a square of the given side.
void tick(QPainter& p, double side, const QColor& color) {
    // All that follows is in a grid of 20 units. A side of 72 scales by 3.6, so the tick's line
    // grows from 1.6 to 5.76.
    p.scale(side / 20, side / 20);
    fill(p, color);
    p.drawEllipse(QRectF(0, 0, 20, 20));
    stroke(p, Qt::white, 1.6);
    p.drawPolyline(QPolygonF({{5.6, 10.3}, {8.8, 13.4}, {14.5, 7}}));
}

void ring(QPainter& p, const QColor& inside) {
    stroke(p, paleGray, 1.2);
    // Set after stroke, which clears the brush. The inset of 0.6 is half the pen's width, so the
    // ring's outer edge just reaches 0 and 20.
    p.setBrush(inside);
    p.drawEllipse(QRectF(0.6, 0.6, 18.8, 18.8));
}

void badge(QPainter& p, const QColor& color, const QString& letter) {
    fill(p, color);
    p.drawRoundedRect(QRectF(0, 0, 32, 32), 7, 7);
    // One unit less in height than the badge, which lifts the letter by half a unit.
    text(p, {0, 0, 32, 31}, letter, 18, Qt::white, true);
}

void clockFace(QPainter& p, int) {
    fill(p, orange);
    p.drawEllipse(QRectF(0, 0, 72, 72));
    stroke(p, Qt::white, 5.5);
    p.drawPolyline(QPolygonF({{35, 19}, {35, 38}, {48, 46}}));
}

} // namespace

std::vector<ui::NamedPicture> shop::pictures() {
    return {
        {"shop_unpicked", {20, 20}, [](QPainter& p, int) { ring(p, Qt::white); }},
        {"shop_unpickable", {20, 20}, [](QPainter& p, int) { ring(p, pageGray); }},
        {"shop_picked", {20, 20}, [](QPainter& p, int) { tick(p, 20, blue); }},
        {"pay_alipay", {32, 32}, [](QPainter& p, int) { badge(p, blue, "支"); }},
        {"pay_wechat", {32, 32}, [](QPainter& p, int) { badge(p, green, "微"); }},
        {"pay_store", {32, 32}, [](QPainter& p, int) { badge(p, ink, "购"); }},
        {"pay_paid", {72, 72}, [](QPainter& p, int) { tick(p, 72, green); }},
        {"pay_unconfirmed", {72, 72}, clockFace},
    };
}
