/*
 * Declares the state and the steps of the order form page. The order arrives complete through the
 * constructor, while the coupon is kept apart from it and may be absent. The views are plain
 * pointers that start out null, so code that reads them has to run after they have been built.
 */
#pragma once

#include <optional>

#include "api/client/LXBaseCommand.h"
#include "api/shop/LXCouponData.h"
#include "api/shop/LXOrderListCommand.h"
#include "app/routes/ShopRoutes.h"
#include "platform/view/text/TextInput.h"
#include "shop/Ledger.h"
#include "shop/ShopLook.h"

/// The order form: the goods, who buys them, and a coupon.
class LXOrderAddViewController : public LXViewController {
public:
    // Takes the order by value and moves it in, so later changes to the caller's own goods don't
    // reach this page.
    explicit LXOrderAddViewController(routes::OrderForm order) : order_(std::move(order)) {}

    void viewDidLoad() override;

private:
    void addContact();
    void addAmounts();
    void showAmounts();
    void pickCoupon();
    void submit();
    Money toPay() const;
    ledger::SentOrder sentOrder() const;
    void lookForOrder(const std::function<void(const QStringList& orders)>& ifNone);
    void send(const QStringList& before); // the orders that are there
    void submitted(const LXBaseCommand_output* output, bool failed, const QStringList& orders);
    bool isSame(const LXOrderFatherData& order) const;
    void tellOfOrder(const QString& text);
    void tellOfDoubt();

    routes::OrderForm order_;
    // Empty while no coupon applies, so test it before reading.
    std::optional<LXCouponData> coupon_;
    shop::Form* form_ = nullptr;
    ui::TextField* name_ = nullptr;
    ui::TextField* phone_ = nullptr;
    ui::TextField* qq_ = nullptr;
    ui::TextField* address_ = nullptr;
    ui::Label* couponName_ = nullptr; // null where coupons can't be used
    ui::Label* amountOff_ = nullptr;
    ui::Label* amountToPay_ = nullptr;
};
