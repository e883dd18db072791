/*
 * Draws pictures from no more than a kind and a text, and serves them as PNG under /pictures. A
 * request goes from addPictures through picture() and drawing() to paint(), which picks the
 * painter for the kind. Colours come from a hash of the text, so the same request gives the same
 * picture without anything being kept. The helpers share one painter and leave their pen, brush,
 * font and scale on it, so their order matters.
 */
#include "local-service/world/Pictures.h"

#include <QBuffer>
#include <QLinearGradient>
#include <QPainter>
#include <QPainterPath>

#include "local-service/http/Service.h"
#include "local-service/world/Advertisement.h"
#include "local-service/world/Curve.h"

namespace local {
namespace {

/// Two colours that go well together; a text always gets the same ones.
std::pair<QColor, QColor> colorsFor(const QString& text) {
    static const std::pair<QColor, QColor> pairs[] = {
        {0x3aa0f5, 0x2563d9}, {0x34c3c9, 0x1f7fb8}, {0x6f7bf7, 0x4b3fc4}, {0xff9a5a, 0xf0605d},
        {0x4fc48a, 0x1f8f86}, {0x9a7bf0, 0x5a62e0}, {0xf57fa1, 0xb45ad0}, {0x5aa9d6, 0x3a5a8f}};
    // The remainder picks one of the pairs; adding or removing a pair changes the colours of most
    // texts.
    return pairs[qHash(text) % std::size(pairs)];
}

void paintBackground(QPainter& painter, const QSizeF& size, const QString& text) {
    const auto [light, dark] = colorsFor(text);
    QLinearGradient gradient(0, 0, size.width(), size.height());
    gradient.setColorAt(0, light);
    gradient.setColorAt(1, dark);
    painter.fillRect(QRectF({0, 0}, size), gradient);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 255, 255, 28));
    // The shorter side sets the size of the two faint circles, which partly lie outside the
    // picture. At 200x200 the first has its centre at (170, 30) and a radius of 100.
    const auto radius = std::min(size.width(), size.height());
    painter.drawEllipse(QPointF(size.width() * 0.85, size.height() * 0.15), radius * 0.5,
                        radius * 0.5);
    painter.drawEllipse(QPointF(size.width() * 0.1, size.height() * 0.95), radius * 0.35,
                        radius * 0.35);
}

// The font and the white pen stay set afterwards; paintPage builds on that font.
void paintTitle(QPainter& painter, const QRectF& area, const QString& text, double size) {
    auto font = painter.font();
    font.setFamily("Noto Sans CJK SC");
    font.setBold(true);
    font.setPixelSize(int(size));
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(area, Qt::AlignCenter | Qt::TextWordWrap, text);
}

