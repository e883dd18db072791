/*
 * Shows a question in a box over a dimmed background and runs the action of the button that is
 * tapped. Actions are added first, one button for each, and show() or showInView() then puts the
 * alert on the screen. Layout goes from top to bottom: a running y passes from the picture through
 * the texts to the buttons, and where it ends gives the height of the box. A tap runs the handler
 * and then removes the alert.
 */
#include "ui/LXAlertView.h"

#include "platform/core/Text.h"
#include "platform/view/base/Window.h"
#include "ui/Artwork.h"

using ui::rgb;

namespace {

const QColor outline = rgb(170, 170, 170);
constexpr double besideBox = 54;
constexpr double margin = 16; // inside the box, also between buttons in a row
constexpr double buttonHeight = 40;
constexpr int firstButtonTag = 456;

} // namespace

LXAlertView::LXAlertView(const QString& title, const QString& message, const ui::Image& iconImage,
                         Style preferredStyle)
    : alertViewStyle_(preferredStyle),
      dimLayer_(add<ui::View>()),
      box_(add<ui::View>()),
      iconImageView_(box_->add<ui::ImageView>(iconImage.isNull() ? ui::Image::named("alert_default")
                                                                 : iconImage)),
      titleLabel_(box_->add<ui::Label>(QRectF(), title, ui::systemFont(15), artwork::ink,
                                       ui::Alignment::Center)),
      messageLabel_(box_->add<ui::Label>(QRectF(), message, ui::systemFont(14), artwork::darkGray,
                                         ui::Alignment::Center)) {
    dimLayer_->setBackgroundColor(rgb(0, 0, 0, 0.3));
    box_->setBackgroundColor(Qt::white);
    box_->setCornerRadius(4);
    iconImageView_->setBorder(0.5, outline);
    messageLabel_->setLines(0);
}

void LXAlertView::addAction(const LXAlertAction& action) {
    const bool outlined = action.actionStyle == LXAlertAction::Outlined;
    auto* button = box_->add<ui::Button>(QRectF(), action.actionTitle, ui::systemFont(14),
                                         outlined ? artwork::darkGray : QColor(Qt::white));
    button->setBackgroundColor(outlined ? QColor(Qt::white) : artwork::blue);
    if (outlined) button->setBorder(0.5, outline);
    button->setCornerRadius(4);
    // The tag carries the action's place in actions_: the first button gets 456, the third 458.
    // buttonPressed() subtracts the base again, so the two lists must grow together and keep their
    // order.
    button->setTag(firstButtonTag + int(actions_.size()));
    button->onTap = [this, button] { buttonPressed(*button); };
    actions_.push_back(action);
    buttons_.push_back(button);
    // Buttons in a row share the width, so a new one changes the frames of those before it.
    setNeedsLayout();
}

void LXAlertView::show(const platform::Living* owner) {
    auto& window = ui::Window::shared();
    showInView(window.layer(ui::Window::Layer::Overlay));
    window.showOverlay(owner, this);
}

void LXAlertView::showInView(ui::View* view) {
    // Tapping a button is how the user closes the alert, so one without actions gets a button that
    // does just that.
    if (actions_.empty()) addAction({"取消", LXAlertAction::Outlined});
    view->addSubview(this);
    setFrame(view->bounds());
}

void LXAlertView::buttonPressed(const ui::Button& button) {
    // The closing step and a copy of the action are taken before the handler runs, because the
    // handler may itself do away with the alert. After it, no member should be used directly.
    auto close = weakly(this, [this] { removeFromSuperview(); });
    const auto action = actions_[size_t(button.tag() - firstButtonTag)];
    if (action.actionHandler) action.actionHandler(action);
    close();
}

void LXAlertView::layoutSubviews() {
    dimLayer_->setFrame(bounds());
    box_->setWidth(bounds().width() - 2 * besideBox);

    const QSizeF icon = iconImageView_->image().size();
    iconImageView_->setFrame((box_->width() - icon.width()) / 2, 20, icon.width(), icon.height());
    // Makes a square picture round.
    iconImageView_->setCornerRadius(icon.height() / 2);

    const bool hasMessage = !platform::isBlank(messageLabel_->text());
    double y = iconImageView_->bottom() + 16;
    // The title leaves 12 before a message, or 20 when the buttons follow directly.
    y = placeText(titleLabel_, y, hasMessage ? 12 : 20);
    y = placeText(messageLabel_, y, 20);
    // The height is known once the buttons are placed, and centring depends on it, so this order
    // matters.
    box_->setHeight(placeButtons(y));
    box_->setCenter(bounds().center());
}

/// Returns where the next thing begins. A blank text takes no place.
double LXAlertView::placeText(ui::Label* label, double y, double gapBelow) {
    if (platform::isBlank(label->text())) return y;
    const double width = box_->width() - 2 * margin;
    label->setFrame(margin, y, width, ui::measure(label->text(), label->font(), width).height());
    return label->bottom() + gapBelow;
}

double LXAlertView::placeButtons(double y) {
    const double room = box_->width() - 2 * margin;
    if (alertViewStyle_ == Stacked) {
        for (auto* button : buttons_) {
            button->setFrame(margin, y, room, buttonHeight);
            y = button->bottom() + 10;
        }
        // The loop has already added 10 below the last button; 6 more make up the margin of 16.
        return y + 6;
    }
    // A row of n buttons has n - 1 gaps, so one more margin is added before dividing and taken off
    // each share. With a room of 235 and two buttons, each gets 251 / 2 - 16 = 109.5, and 109.5 +
    // 16 + 109.5 is 235 again.
    const double each = (room + margin) / double(buttons_.size()) - margin;
    double x = margin;
    for (auto* button : buttons_) {
        button->setFrame(x, y, each, buttonHeight);
        x = button->right() + margin;
    }
    return y + buttonHeight + margin;
}
