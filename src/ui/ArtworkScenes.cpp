/*
 * Draws the larger pictures, which are the tips for empty or failed screens and the introduction
 * pages with their titles and button, and lists them in scenes(). A tip begins with ground() and a
 * page with stage(), and the objects follow from back to front, built from shared parts such as
 * sheet(), screen(), bubble() and lines(). These parts leave their own pen and brush behind, so
 * the code after them sets its colours again before it draws. Positions are fixed numbers within
 * the size that the table gives.
 */
#include "ui/Artwork.h"

namespace artwork {
namespace {

// Tips, 150 x 120: a pale ground, one grey-blue thing, one touch of colour.

void ground(QPainter& p) {
    fill(p, QColor(40, 159, 243, 24)); // on white and on grey screens
    p.drawEllipse(QRectF(15, 8, 120, 104));
    fill(p, paleGray);
    p.drawEllipse(QRectF(35, 100, 80, 8));
}

void sheet(QPainter& p, const QRectF& area, const QColor& line = paleGray) {
    // The fill goes first: drawn later, it would hide the inner half of the outline. The outer
    // half reaches 1 beyond the area.
    fill(p, Qt::white);
    p.drawRoundedRect(area, 5, 5);
    stroke(p, line, 2);
    p.drawRoundedRect(area, 5, 5);
}

void lines(QPainter& p, const QPointF& from, double width, int count, double gap = 9) {
    stroke(p, paleGray, 3);
    for (int line = 0; line < count; ++line) {
        const double y = from.y() + line * gap;
        // The last line is cut to 0.6, like the end of a paragraph; a single line would be short
        // too. In nothing() the lines lie at y = 42, 51, 60 and 69, and end at x = 91 except the
        // last, at 77.4.
        p.drawLine(QPointF(from.x(), y),
                   QPointF(from.x() + width * (line + 1 == count ? 0.6 : 1), y));
    }
}

void noNetwork(QPainter& p, int) {
    ground(p);
    stroke(p, QColor(160, 200, 236), 6);
    for (int arc = 0; arc < 3; ++arc) {
        // The radii are 16, 31 and 46 about (75, 84). Each arc runs from 45 to 135 degrees, so it
        // is centred on the upward direction.
        const double radius = 16 + arc * 15;
        p.drawArc(QRectF(75 - radius, 84 - radius, radius * 2, radius * 2), 45 * 16, 90 * 16);
    }
    fill(p, deepBlue);
    p.drawEllipse(QPointF(75, 86), 5.5, 5.5);
    // The wider white line comes first and cuts a gap into the arcs. It leaves 2.25 on both sides
    // of the orange one.
    stroke(p, Qt::white, 9);
    p.drawLine(QPointF(104, 34), QPointF(50, 96));
    stroke(p, orange, 4.5);
    p.drawLine(QPointF(104, 34), QPointF(50, 96));
}

void nothing(QPainter& p, int) {
    ground(p);
    sheet(p, {48, 26, 52, 66});
    lines(p, {57, 42}, 34, 4);
    stroke(p, deepBlue, 4);
    // The lens needs a fill besides its outline. The white is translucent, so the sheet shows
    // through the glass.
    p.setBrush(QColor(255, 255, 255, 150));
    p.drawEllipse(QPointF(97, 76), 14, 14);
    // The handle starts 10.5 right of and below the centre of the lens, about 14.8 away and so
    // just outside its radius of 14.
    p.drawLine(QPointF(107.5, 86.5), QPointF(117, 96));
}

void broken(QPainter& p, int) {
    ground(p);
    sheet(p, {40, 30, 70, 58});
    fill(p, paleBlue);
    // Lies 1 inside the sheet's area, so it doesn't paint over the inner half of the outline,
    // which is 2 wide.
    p.drawRoundedRect(QRectF(41, 31, 68, 12), 4, 4);
    fill(p, orange);
    p.drawEllipse(QPointF(48, 37), 2.2, 2.2);
    fill(p, deepBlue);
    p.drawEllipse(QPointF(55, 37), 2.2, 2.2);
    fill(p, QColor(130, 160, 190));
    p.drawEllipse(QPointF(64, 58), 3, 3);
    p.drawEllipse(QPointF(86, 58), 3, 3);
    stroke(p, QColor(130, 160, 190), 3);
    // From 30 to 150 degrees is the upper part of the ellipse, so the mouth bends downwards. The
    // cart's mouth is made the same way.
    p.drawArc(QRectF(64, 68, 22, 16), 30 * 16, 120 * 16);
}

void emptyCart(QPainter& p, int) {
    ground(p);
    fill(p, Qt::white);
    // drawPolyline() doesn't fill, so the white of the basket is a polygon of its own, drawn
    // before the wire that runs over its edges.
    p.drawPolygon(QPolygonF({{52, 46}, {112, 46}, {104, 78}, {60, 78}}));
    stroke(p, QColor(130, 170, 210), 4);
    p.drawPolyline(QPolygonF({{36, 34}, {47, 34}, {60, 78}, {104, 78}, {112, 46}, {51, 46}}));
    p.drawLine(QPointF(60, 78), QPointF(56, 87));
    p.drawLine(QPointF(56, 87), QPointF(104, 87));
    fill(p, deepBlue);
    p.drawEllipse(QPointF(65, 96), 5, 5);
    p.drawEllipse(QPointF(97, 96), 5, 5);
    stroke(p, orange, 3.5);
    p.drawArc(QRectF(74, 62, 16, 12), 20 * 16, 140 * 16);
}

void emptyCache(QPainter& p, int) {
    ground(p);
    sheet(p, {38, 32, 74, 50}, QColor(160, 200, 236));
    fill(p, paleBlue);
    p.drawPolygon(QPolygonF({{68, 47}, {68, 67}, {86, 57}}));
    fill(p, Qt::white);
    // A white disc under a blue one that is 3 smaller in radius leaves a ring, which sets the
    // badge off from the corner of the sheet.
    p.drawEllipse(QPointF(107, 84), 17, 17);
    fill(p, deepBlue);
    p.drawEllipse(QPointF(107, 84), 14, 14);
    stroke(p, Qt::white, 3);
    p.drawLine(QPointF(107, 77), QPointF(107, 91));
    p.drawPolyline(QPolygonF({{101, 86}, {107, 92}, {113, 86}}));
}

// Introduction pages, 220 x 220: a disc of light and what the page is about.

void stage(QPainter& p) {
    QLinearGradient light(0, 20, 0, 210);
    light.setColorAt(0, QColor(226, 241, 254));
    light.setColorAt(1, QColor(246, 251, 255));
    fill(p, light);
    p.drawEllipse(QRectF(10, 10, 200, 200));
    fill(p, orange);
    p.drawEllipse(QPointF(32, 58), 5, 5);
    fill(p, QColor(120, 200, 250));
    p.drawEllipse(QPointF(192, 84), 4, 4);
    stroke(p, QColor(120, 200, 250), 2.5);
    p.drawEllipse(QPointF(182, 168), 5, 5);
}

void screen(QPainter& p, const QRectF& area) {
    fill(p, QColor(40, 159, 243, 40));
    // The shadow is the same shape, 6 lower. The white drawn next covers it except for a strip at
    // the bottom.
    p.drawRoundedRect(area.translated(0, 6), 10, 10);
    fill(p, Qt::white);
    p.drawRoundedRect(area, 10, 10);
}

void lesson(QPainter& p, int) {
    stage(p);
    screen(p, {34, 56, 152, 104});
    QLinearGradient film(34, 56, 186, 150);
    film.setColorAt(0, QColor(72, 180, 250));
    film.setColorAt(1, QColor(38, 132, 230));
    fill(p, film);
    p.drawRoundedRect(QRectF(42, 64, 136, 72), 6, 6);
    fill(p, QColor(255, 255, 255, 235));
    p.drawEllipse(QPointF(110, 101), 17, 17);
    fill(p, deepBlue);
    p.drawPolygon(QPolygonF({{105, 92}, {105, 110}, {120, 101}}));
    stroke(p, paleGray, 4);
    p.drawLine(QPointF(48, 148), QPointF(172, 148));
    stroke(p, orange, 4);
    // Covers the first 58 of the grey line's 124, so the film looks nearly half played. The grey
    // must be drawn first.
    p.drawLine(QPointF(48, 148), QPointF(106, 148));
}

void bubble(QPainter& p, const QRectF& area, const QColor& color, bool fromLeft) {
    fill(p, color);
    // A little less than half the height, which keeps a short straight piece at the sides: 11.7 of
    // a possible 14 for a height of 28.
    p.drawRoundedRect(area, area.height() / 2.4, area.height() / 2.4);
    const double x = fromLeft ? area.left() + 16 : area.right() - 16;
    // The tail starts 3 above the lower edge, so that no gap shows between it and the body. For
    // the area {126, 124, 70, 28} from the left, x is 142, the base runs from 136 to 148 at y =
    // 149, and the tip is at (134, 161).
    p.drawPolygon(QPolygonF({{x - 6, area.bottom() - 3},
                             {x + 6, area.bottom() - 3},
                             {fromLeft ? x - 8 : x + 8, area.bottom() + 9}}));
}

void liveClass(QPainter& p, int) {
    stage(p);
    screen(p, {40, 48, 120, 118});
    fill(p, QColor(33, 137, 232));
    p.drawRoundedRect(QRectF(50, 58, 100, 62), 5, 5);
    stroke(p, QColor(255, 255, 255, 220), 3);
    p.drawPolyline(QPolygonF({{60, 109}, {73, 95}, {84, 103}, {104, 81}}));
    fill(p, QColor(255, 214, 170));
    p.drawEllipse(QPointF(127, 92), 9, 9);
    fill(p, Qt::white);
    // Reaches to y = 129, below the blue panel that ends at 120. There it is white on the white
    // screen, so the figure seems cut off by the panel's edge.
    p.drawRoundedRect(QRectF(113, 103, 28, 26), 9, 9);
    lines(p, {54, 134}, 60, 2, 12);
    bubble(p, {126, 124, 70, 28}, orange, true);
    text(p, {126, 124, 70, 28}, "听懂了！", 13, Qt::white, true);
    fill(p, QColor(240, 90, 84));
    p.drawRoundedRect(QRectF(54, 62, 34, 14), 7, 7);
    text(p, {54, 62, 34, 14}, "直播", 9, Qt::white, true);
}

void questions(QPainter& p, int) {
    stage(p);
    screen(p, {52, 34, 108, 146});
    text(p, {62, 42, 88, 22}, "模拟考试", 13, ink, true);
    for (int row = 0; row < 4; ++row) {
        // The rows lie at y = 80, 103, 126 and 149. Row 1 is shown as the chosen answer in its
        // disc, letter and line.
        const double y = 80 + row * 23;
        fill(p, row == 1 ? deepBlue : mist);
        p.drawEllipse(QPointF(72, y), 8, 8);
        // The box is as large as the disc, 16 x 16 about (72, y). Rows 0 to 3 give the letters A
        // to D.
        text(p, {64, y - 8, 16, 16}, QString(QChar('A' + row)), 10,
             row == 1 ? QColor(Qt::white) : gray, true);
        stroke(p, row == 1 ? QColor(150, 205, 250) : paleGray, 4);
        p.drawLine(QPointF(88, y), QPointF(row % 2 ? 142 : 128, y));
    }
    // The pencil is drawn upright about an origin of its own, then moved and turned clockwise by
    // 35 degrees. Its tip at (0, 25) lands near (145.7, 166.5). restore() takes the transform
    // back, so it can't shift what is drawn later.
    p.save();
    p.translate(160, 146);
    p.rotate(35);
    fill(p, orange);
    p.drawRoundedRect(QRectF(-7, -52, 14, 62), 2, 2);
    fill(p, QColor(255, 226, 190));
    p.drawPolygon(QPolygonF({{-7, 10}, {7, 10}, {0, 25}}));
    fill(p, ink);
    // At y = 20 the wooden cone is about 2.33 wide to either side of its axis, so this triangle
    // just covers its tip.
    p.drawPolygon(QPolygonF({{-2.4, 20}, {2.4, 20}, {0, 25}}));
    p.restore();
}

void answers(QPainter& p, int) {
    stage(p);
    screen(p, {44, 40, 132, 140});
    bubble(p, {54, 54, 88, 30}, paleBlue, true);
    text(p, {54, 54, 88, 30}, "怎么证明？", 13, ink);
    // The answer's tail is on the right, opposite the question's, so the two bubbles read as two
    // speakers.
    bubble(p, {86, 100, 80, 30}, deepBlue, false);
    text(p, {86, 100, 80, 30}, "分三步走", 13, Qt::white);
    lines(p, {58, 152}, 66, 2, 12);
}

/// Narrow enough for the smallest screen.
template <int page>
void title(QPainter& p, int) {
    // The page is a template argument, so title<0> is a plain function that fits the table in
    // scenes(). It counts from 0 while the picture names count from 1: introduce_1_title.png uses
    // row 0. Another page needs another row here, or the index runs past the end.
    static const char* const texts[][2] = {{"名师好课", "在线随时学，离线接着看"},
                                           {"直播课堂", "当堂就能问，错过有回放"},
                                           {"海量题库", "真题模考，练到点子上"},
                                           {"专属答疑", "有问必答，考研不掉队"}};
    text(p, {0, 0, 160, 34}, texts[page][0], 24, ink, true);
    text(p, {0, 38, 160, 20}, texts[page][1], 14, gray);
}

} // namespace

std::vector<ui::NamedPicture> scenes() {
    return {
        {"icon_neterror", {150, 120}, noNetwork},
        {"icon_null", {150, 120}, nothing},
        {"icon_error", {150, 120}, broken},
        {"icon_cartnull", {150, 120}, emptyCart},
        {"icon_coursenull", {150, 120}, emptyCache},

        {"introduce_1.jpg", {220, 220}, lesson},
        {"introduce_2.jpg", {220, 220}, liveClass},
        {"introduce_3.jpg", {220, 220}, questions},
        {"introduce_4.jpg", {220, 220}, answers},
        {"introduce_1_title.png", {160, 60}, title<0>},
        {"introduce_2_title.png", {160, 60}, title<1>},
        {"introduce_3_title.png", {160, 60}, title<2>},
        {"introduce_4_title.png", {160, 60}, title<3>},
        {"introduce_button",
         {182, 43},
         [](QPainter& p, int) {
             fill(p, blue);
             // Half of the height of 43, for round ends.
             p.drawRoundedRect(QRectF(0, 0, 182, 43), 21.5, 21.5);
             text(p, {0, 0, 182, 43}, "立即体验", 17, Qt::white);
         }},
    };
}

} // namespace artwork
