/*
 * Paints a splash picture in a fixed space of 375 by 667 that is scaled to the size asked for. It
 * works from back to front: sky and discs, a wave, the boat, two waves over its foot, then the
 * texts and the button. The shapes count on there being no pen, so write() sets one for its text
 * and removes it again. The painter's scale, font and brush stay changed afterwards.
 */
#include "local-service/world/Advertisement.h"

#include <QLinearGradient>
#include <QPainterPath>

namespace local {
namespace {

const QRectF page(0, 0, 375, 667);
const QColor night(0x1446b8);
const QColor gold(0xffc861);

void write(QPainter& painter, const QRectF& area, const QString& text, int size,
           const QColor& color, QFont::Weight weight = QFont::Normal) {
    QFont font("Noto Sans CJK SC", -1, weight);
    // In units of the page, not points, so that the text scales with the picture.
    font.setPixelSize(size);
    painter.setFont(font);
    painter.setPen(color);
    painter.drawText(area, Qt::AlignCenter, text);
    painter.setPen(Qt::NoPen);
}

void paintSky(QPainter& painter) {
    QLinearGradient sky(0, 0, 0, 520);
    sky.setColorAt(0, night);
    sky.setColorAt(1, QColor(0x62bdfb));
    painter.fillRect(page, sky);
    // The large faint discs come first and make a glow around the last, which is opaque.
    for (const auto& [radius, alpha] : {std::pair{150, 16}, {112, 28}, {76, 255}}) {
        painter.setBrush(QColor(255, 236, 190, alpha));
        painter.drawEllipse(QPointF(187.5, 440), radius, radius);
    }
}

/// A paper boat on its way to the shore.
void paintBoat(QPainter& painter) {
    const auto fold = [&](QRgb color, const QList<QPointF>& corners) {
        // QColor ignores the alpha of a QRgb, so six digits are enough for an opaque colour.
        painter.setBrush(QColor(color));
        painter.drawPolygon(QPolygonF(corners));
    };
    fold(0xffa84c, {{187, 402}, {187, 482}, {146, 470}});
    fold(0xf58a2e, {{187, 402}, {229, 470}, {187, 482}});
    fold(0xffffff, {{108, 452}, {187, 478}, {187, 516}, {146, 516}});
    fold(0xdcecfb, {{267, 452}, {229, 516}, {187, 516}, {187, 478}});
}

// A positive swell lifts the left half and lowers the right, a negative one does the reverse. The
// area down to the page's lower edge is filled.
void paintWave(QPainter& painter, double level, double swell, QRgb color) {
    QPainterPath wave({0, level});
    wave.cubicTo(140, level - swell, 235, level + swell, page.width(), level);
    wave.lineTo(page.bottomRight());
    wave.lineTo(page.bottomLeft());
    painter.fillPath(wave, QColor(color));
}

} // namespace

void paintAdvertisement(QPainter& painter, const QSizeF& size, const QString& text) {
    // Width and height scale on their own, so other proportions stretch the picture.
    painter.scale(size.width() / page.width(), size.height() / page.height());
    painter.setPen(Qt::NoPen);
    paintSky(painter);
    paintWave(painter, 480, 30, 0x3f9ff2);
    paintBoat(painter);
    paintWave(painter, 506, -40, 0x2a7fe0);
    paintWave(painter, 548, 44, 0x1c5fc9);

    write(painter, {0, 130, page.width(), 56}, text.section(' ', 0, 0), 38, Qt::white, QFont::Bold);
    write(painter, {0, 194, page.width(), 32}, text.section(' ', 1).replace(" ", "　"), 21, gold);
    const QRectF button(107.5, 584, 160, 42);
    painter.setBrush(gold);
    // Half the height of 42 as radius makes the ends half circles.
    painter.drawRoundedRect(button, 21, 21);
    write(painter, button, "查看详情", 17, night, QFont::Bold);
}

} // namespace local
