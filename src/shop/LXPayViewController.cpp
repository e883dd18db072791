/*
 * Takes a student from choosing a way to pay to a result that the service has confirmed. step_
 * holds where she is, and show() draws the page for it. A tap on the pay button loads the order
 * again, looks for payments of the same courses, and then goes to a partner or the store. Partner
 * answers, the ledger's signal and a timer all lead to askStatus(), since none of them proves a
 * payment. paid() doesn't draw the result: the page changes to it on the state notice for its
 * order.
 */
#include "shop/LXPayViewController.h"

#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "api/shop/LXOrderStatusCommand.h"
#include "app/AppDelegate.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"
#include "shop/LXStoreObserver.h"
#include "shop/Ledger.h"
#include "shop/Orders.h"
#include "ui/LXAlertView.h"

using namespace shop;
using namespace std::chrono_literals;

static QVariantMap weChatRequest(const LXWXPayData& prepared) {
    return {{"openID", prepared.appid},
            {"partnerId", prepared.mch_id},
            {"prepayId", prepared.prepay_id},
            {"nonceStr", prepared.nonce_str},
            {"timeStamp", platform::intValue(prepared.timestamp)},
            {"package", prepared.package_value},
            {"sign", prepared.sign}};
}

// entry_ is derived from the member ordersn_, not from the parameter, which has been moved from by
// then. This needs ordersn_ to be declared before entry_.
LXPayViewController::LXPayViewController(QString oid, QString ordersn, const QString& price)
    : oid_(std::move(oid)),
      ordersn_(std::move(ordersn)),
      entry_(ledger::nameOf(ordersn_)),
      way_(LXStartupCommand::defaultCommand().output->iospay ? Way::Store : Way::Alipay) {
    // Just the price is known so far. order_id stays null, so isLoaded() is still false.
    order_.info.price = price;
}

void LXPayViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("支付订单");
    form_ = addFilling<Form>(view());
    ledger::answered.connect(this, [this](const QString& entry) {
        // Before the order is loaded an answer can wait, because loadOrder() asks the ledger
        // itself. After Paid there is nothing left to ask.
        if (entry == entry_ && isLoaded() && step_ != Step::Paid) askStatus();
    });
    platform::observe(this, orders::stateNotify, [this](const orders::Order& order) {
        // Any state but Paid ends the offer to pay, a deleted order included.
        if (order.ordersn == ordersn_)
            show(order.state == orders::Paid ? Step::Paid : Step::Closed);
    });
}

/// The amount is the service's, whatever the form has counted.
void LXPayViewController::loadOrder(const std::function<void()>& ifUnpaid) {
    // Remembers the step at the time of the request, to notice when the page has moved on.
    const auto loaded = [this, ifUnpaid, asked = step_](auto* output, bool failed) {
        // Comes before the check for a stale answer, because being paid is final whatever the page
        // shows now.
        if (!failed && output->orderDetailData.info.state == orders::Paid) return paid();
        if (step_ != asked) return; // what has happened meanwhile is newer
        if (failed) return content().failed(output);
        // An amount that can't be read must not be offered for payment, so the answer is treated
        // as a failure with its own message.
        if (!Money::isAmount(output->orderDetailData.info.price)) {
            output->errmsg = "订单金额有误，请稍后再试";
            return content().failed(output);
        }
        // Puts the new order in place and keeps the price that was on the page until now. It is
        // null if the page was opened without one, and then there is nothing to compare.
        const auto shown = std::exchange(order_, output->orderDetailData).info.price;
        if (order_.info.state != orders::Unpaid)
            return orders::settled(ordersn_, order_.info.state);
        if (tellsOfPayment()) return;
        show(Step::Choosing);
        // If 199 was shown and the order now costs 179, the page already shows 179 but this tap is
        // dropped, and she has to tap again.
        if (!shown.isNull() && Money(shown) != Money(order_.info.price)) return askToRead();
        call(ifUnpaid);
    };
    LXOrderDetailCommand().getOrderDetailWith(oid_, waiting(this, loaded));
}

/// Who taps steadily means the amount that she saw before, so the new one waits until she pauses.
void LXPayViewController::askToRead() {
    ui::toast("订单金额有变动，请确认后再支付");
    // The timer has nothing to do at its end; others just ask whether it runs. With taps at 0, 400
    // and 800 ms each one starts the wait again, so a tap at 1500 ms is the first to count.
    reading_.once(600ms, [] {});
}

/// Whether the order may be paid by now and the student doesn't know it yet: then she reads it.
bool LXPayViewController::tellsOfPayment() {
    // knownPayments_ starts empty and then equals no list, so she is told at least once. After she
    // has chosen to go on, the same payments don't stop her again, but one more makes the lists
    // differ.
    if (!ledger::mayBePaid(entry_) || ledger::payments(entry_) == knownPayments_) return false;
    show(Step::Unconfirmed);
    return true;
}

