/*
 * Builds a bar with two small items at the left and two coloured buttons at the right. Their taps
 * all go to one callback, which gets the Tag of the item or button. The constructor makes the
 * whole bar, and the later calls hide, rename or disable parts of it to suit the goods or offer.
 */
#include "course/LXStudyToolBarView.h"

#include "course/CourseLook.h"
#include "platform/core/Callback.h"
#include "platform/view/pictures/ImageView.h"

using plain::barHeight;
using plain::margin;

namespace {

/// A small icon above its title.
class LXToolBarItmeButton : public ui::Control {
public:
    LXToolBarItmeButton(const QRectF& frame, const QString& image, const QString& titleName)
        : Control(frame) {
        add<ui::ImageView>(QRectF(0, 0, width(), 30), ui::Image::named(image))
            ->setContentMode(ui::ContentMode::Center);
        plain::addText(this, {0, height() - 10, width(), 10}, titleName, 9, ui::rgb(119, 119, 119),
                       ui::Alignment::Center);
    }
};

// Gives a null text for states that don't close the enrolment, which showState takes as a sign to
// change nothing.
QString closedText(int state) {
    switch (state) {
        case 2:
            return "已下架";
        case 4:
            return "报名截止";
        case 10:
            return "不可购买";
        default:
            return {};
    }
}

} // namespace

LXStudyToolBarView::LXStudyToolBarView(const QRectF& page)
    : View({0, page.height() - barHeight, page.width(), barHeight}) {
    setStretch(ui::FlexibleTop);
    setBackgroundColor(Qt::white);
    plain::addFill(this, {0, 0, width(), 0.5}, artwork::lineGray);
    const auto* consultingBtn = addItem(Consult, margin, "study_zixun", "客服咨询");
    shoppingCartBtn_ = addItem(Cart, consultingBtn->right() + margin, "study_cart", "购物车");
    enrollBtn_ = addAction(Enrol, width(), artwork::priceOrange, "立即报名");
    // Placed from the right end inwards, so enrollBtn_ has to exist first. In a bar 360 wide each
    // takes 108: enrolling 252 to 360, the cart button 144 to 252.
    addToCartBtn_ = addAction(AddToCart, enrollBtn_->left(), ui::rgb(255, 186, 0), "加入购物车");

    // The badge sits inside the cart item and so disappears with it in hiddenShoppingList.
    redView_ = shoppingCartBtn_->add<ui::ImageView>(ui::Image::named("study_circle"));
    redView_->setOrigin({shoppingCartBtn_->width() / 2 + 6, 0});
    count_ = plain::addText(redView_, redView_->bounds(), {}, 10, Qt::white, ui::Alignment::Center);
    count_->setShrinksToWidth(0.5);
    setBadgeNumber(0);
}

ui::Control* LXStudyToolBarView::addItem(Tag tag, double left, const QString& image,
                                         const QString& title) {
    auto* item = add<LXToolBarItmeButton>(QRectF(left, (barHeight - 40) / 2, 40, 40), image, title);
    // callback is read at the tap, so it can be set after the bar is made.
    item->onTap = [this, tag] { call(callback, tag); };
    return item;
}

ui::Button* LXStudyToolBarView::addAction(Tag tag, double right, const QColor& color,
                                          const QString& title) {
    const double share = std::round(0.3 * width());
    auto* button = add<ui::Button>(QRectF(right - share, 0, share, barHeight), title);
    button->setBackgroundColor(color);
    button->onTap = [this, tag] { call(callback, tag); };
    return button;
}

void LXStudyToolBarView::setBadgeNumber(int number) {
    badgeNumber_ = number;
    count_->setText(QString::number(number));
    // The number is kept even while the badge is hidden, and badgeNumber() returns it as it was
    // given.
    redView_->setHidden(number <= 0);
}

void LXStudyToolBarView::hiddenShoppingList() {
    shoppingCartBtn_->setHidden(true);
    addToCartBtn_->setHidden(true);
}

void LXStudyToolBarView::showJointOnly() {
    // The button stays as enabled as it was, and its taps still arrive as Enrol.
    enrollBtn_->setTitle("仅限联报");
    addToCartBtn_->setHidden(true);
}

void LXStudyToolBarView::showState(int state) {
    const auto text = closedText(state);
    // Such a state leaves the bar as it is; it doesn't open one that an earlier call has closed.
    if (text.isNull()) return;
    enrollBtn_->setEnabled(false);
    // Set for the disabled state, so it also takes the place of a title that showJointOnly has
    // set.
    enrollBtn_->setTitle(text, ui::Button::Disabled);
    enrollBtn_->setTitleColor(Qt::white, ui::Button::Disabled);
    enrollBtn_->setBackgroundColor(artwork::gray);
    addToCartBtn_->setHidden(true);
}
