/*
 * Declares the page for one order. It is opened with the order's id alone; order_ stays empty
 * until the service has answered.
 */
#pragma once

#include "api/shop/LXOrderDetailCommand.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Clock.h"
#include "shop/ShopLook.h"

/// One order, with the time that is left to pay it.
class LXOrderDetailViewController : public LXViewController {
public:
    explicit LXOrderDetailViewController(const routes::OrderDetail& route) : oid_(route.oid) {}

    void viewDidLoad() override;
    void load() override;

private:
    void show();
    void addState();
    void addAmounts();
    void showTimeLeft();
    void showState(int state);

    QString oid_;
    LXOrderDetailObject order_;
    shop::Form* form_ = nullptr;
    ui::View* bar_ = nullptr;
    ui::View* actions_ = nullptr;
    ui::Label* timeLeft_ = nullptr;
    // A point on the local clock, set anew with each answer of the service and read by the
    // countdown in tick_.
    platform::Clock::time_point deadline_;
    platform::Timer tick_;
};
