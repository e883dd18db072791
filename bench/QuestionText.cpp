// A screenful of question text with pictures: laid out and drawn by the question view's own engine,
// and by QTextDocument, by turns.

#include <QGuiApplication>
#include <QPainter>
#include <QTextCursor>
#include <QTextDocument>
#include <chrono>
#include <cstdio>

#include "support/Figures.h"
#include "ui/text/CTFrameParser.h"

namespace {

constexpr double width = 345;
constexpr double height = 667;
constexpr double scale = 2;

const QStringList texts{
    "设函数", "在区间", "上连续，且在",
    "内可导，则下列结论中正确的是（　　）。马克思主义哲学认为，"
    "世界的真正统一性在于它的物质性，而这种物质性不是由魔术师的三两句话所证明的，"
    "而是由哲学和自然科学的长期的和持续的发展所证明的。",
    "Students who read widely are more likely to succeed in the entrance examination. "};

QVariantList content() {
    QVariantList items;
    for (int i = 0; i < 15; ++i) {
        items << QVariantMap{{"type", "txt"}, {"value", texts[i % texts.size()]}}
              << QVariantMap{{"type", "img"}, {"value", "formula"}, {"w", 150}, {"h", 54}};
    }
    return items;
}

const QImage& formula() {
    static const QImage image = [] {
        QImage image(150, 54, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::gray);
        return image;
    }();
    return image;
}

QImage page() {
    QImage image(QSizeF(width * scale, height * scale).toSize(),
                 QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent); // as views do
    return image;
}

double now() {
    return std::chrono::duration<double, std::milli>(
               std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

struct Times {
    std::vector<double> layout, drawing;
    double textHeight = 0; // shows that both had the same work

    void add(double start, double laidOut, double high) {
        drawing.push_back(now() - laidOut);
        layout.push_back(laidOut - start);
        textHeight = high;
    }
    void print(const char* name) const {
        std::printf("%-14s %.0f points high, laid out in %.3f ms, drawn in %.3f ms\n", name,
                    textHeight, median(layout), median(drawing));
    }
};

void ours(const QVariantList& items, Times& times) {
    const double start = now();
    const auto data = CTFrameParser::parseArray(items, {.width = width});
    const double laidOut = now();
    QImage image = page();
    QPainter painter(&image);
    painter.scale(scale, scale);
    data.ctFrame().draw(painter, {0, 0});
    for (const auto& picture : data.imageArray()) {
        painter.drawImage(picture.imagePosition, formula());
    }
    painter.end();
    times.add(start, laidOut, data.height());
}

void qts(const QVariantList& items, Times& times) {
    const double start = now();
    QTextDocument document;
    document.setDocumentMargin(0);
    document.setUndoRedoEnabled(false);
    document.setDefaultFont(ui::systemFont(16));
    document.addResource(QTextDocument::ImageResource, QUrl("formula"), formula());
    QTextCursor cursor(&document);
    QTextBlockFormat lines;
    lines.setLineHeight(8, QTextBlockFormat::LineDistanceHeight);
    cursor.setBlockFormat(lines);
    QTextCharFormat red;
    red.setForeground(Qt::red);
    for (const QVariant& entry : items) {
        const auto item = entry.toMap();
        if (item["type"] == "txt") {
            cursor.insertText(item["value"].toString(), red);
            continue;
        }
        QTextImageFormat image;
        image.setName("formula");
        image.setWidth(item["w"].toDouble() / 3);
        image.setHeight(item["h"].toDouble() / 3);
        cursor.insertImage(image);
    }
    document.setTextWidth(width);
    const double textHeight = document.size().height();
    const double laidOut = now();
    QImage image = page();
    QPainter painter(&image);
    painter.scale(scale, scale);
    document.drawContents(&painter);
    painter.end();
    times.add(start, laidOut, textHeight);
}

} // namespace

int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(count, arguments);
    const auto items = content();
    Times own, document;
    for (int i = 0; i < 300; ++i) {
        ours(items, own);
        qts(items, document);
    }
    own.print("question text");
    document.print("QTextDocument");
}
