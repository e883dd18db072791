/*
 * Adds to the shared text control what a single line needs: hidden text, a button that clears it
 * and an inset at the left. The base class asks textMargins() during layout and calls
 * textChanged() when the text changes. With a clear button, both go by whether the field is empty.
 */
#include <QPainter>

#include "platform/view/controls/Button.h"
#include "platform/view/text/TextInputPrivate.h"

namespace ui {
namespace {
constexpr double clearButtonWidth = 32;
constexpr double besideCross = 9; // in the button that clears the text
} // namespace

TextField::TextField(const QRectF& frame, const QString& placeholder)
    : TextInput(frame, systemFont(14), false) {
    setPlaceholder(placeholder);
}

void TextField::setSecure(bool secure) {
    private_->look.isHidden = secure;
    private_->look.isPassword |= secure; // also while it is shown
    private_->showLook();
}

bool TextField::isSecure() const { return private_->look.isHidden; }

void TextField::setClearButton(bool shown) {
    if (shown == (clear_ != nullptr)) return;
    if (!shown) {
        std::exchange(clear_, nullptr)->removeFromSuperview();
        return;
    }
    static const Image cross = Image::painted({14, 14}, [](QPainter& painter) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(rgb(199, 199, 205));
        painter.drawEllipse(QRectF(0, 0, 14, 14));
        painter.setPen(QPen(Qt::white, 1.2, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(4.7, 4.7), QPointF(9.3, 9.3));
        painter.drawLine(QPointF(9.3, 4.7), QPointF(4.7, 9.3));
    });
    auto* button = add<Button>(QRectF(0, 0, clearButtonWidth, 0));
    button->setImage(cross);
    // Goes the way of typed text, so shouldChange can refuse it and onChange hears of it, unlike
    // with setText(). "abc" gives {0, 3, ""}.
    button->onTap = [this] { private_->replace({0, int(text().size()), ""}); };
    clear_ = button;
    // A button added to an empty field has to be hidden at once.
    textChanged();
}

void TextField::setLeftInset(double inset) {
    leftInset_ = inset;
    setNeedsLayout();
}

void TextField::layoutSubviews() {
    TextInput::layoutSubviews();
    if (clear_) clear_->setFrame(width() - clearButtonWidth, 0, clearButtonWidth, height());
}

// With the button and no inset, a field 200 wide leaves 168 for text and 191 for the placeholder.
QMarginsF TextField::textMargins() const {
    if (!clear_) return {leftInset_, 0, 0, 0};
    return {leftInset_, 0, text().isEmpty() ? besideCross : clearButtonWidth, 0};
}

void TextField::textChanged() {
    if (!clear_ || clear_->isHidden() == text().isEmpty()) return;
    clear_->setHidden(text().isEmpty());
    setNeedsLayout(); // the placeholder has the cross's room too
}

} // namespace ui
