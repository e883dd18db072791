/*
 * Draws placeholder pictures on request and returns them as PNG. picture() reads the kind and text
 * from the path and the size from the fields, then paints either a curve or a coloured background
 * with a title. Colours and curve shape come from hashes of the text with fixed seeds, so a text
 * keeps its look without any stored state.
 */
#include <QBuffer>
#include <QImage>
#include <QLinearGradient>
#include <QPainter>
#include <QPainterPath>

#include "Service.h"

namespace local {
namespace {

/// Two colours that go well together; a text always gets the same ones.
std::pair<QColor, QColor> colorsFor(const QString& text) {
    static const std::pair<QColor, QColor> pairs[] = {
        {0x3aa0f5, 0x2563d9}, {0x34c3c9, 0x1f7fb8}, {0x6f7bf7, 0x4b3fc4}, {0xff9a5a, 0xf0605d},
        {0x4fc48a, 0x1f8f86}, {0x9a7bf0, 0x5a62e0}, {0xf57fa1, 0xb45ad0}, {0x5aa9d6, 0x3a5a8f}};
    return pairs[qHash(text, 7) % std::size(pairs)];
}

void paintBackground(QPainter& painter, const QSizeF& size, const QString& text) {
    const auto [light, dark] = colorsFor(text);
    QLinearGradient gradient(0, 0, size.width(), size.height());
    gradient.setColorAt(0, light);
    gradient.setColorAt(1, dark);
    painter.fillRect(QRectF({0, 0}, size), gradient);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 255, 255, 28));
    // The shorter side sets both circles, so they stay round and in proportion: at 480 by 270 the
    // radii are 135 and 94.5.
    const auto radius = std::min(size.width(), size.height());
    painter.drawEllipse(QPointF(size.width() * 0.85, size.height() * 0.15), radius * 0.5,
                        radius * 0.5);
    painter.drawEllipse(QPointF(size.width() * 0.1, size.height() * 0.95), radius * 0.35,
                        radius * 0.35);
}

void paintTitle(QPainter& painter, const QRectF& area, const QString& text, double size) {
    auto font = painter.font();
    font.setFamily("Noto Sans CJK SC");
    font.setBold(true);
    font.setPixelSize(int(size));
    painter.setFont(font);
    // paintBackground() leaves the painter without a pen, and text is drawn with the pen.
    painter.setPen(Qt::white);
    painter.drawText(area, Qt::AlignCenter | Qt::TextWordWrap, text);
}

/// A curve in a coordinate system, as questions show it.
void paintCurve(QPainter& painter, const QSizeF& size, const QString& text) {
    painter.fillRect(QRectF({0, 0}, size), Qt::white);
    const QPointF origin(size.width() * 0.2, size.height() * 0.75);
    painter.setPen(QPen(Qt::black, 1.5));
    painter.drawLine(QPointF(8, origin.y()), QPointF(size.width() - 8, origin.y()));
    painter.drawLine(QPointF(origin.x(), 8), QPointF(origin.x(), size.height() - 8));
    // The exponent is 1, 2 or 3: a line, a parabola or a cubic.
    const double power = 1 + int(qHash(text, 3) % 3);
    QPainterPath curve;
    for (int step = 0; step <= 60; ++step) {
        const double x = step / 60.0;
        // y grows downwards, so the height is subtracted. With power 2, step 30 gives x = 0.5 and
        // a point 0.25 * 0.6 = 0.15 of the height above the axis.
        const QPointF point(origin.x() + x * size.width() * 0.65,
                            origin.y() - std::pow(x, power) * size.height() * 0.6);
        step ? curve.lineTo(point) : curve.moveTo(point);
    }
    painter.setPen(QPen(QColor(52, 149, 232), 2));
    painter.drawPath(curve);
}

/// /pictures/KIND/TEXT?w=..&h=..
Answer picture(const Request& request) {
    // The leading slash makes section 0 empty, so the kind is section 2; the text takes the rest,
    // slashes included.
    const auto kind = request.path.section('/', 2, 2);
    const auto text = request.path.section('/', 3);
    const auto side = [&request](const char* field, int otherwise) {
        // A missing, unreadable, zero or negative side falls back to the default, and the cap of
        // 2000 bounds the memory an image takes.
        const auto value = request[field].toInt();
        return value > 0 ? std::min(value, 2000) : otherwise;
    };
    const bool square = kind == "avatar" || kind == "icon";
    const QSize size(side("w", kind == "ad" ? 750
                               : square     ? 200
                                            : 480),
                     side("h", kind == "ad" ? 1334
                               : square     ? 200
                                            : 270));

    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    if (kind == "curve") {
        paintCurve(painter, size, text);
    } else {
        paintBackground(painter, size, text);
        // A 200 high avatar gets an 84 pixel letter, a 480 wide picture 36 pixel text.
        const double letter = square ? size.height() * 0.42 : size.width() * 0.075;
        paintTitle(painter, QRectF({0, 0}, size).adjusted(20, 20, -20, -20),
                   square ? text.left(1) : text, letter);
    }
    // Painting must end before the image is saved.
    painter.end();

    Answer answer{.type = "image/png"};
    QBuffer buffer(&answer.body);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    return answer;
}

} // namespace

void addPictures(Service& service) { service.page("/pictures", picture); }

} // namespace local
