/*
 * Breaks styled text into lines with Qt, for a given width and number of lines, and keeps the
 * result for drawing, hit testing and measuring. StyledText collects stretches that may overlap;
 * flattened splits them into parts that do not, and format translates these for Qt. The shape
 * method then sets the lines with heights and base lines of its own instead of Qt's. If text is
 * left over, the constructor lets cut shorten it with an ellipsis and shapes the result again.
 * Positions count the same characters in the text and in the layout, so stretches, boxes and hits
 * can be compared directly.
 */
#include "platform/view/TextLayout.h"

#include <QPainter>
#include <QTextLayout>
#include <algorithm>
#include <cmath>

namespace ui {
namespace {

// How far lines reach from their base line, in parts of the font's size. The metrics of a font with
// all Chinese characters would set the lines much wider apart than screens expect.
constexpr double ascent = 0.95;
constexpr double descent = 0.25;

// The line width that stands in when the caller gives none, that is 0 or less.
constexpr double unlimited = 1e6;
constexpr QChar ellipsis(0x2026);
constexpr QChar boxCharacter(0xFFFC);
// Stands for a box while lines are broken: as wide as the font is high, with a break on both sides.
constexpr QChar square(0x4E00);

// What is set in over wins, the rest stays. A box brings its descent along, as the one means
// nothing without the other.
void merge(TextStyle& style, const TextStyle& over) {
    if (over.font) style.font = over.font;
    if (over.color) style.color = over.color;
    if (over.background) style.background = over.background;
    if (over.kerning) style.kerning = over.kerning;
    if (over.underlined) style.underlined = over.underlined;
    if (over.struckThrough) style.struckThrough = over.struckThrough;
    if (over.box) {
        style.box = over.box;
        style.boxDescent = over.boxDescent;
    }
}

/// The text's stretches without overlaps, in order; together they cover the whole text.
std::vector<StyledText::Stretch> flattened(const StyledText& text) {
    const int end = int(text.text().size());
    // Both ends of each stretch become cuts, held within the text. Stretches over 2 to 6 and 4 to
    // 8 in a text of 10 give the cuts 0, 2, 4, 6, 8, 10 and so five parts, of which 4 to 6 has
    // both styles. An empty text has no parts.
    std::vector<int> cuts{0, end};
    for (const auto& stretch : text.stretches()) {
        cuts.push_back(std::clamp(stretch.start, 0, end));
        cuts.push_back(std::clamp(stretch.start + stretch.length, 0, end));
    }
    std::ranges::sort(cuts);
    cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());

    std::vector<StyledText::Stretch> result;
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
        StyledText::Stretch part{cuts[i], cuts[i + 1] - cuts[i], {}};
        for (const auto& stretch : text.stretches()) {
            // Looking at the start of the part is enough, as no stretch begins or ends inside one.
            // They are merged in the order they were added, so later ones win.
            if (stretch.start <= part.start && part.start < stretch.start + stretch.length) {
                merge(part.style, stretch.style);
            }
        }
        result.push_back(part);
    }
    return result;
}

QTextCharFormat format(const TextStyle& style, const QFont& base) {
    QTextCharFormat format;
    const QFont font = style.font.value_or(base);
    if (style.font) format.setFont(font);
    if (style.color) format.setForeground(*style.color);
    if (style.background) format.setBackground(*style.background);
    if (style.underlined) format.setFontUnderline(*style.underlined);
    if (style.struckThrough) format.setFontStrikeOut(*style.struckThrough);
    std::optional<double> spacing = style.kerning;
    if (style.box) {
        spacing = style.box->width() - QFontMetricsF(font).horizontalAdvance(square);
        format.setForeground(Qt::transparent);
    }
    if (spacing) {
        format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        format.setFontLetterSpacing(*spacing);
    }
    return format;
}

/// The same characters as Qt breaks them: positions stay as they are.
QString prepared(const StyledText& text) {
    QString result = text.text();
    // Two characters for two, of which just the second breaks the line. This must come before the
    // loop, which would turn the pair into two breaks.
    result.replace("\r\n", QString(QChar(0x200B)) + QChar(QChar::LineSeparator));
    for (QChar& character : result) {
        if (character == '\n' || character == '\r') character = QChar::LineSeparator;
    }
    for (const auto& stretch : text.stretches()) {
        if (stretch.style.box && stretch.start < result.size()) result[stretch.start] = square;
    }
    return result;
}

