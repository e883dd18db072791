/*
 * Paints the player's backgrounds, bar shades and button symbols with drawing calls.
 * playerPictures pairs a name and a size with a painter, which draws in the coordinates of that
 * size, so the two must be changed together. Painters that need other arguments, such as shade and
 * thumb, are wrapped in lambdas that fix them.
 */
#include "player/PlayerArtwork.h"

#include "ui/Artwork.h"

using namespace artwork;

namespace {

// Both backgrounds take their size and their painted area from here.
const QRectF stage(0, 0, 375, 210);

void backdrop(QPainter& p, int) {
    QLinearGradient night(stage.topLeft(), stage.bottomRight());
    night.setColorAt(0, QColor(30, 62, 104));
    night.setColorAt(1, QColor(14, 24, 44));
    p.fillRect(stage, night);
    fill(p, ui::rgb(255, 255, 255, 0.04));
    p.drawEllipse(QPointF(330, 20), 110, 110);
    p.drawEllipse(QPointF(30, 215), 80, 80);
}

void notOnline(QPainter& p, int) {
    p.fillRect(stage, QColor(38, 42, 50));
    text(p, {0, 130, stage.width(), 24}, "本节视频暂未上线", 14, paleGray);
}

/// Black, with these opacities at the top and at the bottom.
void shade(QPainter& p, double top, double bottom) {
    // The colour changes only downwards, so a strip 4 wide holds the whole shade; the 40 matches
    // the picture's height.
    QLinearGradient fading(0, 0, 0, 40);
    fading.setColorAt(0, ui::rgb(0, 0, 0, top));
    fading.setColorAt(1, ui::rgb(0, 0, 0, bottom));
    p.fillRect(QRectF(0, 0, 4, 40), fading);
}

// Points right: the tip lies halfway down the right edge of the area. The outline adds 0.75 around
// it.
void triangle(QPainter& p, const QRectF& area) {
    stroke(p, Qt::white, 1.5);
    p.setBrush(Qt::white);
    p.drawPolygon(
        QPolygonF({area.topLeft(), {area.right(), area.center().y()}, area.bottomLeft()}));
}

void bigPlay(QPainter& p, int) {
    stroke(p, Qt::white, 1.4);
    p.setBrush(ui::rgb(0, 0, 0, 0.5));
    // The inset is half the pen: 0.7 + 28.6 + 0.7 fills the 30 of the picture without cutting the
    // ring.
    p.drawEllipse(QRectF(0.7, 0.7, 28.6, 28.6));
    // The triangle's centre of mass is at 12 + 8.5 / 3, about 14.8, so it looks centred in a ring
    // whose middle is 15.
    triangle(p, {12, 10, 8.5, 10});
}

void pauseBars(QPainter& p, int) {
    fill(p, Qt::white);
    for (const double x : {3.0, 9.5}) p.drawRoundedRect(QRectF(x, 1, 3.5, 14), 1, 1);
}

void backArrow(QPainter& p, int) {
    stroke(p, Qt::white, 2);
    p.drawPolyline(QPolygonF({{9.5, 1.5}, {2, 9}, {9.5, 16.5}}));
}

void corners(QPainter& p, int) {
    stroke(p, Qt::white, 1.6);
    // With the origin in the middle of the picture, a quarter turn carries the same bracket to the
    // next corner: (6.5, -6.5) lands on (6.5, 6.5).
    p.translate(8, 8);
    for (int corner = 0; corner < 4; ++corner) {
        p.drawPolyline(QPolygonF({{2.5, -6.5}, {6.5, -6.5}, {6.5, -2.5}}));
        p.rotate(90);
    }
}

void thumb(QPainter& p, double halo) {
    fill(p, ui::rgb(52, 149, 232, 0.45));
    p.drawEllipse(QPointF(9, 9), halo, halo);
    fill(p, Qt::white);
    p.drawEllipse(QPointF(9, 9), 5.5, 5.5);
}

void forward(QPainter& p, int) {
    for (const double x : {1.0, 9.0}) triangle(p, {x, 1.5, 6.5, 9});
}

void backward(QPainter& p, int) {
    // Mirrors forward: x becomes 17 - x, so the 17 must stay the picture's width. The last
    // argument adds this to the painter's present transform instead of replacing it.
    p.setTransform(QTransform(-1, 0, 0, 1, 17, 0), true);
    forward(p, 0);
}

void speaker(QPainter& p, int) {
    fill(p, Qt::white);
    p.drawPolygon(QPolygonF({{1, 4}, {4, 4}, {8, 0.5}, {8, 11.5}, {4, 8}, {1, 8}}));
    stroke(p, Qt::white, 1.4);
    // The waves share the centre (9, 6). Qt counts arcs in sixteenths of a degree, so each runs
    // from -50 to 50 degrees and opens to the right.
    for (const double radius : {2.5, 6.0})
        p.drawArc(QRectF(9 - radius, 6 - radius, 2 * radius, 2 * radius), -50 * 16, 100 * 16);
}

} // namespace

std::vector<ui::NamedPicture> playerPictures() {
    return {
        {"videoBackImage.jpg", stage.size(), backdrop},
        {"study_notonline.jpg", stage.size(), notOnline},
        {"video_topShade", {4, 40}, [](QPainter& p, int) { shade(p, 0.8, 0.15); }},
        {"video_bottomShade", {4, 40}, [](QPainter& p, int) { shade(p, 0.65, 0.85); }},
        {"video_back", {12, 18}, backArrow},
        {"video_bigPlayButton", {30, 30}, bigPlay},
        {"video_PlayButton",
         {16, 16},
         [](QPainter& p, int) {
             triangle(p, {3.5, 2, 10, 12});
         }},
        {"video_PauseButton", {16, 16}, pauseBars},
        {"video_fullScreen", {16, 16}, corners},
        {"videoplay_slider", {18, 18}, [](QPainter& p, int) { thumb(p, 0); }},
        {"videoplay_sliderdrag", {18, 18}, [](QPainter& p, int) { thumb(p, 9); }},
        {"video_forward", {17, 12}, forward},
        {"video_backward", {17, 12}, backward},
        {"video_volume", {17, 12}, speaker},
    };
}
