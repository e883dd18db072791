// What a frame costs while a list of 20,000 mixed rows is flung through: our table against Qt
// Quick's ListView with like rows, in processor time of all threads. Run it on a screen with a
// graphics card, or with QT_QPA_PLATFORM=offscreen QT_QUICK_BACKEND=software.

#include <QGuiApplication>
#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickImageProvider>
#include <QQuickItem>
#include <QQuickWindow>
#include <cstdio>

#include "FlingFrames.h"
#include "platform/view/base/Window.h"
#include "platform/view/scroll/TableView.h"

namespace {

constexpr int rowCount = 20000;
constexpr int pictures = 20;

int kind(int row) { return row * 7 % 3; }
double rowHeight(int row) { return 50 + 30 * kind(row); }
QString title(int row) { return QString("第 %1 节 高等数学基础班").arg(row); }
QString detail(int row) { return QString("主讲老师 %1 · 已学 %2%").arg(row % 17).arg(row % 100); }
QString note(int row) { return QString("距离考试还有 %1 天，坚持就是胜利").arg(row % 300); }

QImage picture(int number) {
    QImage image(120, 120, QImage::Format_ARGB32_Premultiplied);
    image.fill(QColor::fromHsv(number * 17, 120, 220));
    QPainter painter(&image);
    painter.drawText(image.rect(), Qt::AlignCenter, QString::number(number));
    return image;
}

QImage arrow() {
    QImage image(8, 13, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setPen(QPen(Qt::lightGray, 2));
    painter.drawPolyline(QPolygon({{1, 1}, {6, 6}, {1, 12}}));
    return image;
}

struct Rows : ui::TableDataSource, ui::TableDelegate {
    struct Cell : ui::TableCell {
        explicit Cell(int kind) {
            const double x = kind > 0 ? 90 : 15;
            const double y = 15 * kind;
            title =
                content()->add<ui::Label>(QRectF(x, 4 + y, 230, 20), QString(), ui::systemFont(16));
            teacher = content()->add<ui::Label>(QRectF(x, 27 + y, 230, 15), QString(),
                                                ui::systemFont(12), ui::rgb(142, 142, 147));
            if (kind > 0) imageView();
            if (kind > 1)
                note = content()->add<ui::Label>(QRectF(105, 80, 230, 20), QString(),
                                                 ui::systemFont(12), ui::rgb(52, 149, 232));
            setAccessory(Accessory::Arrow);
        }
        ui::Label* title;
        ui::Label* teacher;
        ui::Label* note = nullptr;
    };
    Rows() {
        for (int i = 0; i < pictures; ++i) images.emplace_back(picture(i), QSizeF(60, 60));
    }
    int numberOfRows(ui::TableView&, int) override { return rowCount; }
    double heightForRow(ui::TableView&, ui::IndexPath path) override { return rowHeight(path.row); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override {
        static const QString names[] = {"text", "picture", "note"};
        const int row = path.row;
        auto* cell = table.dequeue<Cell>(names[kind(row)], kind(row));
        cell->title->setText(title(row));
        cell->teacher->setText(detail(row));
        if (kind(row) > 0) cell->imageView()->setImage(images[size_t(row % pictures)]);
        if (cell->note) cell->note->setText(note(row));
        return cell;
    }
    std::vector<ui::Image> images;
};

struct Pictures : QQuickImageProvider {
    Pictures() : QQuickImageProvider(Image) {}
    QImage requestImage(const QString& id, QSize* size, const QSize&) override {
        const QImage image = id == "arrow" ? arrow() : picture(id.toInt());
        *size = image.size();
        return image;
    }
};

// The same font, texts and pictures in the same places; no row sets what it doesn't show.
constexpr auto listView = R"(
import QtQuick
ListView {
    width: 375; height: 667; model: 20000; reuseItems: true; clip: true
    component Line: Text { width: 230; elide: Text.ElideRight; textFormat: Text.PlainText
                           font.family: "Noto Sans CJK SC"; font.pixelSize: 12 }
    delegate: Rectangle {
        required property int index
        readonly property int kind: index * 7 % 3
        readonly property int textX: kind > 0 ? 90 : 15
        width: 375; height: 50 + 30 * kind; color: "white"
        Image { x: 15; y: 15 * kind - 5; width: 60; height: 60
                source: kind > 0 ? "image://bench/" + index % 20 : "" }
        Line { x: textX; y: 4 + 15 * kind; font.pixelSize: 16
               text: "第 " + index + " 节 高等数学基础班" }
        Line { x: textX; y: 27 + 15 * kind; color: "#8e8e93"
               text: "主讲老师 " + index % 17 + " · 已学 " + index % 100 + "%" }
        Line { x: 105; y: 80; color: "#3495e8"
               text: kind > 1 ? "距离考试还有 " + index % 300 + " 天，坚持就是胜利" : "" }
        Image { x: 352; y: 18 + 15 * kind; source: "image://bench/arrow" }
        Rectangle { x: 15; y: parent.height - 1; width: 360; height: 1; color: "#c8c7cc" }
    }
})";

} // namespace

int main(int count, char** arguments) {
    QGuiApplication application(count, arguments);

    QQmlEngine engine;
    engine.addImageProvider("bench", new Pictures);
    QQmlComponent component(&engine);
    component.setData(listView, {});
    QQuickWindow reference;
    reference.resize(375, 667);
    auto* list = qobject_cast<QQuickItem*>(component.create());
    if (!list) return std::puts(qPrintable(component.errorString())), 1;
    list->setParentItem(reference.contentItem());

    Rows rows;
    auto& window = ui::Window::shared();
    auto* table = window.rootView()->add<ui::TableView>(QRectF(0, 0, 375, 667));
    table->setShowsIndicators(false); // the other has none
    table->setDelegate(&rows);
    table->setDataSource(&rows);

    for (const double step : {5.0, 40.0, 200.0}) {
        reference.show();
        measure("ListView", &reference, step,
                [&](double offset) { list->setProperty("contentY", offset); });
        reference.hide();
        window.show({375, 667});
        measure("our table", window.quickWindow(), step, [&](double offset) {
            table->setOffset({0, offset});
        });
        window.quickWindow()->hide();
    }
    table->removeFromSuperview();
}
