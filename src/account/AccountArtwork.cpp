/*
 * Draws the icons of the account screens as vectors and lists them for registration. Each entry of
 * account::pictures() joins a name, a size in points and a painter whose coordinates count in
 * those points from the top left, so a drawing and its listed size have to change together.
 * Helpers that take a colour or points serve several entries, with small lambdas filling in the
 * rest. The pen and brush stay set on the painter between calls, so the order of strokes and fills
 * matters.
 */
#include "account/AccountLook.h"

using namespace artwork;

namespace {

const QColor red(240, 84, 72);

// The forms

void phone(QPainter& p, int) {
    stroke(p, gray, 1.3);
    p.drawRoundedRect(QRectF(4.5, 1.5, 11, 17), 2, 2);
    p.drawLine(QPointF(8.8, 15.6), QPointF(11.2, 15.6));
}

void shield(QPainter& p, int) {
    stroke(p, gray, 1.3);
    // The outline runs from the top middle down the right side to the tip and back up the left.
    // The left half mirrors the right about x = 10, so 17.4 on one side answers to 2.6 on the
    // other.
    QPainterPath outline({10, 1.5});
    outline.lineTo(17, 4);
    outline.cubicTo(17.4, 11.5, 15, 16, 10, 18.5);
    outline.cubicTo(5, 16, 2.6, 11.5, 3, 4);
    outline.closeSubpath();
    p.drawPath(outline);
    p.drawPolyline(QPolygonF({{7, 9.6}, {9.4, 12}, {13.2, 7.4}}));
}

/// A sign in a disc of 18 points.
void sign(QPainter& p, const QColor& color, const QList<QLineF>& lines) {
    // The disc has to come first, or it would cover the white lines.
    fill(p, color);
    p.drawEllipse(QRectF(0, 0, 18, 18));
    stroke(p, Qt::white, 1.6);
    p.drawLines(lines);
}

void letter(QPainter& p, const QColor& color, const QString& character) {
    stroke(p, color, 1.2);
    p.drawEllipse(QRectF(1.5, 1.5, 15, 15));
    // The box is a point lower in height than the picture, so its middle lies at 8.5 while that of
    // the ring lies at 9.
    text(p, {0, 0, 18, 17}, character, 11, color, true);
}

// The line isn't closed: a shape that should close must repeat its first point at the end, as
// bubble() does.
void line(QPainter& p, const QColor& color, const QPolygonF& points, double width = 1.5) {
    stroke(p, color, width);
    p.drawPolyline(points);
}

void triangle(QPainter& p, const QPolygonF& points) {
    fill(p, gray);
    p.drawPolygon(points);
}

// Schools

void school(QPainter& p, int) {
    fill(p, paleGray);
    // Roof, columns and floor are all centred on 17.5, the middle of the 35 points.
    p.drawPolygon(QPolygonF({{17.5, 3}, {33, 12}, {2, 12}}));
    for (const double x : {6.0, 15.5, 25.0}) p.drawRect(QRectF(x, 14.5, 4, 12));
    p.drawRect(QRectF(3, 29, 29, 3));
}

void addSchool(QPainter& p, int) {
    // The dashed pen is set by hand and must be used up before line() sets its own. Half a point
    // of inset keeps the border, 1 wide, within the 50 points.
    p.setPen(QPen(gray, 1, Qt::DashLine));
    p.drawRoundedRect(QRectF(0.5, 0.5, 49, 49), 7, 7);
    line(p, gray, QPolygonF{{15, 25}, {35, 25}});
    line(p, gray, QPolygonF{{25, 15}, {25, 35}});
}

// The fourth tab; the icons of its menu are 18 x 17.

void gear(QPainter& p, int) {
    // With the origin in the middle of the 22 points, the bars can simply be turned about it.
    p.translate(11, 11);
    QPainterPath wheel;
    wheel.addEllipse(QPointF(), 7.2, 7.2);
    for (int tooth = 0; tooth < 4; ++tooth) {
        QPainterPath bar;
        bar.addRoundedRect(QRectF(-2, -9.8, 4, 19.6), 1, 1);
        // Each bar crosses the whole wheel and gives two teeth, so four bars at 0, 45, 90 and 135
        // degrees make eight. Uniting the paths leaves one outer contour; stroked one by one, the
        // bars would show inside the wheel. A tooth ends at 9.8, and half the pen brings that to
        // 10.45, still within 11.
        wheel |= QTransform().rotate(45 * tooth).map(bar);
    }
    stroke(p, Qt::white, 1.3);
    p.drawPath(wheel);
    p.drawEllipse(QPointF(), 3.2, 3.2);
}

void person(QPainter& p, int) {
    p.fillRect(QRectF(0, 0, 60, 60), paleBlue);
    fill(p, Qt::white);
    p.drawEllipse(QPointF(30, 24), 11, 11);
    // The shoulders are a circle around a point on the lower edge, so only its upper half lies in
    // the picture. It begins at 38, 3 points below the head.
    p.drawEllipse(QPointF(30, 60), 22, 22);
}

void subjects(QPainter& p, int) {
    stroke(p, blue, 1.3);
    // Squares of 6 with a gap of 3 leave equal margins: 1.5 at the sides, 1 above and below.
    for (const QPointF& corner : {QPointF(1.5, 1), {10.5, 1}, {1.5, 10}, {10.5, 10}})
        p.drawRoundedRect(QRectF(corner, QSizeF(6, 6)), 1.5, 1.5);
}

void download(QPainter& p, int) {
    const QColor jade(52, 186, 120);
    line(p, jade, QPolygonF{{9, 1}, {9, 11}}, 1.3);
    line(p, jade, QPolygonF({{5, 7.2}, {9, 11.2}, {13, 7.2}}), 1.3);
    line(p, jade, QPolygonF({{1.5, 11.5}, {1.5, 15.8}, {16.5, 15.8}, {16.5, 11.5}}), 1.3);
}

void bubble(QPainter& p, const QColor& color) {
    line(p, color,
         QPolygonF({{1, 1.5},
                    {17, 1.5},
                    {17, 12.5},
                    {8.5, 12.5},
                    {4.5, 16},
                    {4.5, 12.5},
                    {1, 12.5},
                    {1, 1.5}}),
         1.3);
    // The dots are drawn with the pen that line() left, so a radius of 0.3 comes out about 1.9
    // wide.
    for (const double x : {5.5, 9.0, 12.5}) p.drawEllipse(QPointF(x, 7), 0.3, 0.3);
}

void cart(QPainter& p, int) {
    line(p, red, QPolygonF({{0.8, 1.2}, {3, 1.2}, {5.2, 11.5}, {15, 11.5}, {17, 4}, {3.7, 4}}),
         1.3);
    // The wheels take over the pen of the basket and have to follow it.
    for (const double x : {6.5, 13.7}) p.drawEllipse(QPointF(x, 15), 1.1, 1.1);
}

void list(QPainter& p, const QColor& color) {
    stroke(p, color, 1.3);
    p.drawRoundedRect(QRectF(2.5, 0.8, 13, 15.4), 2, 2);
    p.drawLines(QList<QLineF>{{6, 5, 12, 5}, {6, 8.5, 12, 8.5}, {6, 12, 9.5, 12}});
}

void ticket(QPainter& p, int) {
    QPainterPath paper;
    paper.addRoundedRect(QRectF(0.8, 2.5, 16.4, 12), 1.5, 1.5);
    QPainterPath notches;
    // The circles sit on the middle of the left and right edges. Taking them out of the paper
    // before the stroke lets the border follow the notches.
    for (const double x : {0.8, 17.2}) notches.addEllipse(QPointF(x, 8.5), 2, 2);
    stroke(p, orange, 1.3);
    p.drawPath(paper - notches);
    p.drawLines(QList<QLineF>{{6.5, 6.8, 11.5, 6.8}, {6.5, 10.2, 11.5, 10.2}});
}

// The picture is looked up when the logo is painted, not when the list is made.
void logo(QPainter& p, int) { ui::Image::named("application").paint(p, {0, 0, 78, 78}); }

// Help

void replyBadge(QPainter& p, int) {
    fill(p, orange);
    p.drawRoundedRect(QRectF(0, 0, 42, 18), 3, 3);
    text(p, {0, 0, 42, 17}, "回复", 12, Qt::white);
}

} // namespace

