#include "platform/view/text/TextLayout.h"

#include <QPainter>
#include <QTextBoundaryFinder>
#include <QTextLayout>
#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <utility>

#include "platform/core/PlainText.h"
#include "platform/view/text/OtherFonts.h"

namespace ui {
namespace {

// How far lines reach from their base line, in parts of the font's size. The metrics of a font with
// all Chinese characters would set the lines much wider apart than screens expect.
constexpr double ascent = 0.95;
constexpr double descent = 0.25;

constexpr double unlimited = 1e6;
constexpr double largestBox = 1e5; // more than any screen shows, less than overflows in a line
constexpr QChar ellipsis(0x2026);
constexpr QChar wideSpace(0x3000);
constexpr QChar boxCharacter(0xFFFC);
// Stands for a box while lines are broken: as wide as the font is high, with a break on both sides.
constexpr QChar square(0x4E00);

using Stretches = std::span<const StyledText::Stretch>;

/// Within what a line can hold, whatever was asked for.
QSizeF boxSize(const TextStyle& style) {
    return QSizeF(0, 0).expandedTo(*style.box).boundedTo({largestBox, largestBox});
}

void merge(TextStyle& style, const TextStyle& over) {
    if (over.font) style.font = over.font;
    if (over.color) style.color = over.color;
    if (over.background) style.background = over.background;
    if (over.kerning) style.kerning = over.kerning;
    if (over.underlined) style.underlined = over.underlined;
    if (over.struckThrough) style.struckThrough = over.struckThrough;
    if (over.outline) style.outline = over.outline;
    if (over.box) {
        style.box = over.box;
        style.boxDescent = over.boxDescent;
    }
}

/// The text's stretches without overlaps, in order; together they cover the whole text.
std::vector<StyledText::Stretch> flattened(const StyledText& text) {
    const int end = int(text.text().size());
    const auto& stretches = text.stretches();
    struct Cut {
        int position;
        int stretch; // begins or ends there; -1: none
    };
    std::vector<Cut> cuts{{0, -1}, {end, -1}};
    for (int i = 0; i < std::ssize(stretches); ++i) {
        const auto& stretch = stretches[size_t(i)];
        cuts.push_back({std::clamp(stretch.start, 0, end), i});
        cuts.push_back({std::clamp(stretch.start + stretch.length, 0, end), i});
    }
    std::ranges::stable_sort(cuts, {}, &Cut::position);

    std::vector<StyledText::Stretch> result;
    std::set<int> open; // later ones win
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
        if (const int stretch = cuts[i].stretch; stretch >= 0 && !open.insert(stretch).second) {
            open.erase(stretch);
        }
        const int length = cuts[i + 1].position - cuts[i].position;
        if (length == 0) continue;
        StyledText::Stretch part{cuts[i].position, length, {}};
        for (const int stretch : open) merge(part.style, stretches[size_t(stretch)].style);
        result.push_back(std::move(part));
    }
    return result;
}

double sizeOf(const QFont& font) {
    return font.pixelSize() > 0 ? font.pixelSize() : QFontInfo(font).pixelSize();
}

void setSpacing(QTextCharFormat& format, double points) {
    format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
    format.setFontLetterSpacing(points);
}

QTextCharFormat format(const TextStyle& style, const QFont& base) {
    QTextCharFormat format;
    const QFont font = style.font.value_or(base);
    if (style.font) format.setFont(font);
    if (style.box) {
        format.setForeground(Qt::transparent);
        setSpacing(format, boxSize(style).width() - QFontMetricsF(font).horizontalAdvance(square));
        return format;
    }
    if (style.color) format.setForeground(*style.color);
    if (style.background) format.setBackground(*style.background);
    if (style.underlined) format.setFontUnderline(*style.underlined);
    if (style.struckThrough) format.setFontStrikeOut(*style.struckThrough);
    if (style.outline && style.outline->width > 0) {
        format.setTextOutline(QPen(style.outline->color, style.outline->width * sizeOf(font)));
    }
    if (style.kerning) setSpacing(format, *style.kerning);
    return format;
}

QTextOption::WrapMode wrapMode(LineBreak lineBreak) {
    if (lineBreak == LineBreak::Words) return QTextOption::WrapAtWordBoundaryOrAnywhere;
    return lineBreak == LineBreak::Characters ? QTextOption::WrapAnywhere : QTextOption::NoWrap;
}

/// Puts "…" in place of what is too much for one line, as wide as the text's own font is.
void shorten(QString& paragraph, const StyledText& text, double width) {
    const auto side = text.lineBreak == LineBreak::Head   ? Qt::ElideLeft
                      : text.lineBreak == LineBreak::Tail ? Qt::ElideRight
                                                          : Qt::ElideMiddle;
    const QString shown = QFontMetricsF(text.font()).elidedText(paragraph, side, width);
    if (shown == paragraph) return;
    // Nothing is shown when not even the mark fits.
    const auto kept = std::clamp<qsizetype>(shown.size() - 1, 0, paragraph.size() - 1);
    const auto from =
        std::mismatch(paragraph.begin(), paragraph.begin() + kept, shown.begin()).first;
    std::fill_n(from, paragraph.size() - kept, platform::nothing);
    *from = ellipsis;
}

/// The text with the characters by which Qt breaks it as we want. Positions stay as they are.
QString prepared(const StyledText& text, double width) {
    QString result = platform::withPlainBreaks(text.text());
    if (text.lineBreak >= LineBreak::Head && width > 0) {
        QStringList paragraphs = result.split('\n');
        for (QString& paragraph : paragraphs) shorten(paragraph, text, width);
        result = paragraphs.join('\n');
    }
    result.replace('\n', QChar::LineSeparator);
    for (const auto& stretch : text.stretches()) {
        const bool isInside = 0 <= stretch.start && stretch.start < result.size();
        if (stretch.style.box && isInside) result[stretch.start] = square;
    }
    return result;
}

/// Qt would break the blank that a question leaves for its answer, "（　　）", and hide its inside.
void keepBlanksWhole(QString& text, QList<QTextLayout::FormatRange>& formats, const QFont& font) {
    for (int open = 0; open < text.size(); ++open) {
        if (text.at(open) != u'(' && text.at(open) != u'（') continue;
        int close = open + 1;
        while (close < text.size() && (text.at(close) == u' ' || text.at(close) == wideSpace))
            ++close;
        if (close == text.size() || (text.at(close) != u')' && text.at(close) != u'）')) continue;
        for (int i = open + 1; i < close; ++i) {
            const QChar blank = std::exchange(text[i], QChar::Nbsp);
            if (blank != wideSpace) continue;
            QTextCharFormat wide;
            setSpacing(wide,
                       sizeOf(font) - QFontMetricsF(font).horizontalAdvance(QChar(QChar::Nbsp)));
            formats.append({i, 1, wide});
        }
    }
}

/// What may be drawn as a picture. A few letters of rare names are among them, and the digits of
/// keys, "1️⃣".
bool isPicture(QStringView text) {
    const auto isSign = [](QChar character) {
        return character.isSurrogate() ||
               (QChar(0x20e3) <= character && character < QChar(0x2c00)) ||
               character == QChar(0xfe0f) || character == QChar(0x200d);
    };
    const auto makesPicture = [](QChar next) {
        return next == QChar(0xfe0f) || next == QChar(0x20e3);
    };
    return isSign(text.front()) || (text.size() > 1 && makesPicture(text[1]));
}

/// A picture has no edges for a line to follow, and would vanish with one.
void keepPicturesPlain(const QString& text, QList<QTextLayout::FormatRange>& formats) {
    const auto isOutlined = [](const auto& each) {
        return each.format.hasProperty(QTextFormat::TextOutline);
    };
    if (std::ranges::none_of(formats, isOutlined)) return;
    QTextCharFormat plain;
    plain.setTextOutline(Qt::NoPen);
    for (int i = 0; i < text.size(); ++i) {
        const int start = i;
        while (i < text.size() && isPicture(QStringView(text).mid(i))) ++i;
        if (i > start) formats.append({start, i - start, plain});
    }
}

void setLineBreak(QTextLayout& layout, LineBreak lineBreak) {
    QTextOption option = layout.textOption();
    option.setWrapMode(wrapMode(lineBreak));
    layout.setTextOption(option);
}

/// For each line that begins within a word Qt reads on to the word's end, and somebody may have
/// written a whole text without a blank. Lines break anywhere in a word that is longer than any.
class LongWords {
public:
    explicit LongWords(const QString& text)
        : breaks_(QTextBoundaryFinder::Line, text.size() > longest ? text : QString()) {}

