#pragma once

#include <optional>

#include "api/client/LXBaseCommand.h"
#include "api/shop/LXCouponData.h"
#include "app/routes/ShopRoutes.h"
#include "platform/view/text/TextInput.h"
#include "shop/ShopLook.h"

/// The order form: the goods, who buys them, and a coupon.
class LXOrderAddViewController : public LXViewController {
public:
    explicit LXOrderAddViewController(routes::OrderForm order) : order_(std::move(order)) {}

    void viewDidLoad() override;

private:
    void addContact();
    void addAmounts();
    void showAmounts();
    void pickCoupon();
    void submit();
    QString nameOfOrder() const; // the same for a second one of this student
    bool mayExist() const;
    void setMayExist(bool mayExist);
    void send();
    void lookForOrder(const std::function<void()>& ifNone);
    void submitted(const LXBaseCommand_output* output, bool failed);

    routes::OrderForm order_;
    std::optional<LXCouponData> coupon_;
    bool mayExist_ = false; // the order, also when no note of it could be saved
    shop::Form* form_ = nullptr;
    ui::TextField* name_ = nullptr;
    ui::TextField* phone_ = nullptr;
    ui::TextField* qq_ = nullptr;
    ui::TextField* address_ = nullptr;
    ui::Label* couponName_ = nullptr; // null where coupons can't be used
    ui::Label* amountOff_ = nullptr;
    ui::Label* toPay_ = nullptr;
};