StyledText part(const StyledText& text, int start, int length) {
    StyledText result(text.text().mid(start, length), text.font(), text.color());
    result.lineSpacing = text.lineSpacing;
    result.paragraphSpacing = text.paragraphSpacing;
    result.minimumLineHeight = text.minimumLineHeight;
    result.alignment = text.alignment;
    for (const auto& stretch : text.stretches()) {
        // Stretches are clipped to the piece and counted from its start: from 10 on, one over 5 to
        // 15 becomes 0 to 5.
        const int from = std::max(stretch.start, start);
        const int to = std::min(stretch.start + stretch.length, start + length);
        if (from < to) result.setStyle(from - start, to - from, stretch.style);
    }
    return result;
}

} // namespace

StyledText::StyledText(QString text, QFont font, QColor color)
    : text_(std::move(text)), font_(std::move(font)), color_(color) {}

StyledText& StyledText::append(const QString& text, const TextStyle& style) {
    const int start = int(text_.size());
    text_ += text;
    return setStyle(start, int(text.size()), style);
}

StyledText& StyledText::append(const StyledText& text) {
    const int start = int(text_.size());
    // The added text's own font and color become a style over all of it, since this text has
    // others as its base. Its stretches follow and so win over them.
    append(text.text_, {.font = text.font_, .color = text.color_});
    for (const auto& stretch : text.stretches_) {
        setStyle(start + stretch.start, stretch.length, stretch.style);
    }
    return *this;
}

StyledText& StyledText::appendBox(const QSizeF& size, double descent) {
    return append(QString(boxCharacter), {.box = size, .boxDescent = descent});
}

StyledText& StyledText::setStyle(int start, int length, const TextStyle& style) {
    if (length > 0) stretches_.push_back({start, length, style});
    return *this;
}

StyledText& StyledText::setFont(const QFont& font) {
    font_ = font;
    return *this;
}

StyledText& StyledText::setColor(const QColor& color) {
    color_ = color;
    return *this;
}

// A QTextLayout cannot be copied, so it is kept behind a shared pointer.
struct TextLayout::Shaped {
    QTextLayout layout;
    QColor color;
};

TextLayout::TextLayout(const StyledText& text, double width, int lines) {
    if (shape(text, width, lines)) return;
    // The last line is read by cut before shape clears the lines. An empty text does not get here,
    // as shape has nothing left over then.
    shape(cut(text, lines_.back(), width), width, lines);
    cut_ = true;
}

/// False when text is left after that many lines.
bool TextLayout::shape(const StyledText& text, double width, int lines) {
    const auto stretches = flattened(text);
    shaped_ = std::make_shared<Shaped>();
    shaped_->color = text.color();
    lines_.clear();
    boxes_.clear();
    size_ = {};

    auto& layout = shaped_->layout;
    layout.setFont(text.font());
    layout.setText(prepared(text));
    layout.setCacheEnabled(true);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    layout.setTextOption(option);
    QList<QTextLayout::FormatRange> formats;
    for (const auto& [start, length, style] : stretches) {
        const auto look = format(style, text.font());
        if (!look.isEmpty()) formats.append({start, length, look});
    }
    layout.setFormats(formats);

    const int end = int(layout.text().size());
    double y = 0;
    int next = 0;
    layout.beginLayout();
    while (next < end && (lines == 0 || int(lines_.size()) < lines)) {
        QTextLine shaped = layout.createLine();
        if (!shaped.isValid()) break;
        shaped.setLineWidth(width > 0 ? width : unlimited);
        next = shaped.textStart() + shaped.textLength();

        Line line{shaped.textStart(), shaped.textLength(), {}, 0, 0, shaped.naturalTextWidth()};
        for (const auto& [start, length, style] : stretches) {
            // Just the stretches that touch this line decide its height, so one large word does
            // not spread the others.
            if (start >= next || start + length <= line.start) continue;
            const double size = style.font.value_or(text.font()).pixelSize();
            line.ascent = std::max(line.ascent, size * ascent);
            line.descent = std::max(line.descent, size * descent);
            if (!style.box) continue;
            // A box of 20 with a descent of 4 needs 16 above the base line and 4 below.
            line.ascent = std::max(line.ascent, style.box->height() - style.boxDescent);
            line.descent = std::max(line.descent, style.boxDescent);
        }
        // What is missing goes above the text. A font of 16 pixels takes 15.2 and 4; with a
        // minimum of 24, the ascent grows by 4.8 to 20.
        line.ascent += std::max(0.0, text.minimumLineHeight - line.ascent - line.descent);

        // Without a width there is nothing to align within, so the line starts at 0 whatever the
        // alignment.
        const double room = width > 0 ? width - line.width : 0;
        line.origin = {text.alignment == Alignment::Left     ? 0
                       : text.alignment == Alignment::Center ? room / 2
                                                             : room,
                       y + line.ascent};
        // Qt wants the top of its line, measured with its own ascent. Taking that off puts the
        // base line where it was worked out above.
        shaped.setPosition({line.origin.x(), line.origin.y() - shaped.ascent()});
        for (const auto& [start, length, style] : stretches) {
            if (!style.box || start < line.start || start >= next) continue;
            const double top = line.origin.y() + style.boxDescent - style.box->height();
            boxes_.push_back({start, {{shaped.cursorToX(start), top}, *style.box}});
        }
        // The size ends with the line itself; spacing goes into y alone and so does not count
        // after the last line.
        size_ = {std::max(size_.width(), line.width), y + line.ascent + line.descent};
        y = size_.height() + text.lineSpacing;
        if (layout.text()[next - 1] == QChar::LineSeparator) y += text.paragraphSpacing;
        lines_.push_back(line);
    }
    layout.endLayout();
    return next >= end;
}