    /// Whether the word at the position goes on for long. From call to call, positions only grow.
    bool goesOnFrom(int position) {
        if (position >= end_) {
            breaks_.setPosition(position);
            end_ = breaks_.toNextBoundary();
        }
        return end_ - position > longest;
    }

private:
    static constexpr int longest = 1000; // characters

    QTextBoundaryFinder breaks_;
    qsizetype end_ = 0; // of the word that was met last
};

void setText(QTextLayout& layout, const StyledText& text, Stretches stretches, double width) {
    layout.setFont(text.font());
    layout.setCacheEnabled(true);
    QTextOption option;
    option.setWrapMode(wrapMode(text.lineBreak));
    option.setUseDesignMetrics(true);
    layout.setTextOption(option);
    QList<QTextLayout::FormatRange> formats;
    for (const auto& [start, length, style] : stretches) {
        const auto look = format(style, text.font());
        if (!look.isEmpty()) formats.append({start, length, look});
    }
    QString characters = prepared(text, width);
    keepBlanksWhole(characters, formats, text.font());
    formats += otherFonts(characters);
    keepPicturesPlain(characters, formats);
    layout.setText(characters);
    layout.setFormats(formats);
}

/// From the left edge to a line that leaves that much room.
double indent(Alignment alignment, double room) {
    if (alignment == Alignment::Left) return 0;
    return alignment == Alignment::Center ? room / 2 : room;
}

std::vector<TextLayout::Run> runsOf(Stretches stretches, const QFont& base) {
    std::vector<TextLayout::Run> runs;
    for (const auto& [start, length, style] : stretches) {
        const double size = sizeOf(style.font ? *style.font : base);
        const double below = style.box ? style.boxDescent : size * descent;
        const double above = style.box ? boxSize(style).height() - below : size * ascent;
        runs.push_back({start, length, above, below});
    }
    return runs;
}

/// The runs or stretches that have characters in the line.
template <class Part>
std::span<const Part> meeting(const std::vector<Part>& parts, const TextLayout::Line& line) {
    const auto end = [](const Part& part) { return part.start + part.length; };
    return {std::ranges::upper_bound(parts, line.start, {}, end),
            std::ranges::lower_bound(parts, line.start + line.length, {}, &Part::start)};
}

void makeRoom(TextLayout::Line& line, const std::vector<TextLayout::Run>& runs) {
    for (const auto& run : meeting(runs, line)) {
        line.ascent = std::max(line.ascent, run.ascent);
        line.descent = std::max(line.descent, run.descent);
    }
}

void addBoxes(std::vector<TextLayout::Box>& boxes, Stretches stretches,
              const TextLayout::Line& line, const QTextLine& shaped) {
    for (const auto& [start, length, style] : stretches) {
        if (!style.box || start < line.start) continue;
        const QSizeF size = boxSize(style);
        // Finding a place walks the whole line, and a line holds any number of unseen boxes.
        const double left = size.width() > 0 ? shaped.cursorToX(start) : line.origin.x();
        boxes.push_back(
            {start, {{left, line.origin.y() + style.boxDescent - size.height()}, size}});
    }
}

StyledText part(const StyledText& text, int start, int length) {
    StyledText result(text.text().mid(start, length), text.font(), text.color());
    result.lineSpacing = text.lineSpacing;
    result.paragraphSpacing = text.paragraphSpacing;
    result.minimumLineHeight = text.minimumLineHeight;
    result.alignment = text.alignment;
    result.lineBreak = text.lineBreak;
    for (const auto& stretch : text.stretches()) {
        const int from = std::max(stretch.start, start);
        const int to = std::min(stretch.start + stretch.length, start + length);
        if (from < to) result.setStyle(from - start, to - from, stretch.style);
    }
    return result;
}

} // namespace

