/*
 * Shows styled text in a view, centred vertically and shrunk or cut to the room there is. The
 * setters end in changed(), which drops the cached layout and asks for a redraw; layOut() makes
 * the layout again once drawing or the drawn area needs it. Measuring builds layouts of its own
 * and leaves the cached one alone.
 */
#include "platform/view/text/Label.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace ui {

Label::Label(const QRectF& frame, const QString& text, const QFont& font, const QColor& color,
             Alignment alignment)
    : View(frame), font_(font), color_(color), alignment_(alignment) {
    setTouchable(false);
    setText(text);
}

void Label::setText(const QString& text) {
    text_ = StyledText(text, font_, color_);
    text_.alignment = alignment_;
    changed();
}

// Left counts as not chosen here: such a text takes the label's alignment, so a centred label
// centres it.
void Label::setStyledText(const StyledText& text) {
    text_ = text;
    if (text_.alignment == Alignment::Left) text_.alignment = alignment_;
    changed();
}

void Label::setFont(const QFont& font) {
    font_ = font;
    text_.setFont(font);
    changed();
}

void Label::setTextColor(const QColor& color) {
    color_ = color;
    text_.setColor(color);
    changed();
}

void Label::setAlignment(Alignment alignment) {
    alignment_ = alignment;
    text_.alignment = alignment;
    changed();
}

void Label::setLines(int lines) {
    lines_ = lines;
    changed();
}

void Label::setShrinksToWidth(double smallestScale) {
    smallestScale_ = smallestScale;
    changed();
}

void Label::setTextShadow(const QColor& color, const QPointF& offset) {
    shadowColor_ = color;
    shadowOffset_ = offset;
    changed();
}

void Label::changed() {
    // A default QSizeF is -1 by -1, which no real size equals, so the next layOut() can't take the
    // old layout for a current one.
    layoutSize_ = {};
    setNeedsDisplay();
}

double Label::heightForWidth(double width) const {
    return std::ceil(TextLayout(text_, width, lines_).size().height());
}

QSizeF Label::sizeThatFits(const QSizeF& available) const {
    // A single line is measured without a limit, so the width returned can exceed what is
    // available.
    const QSizeF size = TextLayout(text_, lines_ == 1 ? 0 : available.width(), lines_).size();
    return {std::ceil(size.width()), std::ceil(size.height())};
}

void Label::layOut() const {
    if (layoutSize_ == bounds().size()) return;
    layoutSize_ = bounds().size();
    scale_ = 1;
    if (smallestScale_ > 0 && lines_ == 1) {
        const double needed = TextLayout(text_, 0).size().width();
        if (needed > layoutSize_.width()) {
            scale_ = std::max(smallestScale_, layoutSize_.width() / needed);
        }
    }
    // Laid out in unscaled units: a text 125 wide in a label of 100 gets scale 0.8 and a layout
    // width of 125. If the smallest scale is 0.9, the width is only about 111 and the text is cut.
    const double width = layoutSize_.width() / scale_;
    layout_ = TextLayout(text_, width, lines_);
    // No more lines than there is room for, but always one.
    const auto fitting = std::ranges::count_if(layout_.lines(), [this](const auto& line) {
        return line.origin.y() <= layoutSize_.height();
    });
    if (fitting < std::ssize(layout_.lines())) {
        layout_ = TextLayout(text_, width, std::max(1, int(fitting)));
    }
}

QPointF Label::textOrigin() const {
    // Needs layOut() first. Negative when the text is higher than the label, which then overflows
    // equally above and below.
    return {0, (bounds().height() - layout_.size().height() * scale_) / 2};
}

QRectF Label::drawnArea() const {
    layOut();
    if (layout_.lines().empty()) return {};
    QRectF area = layout_.lines().front().rect();
    for (const auto& line : layout_.lines()) area |= line.rect();
    area = QRectF(area.topLeft() * scale_, area.size() * scale_).translated(textOrigin());
    if (shadowColor_.isValid()) area |= area.translated(shadowOffset_);
    return area.adjusted(-1, -1, 1, 1).toAlignedRect(); // some letters lean out
}

void Label::draw(QPainter& painter) {
    layOut();
    painter.translate(textOrigin());
    painter.scale(scale_, scale_);
    // The painter is scaled already, so the offset is divided: at scale 0.5 an offset of 1 is
    // passed as 2 and lands 1 away.
    if (shadowColor_.isValid()) layout_.draw(painter, shadowOffset_ / scale_, shadowColor_);
    layout_.draw(painter, {0, 0});
}

} // namespace ui
