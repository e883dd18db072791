/*
 * Adds rows to a form: headings, the answer card and links to exam points. `addAnswerCard` sets
 * its cells in lines of six and leaves the look of each number to `showMark`. Taps go back to the
 * caller through callbacks that the rows hold.
 */
#include "practice/sheet/SheetViews.h"

namespace practice {

ui::View* addHeading(Form& form, const QString& text) {
    form.addGap();
    auto* row = form.addRow(42);
    addFill(row, {margin, 14, 3, 14}, artwork::blue);
    addText(row, {margin + 10, 0, row->width() - 2 * margin - 10, row->height()}, text, 15);
    return row;
}

void showMark(ui::Label& label, AnswerCard::Mark mark) {
    using enum AnswerCard::Mark;
    // Answered ends up blue here. Open does too, but the lines below replace it with white and a
    // pale border.
    const QColor color = mark == Right ? rightGreen : mark == Wrong ? wrongRed : artwork::blue;
    label.setAlignment(ui::Alignment::Center);
    label.setTextColor(mark == Open ? artwork::darkGray : Qt::white);
    label.setBackgroundColor(mark == Open ? Qt::white : color);
    label.setBorder(1, mark == Open ? artwork::paleGray : color);
}

void addAnswerCard(Form& form, const AnswerCard& card, const std::function<void(int)>& onCell) {
    constexpr int columns = 6;
    constexpr double side = 36;
    const double step = (form.width() - 2 * gap) / columns;
    int index = 0;
    for (const auto& group : card.groups) {
        if (!group.title.isEmpty()) form.addLines({group.title});
        // Rounds up: 13 cells give (13 + 5) / 6 = 3 lines, and 12 give 2.
        const int lines = int(group.cells.size() + columns - 1) / columns;
        auto* row = form.addRow(lines * step + 2 * gap);
        for (int i = 0; i < group.cells.size(); ++i) {
            const int line = i / columns;
            auto* cell = row->add<ui::Control>(
                QRectF(gap + i % columns * step, gap + line * step, step, step));
            // Unlike `i`, the place runs on across groups: after a group of 5 cells, the next
            // group's first cell reports 5. It is copied, since `index` is gone by the time of a
            // tap.
            cell->onTap = [onCell, place = index++] { onCell(place); };
            auto* number =
                addText(cell, {0, 0, side, side}, QString::number(group.cells[i].number), 14);
            number->setCenter(cell->bounds().center());
            number->setCornerRadius(side / 2);
            showMark(*number, group.cells[i].mark);
        }
    }
}

void addExamPoints(Form& form, const QList<LXExamPointData>& points,
                   const std::function<void(const QString& url)>& onLink) {
    if (points.isEmpty()) return;
    addHeading(form, "核心考点");
    for (const auto& point : points)
        form.addLink(point.title, [onLink, url = point.url] { onLink(url); });
}

} // namespace practice