/// Somebody's head and shoulders: NAME, or NAME|long|glasses. A name always gets the same colours.
void paintPortrait(QPainter& painter, const QSizeF& size, const QString& text) {
    static const QColor skins[] = {0xf6d7bd, 0xf1c9a5, 0xe8b98f};
    static const QColor hairs[] = {0x2b2320, 0x4a3428, 0x1d2530};
    const auto look = text.split('|');
    const auto hash = qHash(look[0]);
    // Dividing by 3 first makes the hair independent of the skin: a hash of 7 gives skin 1 and
    // hair 2.
    const auto &skin = skins[hash % 3], &hair = hairs[hash / 3 % 3];
    // What follows is laid out on a board of 200x200 and painted from back to front. The scale
    // stays on the painter, so a caller that goes on drawing must save and restore it.
    painter.scale(size.width() / 200, size.height() / 200);
    painter.setPen(Qt::NoPen);
    // w and h are radii, not the full width and height.
    const auto ellipse = [&painter](QColor color, double x, double y, double w, double h) {
        painter.setBrush(color);
        painter.drawEllipse(QPointF(x, y), w, h);
    };
    const auto fill = [&painter](QColor color, const QPolygonF& corners) {
        painter.setBrush(color);
        painter.drawPolygon(corners);
    };
    if (look.contains("long")) {
        ellipse(hair, 100, 84, 48, 58);
        fill(hair, {{{52, 84}, {148, 84}, {141, 144}, {59, 144}}});
    } else {
        ellipse(hair, 100, 78, 46, 46);
    }
    // The added word gives a hash of its own, so the jacket does not simply follow the colours of
    // the name.
    ellipse(colorsFor(look[0] + "jacket").second, 100, 210, 72, 62);
    fill(Qt::white, {{{78, 150}, {122, 150}, {100, 200}}});
    // A little darker than the face, so that the chin stands out against the neck.
    painter.setBrush(skin.darker(108));
    painter.drawRoundedRect(QRectF(86, 118, 28, 40), 12, 12);
    ellipse(skin, 100, 92, 37, 43);
    // Starts and ends at the left temple. It spans 61 to 139, slightly more than the face with 63
    // to 137, so no skin shows beside it.
    QPainterPath fringe(QPointF(61, 88));
    fringe.quadTo(61, 40, 100, 40);
    fringe.quadTo(139, 40, 139, 88);
    fringe.quadTo(125, 80, 117, 60);
    fringe.quadTo(98, 82, 61, 88);
    painter.setBrush(hair);
    painter.drawPath(fringe);
    for (const int x : {85, 115}) ellipse(0x33302e, x, 96, 3.2, 4);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(QColor(0xb06a58), 2.5, Qt::SolidLine, Qt::RoundCap));
    // Angles are in sixteenths of a degree and run anticlockwise from the right: 200 to 340
    // degrees is the lower part of the oval, a smile.
    painter.drawArc(QRectF(88, 104, 24, 14), 200 * 16, 140 * 16);
    if (!look.contains("glasses")) return;
    painter.setPen(QPen(QColor(0x5a4640), 2));
    for (const int x : {85, 115}) painter.drawEllipse(QPointF(x, 96), 11, 11);
    // The bridge joins the rims, which end at 85 + 11 = 96 and begin at 115 - 11 = 104.
    painter.drawLine(96, 95, 104, 95);
}

/// A heading with lines below it: TITLE|LINE|LINE.
void paintPoster(QPainter& painter, const QSizeF& size, const QString& text) {
    const auto lines = text.split('|');
    const double unit = size.width() / 20;
    paintTitle(painter, QRectF(unit, unit, size.width() - 2 * unit, unit * 5), lines[0],
               unit * 1.5);
    // The lines share the height left below the heading, but take at most 4 units each. At 400x800
    // a unit is 20, so four lines could have 160 each and get 80. The lower bound of 1 avoids a
    // division by zero for a heading alone.
    const double height =
        std::min((size.height() - unit * 8) / std::max(double(lines.size() - 1), 1.), unit * 4);
    for (qsizetype i = 1; i < lines.size(); ++i) {
        const QRectF row(unit * 1.5, unit * 7 + double(i - 1) * height, size.width() - unit * 3,
                         height - unit * 0.8);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(255, 255, 255, 50));
        painter.drawRoundedRect(row, unit * 0.5, unit * 0.5);
        paintTitle(painter, row.adjusted(unit / 2, 0, -unit / 2, 0), lines[i], unit * 0.8);
    }
}

