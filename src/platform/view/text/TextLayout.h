#pragma once

#include <QColor>
#include <QFont>
#include <QPointF>
#include <QRectF>
#include <QString>
#include <memory>
#include <optional>
#include <vector>

#include "platform/view/base/Look.h"

class QPainter;

namespace ui {

/// A line along the edges of the letters.
struct Outline {
    QColor color;
    double width = 0; // in parts of the font's size; 0: none
};

/// How a stretch of text looks; what is not set is taken from the text's own default.
struct TextStyle {
    std::optional<QFont> font = {};
    std::optional<QColor> color = {};
    std::optional<QColor> background = {};
    std::optional<double> kerning = {}; // points between characters
    std::optional<bool> underlined = {};
    std::optional<bool> struckThrough = {};
    std::optional<Outline> outline = {};
    std::optional<QSizeF> box = {}; // an inline box in place of the one character there
    double boxDescent = 0;          // how far the box reaches below the base line
};

/// What happens to a paragraph that is too wide: it goes on in the next line, is cut off, or keeps
/// to one line with "…" at its head, tail or middle.
enum class LineBreak { Words, Characters, Clip, Head, Tail, Middle };

/// A text with stretches of their own look. All positions are UTF-16 units.
class StyledText {
public:
    struct Stretch {
        int start;
        int length;
        TextStyle style;
    };

    StyledText() = default;
    StyledText(QString text, const QFont& font, QColor color = Qt::black);

    StyledText& append(const QString& text, const TextStyle& style = {});
    StyledText& append(const StyledText& text);
    StyledText& appendBox(const QSizeF& size, double descent = 0);
    StyledText& setStyle(int start, int length, const TextStyle& style); // later ones win

    const QString& text() const { return text_; }
    const std::vector<Stretch>& stretches() const { return stretches_; }
    const QFont& font() const { return font_; }
    StyledText& setFont(const QFont& font);
    const QColor& color() const { return color_; }
    StyledText& setColor(const QColor& color);
    bool isEmpty() const { return text_.isEmpty(); }

    double lineSpacing = 0; // added between lines
    double paragraphSpacing = 0;
    double minimumLineHeight = 0;
    Alignment alignment = Alignment::Left;
    LineBreak lineBreak = LineBreak::Words;

private:
    QString text_;
    QFont font_;
    QColor color_;
    std::vector<Stretch> stretches_;
};

/// A text broken into lines for a width. Made once, drawn and asked often. Lines run from the top
/// left corner downwards.
class TextLayout {
public:
    struct Line {
        int start;
        int length;
        QPointF origin; // left end of the base line
        double ascent;
        double descent;
        double width;
        QRectF rect() const { return {origin.x(), origin.y() - ascent, width, ascent + descent}; }
    };
    struct Run { // characters of one look; may go on in the next line
        int start;
        int length;
        double ascent;
        double descent;
    };
    struct Box { // an inline box and where it came to lie
        int position;
        QRectF rect;
    };

    TextLayout() = default;
    /// At most `lines` lines (0: all); the last one is then cut with "…" when text is left.
    TextLayout(const StyledText& text, double width, int lines = 0);

    QSizeF size() const { return size_; } // of what is drawn, not rounded
    const std::vector<Line>& lines() const { return lines_; }
    const std::vector<Run>& runs() const { return runs_; }
    const std::vector<Box>& boxes() const { return boxes_; }
    bool isCut() const { return cut_; }
    void dropLinesBelow(double height); // those with their base line below it

    int positionAt(const QPointF& point) const;             // -1 where no text is
    std::vector<QRectF> rects(int start, int length) const; // one a line, as high as its runs

    /// The colour counts for text that has none of its own.
    void draw(QPainter& painter, const QPointF& topLeft, const QColor& color = {}) const;

private:
    struct Shaped;
    bool shape(const StyledText& text, double width, int lines);
    static StyledText cut(const StyledText& text, const Line& last, double width);

    std::shared_ptr<Shaped> shaped_;
    std::vector<Line> lines_;
    std::vector<Run> runs_;
    std::vector<Box> boxes_;
    QSizeF size_{0, 0};
    bool cut_ = false;
};

/// The size that a text needs, wrapped at `width` (0: on one line), in whole points.
QSizeF measure(const QString& text, const QFont& font, double width = 0);

} // namespace ui
