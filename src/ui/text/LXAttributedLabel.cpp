#include "ui/text/LXAttributedLabel.h"

#include <QPainter>
#include <cmath>

namespace {

constexpr double touchMargin = 5; // above and below a line
constexpr int closeTouch = 10;    // a finger that moves less has not left the link

bool isClose(const QPointF& first, const QPointF& second) {
    const QPointF way = second - first;
    return std::abs(int(way.x())) < closeTouch && std::abs(int(way.y())) < closeTouch;
}

QRectF grown(const QRectF& rect) { return rect.adjusted(0, -touchMargin, 0, touchMargin); }

void setWhole(ui::StyledText& text, const ui::TextStyle& style) {
    text.setStyle(0, int(text.text().size()), style);
}

} // namespace

LXAttributedLabel::LXAttributedLabel(const QRectF& frame)
    : View(frame), linkTypes_(canCall ? WebLinks | PhoneNumbers : WebLinks) {}

// The text

void LXAttributedLabel::setText(const QString& text) {
    ui::StyledText styled(QString(text).replace("\r\n", "\n").trimmed(), font_, textColor_);
    styled.alignment = alignment_;
    styled.lineBreak = lineBreakMode_;
    setAttributedText(styled);
}

void LXAttributedLabel::setAttString(const ui::StyledText& text, std::vector<MarkupImage> images) {
    images_ = std::move(images);
    setAttributedText(text);
}

void LXAttributedLabel::setAttributedText(const ui::StyledText& text) {
    text_ = text;
    customLinks_.clear();
    changed();
}

void LXAttributedLabel::setFont(const QFont& font) {
    font_ = font;
    setWhole(text_.setFont(font), {.font = font});
    changed();
}

void LXAttributedLabel::setTextColor(const QColor& color) {
    textColor_ = color;
    setWhole(text_.setColor(color), {.color = color});
    changed();
}

void LXAttributedLabel::setTextAlignment(ui::Alignment alignment) {
    alignment_ = alignment;
    text_.alignment = alignment;
    changed();
}

void LXAttributedLabel::setLineBreakMode(ui::LineBreak mode) {
    lineBreakMode_ = mode;
    text_.lineBreak = mode;
    changed();
}

void LXAttributedLabel::setTextShadow(const QColor& color, const QPointF& offset) {
    shadowColor_ = color;
    shadowOffset_ = offset;
    setNeedsDisplay();
}

void LXAttributedLabel::setHighlightedTextColor(const QColor& color) {
    highlightedTextColor_ = color;
    changed();
}

void LXAttributedLabel::setHighlighted(bool highlighted) {
    highlighted_ = highlighted;
    changed();
}

void LXAttributedLabel::setCenterVertically(bool center) {
    centerVertically_ = center;
    changed();
}

void LXAttributedLabel::setExtendBottomToFit(bool extend) {
    extendBottomToFit_ = extend;
    changed();
}

void LXAttributedLabel::changed() {
    layoutSize_ = {};
    setNeedsDisplay();
}

// Links

void LXAttributedLabel::setAutomaticallyAddLinksForType(int types) {
    linkTypes_ = types;
    changed();
}

void LXAttributedLabel::addCustomLink(const QString& url, int start, int length) {
    customLinks_.push_back({url, start, length});
    changed();
}

void LXAttributedLabel::removeAllCustomLinks() {
    customLinks_.clear();
    changed();
}

const TextLink* LXAttributedLabel::linkAtCharacterIndex(int index) const {
    layOut();
    const auto link =
        std::ranges::find_if(links_, [index](const auto& link) { return link.holds(index); });
    return link == links_.end() ? nullptr : &*link;
}

const TextLink* LXAttributedLabel::linkAtPoint(const QPointF& point) const {
    layOut();
    if (!grown(drawingRect_).contains(point)) return nullptr;
    const QPointF inText = point - drawingRect_.topLeft();
    for (const auto& line : shown_.lines()) {
        if (!grown(line.rect()).contains(inText)) continue;
        const int index = shown_.positionAt({inText.x(), line.origin.y()});
        if (const TextLink* link = linkAtCharacterIndex(index)) return link;
    }
    return nullptr;
}

