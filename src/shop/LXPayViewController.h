#pragma once

#include "api/shop/LXOrderDetailCommand.h"
#include "api/shop/LXOrderPayCommand.h"
#include "app/LXViewController.h"
#include "platform/core/Clock.h"
#include "platform/partners/Partners.h"
#include "shop/ShopLook.h"

/// Pays an order. Whatever a partner reports, only the service can say that it is paid.
class LXPayViewController : public LXViewController, public platform::PaymentReceiver {
public:
    /// `price`: what she has seen, if anything.
    LXPayViewController(QString oid, QString ordersn, const QString& price = {});

    void viewDidLoad() override;
    void load() override { loadOrder(); }
    void onResp(int errorCode) override;

private:
    enum class Way { Alipay, WeChat, Store };
    enum class Step {
        Choosing,
        Paying,      // the student is with the partner
        Failed,      // or cancelled: nothing has been paid
        Unconfirmed, // the order may be paid, and the service hasn't said so
        Paid,
        Closed, // cancelled, or its time has run out
    };

    void loadOrder(const std::function<void()>& ifUnpaid = {});
    bool isLoaded() const { return !order_.info.order_id.isNull(); }
    void askToRead();
    bool tellsOfPayment();
    void show(Step step);
    void showWays();
    void addWay(Way way, const QString& picture, const QString& name);
    void showResult(const QString& picture, const QString& title, const QString& hint);

    void pay();
    bool isStillWanted();
    void preparePayment();
    void handOver(const LXOrderPayCommand_output& prepared);
    void buyInStore();
    void askStatus();
    void warn(const ui::Button* back);
    void paid();
    void startLearning();

    QString oid_;
    QString ordersn_;
    QString entry_;                            // in the ledger
    std::optional<QStringList> knownPayments_; // may have been made, as the student was told
    LXOrderDetailObject order_;
    Way way_;
    Step step_ = Step::Choosing;
    int signIn_ = 0; // under which the student has tapped to pay
    shop::Form* form_ = nullptr;
    platform::Timer patience_;
    platform::Timer reading_; // runs while she may not have seen the amount
};
