/*
 * Puts together the plain parts that screens share. The free functions add a view to a parent and
 * set its frame from the sizes at that moment, so the parent needs its size beforehand. Form
 * stacks rows from the top: addBlank places a row at bottom_ and moves that on, and the other row
 * methods build on it. beginsGroup_ remembers whether the next white row needs a line that parts
 * it from the one above.
 */
#include "app/views/PlainLook.h"

#include "platform/view/pictures/ImageView.h"
#include "ui/KSimpleProgressView.h"

namespace plain {

ui::View* addFill(ui::View* parent, const QRectF& frame, const QColor& color) {
    auto* fill = parent->add<ui::View>(frame);
    fill->setBackgroundColor(color);
    return fill;
}

// Placed by the row's present width and height, so the row must have its final size.
void addArrow(ui::View* row) {
    auto* arrow = row->add<ui::ImageView>(ui::Image::painted({8, 13}, [](QPainter& p) {
        artwork::stroke(p, QColor(199, 199, 204), 1.6);
        p.drawPolyline(QPolygonF({{1, 1}, {6.5, 6.5}, {1, 12}}));
    }));
    arrow->setRight(row->width() - margin);
    arrow->setCenterY(row->height() / 2);
}

ui::Label* addText(ui::View* parent, const QRectF& frame, const QString& text, double size,
                   const QColor& color, ui::Alignment alignment) {
    return parent->add<ui::Label>(frame, text, ui::systemFont(size), color, alignment);
}

ui::ImageView* addPortrait(ui::View* parent, const QRectF& frame) {
    auto* portrait = parent->add<ui::ImageView>(frame);
    // Half the width makes a circle only if the frame is square.
    portrait->setCornerRadius(frame.width() / 2);
    portrait->setContentMode(ui::ContentMode::Fill);
    return portrait;
}

ui::View* addHairline(ui::View* parent, double left, double bottom, const QColor& color) {
    // The width is counted from the screen, not the parent: the line ends at the screen's edge if
    // the parent starts at its left.
    return addFill(parent, {left, bottom - 0.5, ui::screenWidth() - left, 0.5}, color);
}

// The added 0.5 makes up for the one that addHairline takes off: for y = 46 the line covers 46 to
// 46.5.
void addLine(ui::View* parent, double y) { addHairline(parent, margin, y + 0.5); }

KSimpleProgressView* addProgressBar(ui::View* parent, double left, double top, double width) {
    auto* bar = parent->add<KSimpleProgressView>(QRectF(left, top, width, 4));
    bar->leftImageView()->setBackgroundColor(artwork::barBlue);
    bar->rightImageView()->setBackgroundColor(ui::rgb(209, 209, 209));
    return bar;
}

ui::Button* addFilled(ui::View* parent, const QRectF& frame, const QString& title,
                      std::function<void()> onTap) {
    auto* button = parent->add<ui::Button>(frame, title, ui::systemFont(16));
    button->setBackgroundImage(ui::Image::solid(artwork::blue));
    button->setBackgroundImage(ui::Image::solid(ui::rgb(200, 204, 208)), ui::Button::Disabled);
    button->onTap = std::move(onTap);
    return button;
}

ui::Button* newBarItem(const QString& title, std::function<void()> onTap, const BarItemLook& look) {
    // Made without a parent, unlike the other parts here, so the caller has to hand it to an
    // owner.
    auto* item =
        new ui::Button({0, 0, look.width, 44}, title, ui::systemFont(look.fontSize), look.color);
    item->setContentAlignment(ui::Alignment::Right);
    item->onTap = std::move(onTap);
    return item;
}

ui::View* addBottomBar(ui::View* page) {
    auto* bar =
        page->add<ui::View>(QRectF(0, page->height() - barHeight, page->width(), barHeight));
    // Keeps the bar at the foot of the page when the page's height changes.
    bar->setStretch(ui::FlexibleTop);
    bar->setBackgroundColor(Qt::white);
    addFill(bar, {0, 0, bar->width(), 0.5}, artwork::paleGray);
    return bar;
}

// Lets the form bounce even when its rows don't fill it.
Form::Form(const QRectF& frame) : ScrollView(frame) { setAlwaysBounces(Qt::Vertical); }

void Form::clear() {
    // Goes through a copy, because removing a view changes the list of subviews. Rows are
    // Controls; whatever else lies in the scroll view stays.
    for (auto* view : std::vector(subviews())) {
        if (dynamic_cast<ui::Control*>(view)) view->removeFromSuperview();
    }
    bottom_ = 0;
    beginsGroup_ = true;
}

// The row after a gap starts a new group and therefore has no line on top.
void Form::addGap() {
    bottom_ += gap;
    beginsGroup_ = true;
}

ui::Control* Form::addBlank(double height) {
    auto* row = add<ui::Control>(QRectF(0, bottom_, width(), height));
    bottom_ += height;
    // Grows with each row and keeps a gap below the last: two rows of 46 give a bottom of 92 and a
    // content height of 102.
    setContentSize({width(), bottom_ + gap});
    return row;
}

ui::Control* Form::addRow(double height) {
    auto* row = addBlank(height);
    row->setBackgroundColor(Qt::white);
    // The line belongs to the lower row, so the last row of a group has none beneath it. addBlank
    // leaves beginsGroup_ alone, so a blank row doesn't end a group.
    if (!beginsGroup_) addLine(row, 0);
    beginsGroup_ = false;
    return row;
}

ui::Label* Form::addValue(const QString& caption, const QString& value,
                          std::function<void()> onTap) {
    auto* row = addRow();
    const double left = addText(row, {margin, 0, 80, rowHeight}, caption, 14)->right();
    // Has to be worked out before onTap is moved into the row, after which it can't be tested. In
    // a form 320 wide, a row with an action has its value between 95 and 289, and the 16 beyond
    // that are for the arrow.
    const double right = width() - margin - (onTap ? 16 : 0);
    if (onTap) addArrow(row);
    row->onTap = std::move(onTap);
    return addText(row, {left, 0, right - left, rowHeight}, value, 14, artwork::darkGray,
                   ui::Alignment::Right);
}

void Form::addLines(const QStringList& lines) {
    ui::StyledText text(lines.join('\n'), ui::systemFont(13), artwork::darkGray);
    text.lineSpacing = 5;
    // The label is measured before its row exists, because the row's height follows from it: text
    // 40 high ends at 52 and gets a row of 64. The row then takes the label in.
    auto* label = new ui::Label;
    label->setLines(0);
    label->setStyledText(text);
    const double room = width() - 2 * margin;
    label->setFrame(margin, 12, room, label->heightForWidth(room));
    addRow(label->bottom() + 12)->addSubview(label);
}

ui::TextField* Form::addField(const QString& caption, const QString& placeholder) {
    auto* row = addRow();
    const double left = addText(row, {margin, 0, 75, rowHeight}, caption, 14)->right();
    return row->add<ui::TextField>(QRectF(left, 0, row->width() - left - margin, rowHeight),
                                   placeholder);
}

ui::Button* Form::addButton(const QString& title, bool isMain, std::function<void()> onTap) {
    // The button fills 44 of the 56; the remaining 12 keep it apart from what follows.
    auto* row = addBlank(56);
    auto* button =
        addFilled(row, {margin, 0, row->width() - 2 * margin, 44}, title, std::move(onTap));
    button->setCornerRadius(4);
    if (isMain) return button;
    // Replaces the normal background only; the gray one for the disabled state remains from
    // addFilled.
    button->setBackgroundImage(ui::Image::solid(Qt::white));
    button->setTitleColor(artwork::ink);
    return button;
}

void Form::addLink(const QString& title, std::function<void()> onTap) {
    auto* row = addRow();
    addText(row, {margin, 0, width() - 2 * margin - 16, rowHeight}, title, 14);
    addArrow(row);
    row->onTap = std::move(onTap);
}

} // namespace plain