/// The text up to where an ellipsis still fits into its last line, be it in the middle of a word.
StyledText TextLayout::cut(const StyledText& text, const Line& last, double width) {
    // The line was broken at a word, but the ellipsis may follow in the middle of the next one, so
    // more text than the line held is tried. The limit spares laying out a long rest.
    auto line = part(text, last.start, 2 * last.length + 64);
    if (const auto end = line.text().indexOf('\n'); end >= 0) line = part(line, 0, int(end));
    int fitting = int(line.text().size());
    if (width > 0) {
        const double room = width - measure(ellipsis, text.font()).width();
        // Set as one endless line, the character found at room is the first that does not fit
        // whole. The answer is -1 when the text ends before that, and then all of it stays.
        const int over = TextLayout(line, 0).positionAt({room, 1});
        if (over >= 0) fitting = over;
    }
    while (fitting > 0 && line.text()[fitting - 1].isSpace()) --fitting;
    auto result = part(text, 0, last.start + fitting);
    TextStyle style;
    // The ellipsis looks like the text right before it, so it takes the styles that reach up to
    // the cut. It must not take a box, or it would be laid out as one.
    for (const auto& stretch : result.stretches()) {
        if (stretch.start + stretch.length == last.start + fitting) merge(style, stretch.style);
    }
    style.box.reset();
    return result.append(ellipsis, style);
}

int TextLayout::positionAt(const QPointF& point) const {
    for (size_t i = 0; i < lines_.size(); ++i) {
        if (!lines_[i].rect().contains(point)) continue;
        // Gives the character under the point, not the nearest gap between two. Points beside or
        // between the lines give -1.
        return shaped_->layout.lineAt(int(i)).xToCursor(point.x(), QTextLine::CursorOnCharacter);
    }
    return -1;
}

std::vector<QRectF> TextLayout::rects(int start, int length) const {
    std::vector<QRectF> result;
    for (size_t i = 0; i < lines_.size(); ++i) {
        const Line& line = lines_[i];
        // The range is clipped to the line, so one that runs over three lines gives three
        // rectangles, and lines it does not touch give none.
        const int from = std::max(start, line.start);
        const int to = std::min(start + length, line.start + line.length);
        if (from >= to) continue;
        const auto shaped = shaped_->layout.lineAt(int(i));
        const double left = shaped.cursorToX(from);
        result.emplace_back(left, line.rect().top(), shaped.cursorToX(to) - left,
                            line.rect().height());
    }
    return result;
}

void TextLayout::draw(QPainter& painter, const QPointF& topLeft, const QColor& color) const {
    if (!shaped_) return;
    // The pen colors just the text without a color of its own; formats with a foreground keep
    // theirs.
    painter.setPen(color.isValid() ? color : shaped_->color);
    shaped_->layout.draw(&painter, topLeft);
}

QSizeF measure(const QString& text, const QFont& font, double width) {
    const QSizeF size = TextLayout(StyledText(text, font), width).size();
    // Rounded up, so that a view with whole-number sides does not break or clip the text: 41.2
    // becomes 42.
    return {std::ceil(size.width()), std::ceil(size.height())};
}

} // namespace ui
