/*
 * Draws the pictures of the live screens in code and holds their Chinese texts. `pictures()` pairs
 * each name with a size and a painter function, and the painters use fixed coordinates within that
 * size, so the two must change together. `notice` builds its alert from `localized`, where an
 * unknown key comes back as itself and would be shown to the student.
 */
#include "live/LiveLook.h"

#include <QHash>

namespace live {
namespace {

using namespace artwork;

/// The placeholder's middle is empty, as the tips and the busy indicator come there.
void placeholder(QPainter& p, int) {
    QLinearGradient dusk(0, 0, 375, 210);
    dusk.setColorAt(0, QColor(30, 48, 74));
    dusk.setColorAt(1, QColor(12, 20, 34));
    p.fillRect(QRectF(0, 0, 375, 210), dusk);
    fill(p, ui::rgb(255, 255, 255, 0.03));
    // The circles share a centre at the lower left corner and overlap, so the innermost is the
    // brightest. The largest reaches x = 190 on the bottom edge and y = 40 above its centre, which
    // leaves the middle free.
    for (const double radius : {70, 120, 170}) p.drawEllipse(QPointF(20, 210), radius, radius);
}

void tipSign(QPainter& p, int) {
    stroke(p, paleGray, 1.8);
    p.drawRoundedRect(QRectF(2, 2, 44, 30), 4, 4);
    p.drawLine(QPointF(16, 38), QPointF(32, 38));
    // An exclamation mark in the middle of the screen: this stroke and, below it, the dot.
    p.drawLine(QPointF(24, 9), QPointF(24, 19));
    fill(p, paleGray);
    p.drawEllipse(QPointF(24, 24.5), 1.5, 1.5);
}

void back(QPainter& p, int) {
    stroke(p, Qt::white, 1.8);
    p.drawPolyline(QPolygonF({{17.5, 8.5}, {11, 15}, {17.5, 21.5}}));
}

void enlarge(QPainter& p, int) {
    stroke(p, Qt::white, 1.5);
    p.drawPolyline(QPolygonF({{16, 9}, {21, 9}, {21, 14}}));
    p.drawPolyline(QPolygonF({{9, 16}, {9, 21}, {14, 21}}));
    // The diagonals run in from the two corners and stop 3.6 short of each other in both
    // directions, so they read as two arrows.
    p.drawLine(QPointF(21, 9), QPointF(16.8, 13.2));
    p.drawLine(QPointF(9, 21), QPointF(13.2, 16.8));
}

void inputBar(QPainter& p, int) {
    p.fillRect(QRectF(0, 0, 5, 5), QColor(246, 246, 246));
    p.fillRect(QRectF(0, 0, 5, 0.5), QColor(214, 214, 214));
}

void inputField(QPainter& p, int) {
    stroke(p, QColor(214, 214, 214), 0.5);
    p.setBrush(Qt::white);
    p.drawRoundedRect(QRectF(0.25, 0.25, 10.5, 10.5), 4, 4);
}

// Leaves its grey in the pen, which both keys go on drawing with.
void ring(QPainter& p) {
    stroke(p, QColor(128, 132, 138), 1.3);
    p.drawEllipse(QPointF(17.5, 17.5), 13.5, 13.5);
}

void emojiKey(QPainter& p, int) {
    ring(p);
    // Qt counts arcs in sixteenths of a degree, anticlockwise from three o'clock. From 200° over
    // 140° the arc passes the lowest point at 270° and ends at 340°, which makes a smile.
    p.drawArc(QRectF(10.5, 11, 14, 14), 200 * 16, 140 * 16);
    fill(p, p.pen().color());
    for (const double x : {13, 22}) p.drawEllipse(QPointF(x, 14.5), 1.6, 1.6);
}

void keyboardKey(QPainter& p, int) {
    ring(p);
    p.drawLine(QPointF(13, 23), QPointF(22, 23));
    fill(p, p.pen().color());
    // Two rows of four keys, each 2.4 wide at steps of 4.2. They span x = 10 to 25, evenly about
    // the ring's centre at 17.5, above the space bar at y = 23.
    for (const double y : {12.0, 16.5})
        for (const double x : {10.0, 14.2, 18.4, 22.6}) p.drawRect(QRectF(x, y, 2.4, 2.4));
}

} // namespace

std::vector<ui::NamedPicture> pictures() {
    return {
        {"study_video_back", {375, 210}, placeholder},
        {"study_gs_tishi", {48, 40}, tipSign},
        {"study_fanhui", {30, 30}, back},
        {"study_fangda", {30, 30}, enlarge},
        {"input-bar-background", {5, 5}, inputBar},
        {"input-bar-flat", {11, 11}, inputField},
        {"ToolViewEmotion_ios7", {35, 35}, emojiKey},
        {"ToolViewKeyboard_ios7", {35, 35}, keyboardKey},
    };
}

QString localized(const QString& key) {
    static const QHash<QString, QString> texts{
        {"BroadcastConnectionError", "无法进入直播间，请稍后再试"},
        {"EmptyChat", "发送的内容不能为空"},
        {"OK", "确定"},
        {"System", "系统消息"},
        {"WrongConnectInfo", "直播间的信息有误，请联系客服"},
    };
    return texts.value(key, key);
}

ui::Alert notice(const QString& key) { return {{}, localized(key), {localized("OK")}}; }

} // namespace live