std::vector<ui::NamedPicture> account::pictures() {
    return {
        {"icon_login_phone", {20, 20}, phone},
        {"icon_login_code", {20, 20}, shield},
        {"prompt", {18, 18}, [](QPainter& p, int) { letter(p, orange, "!"); }},
        {"icon_login_addschool",
         {18, 18},
         [](QPainter& p, int) {
             sign(p, blue, {{5, 9, 13, 9}, {9, 5, 9, 13}});
         }},
        {"icon_login_delschool",
         {18, 18},
         [](QPainter& p, int) {
             sign(p, red, {{5, 9, 13, 9}});
         }},
        {"icon_school_del",
         {18, 18},
         [](QPainter& p, int) {
             sign(p, red, {{6, 6, 12, 12}, {12, 6, 6, 12}});
         }},
        {"icon_school_def", {35, 35}, school},
        {"icon_school_divadd", {50, 50}, addSchool},
        {"icon_school_selected",
         {20, 20},
         [](QPainter& p, int) {
             line(p, blue, QPolygonF({{3, 10.5}, {8, 15.5}, {17, 5}}), 2);
         }},
        {"icon_subject_check",
         {11, 9},
         [](QPainter& p, int) {
             line(p, deepBlue, QPolygonF({{1, 4.5}, {4, 7.8}, {10, 1}}));
         }},
        {"icon_major_array_right",
         {10, 10},
         [](QPainter& p, int) {
             triangle(p, QPolygonF({{2, 0}, {9, 5}, {2, 10}}));
         }},
        {"icon_major_array_down",
         {10, 10},
         [](QPainter& p, int) {
             // This is the triangle above with x and y exchanged, so both arrows have the same
             // size.
             triangle(p, QPolygonF({{0, 2}, {10, 2}, {5, 9}}));
         }},

        {"icon_user_setting", {22, 22}, gear},
        {"default_img", {60, 60}, person},
        {"icon_user_subject", {18, 17}, subjects},
        {"icon_user_cache", {18, 17}, download},
        {"icon_user_myquestion", {18, 17}, [](QPainter& p, int) { bubble(p, orange); }},
        {"icon_user_cart", {18, 17}, cart},
        {"icon_user_myorder", {18, 17}, [](QPainter& p, int) { list(p, blue); }},
        {"icon_user_coupon", {18, 17}, ticket},
        {"icon_app_logo", {78, 78}, logo},

        {"commonQuestions", {18, 17}, [](QPainter& p, int) { list(p, orange); }},
        {"icon_question", {18, 18}, [](QPainter& p, int) { letter(p, blue, "?"); }},
        {"postFeedback", {18, 17}, [](QPainter& p, int) { bubble(p, blue); }},
        {"myFeedback", {18, 17}, [](QPainter& p, int) { list(p, blue); }},
        {"icon_feedback_reply_iden", {42, 18}, replyBadge},
    };
}