/// A page of a lesson: the teacher as for a portrait, the heading and the text, each in a line.
void paintPage(QPainter& painter, const QSizeF& size, const QString& text) {
    const auto teacher = text.section('\n', 0, 0);
    paintBackground(painter, size, teacher);
    const double unit = size.width() / 48;
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(QRectF(unit, unit, unit * 36, size.height() - unit * 2), unit, unit);
    // The portrait changes the scale and paints shoulders that reach below its board, down to 272
    // of 200. The clip cuts them off, and restoring brings back the coordinates for the text.
    painter.save();
    painter.translate(unit * 38, unit * 4);
    painter.setClipRect(QRectF(0, 0, unit * 9, unit * 9));
    paintPortrait(painter, {unit * 9, unit * 9}, teacher);
    painter.restore();
    paintTitle(painter, QRectF(unit * 37, unit * 14, unit * 11, unit * 3),
               teacher.section('|', 0, 0), unit * 1.4);

    const auto write = [&](const QRectF& area, const QString& words, double letter) {
        // The family and the bold face are those that paintTitle has just set.
        auto font = painter.font();
        // Shrinks the letters pixel by pixel until the wrapped text is no higher than its area. At
        // 8 pixels it stops, and a longer text is drawn as it is.
        for (font.setPixelSize(int(letter)); font.pixelSize() > 8;
             font.setPixelSize(font.pixelSize() - 1)) {
            const auto needed = QFontMetricsF(font).boundingRect(area, Qt::TextWordWrap, words);
            if (needed.height() <= area.height()) break;
        }
        painter.setFont(font);
        painter.drawText(area, Qt::TextWordWrap, words);
    };
    painter.setPen(colorsFor(teacher).second);
    write({unit * 3, unit * 2.5, unit * 32, unit * 4}, text.section('\n', 1, 1), unit * 2);
    painter.setPen(0x333333);
    // Everything from the third line on, with its line breaks.
    write({unit * 3, unit * 7.5, unit * 32, size.height() - unit * 9.5}, text.section('\n', 2),
          unit * 1.5);
}

bool isSquare(const QString& kind) {
    return kind == "avatar" || kind == "icon" || kind == "portrait";
}

QSize usualSize(const QString& kind) {
    if (isSquare(kind)) return {200, 200};
    return kind == "ad" ? QSize(750, 1334) : QSize(480, 270);
}

/// The last character of a Chinese name, the first letter of any other.
QString monogram(const QString& name) {
    // The last character decides: a name that ends in a Han character gives that one, "abc" gives
    // "A".
    const bool isChinese = !name.isEmpty() && name.back().script() == QChar::Script_Han;
    return isChinese ? name.right(1) : name.left(1).toUpper();
}

void paint(QPainter& painter, const QSize& size, const QString& kind, const QString& text) {
    painter.setRenderHint(QPainter::Antialiasing);
    // These three fill the whole picture themselves. The kinds after them are painted on the
    // shared background.
    if (kind == "curve") return paintCurve(painter, size, text);
    if (kind == "ad") return paintAdvertisement(painter, size, text);
    if (kind == "page") return paintPage(painter, size, text);
    paintBackground(painter, size, text);
    if (kind == "portrait") return paintPortrait(painter, size, text);
    if (kind == "poster") return paintPoster(painter, size, text);
    const auto area = QRectF({0, 0}, size).adjusted(20, 20, -20, -20);
    if (kind == "avatar") return paintTitle(painter, area, monogram(text), size.height() * 0.42);
    if (kind == "icon") return paintTitle(painter, area, text.left(1), size.height() * 0.42);
    // Any other kind shows its text as a title, with a new line at each space.
    paintTitle(painter, area, QString(text).replace(' ', '\n'), size.width() * 0.075);
}

} // namespace

QImage drawing(const QString& kind, const QString& text, QSize size) {
    // A size with a missing or zero side counts as none and gives way to the usual one. Otherwise
    // each side is limited by itself, so 4000x1000 becomes 2000x1000, and a request cannot ask for
    // an image of any size it likes.
    QImage image(size.isEmpty() ? usualSize(kind) : size.boundedTo({2000, 2000}),
                 QImage::Format_RGB32);
    QPainter painter(&image);
    paint(painter, image.size(), kind, text);
    return image;
}

Answer picture(const QString& kind, const QString& text, QSize size) {
    Answer answer{.type = "image/png"};
    QBuffer buffer(&answer.body);
    buffer.open(QIODevice::WriteOnly);
    drawing(kind, text, size).save(&buffer, "PNG");
    return answer;
}

/// /pictures/KIND/TEXT?w=..&h=..
void addPictures(Service& service) {
    service.page("/pictures", [](const Request& r) {
        // The path starts with a slash, so section 0 is empty and 1 is "pictures". The text takes
        // the rest and may contain slashes itself.
        return picture(r.path.section('/', 2, 2), r.path.section('/', 3),
                       {r["w"].toInt(), r["h"].toInt()});
    });
}

} // namespace local
