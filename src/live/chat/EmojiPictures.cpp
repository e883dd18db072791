/*
 * Draws the emoji as vector shapes and returns them as a table of names, sizes and drawing
 * functions. Small helpers set a colour and draw one shape; eyes, mouths and extras are built from
 * them, and face() combines one of each into a drawing function. The remaining pictures build on
 * the same helpers. Coordinates are points in the 24 by 24 square with y running down. Later
 * shapes cover earlier ones, so the order of calls is part of each picture.
 */
#include "live/LiveLook.h"

// All emoji are 24 points square. A face is a head with eyes, a mouth and at most one more thing.
namespace live {
namespace {

using namespace artwork;
using Part = void (*)(QPainter&);

const QColor yellow(255, 208, 66);
const QColor brown(104, 62, 24);
const QColor water(74, 174, 250);
const QColor leaf(66, 184, 110);

void line(QPainter& p, const QPolygonF& points, const QColor& color = brown, double width = 1.4) {
    stroke(p, color, width);
    p.drawPolyline(points);
}

// The bend is a control point that the curve doesn't reach: its middle lies halfway between the
// bend and the middle of the two ends. smile() bends at y 20 from ends at 15, so its lowest point
// is 17.5.
void curve(QPainter& p, QPointF from, QPointF bend, QPointF to, const QColor& color = brown) {
    QPainterPath path(from);
    path.quadTo(bend, to);
    stroke(p, color, 1.4);
    p.drawPath(path);
}

// The two sizes are radii, not widths: 11 gives a head 22 points across, with 1 point free on each
// side.
void oval(QPainter& p, QPointF center, double across, double down, const QColor& color = brown) {
    fill(p, color);
    p.drawEllipse(center, across, down);
}

void box(QPainter& p, const QRectF& rect, double radius, const QColor& color) {
    fill(p, color);
    p.drawRoundedRect(rect, radius, radius);
}

// The outline is drawn around the origin, from the lower tip to the notch and back. Points are
// scaled first and moved afterwards, so with size 10.5 at (12, 12) the tip lands at y 12 + 0.9 *
// 10.5 = 21.45. Mapping the path leaves the painter's own transform alone.
void heartAt(QPainter& p, QPointF center, double size) {
    QPainterPath path({0, 0.9});
    path.cubicTo(-1.7, -0.2, -0.7, -1.5, 0, -0.5);
    path.cubicTo(0.7, -1.5, 1.7, -0.2, 0, 0.9);
    fill(p, priceRed);
    p.drawPath(QTransform::fromTranslate(center.x(), center.y()).scale(size, size).map(path));
}

void dropAt(QPainter& p, QPointF tip) {
    QPainterPath path(tip);
    path.cubicTo(tip + QPointF(6, 9), tip + QPointF(-6, 9), tip);
    fill(p, water);
    p.drawPath(path);
}

// Left eyes; the right one is the mirror image.
void open(QPainter& p) { oval(p, {8.2, 9.8}, 1.3, 1.8); }
void glad(QPainter& p) { curve(p, {6, 10.5}, {8.2, 6.8}, {10.4, 10.5}); }
void shut(QPainter& p) { curve(p, {6, 10}, {8.2, 12.4}, {10.4, 10}); }
void squeezed(QPainter& p) { line(p, {{{6.4, 7.8}, {10, 9.8}, {6.4, 11.6}}}); }
void crossed(QPainter& p) {
    line(p, {{{6.4, 8}, {10, 11.6}}});
    line(p, {{{10, 8}, {6.4, 11.6}}});
}
void wide(QPainter& p) {
    oval(p, {8, 9.5}, 2.8, 3, Qt::white);
    oval(p, {8, 9.5}, 1.2, 1.2);
}
void fierce(QPainter& p) {
    line(p, {{{5.6, 6.8}, {10.2, 9}}});
    oval(p, {8.2, 11}, 1.2, 1.4);
}
void loving(QPainter& p) { heartAt(p, {7.6, 9.4}, 3.4); }
// The bar ends at x 12, the axis of the mirror, so the two halves join into one across the face.
// The lens ends at 11.2, which leaves a bridge of 1.6 between the lenses.
void shaded(QPainter& p) {
    line(p, {{{2.5, 8}, {12, 8}}}, ink);
    box(p, {4.2, 7.4, 7, 5.2}, 2, ink);
}
void blushing(QPainter& p) {
    shut(p);
    oval(p, {5.4, 14}, 2.4, 1.6, QColor(255, 140, 120));
}
// The tear comes first so that the closed lid is drawn over its upper end.
void weeping(QPainter& p) {
    box(p, {5.8, 11, 3, 10}, 1.4, water);
    shut(p);
}

// Mouths
void smile(QPainter& p) { curve(p, {7.5, 15}, {12, 20}, {16.5, 15}); }
void frown(QPainter& p) { curve(p, {8.5, 17.6}, {12, 14}, {15.5, 17.6}); }
void flat(QPainter& p) { line(p, {{{8.5, 16.5}, {15.5, 16.5}}}); }
void slanted(QPainter& p) { line(p, {{{9, 17.4}, {15, 15.8}}}); }
void gaping(QPainter& p) { oval(p, {12, 17}, 2.2, 2.8); }
void laughing(QPainter& p) {
    fill(p, brown);
    // Qt counts these angles in sixteenths of a degree, anticlockwise from three o'clock. Half a
    // turn from 180 degrees therefore gives the lower half, with its flat edge at y 13.8, the
    // middle of the rectangle.
    p.drawPie(QRectF(6, 7.6, 12, 12.4), 180 * 16, 180 * 16);
    oval(p, {12, 18.4}, 2.8, 1.4, QColor(255, 120, 110));
}
void grinning(QPainter& p) {
    stroke(p, brown, 1);
    // The brush is set after stroke() has prepared the pen, so the chord gets a white inside and a
    // brown outline in one call.
    p.setBrush(Qt::white);
    p.drawChord(QRectF(6, 9, 12, 10), 180 * 16, 180 * 16);
}
// The tongue goes below the lip line, which then crosses its top.
void teasing(QPainter& p) {
    box(p, {10.4, 16.4, 4.4, 5}, 2.2, QColor(255, 104, 110));
    curve(p, {7.5, 15}, {12, 18.4}, {16.5, 15});
}

// Stands in for the third part, so face() can call it without a check.
void nothing(QPainter&) {}
void sweat(QPainter& p) { dropAt(p, {20, 2}); }
void asking(QPainter& p) { text(p, {15, -2, 10, 13}, "?", 12, deepBlue, true); }
void snoring(QPainter& p) { line(p, {{{18, 1.5}, {22.5, 1.5}, {18, 6}, {22.5, 6}}}, deepBlue); }
void headband(QPainter& p) { box(p, {2.6, 3.8, 18.8, 2.8}, 1, priceRed); }
void chinInHand(QPainter& p) {
    box(p, {4, 19, 8, 4.6}, 2.2, orange);
    line(p, {{{5, 17}, {5.4, 20}, {14, 19.6}}}, orange, 2);
}

// The parts are template arguments, so each combination becomes a plain function of the same
// signature as thumbUp() and the others, and can stand in the same table. The int isn't used.
template <Part eye, Part mouth, Part more = nothing>
void face(QPainter& p, int) {
    // Both parts must match for the red head: a fierce eye with a flat mouth, as in emoji_strive,
    // stays yellow.
    oval(p, {12, 12}, 11, 11, eye == fierce && mouth == frown ? QColor(255, 128, 84) : yellow);
    eye(p);
    p.save();
    // Maps x to 24 - x, so an eye at 8.2 appears again at 15.8. The last argument combines this
    // with the transform already set, which keeps the caller's scale and position. Without the
    // restore below, mouth and extra would be mirrored too, and the question mark would read
    // backwards.
    p.setTransform(QTransform(-1, 0, 0, 1, 24, 0), true);
    eye(p);
    p.restore();
    mouth(p);
    more(p);
}

void thumbUp(QPainter& p, int) {
    box(p, {8, 10, 13, 11.5}, 3, orange);
    line(p, {{{10, 12}, {13.4, 4}}}, orange, 4.4);
    box(p, {2.5, 10.5, 4.5, 11}, 1, deepBlue);
}

void thumbDown(QPainter& p, int) {
    // Maps y to 24 - y: the hand that spans 10 to 21.5 now spans 2.5 to 14, and the thumb points
    // down.
    p.setTransform(QTransform(1, 0, 0, -1, 0, 24), true);
    thumbUp(p, 0);
}

void applause(QPainter& p, int) {
    line(p, {{{15.5, 18}, {17, 9.5}}}, QColor(232, 140, 50), 8);
    line(p, {{{9, 19}, {12.5, 10.5}}}, orange, 8);
    line(p, {{{6, 17}, {5, 12}}}, orange, 3);
    line(p, {{{4, 5}, {6, 7}}}, priceRed);
    line(p, {{{9, 1.6}, {9.8, 4}}}, priceRed);
    line(p, {{{15, 1}, {14.4, 3.2}}}, priceRed);
}

void twoArrows(QPainter& p, const QColor& color) {
    oval(p, {12, 12}, 11, 11, color);
    for (const double x : {7, 13}) line(p, {{{x, 7}, {x + 5, 12}, {x, 17}}}, Qt::white, 2);
}

void tooFast(QPainter& p, int) { twoArrows(p, priceRed); }

// The shell covers the middle of the body line, and the arc shares the shell's centre, (10, 12.5).
// It stops after 290 degrees, so that it looks like a coil and not a closed ring.
void tooSlow(QPainter& p, int) {
    line(p, {{{2.5, 20}, {18, 20}, {20, 12}}}, leaf, 3.6);
    line(p, {{{18, 6.5}, {20, 12}, {22.5, 6.5}}}, leaf, 1);
    oval(p, {10, 12.5}, 7, 7, orange);
    stroke(p, brown, 1.2);
    p.drawArc(QRectF(6.5, 9, 7, 7), 0, 290 * 16);
}

void heart(QPainter& p, int) { heartAt(p, {12, 12}, 10.5); }

void flower(QPainter& p, int) {
    line(p, {{{12, 12}, {12, 23}, {17, 19}}}, leaf, 1.8);
    for (int petal = 0; petal < 5; ++petal) {
        // fromPolar() measures angles anticlockwise with 90 pointing up, so the first petal sits
        // above the middle at (12, 4.6) and the others follow every 72 degrees.
        const auto way = QLineF::fromPolar(4.4, 90 + 72 * petal).p2();
        oval(p, QPointF(12, 9) + way, 3.4, 3.4, QColor(255, 110, 140));
    }
    oval(p, {12, 9}, 2.6, 2.6, yellow);
}

void star(QPainter& p, int) {
    QPolygonF points;
    for (int point = 0; point < 10; ++point)
        points << QPointF(12, 13) + QLineF::fromPolar(point % 2 ? 5.2 : 11.5, 90 + 36 * point).p2();
    fill(p, yellow);
    p.drawPolygon(points);
}

// Lid over box and ribbon over both: the lid reaches down to 11.5 and hides the box's upper edge
// at 10.
void gift(QPainter& p, int) {
    for (const double x : {8.8, 15.2}) oval(p, {x, 5}, 3.2, 2.2, yellow);
    box(p, {4, 10, 16, 12}, 1.5, priceRed);
    box(p, {2.5, 7, 19, 4.5}, 1, priceRed.darker(112));
    box(p, {10.5, 7, 3, 15}, 0, yellow);
}

void coffee(QPainter& p, int) {
    stroke(p, brown, 1.8);
    // The handle is a whole ring; the cup, drawn next, hides its left part.
    p.drawEllipse(QPointF(18, 14.5), 3.4, 3);
    box(p, {3.5, 9.5, 14, 12}, 3.5, brown.lighter(160));
    for (const double x : {7.5, 12.5}) curve(p, {x, 7}, {x + 2.5, 4.5}, {x, 2}, gray);
}

void idea(QPainter& p, int) {
    box(p, {9, 15, 6, 7.5}, 2, gray);
    oval(p, {12, 9.5}, 8, 8, yellow);
    line(p, {{{9.5, 10}, {12, 12}, {14.5, 10}}}, Qt::white);
}

void understood(QPainter& p, int) {
    oval(p, {12, 12}, 11, 11, leaf);
    line(p, {{{6.5, 12.5}, {10.5, 16.4}, {17.5, 8.4}}}, Qt::white, 2.2);
}

void fullMarks(QPainter& p, int) {
    text(p, {0, 1, 24, 16}, "100", 13, priceRed, true);
    line(p, {{{3, 19.5}, {21, 18}}}, priceRed);
    line(p, {{{6, 22.5}, {18, 21.5}}}, priceRed);
}

} // namespace

// The drawing functions keep no state, so each entry needs just a pointer to one. Naming a
// face<...> here is also what creates that combination.
std::vector<ui::NamedPicture> emojiPictures() {
    const QSizeF size(24, 24);
    return {
        {"emoji_smile", size, face<open, smile>},
        {"emoji_happy", size, face<glad, smile>},
        {"emoji_laugh", size, face<glad, laughing>},
        {"emoji_grin", size, face<open, grinning>},
        {"emoji_tease", size, face<squeezed, teasing>},
        {"emoji_love", size, face<loving, laughing>},
        {"emoji_cool", size, face<shaded, smile>},
        {"emoji_shy", size, face<blushing, smile>},
        {"emoji_amazed", size, face<wide, gaping>},
        {"emoji_blank", size, face<wide, flat>},
        {"emoji_puzzled", size, face<open, frown, asking>},
        {"emoji_sweat", size, face<shut, flat, sweat>},
        {"emoji_awkward", size, face<glad, grinning, sweat>},
        {"emoji_sad", size, face<open, frown>},
        {"emoji_cry", size, face<weeping, gaping>},
        {"emoji_angry", size, face<fierce, frown>},
        {"emoji_frantic", size, face<squeezed, gaping>},
        {"emoji_dizzy", size, face<crossed, slanted>},
        {"emoji_sleepy", size, face<shut, gaping, snoring>},
        {"emoji_silent", size, face<open, flat>},
        {"emoji_strive", size, face<fierce, flat, headband>},
        {"emoji_cheer", size, face<glad, laughing, headband>},
        {"emoji_think", size, face<open, slanted, chinInHand>},
        {"emoji_agree", size, thumbUp},
        {"emoji_disagree", size, thumbDown},
        {"emoji_applause", size, applause},
        {"emoji_fast", size, tooFast},
        {"emoji_slow", size, tooSlow},
        {"emoji_heart", size, heart},
        {"emoji_flower", size, flower},
        {"emoji_star", size, star},
        {"emoji_gift", size, gift},
        {"emoji_coffee", size, coffee},
        {"emoji_idea", size, idea},
        {"emoji_understood", size, understood},
        {"emoji_marks", size, fullMarks},
    };
}

} // namespace live