void LXPayViewController::show(Step step) {
    // Paid is final: a late failure or closing must not replace it.
    if (step_ == Step::Paid) return;
    step_ = step;
    // The timer belongs to the step that is being left, so whoever needs it starts it after
    // show().
    patience_.stop();
    content().filled();
    form_->clear();
    const auto openOrder = [this] { pushView(screens::make(routes::OrderDetail{oid_})); };
    if (step == Step::Paid) {
        showResult("pay_paid", "支付成功", "课程已开通，祝你一战上岸");
        form_->addButton("开始学习", true, [this] { startLearning(); });
        form_->addButton("查看订单", false, openOrder);
    } else if (step == Step::Closed) {
        showResult("pay_unconfirmed", "订单已关闭", "订单已取消或超过支付时间，请重新下单");
        form_->addButton("查看订单", false, openOrder);
    } else if (step == Step::Unconfirmed) {
        showResult("pay_unconfirmed", "暂未查到支付结果", "如已付款，请勿重复支付，稍后再查询即可");
        form_->addButton("重新查询", true, [this] {
            LXStoreObserver::startPostIAPData();
            askStatus();
        });
        // The handler needs the button itself, which exists only after it has been added.
        auto* back = form_->addButton("返回支付", false, {});
        back->onTap = [=, this] { warn(back); };
    } else {
        showWays();
    }
}

void LXPayViewController::showWays() {
    auto* head = form_->addRow(112);
    const QRectF line(margin, 24, head->width() - 2 * margin, 40);
    addText(head, line, "¥" + Money(order_.info.price).text(), 30, artwork::ink,
            ui::Alignment::Center);
    addText(head, line.translated(0, 36), "订单号：" + ordersn_, 12, artwork::gray,
            ui::Alignment::Center);

    form_->addGap();
    // The store and the partners exclude each other, and the rows shown lead only to ways of the
    // same group.
    if (way_ == Way::Store) {
        addWay(Way::Store, "pay_store", "苹果");
    } else {
        addWay(Way::Alipay, "pay_alipay", "支付宝");
        addWay(Way::WeChat, "pay_wechat", "微信");
    }

    // Added in every step, so the button below doesn't move when the failure text appears.
    auto* note = form_->addBlank(40);
    if (step_ == Step::Failed) {
        addText(note, note->bounds(), "支付未完成，请重新支付", 13, artwork::priceRed,
                ui::Alignment::Center);
    }
    // Disabled while a payment is under way, so that a second tap can't begin another.
    const bool isPaying = step_ == Step::Paying;
    form_->addButton(isPaying ? "正在支付…" : "确认支付", true, [this] { pay(); })
        ->setEnabled(!isPaying);
}

void LXPayViewController::addWay(Way way, const QString& picture, const QString& name) {
    auto* row = form_->addRow(60);
    auto* icon = row->add<ui::ImageView>(ui::Image::named(picture));
    icon->setOrigin({margin, 14});
    addText(row, {icon->right() + 12, 0, 160, row->height()}, name, 15);
    row->add<ui::ImageView>(ui::Image::named(way == way_ ? "shop_picked" : "shop_unpicked"))
        ->setCenter({row->width() - margin - 10, row->height() / 2});
    row->setEnabled(step_ != Step::Paying);
    row->onTap = [this, way] {
        // A tap on a way also shows that she hasn't paused yet, so the wait starts again.
        if (reading_.isRunning()) askToRead();
        way_ = way;
        show(step_);
    };
}

void LXPayViewController::showResult(const QString& picture, const QString& title,
                                     const QString& hint) {
    auto* row = form_->addRow(230);
    row->add<ui::ImageView>(ui::Image::named(picture))->setCenter({row->width() / 2, 80});
    addText(row, {0, 134, row->width(), 30}, title, 19, artwork::ink, ui::Alignment::Center);
    addText(row, {0, 168, row->width(), 22}, hint, 13, artwork::gray, ui::Alignment::Center);
    form_->addBlank(30);
}

/// Nobody pays for a closed or a paid order, nor an amount that wasn't shown, nor a course that may
/// be paid with another order.
void LXPayViewController::pay() {
    if (reading_.isRunning()) return askToRead();
    // Noted before the first request. isStillWanted() compares it later to find out whether the
    // same sign-in still holds.
    signIn_ = UserDataCenter::signIn();
    loadOrder([this] {
        // Read after loading, so these are the goods of the order as it is now.
        QStringList goods;
        for (const auto& item : order_.list) goods << item.good_id;
        orders::lookForPayment(this, entry_, goods, [this](bool isFound) {
            if (isFound) return ui::toast("课程可能已付款，请先确认其他订单");
            if (way_ == Way::Store) buyInStore();
            else preparePayment();
        });
    });
}

/// Whether nothing has come between her tap and the payment: she may have left the page, her
/// sign-in may have ended, or the order may have been paid on another page.
bool LXPayViewController::isStillWanted() {
    const bool offersToPay = step_ == Step::Choosing || step_ == Step::Failed;
    // tellsOfPayment() comes last because it may change the page: it runs only when the other
    // conditions hold.
    return offersToPay && navigation() && signIn_ == UserDataCenter::signIn() && !tellsOfPayment();
}