ui::StyledText LXAttributedLabel::attributedTextWithLinks() const {
    ui::StyledText text = text_;
    for (const TextLink& link : links_) {
        ui::TextStyle style;
        bool underlined = underlineLinks;
        const QColor color = colorForLink ? colorForLink(link, underlined) : linkColor;
        if (color.isValid()) style.color = color;
        if (underlined) style.underlined = true;
        text.setStyle(link.start, link.length, style);
    }
    if (highlighted_ && highlightedTextColor_.isValid()) {
        setWhole(text, {.color = highlightedTextColor_});
    }
    return text;
}

// Layout

void LXAttributedLabel::layOut() const {
    const QSizeF size = bounds().size();
    if (size == layoutSize_) return;
    if (size.width() != layoutSize_.width()) {
        links_ = findLinks(text_.text(), linkTypes_);
        links_.insert(links_.end(), customLinks_.begin(), customLinks_.end());
        layout_ = ui::TextLayout(attributedTextWithLinks(), size.width());
    }
    layoutSize_ = size;

    const double needed = layout_.size().height();
    drawingRect_ = bounds();
    if (extendBottomToFit_) {
        const double missing = std::max(0.0, std::ceil(needed - size.height()));
        drawingRect_.setHeight(size.height() + missing + 10);
    }
    if (centerVertically_) drawingRect_.translate(0, (drawingRect_.height() - needed) / 2);

    shown_ = layout_;
    shown_.dropLinesBelow(drawingRect_.height());
    attachImages();
}

void LXAttributedLabel::attachImages() const {
    imageInfoArr_.clear();
    auto image = images_.begin();
    for (const auto& box : shown_.boxes()) {
        while (image != images_.end() && image->location < box.position) ++image;
        if (image == images_.end()) return;
        if (image->location != box.position) continue;
        imageInfoArr_.push_back({image->fileName, box.rect.translated(drawingRect_.topLeft())});
    }
}

const std::vector<LXAttributedLabel::ImageInfo>& LXAttributedLabel::imageInfoArr() const {
    layOut();
    return imageInfoArr_;
}

QSizeF LXAttributedLabel::sizeThatFits(const QSizeF& available) const {
    if (text_.isEmpty()) return {0, 0};
    ui::TextLayout layout(text_, available.width());
    if (available.height() > 0) layout.dropLinesBelow(available.height());
    const QSizeF size = layout.size();
    return {std::floor(size.width() + 1), std::floor(size.height() + 1)};
}

QRectF LXAttributedLabel::drawnArea() const {
    layOut();
    return bounds() | QRectF(drawingRect_.topLeft(), QSizeF(width(), shown_.size().height()));
}

void LXAttributedLabel::draw(QPainter& painter) {
    layOut();
    painter.translate(drawingRect_.topLeft());
    if (shadowColor_.isValid()) drawShadow(painter);
    if (activeLink_) drawActiveLinkHighlight(painter);
    shown_.draw(painter, {0, 0});
}

/// The letters have colours of their own, so their shape is filled anew. Nothing may be drawn yet.
void LXAttributedLabel::drawShadow(QPainter& painter) const {
    shown_.draw(painter, shadowOffset_);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(drawnArea().translated(-drawingRect_.topLeft()), shadowColor_);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

void LXAttributedLabel::drawActiveLinkHighlight(QPainter& painter) const {
    for (const QRectF& rect : shown_.rects(activeLink_->start, activeLink_->length)) {
        painter.fillRect(rect.toAlignedRect().adjusted(-1, -1, 1, 1), highlightedLinkColor);
    }
}

// Touches

ui::View* LXAttributedLabel::hitTest(const QPointF& point) {
    ui::View* hit = View::hitTest(point);
    return hit == this && onlyCatchTouchesOnLinks && !linkAtPoint(point) ? nullptr : hit;
}

void LXAttributedLabel::touchBegan(const ui::Touch& touch) {
    const TextLink* link = linkAtPoint(touch.position);
    activeLink_ = link ? std::optional(*link) : std::nullopt;
    touchStart_ = touch.position;
    setNeedsDisplay();
}

void LXAttributedLabel::touchEnded(const ui::Touch& touch) {
    const auto link = std::exchange(activeLink_, std::nullopt);
    setNeedsDisplay();
    if (!link) return;
    const TextLink* end = linkAtPoint(touch.position);
    const bool onSameLink = end && end->start == link->start && end->length == link->length;
    if (!onSameLink && !isClose(touchStart_, touch.position)) return;
    if (shouldFollowLink && !shouldFollowLink(*link)) return;
    if (openLink) openLink(link->url);
}

void LXAttributedLabel::touchCancelled() {
    activeLink_.reset();
    setNeedsDisplay();
}
