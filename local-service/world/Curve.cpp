#include "local-service/world/Curve.h"

#include <QMap>
#include <cmath>
#include <functional>

namespace local {
namespace {

using Function = std::function<double(double)>;

struct Plot {
    QRectF range; // of x and y, y growing downwards from the top
    QList<Function> lines;
    QString label;
    double from = 0; // the area between the first two lines, or a dashed line where both are equal
    double to = 0;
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
         {{-0.6, -0.8, 11.4, 10},
          {[](double x) { return 1.2 + 0.07 * x * x; }},
          "参观人次（百万）"}},
    };
    return plots.value(name, plots["parabola"]);
}

} // namespace

void paintCurve(QPainter& painter, const QSizeF& size, const QString& name) {
    const auto plot = plotOf(name);
    const auto at = [&](double x, double y) {
        return QPointF((x - plot.range.left()) / plot.range.width() * size.width(),
                       (1 - (y - plot.range.top()) / plot.range.height()) * size.height());
    };
    const auto lineOf = [&](const Function& function, double from, double to) {
        QPolygonF line;
        for (int step = 0; step <= 100; ++step) {
            const double x = from + (to - from) * step / 100;
            line << at(x, function(x));
        }
        return line;
    };
    const QColor blue(52, 149, 232);
    const double left = plot.range.left(), right = plot.range.right();

    painter.fillRect(QRectF({0, 0}, size), Qt::white);
    if (plot.to > plot.from) {
        auto area = lineOf(plot.lines[0], plot.from, plot.to);
        auto back = lineOf(plot.lines[1], plot.from, plot.to);
        std::ranges::reverse(back);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(52, 149, 232, 60));
        painter.drawPolygon(area + back);
    } else if (plot.from != 0) {
        painter.setPen(QPen(Qt::gray, 1.5, Qt::DashLine));
        painter.drawLine(at(plot.from, 0), at(plot.from, plot.lines[0](plot.from)));
    }

    auto font = painter.font();
    font.setFamily("Noto Sans CJK SC");
    font.setPixelSize(int(size.height() / 17));
    painter.setFont(font);
    painter.setPen(QPen(Qt::black, 1.5));
    painter.drawLine(at(left, 0), at(right, 0));
    painter.drawLine(at(0, plot.range.top()), at(0, plot.range.bottom()));
    const double letter = font.pixelSize();
    for (int x = int(std::ceil(left)); x < right; ++x) {
        painter.drawLine(at(x, 0), at(x, 0) - QPointF(0, 4));
        const QRectF place(at(x, 0) + QPointF(-letter * (x == 0 ? 1.4 : 1), 3),
                           QSizeF(letter * 2, letter * 1.4));
        painter.drawText(place, x == 0 ? Qt::AlignLeft : Qt::AlignHCenter,
                         x == 0 ? "O" : QString::number(x).replace('-', "−"));
    }
    painter.drawText(at(0, plot.range.bottom()) + QPointF(8, letter * 1.2), plot.label);

    painter.setPen(QPen(blue, 2.5));
    painter.setClipRect(QRectF({0, 0}, size));
    for (const auto& line : plot.lines) painter.drawPolyline(lineOf(line, left, right));
}

} // namespace local
