/*
 * A rounded box with a magnifier and a text field, which takes typing or, with onTapInstead set,
 * acts as one button. hitTest() decides who gets a touch, and touchEnded() handles those that stay
 * with the box. Return in the field passes its text to onSearch.
 */
#include <QPainter>

#include "platform/core/Callback.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/TextInput.h"

namespace ui {

SearchField::SearchField(const QRectF& frame, const QString& placeholder) : View(frame) {
    static const Image glass = Image::painted({14, 14}, [](QPainter& painter) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(rgb(142, 142, 147), 1.4, Qt::SolidLine, Qt::RoundCap));
        painter.drawEllipse(QRectF(1, 1, 9, 9));
        painter.drawLine(QPointF(9, 9), QPointF(13, 13));
    });
    setBackgroundColor(rgb(238, 238, 240));
    setCornerRadius(5);
    magnifier_ = add<ImageView>(glass);
    field_ = add<TextField>(QRectF(), placeholder);
    field_->setPlaceholder(placeholder, rgb(142, 142, 147));
    field_->setReturnKey(ReturnKey::Search);
    field_->setClearButton(true);
    field_->onReturn = [this] {
        call(onSearch, field_->text());
        return true;
    };
}

void SearchField::layoutSubviews() {
    magnifier_->setCenter({16, height() / 2});
    // Leaves 30 for the magnifier and 4 at the right: in a box 200 wide the field runs from 30 to
    // 196.
    field_->setFrame(30, 0, width() - 34, height());
}

View* SearchField::hitTest(const QPointF& point) {
    auto* hit = View::hitTest(point);
    // Takes hits from the children too, or a tap on the field would start typing instead. A miss
    // stays a miss.
    return hit && onTapInstead ? this : hit;
}

void SearchField::touchEnded(const Touch& touch) {
    if (!contains(touch.position)) return;
    if (onTapInstead) call(onTapInstead);
    else field_->focus();
}

} // namespace ui
