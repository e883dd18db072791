#pragma once

#include "platform/view/controls/Button.h"
#include "platform/view/text/Label.h"

/// The bar below a goods or a joint offer: to ask, the cart, into the cart, and to enrol.
class LXStudyToolBarView : public ui::View {
public:
    enum Tag { Consult = 1, Cart, Enrol, AddToCart };

    explicit LXStudyToolBarView(const QRectF& page); // the bar stays at the page's bottom

    std::function<void(Tag)> callback;

    void setBadgeNumber(int number); // 0 hides the badge
    int badgeNumber() const { return badgeNumber_; }
    void hiddenShoppingList(); // leaves asking and enrolling
    void showJointOnly();
    void showState(int state); // of the goods or offer; some close the enrolment

private:
    ui::Control* addItem(Tag tag, double left, const QString& image, const QString& title);
    ui::Button* addAction(Tag tag, double right, const QColor& color, const QString& title);

    ui::Control* shoppingCartBtn_;
    ui::Button* enrollBtn_;
    ui::Button* addToCartBtn_;
    ui::View* redView_;
    ui::Label* count_;
    int badgeNumber_ = 0;
};
