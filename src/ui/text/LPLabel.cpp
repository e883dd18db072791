#include "ui/text/LPLabel.h"

#include <QPainter>

void LPLabel::setStrikeThroughEnabled(bool enabled) {
    strikeThroughEnabled_ = enabled;
    setNeedsDisplay();
}

void LPLabel::setStrikeThroughColor(const QColor& color) {
    strikeThroughColor_ = color;
    setNeedsDisplay();
}

void LPLabel::draw(QPainter& painter) {
    painter.save();
    Label::draw(painter);
    painter.restore();
    if (!strikeThroughEnabled_) return;
    const double width = std::min(ui::measure(text(), font()).width(), bounds().width());
    const double room = bounds().width() - width;
    const auto alignment = styledText().alignment;
    const double x = alignment == ui::Alignment::Right    ? room
                     : alignment == ui::Alignment::Center ? room / 2
                                                          : 0;
    painter.fillRect(QRectF(x, bounds().height() / 2, width, 1), strikeThroughColor_);
}
