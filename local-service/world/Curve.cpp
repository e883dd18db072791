/*
 * Paints one named plot of functions, with axes, numbers and a caption, into the painter it is
 * given. plotOf turns the name into a Plot, whose range and functions are in the units of the
 * curve, and Drawing carries these over to the picture through at(). The three public steps of
 * Drawing paint over one another, so paintCurve calls them from back to front: the shaded area,
 * the curves, then the numbers and words.
 */
#include "local-service/world/Curve.h"

#include <QMap>
#include <QPainterPath>
#include <cmath>
#include <functional>

namespace local {
namespace {

using Function = std::function<double(double)>;

// With from and to both 0, as for "parabola" and "cubic", markArea paints nothing. An area needs
// two functions in lines, a dashed line needs one.
struct Plot {
    QRectF range; // of x and y, y growing downwards from the top
    QList<Function> lines;
    QString label;
    double from = 0; // the area between the first two lines, or a dashed line where both are equal
    double to = 0;
    int heights = 0; // the step between the numbers beside the vertical axis
};

Plot plotOf(const QString& name) {
    static const QMap<QString, Plot> plots{
        {"parabola", {{-2.4, -1.6, 4.8, 4.8}, {[](double x) { return x * x - 1; }}, "y = f′(x)"}},
        {"cubic",
         {{-2.4, -2.2, 4.8, 6.2},
          {[](double x) { return x * x * x - 3 * x + 1; }},
          "y = x³ − 3x + 1"}},
        {"area",
         {{-0.5, -0.35, 2, 1.9},
          {[](double x) { return x; }, [](double x) { return x * x; }},
          "y = x，y = x²",
          0,
          1}},
        {"normal",
         {{-2.6, -0.08, 7.2, 0.6},
          {[](double x) { return 0.4 * std::exp(-(x - 1) * (x - 1) / 2); }},
          "y = f(x)",
          1,
          1}},
        {"growth",
         {{-0.9, -1, 11.5, 10.6},
          {[](double x) { return 1.2 + 0.07 * x * x; }},
          "参观人次（百万）",
          0,
          0,
          2}},
    };
    // An unknown name gets the parabola, so there is something to draw for whatever name comes in.
    return plots.value(name, plots["parabola"]);
}

/// Draws a plot in points, of which a question shows three pixels as one.
class Drawing {
public:
    Drawing(QPainter& painter, const QSizeF& pixels, const Plot& plot)
        : painter_(painter), size_(pixels / 3), plot_(plot) {
        // The scale comes first because the clip and all later coordinates are in points: 900x640
        // pixels become 300x213.3 points. The clip matters since a curve may leave its range; the
        // cubic at x = -2.4 is about -5.6, while its range ends at -2.2.
        painter.scale(3, 3);
        painter.setClipRect(QRectF({0, 0}, size_));
        painter.fillRect(QRectF({0, 0}, size_), Qt::white);
        font_.setPixelSize(letter);
    }

    void markArea() {
        if (plot_.to > plot_.from) {
            auto area = lineOf(plot_.lines[0], plot_.from, plot_.to);
            auto back = lineOf(plot_.lines[1], plot_.from, plot_.to);
            // The outline runs forwards along the first line and back along the second. Without
            // the reversal it would jump across the area and cross itself.
            std::ranges::reverse(back);
            painter_.setPen(Qt::NoPen);
            painter_.setBrush(QColor(52, 149, 232, 60));
            painter_.drawPolygon(area + back);
        } else if (plot_.from != 0) {
            // For "normal" this runs from the axis at x = 1 up to the peak of 0.4.
            painter_.setPen(QPen(Qt::gray, 1, Qt::DashLine));
            painter_.drawLine(at(plot_.from, 0), at(plot_.from, plot_.lines[0](plot_.from)));
        }
    }

    void drawLines() {
        painter_.setPen(QPen(Qt::black, 1));
        painter_.drawLine(at(range().left(), 0), at(range().right(), 0));
        painter_.drawLine(at(0, range().top()), at(0, range().bottom()));
        painter_.setPen(QPen(QColor(52, 149, 232), 2));
        for (const auto& line : plot_.lines)
            painter_.drawPolyline(lineOf(line, range().left(), range().right()));
    }

    void label() {
        painter_.setPen(QPen(Qt::black, 1));
        // Whole numbers strictly inside the right edge: a range from -2.4 to 2.4 gives -2, -1, 1
        // and 2. Zero is left to the "O" written below.
        for (int x = int(std::ceil(range().left())); x < range().right(); ++x) {
            if (x == 0) continue;
            painter_.drawLine(at(x, 0), at(x, 0) - QPointF(0, 4));
            write(at(x, 0) + below - QPointF(widthOf(x) / 2, 0), textOf(x));
        }
        // A step of 0 means no numbers, and the test y > 0 then ends the loop before it starts.
        // "growth" has a step of 2 and reaches up to 9.6, which gives 2, 4, 6 and 8.
        for (int y = plot_.heights; y > 0 && y < range().bottom(); y += plot_.heights) {
            painter_.drawLine(at(0, y), at(0, y) + QPointF(4, 0));
            write(at(0, y) + QPointF(-widthOf(y) - 5, letter * 0.4), textOf(y));
        }
        write(at(0, 0) + below - QPointF(letter, 0), "O");
        // The bottom of the range is its largest y and so the upper edge of the picture; adding
        // below moves the caption down into view.
        write(at(0, range().bottom()) + below + QPointF(8, 0), plot_.label);
    }

private:
    static constexpr int letter = 13;
    static constexpr QPointF below{0, letter * 1.2};

    const QRectF& range() const { return plot_.range; }
    QPointF at(double x, double y) const {
        // The 1 - turns the y axis over, as a painter counts downwards. In the parabola's range of
        // -1.6 to 3.2, y = 3.2 lands at 0 and y = -1.6 at the full height.
        return {(x - range().left()) / range().width() * size_.width(),
                (1 - (y - range().top()) / range().height()) * size_.height()};
    }

    QPolygonF lineOf(const Function& function, double from, double to) const {
        QPolygonF line;
        // 100 equal steps make 101 points, so both ends are included.
        for (int step = 0; step <= 100; ++step) {
            const double x = from + (to - from) * step / 100;
            line << at(x, function(x));
        }
        return line;
    }

    static QString textOf(int number) { return QString::number(number).replace('-', "−"); }
    double widthOf(int number) const {
        return QFontMetricsF(font_).horizontalAdvance(textOf(number));
    }
    /// With a white edge, since a curve may pass there.
    void write(const QPointF& start, const QString& text) {
        QPainterPath letters;
        letters.addText(start, font_, text);
        // The edge has to come before the filling, or it would cover the letters.
        painter_.strokePath(letters, QPen(Qt::white, 4));
        painter_.fillPath(letters, Qt::black);
    }

    QPainter& painter_;
    QSizeF size_;
    const Plot& plot_;
    QFont font_{"Noto Sans CJK SC"};
};

} // namespace

void paintCurve(QPainter& painter, const QSizeF& size, const QString& name) {
    // Drawing keeps a reference to the plot, so this copy must live as long as the drawing.
    const auto plot = plotOf(name);
    Drawing drawing(painter, size, plot);
    drawing.markArea();
    drawing.drawLines();
    drawing.label();
}

} // namespace local
