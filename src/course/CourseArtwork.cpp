/*
 * Draws in code the pictures that course::pictures() lists by name. Each entry joins a name and a
 * size to a function that paints in the picture's own coordinates. card paints a coloured ground
 * and halos and then calls one of six motifs, while the smaller icons are drawn directly. Apart
 * from card, the functions ignore the number they are passed.
 */
#include <QLinearGradient>

#include "course/CourseLook.h"

using namespace artwork;

namespace {

const QSizeF cardSize(351, 102);

// The motifs of the cards, in white lines around the origin.

void book(QPainter& p) {
    for (const double side : {-1, 1}) {
        QPainterPath page({0, -16});
        page.quadTo(side * 13, -25, side * 30, -21);
        page.lineTo(side * 30, 17);
        page.quadTo(side * 13, 13, 0, 22);
        page.closeSubpath();
        p.drawPath(page);
        for (const double y : {-9, 1}) p.drawLine(QLineF(side * 8, y, side * 22, y - 3));
    }
}

void speech(QPainter& p) {
    QPainterPath bubble;
    bubble.addRoundedRect(QRectF(-29, -24, 58, 40), 9, 9);
    QPainterPath tip;
    tip.addPolygon(QPolygonF({{-16, 10}, {-16, 26}, {2, 10}}));
    // The tip starts at y = 10, inside the bubble that ends at 16. Joined into one path, the two
    // have a single outline, with no bubble edge across the tip.
    p.drawPath(bubble.united(tip));
    p.drawLine(QLineF(-16, -10, 16, -10));
    p.drawLine(QLineF(-16, 1, 5, 1));
}

void graph(QPainter& p) {
    p.drawPolyline(QPolygonF({{-27, -25}, {-27, 23}, {29, 23}}));
    QPainterPath curve({-19, 13});
    curve.cubicTo(-8, -36, 6, 34, 25, -19);
    p.drawPath(curve);
}

void cap(QPainter& p) {
    p.drawPolygon(QPolygonF({{0, -22}, {32, -8}, {0, 6}, {-32, -8}}));
    QPainterPath band({-18, -1});
    band.lineTo(-18, 14);
    band.quadTo(0, 28, 18, 14);
    band.lineTo(18, -1);
    p.drawPath(band);
    p.drawLine(QLineF(32, -8, 32, 12));
}

void target(QPainter& p) {
    for (const double radius : {24, 13, 2}) p.drawEllipse(QPointF(), radius, radius);
    p.drawLine(QLineF(0, 0, 26, -26));
}

void summit(QPainter& p) {
    p.drawPolygon(QPolygonF({{-30, 24}, {-4, -8}, {8, 8}, {15, 2}, {31, 24}}));
    p.drawPolyline(QPolygonF({{-4, -8}, {-4, -28}, {12, -23}, {-4, -17}}));
}

/// The head of a bought course. Its rows go on below it, so only the upper corners are round.
void card(QPainter& p, int number) {
    static const struct {
        QColor from, to;
        void (*motif)(QPainter&);
    } looks[] = {
        {{38, 118, 226}, {72, 182, 250}, book},    {{240, 98, 76}, {255, 164, 88}, speech},
        {{16, 152, 140}, {76, 204, 160}, graph},   {{104, 88, 216}, {164, 132, 246}, cap},
        {{220, 72, 122}, {250, 136, 150}, target}, {{48, 78, 132}, {92, 140, 196}, summit},
    };
    // number runs from 1 to 6: card 1 takes the book, card 6 the summit. A change to the count in
    // pictures() needs the same change in looks.
    const auto& look = looks[number - 1];
    QPainterPath shape;
    // The rectangle is 10 higher than the picture, 112 instead of 102, so its lower round corners
    // fall below the edge and the card ends straight.
    shape.addRoundedRect(QRectF(0, 0, cardSize.width(), cardSize.height() + 10), 5, 5);
    QLinearGradient colors(0, 0, cardSize.width(), 0);
    colors.setColorAt(0, look.from);
    colors.setColorAt(1, look.to);
    p.fillPath(shape, colors);

    const QPointF center(296, 53);
    for (const double radius : {104, 72, 44}) {
        QPainterPath halo;
        halo.addEllipse(center, radius, radius);
        // Cut to the shape, as the halo of 104 reaches past the round upper right corner, about 76
        // from the center. The discs lie on one another, so the innermost area has three layers of
        // 0.07, together about 0.2 of white.
        p.fillPath(halo & shape, ui::rgb(255, 255, 255, 0.07));
    }
    // The motifs are drawn around the origin, so it moves to the halos' center first. Scaled
    // before that, the center itself would shift to 0.85 of its place.
    p.translate(center);
    p.scale(0.85, 0.85);
    stroke(p, ui::rgb(255, 255, 255, 0.55), 2.6);
    look.motif(p);
}

void paperIcon(QPainter& p, int) {
    stroke(p, QColor(30, 178, 140), 1.3);
    p.drawRoundedRect(QRectF(2.5, 1, 15, 18), 2.5, 2.5);
    p.drawPolyline(QPolygonF({{6.5, 8}, {9, 10.5}, {13.5, 5.8}}));
    p.drawLine(QLineF(6.5, 14.5, 13.5, 14.5));
}

void liveIcon(QPainter& p, int) {
    stroke(p, QColor(250, 118, 72), 1.3);
    p.drawRoundedRect(QRectF(1, 4, 13, 12.5), 2.5, 2.5);
    p.drawPolyline(QPolygonF({{14, 8.5}, {19, 5.5}, {19, 15}, {14, 12}}));
    p.drawEllipse(QPointF(5, 8), 0.7, 0.7);
}

void playIcon(QPainter& p, int) {
    stroke(p, deepBlue, 1.3);
    p.drawEllipse(QPointF(10, 10), 8.5, 8.5);
    p.setBrush(deepBlue);
    p.drawPolygon(QPolygonF({{8.4, 7}, {13.2, 10}, {8.4, 13}}));
}

void cornerBadge(QPainter& p, const QColor& color, const QString& word) {
    fill(p, color);
    p.drawPolygon(QPolygonF({{0, 0}, {33, 0}, {33, 33}}));
    // Moves to about the middle of the triangle and then turns, so the word runs along the slanted
    // edge. In the other order the shift itself would be turned by 45 degrees.
    p.translate(21.5, 11.5);
    p.rotate(45);
    text(p, {-15, -7, 30, 13}, word, 9, Qt::white, true);
}

void headset(QPainter& p, int) {
    stroke(p, darkGray, 1.2);
    // Qt counts these angles in sixteenths of a degree, so this is the upper half circle. Its ends
    // at y = 9.5 meet the tops of the ear pieces.
    p.drawArc(QRectF(3, 1.5, 16, 16), 0, 180 * 16);
    p.drawRoundedRect(QRectF(1.2, 9.5, 4, 6.5), 1.8, 1.8);
    p.drawRoundedRect(QRectF(16.8, 9.5, 4, 6.5), 1.8, 1.8);
    QPainterPath boom({19, 16});
    boom.quadTo(18, 20, 11.5, 20);
    p.drawPath(boom);
}

void cart(QPainter& p, int) {
    stroke(p, darkGray, 1.2);
    p.drawPolyline(QPolygonF({{1, 2}, {4, 2}, {7, 15}, {18, 15}, {21, 5.5}, {5, 5.5}}));
    for (const double x : {8.5, 16.5}) p.drawEllipse(QPointF(x, 19), 1.3, 1.3);
}

void cross(QPainter& p, int) {
    stroke(p, darkGray, 1.5);
    p.drawLine(QLineF(1, 1, 16, 16));
    p.drawLine(QLineF(16, 1, 1, 16));
}

void emptyAdvert(QPainter& p, int) {
    p.fillRect(QRectF(0, 0, 375, 160), paleBlue);
    // Set after the ground is painted, so that the mark is faint but the ground is not.
    p.setOpacity(0.35);
    mark(p, {155.5, 48, 64, 64});
}

} // namespace

std::vector<ui::NamedPicture> course::pictures() {
    return {
        {"study_home_%d", cardSize, card, 6},
        {"study_ceping", {20, 20}, paperIcon},
        {"study_live", {20, 20}, liveIcon},
        {"study_weike", {20, 20}, playIcon},
        {"study_try",
         {16, 16},
         [](QPainter& p, int) {
             // The icon is drawn for 20 by 20, and 0.8 of that is the 16 of this picture.
             p.scale(0.8, 0.8);
             playIcon(p, 0);
         }},
        {"study_lianBao", {33, 33}, [](QPainter& p, int) { cornerBadge(p, deepBlue, "联报"); }},
        {"study_xianShi", {33, 33}, [](QPainter& p, int) { cornerBadge(p, priceRed, "限时"); }},
        {"study_zixun", {22, 22}, headset},
        {"study_cart", {22, 22}, cart},
        {"study_circle",
         {12, 12},
         [](QPainter& p, int) {
             fill(p, priceRed);
             p.drawEllipse(QRectF(0, 0, 12, 12));
         }},
        {"study_replace_close", {17, 17}, cross},
        {"ads_default", {375, 160}, emptyAdvert},
    };
}