void LXPayViewController::preparePayment() {
    const auto prepared = [this](auto* output, bool failed) {
        if (!failed) return handOver(*output);
        toastFailure(output);
        // Without an output there was no answer to act on. With one, the service has refused, and
        // the order is loaded again to see why.
        if (output) loadOrder(); // the order may have been paid or closed
    };
    // The same codes that the order's detail page turns into names: 1 for 支付宝 and 4 for 微信.
    LXOrderPayCommand().startPayOrderWith(oid_, way_ == Way::Alipay ? "1" : "4",
                                          waiting(this, prepared));
}

void LXPayViewController::handOver(const LXOrderPayCommand_output& prepared) {
    // The request took time, so the tap is checked again right before the payment begins.
    if (!isStillWanted()) return;
    show(Step::Paying);
    const auto payment = ledger::beginPayment(entry_);
    if (payment.isNull()) return;
    // A student who closes the partner's application comes back without any answer.
    patience_.once(10s, [this] { askStatus(); });
    // This page gets an answer that doesn't say for which payment it is.
    AppDelegate::shared().payViewController =
        std::static_pointer_cast<LXPayViewController>(shared_from_this());

    auto& partners = platform::Partners::shared();
    // Holds the payment's id and not the page, so the answer is recorded even when the page is
    // gone. The flag is true only for an error that the partner did report; silence leaves the
    // payment open.
    const auto answer = [payment](int errorCode) {
        ledger::paymentAnswered(payment, errorCode != 0 && errorCode != platform::Payment::unheard);
    };
    bool isUnderWay = false;
    if (way_ == Way::Alipay && prepared.alipayData) {
        isUnderWay = partners.alipay->pay({{"order", prepared.alipayData->orderText()}}, answer);
    } else if (way_ == Way::WeChat && prepared.wxpayData) {
        isUnderWay = partners.wechat->pay(weChatRequest(*prepared.wxpayData), answer);
    }
    // Reached when the data for the chosen way is missing or the partner couldn't be started. The
    // payment is recorded as failed at once, since no answer will follow.
    if (!isUnderWay) ledger::paymentAnswered(payment, true);
}

void LXPayViewController::buyInStore() {
    // Looking for other payments may have taken a while, so the tap is checked again.
    if (!isStillWanted()) return;
    show(Step::Paying);
    LXStoreObserver::buy(ordersn_, Money(order_.info.price).text());
}

void LXPayViewController::onResp(int) {
    // The code is ignored, as it may belong to another payment. If the ledger has none here that
    // may have been made, there is nothing to ask.
    if (ledger::mayBePaid(entry_)) askStatus();
}

void LXPayViewController::askStatus() {
    // The question is being asked now, so the timer needn't ask it a second time.
    patience_.stop();
    if (!UserDataCenter::defaultCenter().isLogined()) return; // the page loads when she is back
    // Picks the step when the answer didn't confirm a payment. Closed stays as it is, and if Paid
    // is already shown, show() ignores the call.
    const auto ended = [this] {
        if (step_ != Step::Closed)
            show(ledger::mayBePaid(entry_) ? Step::Unconfirmed : Step::Failed);
    };
    // Holds the page until the answer is there, so a payment is settled even if she has left. The
    // failure message, however, appears only while the page is on screen.
    const auto answered = [this, page = shared_from_this()](auto* output, bool) {
        if (output && output->state == 1) return paid();
        if (!output && isShown()) toastFailure(output);
    };
    LXOrderStatusCommand().getOrderStateWith(oid_, {forStudent(answered), busy(this, ended)});
}

/// Warns before another payment: nobody knows yet whether those that have begun were made.
void LXPayViewController::warn(const ui::Button* back) {
    auto* alert =
        new LXAlertView("订单可能已付款", "支付结果可能会延迟。\n如已扣款，再次支付会重复扣款。");
    // The list is taken when the warning opens. If another payment begins while it is open, the
    // lists differ and tellsOfPayment() tells her again.
    alert->addAction(
        {"返回支付", LXAlertAction::Outlined, [this, known = ledger::payments(entry_)](auto&) {
             knownPayments_ = known;
             show(Step::Choosing);
         }});
    alert->addAction({"稍后再查", LXAlertAction::Filled});
    alert->show(back); // and is gone when the page shows something else
}

void LXPayViewController::paid() {
    // Several requests may find the order paid; after the page shows it, the later ones do
    // nothing.
    if (step_ != Step::Paid) orders::settled(ordersn_, orders::Paid);
}

void LXPayViewController::startLearning() {
    auto& delegate = AppDelegate::shared();
    // Leaving the stack may release this page, so the delegate is fetched before and no member is
    // used afterwards.
    if (navigation()) navigation()->popToRoot(false);
    delegate.studyMainVC->popToSelf(false);
    delegate.tabBarController->select(0);
}
