/*
 * Draws the application's small pictures with QPainter calls and returns them from icons() as
 * entries of a name, a size and a drawing function. A painter works in the units of its entry's
 * size, with the origin at the top left. Variants of one shape share a function that takes a flag,
 * a size or a colour, and a lambda in the table fixes that argument. Parts are laid from back to
 * front, and pen and brush stay in force until the next change, so the order of the calls decides
 * both what covers what and in which colour.
 */
#include "ui/Artwork.h"

namespace artwork {
namespace {

// The four tabs, 25 x 25: an outline, or filled with white details when selected.

void openShape(QPainter& p, bool selected) {
    if (selected) {
        // The filled shape keeps a pen of the same 1.5 as the outline, so the tab's silhouette
        // doesn't grow or shrink when it is selected.
        p.setPen(QPen(deepBlue, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        p.setBrush(deepBlue);
    } else {
        stroke(p, gray, 1.5);
    }
}

// To be called after the main shape is drawn, since it replaces the pen that openShape() chose.
// White would be lost on an outline, hence gray when not selected.
void detail(QPainter& p, bool selected) { stroke(p, selected ? QColor(Qt::white) : gray, 1.5); }

void study(QPainter& p, bool selected) {
    openShape(p, selected);
    // Runs from the top of the spine round the left page, the bottom and the right page, and ends
    // where it began, so it needs no closeSubpath(). The halves mirror each other about x = 12.5:
    // the outer edges at 3 and 22 are both 9.5 away.
    QPainterPath book({12.5, 6.5});
    book.cubicTo(9, 3.8, 5.5, 3.6, 3, 4.2);
    book.lineTo(3, 19.4);
    book.cubicTo(6, 18.8, 9.5, 19.2, 12.5, 21.4);
    book.cubicTo(15.5, 19.2, 19, 18.8, 22, 19.4);
    book.lineTo(22, 4.2);
    book.cubicTo(19.5, 3.6, 16, 3.8, 12.5, 6.5);
    p.drawPath(book);
    detail(p, selected);
    p.drawLine(QPointF(12.5, 7), QPointF(12.5, 20.6));
}

void exercise(QPainter& p, bool selected) {
    openShape(p, selected);
    p.drawRoundedRect(QRectF(4, 3, 17, 19), 2.5, 2.5);
    detail(p, selected);
    p.drawLine(QPointF(8, 8), QPointF(17, 8));
    // Stops halfway: at the length of the line above, it would pass just over the tip of the tick
    // at (16.8, 13.2).
    p.drawLine(QPointF(8, 12), QPointF(12.5, 12));
    p.drawPolyline(QPolygonF({{9.5, 16}, {12, 18.3}, {16.8, 13.2}}));
}

void discovery(QPainter& p, bool selected) {
    openShape(p, selected);
    p.drawEllipse(QPointF(12.5, 12.5), 9.5, 9.5);
    // The needle is solid in both states, so it takes a fill instead of detail(). Its corners are
    // symmetric about the centre of the ring: 16.8 + 8.2 = 25 and 14 + 11 = 25, twice 12.5.
    fill(p, selected ? QColor(Qt::white) : gray);
    p.drawPolygon(QPolygonF({{16.8, 8.2}, {14, 14}, {8.2, 16.8}, {11, 11}}));
}

void mine(QPainter& p, bool selected) {
    openShape(p, selected);
    p.drawEllipse(QPointF(12.5, 8), 4.6, 4.6);
    QPainterPath shoulders({3.5, 21.5});
    shoulders.cubicTo(4, 16.4, 8, 14.8, 12.5, 14.8);
    shoulders.cubicTo(17, 14.8, 21, 16.4, 21.5, 21.5);
    // Draws the straight base line. A fill would close the shape by itself, but the outline would
    // stay open at the bottom.
    shoulders.closeSubpath();
    p.drawPath(shoulders);
}

/// A white glyph on a coloured disc, for the ways of signing in.
void disc(QPainter& p, const QColor& color) {
    // The disc fills the whole 45 x 45 of its entries, which puts the centre at (22.5, 22.5).
    // White is left as the current fill, so a caller can draw its glyph at once.
    fill(p, color);
    p.drawEllipse(QRectF(0, 0, 45, 45));
    fill(p, Qt::white);
}

// The int is ignored. It is there so that the function fits the table in icons() without a lambda,
// as with bigEye() and visitor().
void penguin(QPainter& p, int) {
    disc(p, QColor(74, 168, 236));
    p.drawEllipse(QPointF(22.5, 17), 7.5, 8);
    QPainterPath body({15, 20});
    body.cubicTo(11, 25, 10.5, 29, 12.5, 30);
    body.lineTo(15, 27.5);
    body.cubicTo(15, 34, 30, 34, 30, 27.5);
    body.lineTo(32.5, 30);
    body.cubicTo(34.5, 29, 34, 25, 30, 20);
    // Head, body and feet are separate draws that overlap. Joined in one path, the default
    // odd-even rule would leave holes where they cover each other. The open top of the body, from
    // (15, 20) to (30, 20), lies behind the head.
    p.drawPath(body);
    p.drawEllipse(QPointF(18, 33), 4, 2);
    p.drawEllipse(QPointF(27, 33), 4, 2);
}

void bigEye(QPainter& p, int) {
    disc(p, QColor(240, 100, 92));
    p.drawEllipse(QPointF(20.5, 26), 10, 8);
    // Has to be the colour given to disc() above, because this ellipse is meant to look like a
    // hole in the white one.
    fill(p, QColor(240, 100, 92));
    p.drawEllipse(QPointF(20, 26.3), 5.4, 5);
    fill(p, Qt::white);
    p.drawEllipse(QPointF(18.6, 27), 2.2, 2.2);
    stroke(p, Qt::white, 2);
    // Qt counts arc angles in sixteenths of a degree, counterclockwise from three o'clock. This
    // one starts at -20 degrees and ends at 90, straight up.
    p.drawArc(QRectF(21, 11, 14, 14), -20 * 16, 110 * 16);
    p.drawArc(QRectF(24, 15, 7, 7), -20 * 16, 110 * 16);
}

void visitor(QPainter& p, int) {
    disc(p, QColor(255, 176, 84));
    stroke(p, Qt::white, 2);
    p.drawEllipse(QPointF(22.5, 22.5), 10, 10);
    fill(p, Qt::white);
    // The same kind of needle as in discovery(), here about (22.5, 22.5): opposite corners add up
    // to 45.
    p.drawPolygon(QPolygonF({{27, 18}, {24.2, 24.2}, {18, 27}, {20.8, 20.8}}));
}

/// The box of a tick, 15 x 15.
void tickBox(QPainter& p, bool ticked) {
    const QRectF box(0.75, 0.75, 13.5, 13.5);
    if (!ticked) {
        stroke(p, QColor(180, 186, 192), 1);
        return p.drawRoundedRect(box, 2.5, 2.5);
    }
    fill(p, blue);
    // Half of the empty box's pen of 1 lies outside its path, so that box spans 0.25 to 14.75.
    // Growing the filled one by 0.5 gives the same edges, and the box keeps its size when ticked.
    // The radius grows along, from 2.5 to 3.
    p.drawRoundedRect(box.adjusted(-0.5, -0.5, 0.5, 0.5), 3, 3);
    stroke(p, Qt::white, 1.6);
    p.drawPolyline(QPolygonF({{4, 7.8}, {6.6, 10.4}, {11.2, 5}}));
}

void arrow(QPainter& p, const QSizeF& size) {
    stroke(p, QColor(190, 190, 196), 1.3);
    // The inset of 1 leaves room for half the pen's width at the edges. For 7 x 13 the points are
    // (1, 1), (6, 6.5) and (1, 12).
    p.drawPolyline(
        QPolygonF({{1, 1}, {size.width() - 1, size.height() / 2}, {1, size.height() - 1}}));
}

void bin(QPainter& p, const QColor& color) {
    stroke(p, color, 1.5);
    p.drawLine(QPointF(1.5, 5), QPointF(18.5, 5));
    p.drawPolyline(QPolygonF({{7, 5}, {7, 2}, {13, 2}, {13, 5}}));
    // Left open at the top, where the lid's line at y = 5 already closes it. The sides lean
    // inward, from 13 wide at the top to 11.2 at the bottom.
    p.drawPolyline(QPolygonF({{3.5, 5}, {4.4, 20.5}, {15.6, 20.5}, {16.5, 5}}));
    for (const double x : {8.0, 12.0}) p.drawLine(QPointF(x, 9), QPointF(x, 16.5));
}

} // namespace

std::vector<ui::NamedPicture> icons() {
    // Checker asks for its two pictures by the names given here, so renaming an entry means
    // changing its users too.
    return {
        {"study", {25, 25}, [](QPainter& p, int) { study(p, false); }},
        {"study-selected", {25, 25}, [](QPainter& p, int) { study(p, true); }},
        {"exercise", {25, 25}, [](QPainter& p, int) { exercise(p, false); }},
        {"exercise-selected", {25, 25}, [](QPainter& p, int) { exercise(p, true); }},
        {"discovery", {25, 25}, [](QPainter& p, int) { discovery(p, false); }},
        {"discovery-selected", {25, 25}, [](QPainter& p, int) { discovery(p, true); }},
        {"mine", {25, 25}, [](QPainter& p, int) { mine(p, false); }},
        {"mine-selected", {25, 25}, [](QPainter& p, int) { mine(p, true); }},

        {"backButton.png",
         {12, 21},
         [](QPainter& p, int) {
             stroke(p, ink, 1.6);
             p.drawPolyline(QPolygonF({{10, 2}, {2, 10.5}, {10, 19}}));
         }},
        {"disclosure_arrow",
         {7, 13},
         [](QPainter& p, int) {
             arrow(p, {7, 13});
         }},
        {"disclosure_arrow_",
         {6, 10},
         [](QPainter& p, int) {
             arrow(p, {6, 10});
         }},
        {"closeButton",
         {15, 15},
         [](QPainter& p, int) {
             stroke(p, ink, 1.6);
             p.drawLine(QPointF(1, 1), QPointF(14, 14));
             p.drawLine(QPointF(14, 1), QPointF(1, 14));
         }},
        {"icon_splash_skip",
         {60, 30},
         [](QPainter& p, int) {
             fill(p, QColor(0, 0, 0, 110));
             // A radius of half the height turns the ends into semicircles.
             p.drawRoundedRect(QRectF(0, 0, 60, 30), 15, 15);
             text(p, {0, 0, 60, 30}, "跳过", 14, Qt::white);
         }},

        {"scanFrame",
         {260, 260},
         [](QPainter& p, int) {
             stroke(p, blue, 4);
             for (int corner = 0; corner < 4; ++corner) {
                 p.drawPolyline(QPolygonF({{2, 28}, {2, 2}, {28, 2}}));
                 // Moves the origin to the next corner and turns the axes, so the same three
                 // points draw the next bracket. After the first pass (2, 2) lands on (258, 2),
                 // the top right. The move must come before the turn, and it works because the
                 // frame is square.
                 p.translate(260, 0);
                 p.rotate(90);
             }
         }},
        {"qr_scan_line",
         {260, 4},
         [](QPainter& p, int) {
             // The light is full at the middle and gone 130 to either side, at both ends of the
             // line. The ellipse also thins out towards them.
             QRadialGradient light(130, 2, 130);
             light.setColorAt(0, blue);
             light.setColorAt(1, QColor(40, 159, 243, 0));
             fill(p, light);
             p.drawEllipse(QRectF(0, 0, 260, 4));
         }},

        {"icon_login_uname",
         {20, 20},
         [](QPainter& p, int) {
             stroke(p, gray, 1.3);
             p.drawEllipse(QPointF(10, 6), 3.8, 3.8);
             QPainterPath shoulders({2.5, 18});
             shoulders.cubicTo(3, 13.5, 6.5, 12, 10, 12);
             shoulders.cubicTo(13.5, 12, 17, 13.5, 17.5, 18);
             p.drawPath(shoulders);
         }},
        {"icon_login_pwd",
         {20, 20},
         [](QPainter& p, int) {
             stroke(p, gray, 1.3);
             p.drawRoundedRect(QRectF(3, 8.5, 14, 9.5), 2, 2);
             // The upper half of an ellipse, from (14, 8) over (10, 2) to (6, 8). Its ends meet
             // the outline of the lock's body, which begins at 8.5.
             p.drawArc(QRectF(6, 2, 8, 12), 0, 180 * 16);
             p.drawLine(QPointF(10, 12), QPointF(10, 14.6));
         }},
        {"eye.png",
         {22, 12},
         [](QPainter& p, int) {
             // The eye is in the left part only: its button reaches beyond the field's underline.
             stroke(p, gray, 1.2);
             QPainterPath lids({0.6, 6});
             // A cubic curve goes three quarters of the way to control points of equal height:
             // 0.25 * 6 + 0.75 * 0.2 puts the top of the lid at 1.65, well inside the picture.
             lids.cubicTo(3.6, 0.2, 10.4, 0.2, 13.4, 6);
             lids.cubicTo(10.4, 11.8, 3.6, 11.8, 0.6, 6);
             p.drawPath(lids);
             fill(p, gray);
             p.drawEllipse(QPointF(7, 6), 2.1, 2.1);
         }},
        {"icon_checker_unchecked", {15, 15}, [](QPainter& p, int) { tickBox(p, false); }},
        {"icon_checker_checked", {15, 15}, [](QPainter& p, int) { tickBox(p, true); }},
        {"exercise_del", {20, 22}, [](QPainter& p, int) { bin(p, Qt::white); }},
        {"exercise_del_dark", {20, 22}, [](QPainter& p, int) { bin(p, ink); }},

        {"qqDeng", {45, 45}, penguin},
        {"weiBo", {45, 45}, bigEye},
        {"youKe", {45, 45}, visitor},
    };
}

} // namespace artwork
