/*
 * Registers the application's general pictures and gives the drawing code its basic tools. The
 * tools set the painter's pen, brush or font and leave them so, which means that the order of
 * calls matters to whoever draws next.
 */
#include "ui/Artwork.h"

namespace artwork {

void addAll() {
    ui::addPictures(brand());
    ui::addPictures(icons());
    ui::addPictures(scenes());
}

std::vector<ui::Image> frames(const QString& prefix, int count) {
    std::vector<ui::Image> pictures;
    // Counts from 1: the prefix "loading_" with a count of 4 asks for loading_1 to loading_4.
    for (int frame = 1; frame <= count; ++frame)
        pictures.push_back(ui::Image::named(prefix + QString::number(frame)));
    return pictures;
}

void stroke(QPainter& painter, const QColor& color, double width) {
    painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    // An outline that is to be filled needs its brush set after this call.
    painter.setBrush(Qt::NoBrush);
}

void fill(QPainter& painter, const QBrush& brush) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
}

void text(QPainter& painter, const QRectF& area, const QString& text, double size,
          const QColor& color, bool bold) {
    painter.setFont(bold ? ui::boldSystemFont(size) : ui::systemFont(size));
    painter.setPen(color);
    painter.drawText(area, Qt::AlignCenter, text);
}

} // namespace artwork