StyledText::StyledText(QString text, const QFont& font, QColor color)
    : text_(std::move(text)), font_(font), color_(color) {}

StyledText& StyledText::append(const QString& text, const TextStyle& style) {
    const int start = int(text_.size());
    text_ += text;
    return setStyle(start, int(text.size()), style);
}

StyledText& StyledText::append(const StyledText& text) {
    const int start = int(text_.size());
    TextStyle style;
    if (text.font_ != font_) style.font = text.font_;
    if (text.color_ != color_) style.color = text.color_;
    append(text.text_, style);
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

struct TextLayout::Shaped {
    QTextLayout layout;
    QColor color;
};

TextLayout::TextLayout(const StyledText& text, double width, int lines) {
    if (shape(text, width, lines)) return;
    const Line last = lines_.back();
    // Behind some letters the ellipsis takes more room than alone, and would go to the next line.
    for (double room = width, less = 1; !shape(cut(text, last, room), width, lines) && room > 1;
         less *= 2)
        room -= less;
    cut_ = true;
}

/// False when text is left after that many lines.
bool TextLayout::shape(const StyledText& text, double width, int lines) {
    const auto stretches = flattened(text);
    shaped_ = std::make_shared<Shaped>();
    shaped_->color = text.color();
    runs_ = runsOf(stretches, text.font());
    lines_.clear();
    boxes_.clear();
    size_ = {0, 0};

    auto& layout = shaped_->layout;
    setText(layout, text, stretches, width);
    const QString characters = layout.text();
    const int end = int(characters.size());
    LongWords words(characters);
    double y = 0;
    int next = 0;
    layout.beginLayout();
    while (next < end && (lines == 0 || int(lines_.size()) < lines)) {
        if (text.lineBreak == LineBreak::Words)
            setLineBreak(layout, words.goesOnFrom(next) ? LineBreak::Characters : LineBreak::Words);
        QTextLine shaped = layout.createLine();
        if (!shaped.isValid()) break;
        shaped.setLineWidth(width > 0 ? width : unlimited);
        next = shaped.textStart() + shaped.textLength();

        Line line{shaped.textStart(), shaped.textLength(), {}, 0, 0, shaped.naturalTextWidth()};
        makeRoom(line, runs_);
        line.ascent += std::max(0.0, text.minimumLineHeight - line.ascent - line.descent);
        line.origin = {indent(text.alignment, width > 0 ? width - line.width : 0), y + line.ascent};
        shaped.setPosition({line.origin.x(), line.origin.y() - shaped.ascent()});
        addBoxes(boxes_, meeting(stretches, line), line, shaped);

        size_ = {std::max(size_.width(), line.width), y + line.ascent + line.descent};
        y = size_.height() + text.lineSpacing;
        if (characters[next - 1] == QChar::LineSeparator) y += text.paragraphSpacing;
        lines_.push_back(line);
    }
    layout.endLayout();
    return next >= end;
}

void TextLayout::dropLinesBelow(double height) {
    while (!lines_.empty() && lines_.back().origin.y() > height) {
        while (!boxes_.empty() && boxes_.back().position >= lines_.back().start) boxes_.pop_back();
        lines_.pop_back();
        size_.setHeight(lines_.empty() ? 0 : lines_.back().rect().bottom());
    }
}

/// The text up to where an ellipsis still fits into its last line, be it in the middle of a word.
StyledText TextLayout::cut(const StyledText& text, const Line& last, double width) {
    auto line = part(text, last.start, 2 * last.length + 64);
    if (const auto end = platform::withPlainBreaks(line.text()).indexOf('\n'); end >= 0)
        line = part(line, 0, int(end));
    int fitting = int(line.text().size());
    if (width > 0) {
        const double room = std::max(0.0, width - measure(ellipsis, text.font()).width());
        const TextLayout whole(line, 0);
        if (const int over = whole.positionAt({room, 1}); over >= 0) {
            const auto& layout = whole.shaped_->layout;
            // Somebody may have joined hundreds of signs into one character.
            const bool isTooWide = layout.lineAt(0).cursorToX(over) > room;
            fitting = isTooWide ? layout.previousCursorPosition(over) : over;
        }
    }
    while (fitting > 0 && line.text()[fitting - 1].isSpace()) --fitting;
    auto result = part(text, 0, last.start + fitting);
    TextStyle style;
    for (const auto& stretch : result.stretches()) {
        if (stretch.start + stretch.length == last.start + fitting) merge(style, stretch.style);
    }
    style.box.reset();
    return result.append(ellipsis, style);
}

int TextLayout::positionAt(const QPointF& point) const {
    for (size_t i = 0; i < lines_.size(); ++i) {
        if (!lines_[i].rect().contains(point)) continue;
        return shaped_->layout.lineAt(int(i)).xToCursor(point.x(), QTextLine::CursorOnCharacter);
    }
    return -1;
}

std::vector<QRectF> TextLayout::rects(int start, int length) const {
    std::vector<QRectF> result;
    for (size_t i = 0; i < lines_.size(); ++i) {
        const Line& line = lines_[i];
        const int from = std::max(start, line.start);
        const int to = std::min(start + length, line.start + line.length);
        if (from >= to) continue;
        const auto shaped = shaped_->layout.lineAt(int(i));
        const double left = shaped.cursorToX(from);
        Line part{from, to - from, {left, line.origin.y()}, 0, 0, shaped.cursorToX(to) - left};
        makeRoom(part, runs_);
        result.push_back(part.rect());
    }
    return result;
}

void TextLayout::draw(QPainter& painter, const QPointF& topLeft, const QColor& color) const {
    if (!shaped_) return;
    painter.setPen(color.isValid() ? color : shaped_->color);
    for (size_t i = 0; i < lines_.size(); ++i) {
        shaped_->layout.lineAt(int(i)).draw(&painter, topLeft);
    }
}

QSizeF measure(const QString& text, const QFont& font, double width) {
    const QSizeF size = TextLayout(StyledText(text, font), width).size();
    return {std::ceil(size.width()), std::ceil(size.height())};
}

} // namespace ui
