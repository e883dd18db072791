#include "shop/LXPayViewController.h"

#include "api/misc/LXStartupCommand.h"
#include "api/shop/LXOrderStatusCommand.h"
#include "app/AppDelegate.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"
#include "shop/Orders.h"

using namespace shop;
using namespace std::chrono_literals;

constexpr int cancelled = -2; // by the student, as a partner reports it

static QVariantMap weChatRequest(const LXWXPayData& prepared) {
    return {{"openID", prepared.appid},
            {"partnerId", prepared.mch_id},
            {"prepayId", prepared.prepay_id},
            {"nonceStr", prepared.nonce_str},
            {"timeStamp", platform::intValue(prepared.timestamp)},
            {"package", prepared.package_value},
            {"sign", prepared.sign}};
}

/// Tells the screen that is held by then: the student may have left and opened the order again.
static void partnerAnswered(int errorCode) {
    const auto held = AppDelegate::shared().payViewController;
    if (const auto screen = std::dynamic_pointer_cast<LXPayViewController>(held))
        screen->onResp(errorCode);
}

std::shared_ptr<LXPayViewController> LXPayViewController::make(const QString& oid,
                                                               const QString& ordersn) {
    auto screen = std::make_shared<LXPayViewController>(oid, ordersn);
    AppDelegate::shared().payViewController = screen;
    return screen;
}

LXPayViewController::LXPayViewController(QString oid, QString ordersn)
    : oid_(std::move(oid)),
      ordersn_(std::move(ordersn)),
      way_(LXStartupCommand::defaultCommand().output->iospay ? Way::Store : Way::Alipay) {}

void LXPayViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("支付订单");
    form_ = addFilling<Form>(view());
    LXStoreObserver::shared().ended.connect(this, [this](const QString& ordersn, auto outcome) {
        if (ordersn == ordersn_) storeEnded(outcome);
    });
    load();
}

/// The amount is the service's, whatever the form has counted.
void LXPayViewController::load(const std::function<void()>& ifUnpaid) {
    removeTipsView();
    const auto loaded = [this, ifUnpaid, asked = step_](auto* output, bool failed) {
        if (!failed && output->orderDetailData.info.state == orders::Paid) return paid();
        if (step_ != asked) return; // what has happened meanwhile is newer
        if (failed || !Money::isAmount(output->orderDetailData.info.price)) {
            if (!isLoaded()) showTipsViewWithType(Tips::NetworkFailure, view(), [this] { load(); });
            return failed ? toastFailure(output) : ui::toast("订单金额有误，请稍后再试");
        }
        order_ = output->orderDetailData;
        if (order_.info.state != orders::Unpaid) {
            show(Step::Closed);
            return platform::notify(orders::changedNotify);
        }
        show(Step::Choosing);
        call(ifUnpaid);
    };
    LXOrderDetailCommand().getOrderDetailWith(oid_, waiting(this, loaded));
}

void LXPayViewController::show(Step step) {
    if (step_ == Step::Paid) return;
    step_ = step;
    patience_.stop();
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
        form_->addButton("重新查询", true, [this] { askStatus(); });
        form_->addButton("返回支付", false, [this] { show(Step::Choosing); });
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
    if (way_ == Way::Store) {
        addWay(Way::Store, "pay_store", "苹果");
    } else {
        addWay(Way::Alipay, "pay_alipay", "支付宝");
        addWay(Way::WeChat, "pay_wechat", "微信");
    }

    auto* note = form_->addBlank(40);
    if (step_ == Step::Failed) {
        addText(note, note->bounds(), "支付未完成，请重新支付", 13, artwork::priceRed,
                ui::Alignment::Center);
    }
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

void LXPayViewController::pay() {
    // The store knows nothing of orders: it would take the money for a closed or a paid one too.
    if (way_ == Way::Store) return load([this] { buyInStore(); });
    const auto prepared = [this](auto* output, bool failed) {
        if (!failed) return handOver(*output);
        toastFailure(output);
        if (output) load(); // an earlier try may have paid it, or it has run out
    };
    LXOrderPayCommand().startPayOrderWith(oid_, way_ == Way::Alipay ? "1" : "4",
                                          waiting(this, prepared));
}

void LXPayViewController::buyInStore() {
    if (!navigation()) return; // the student has left
    show(Step::Paying);
    LXStoreObserver::shared().buy(ordersn_, Money(order_.info.price).text());
}

void LXPayViewController::handOver(const LXOrderPayCommand_output& prepared) {
    if (!navigation()) return; // the student has left
    hasBegun_ = true;
    show(Step::Paying);
    // A student who closes the partner's application comes back without any answer.
    patience_.once(10s, [this] { askStatus(); });

    auto& partners = platform::Partners::shared();
    bool isUnderWay = false;
    if (way_ == Way::Alipay && prepared.alipayData) {
        isUnderWay =
            partners.alipay->pay({{"order", prepared.alipayData->orderText()}}, partnerAnswered);
    } else if (way_ == Way::WeChat && prepared.wxpayData) {
        isUnderWay = partners.wechat->pay(weChatRequest(*prepared.wxpayData), partnerAnswered);
    }
    if (!isUnderWay) show(Step::Failed);
}

void LXPayViewController::onResp(int errorCode) {
    if (step_ == Step::Paid || !isLoaded()) return;
    if (errorCode != 0 && !hasBegun_) return; // that was an earlier screen's
    mayBePaid_ |= errorCode == 0;
    if (errorCode == cancelled && !mayBePaid_) show(Step::Failed);
    askStatus(); // also after a failure: the partner may have lost the answer to a payment
}

void LXPayViewController::storeEnded(LXStoreObserver::Outcome outcome) {
    using enum LXStoreObserver::Outcome;
    if (outcome == Accepted) return show(Step::Paid);
    if (!isLoaded()) return;
    mayBePaid_ = outcome == Unconfirmed;
    show(mayBePaid_ ? Step::Unconfirmed : Step::Failed);
}

/// Without the service's word nobody is asked to pay what may be paid already.
void LXPayViewController::askStatus() {
    patience_.stop();
    const auto ended = [this] {
        ui::hideBusy(view());
        if (step_ == Step::Paying || mayBePaid_) show(Step::Unconfirmed);
    };
    const auto answered = [this, asksAgain = step_ == Step::Unconfirmed](auto* output, bool) {
        if (output && output->state == 1) return paid();
        if (output && step_ == Step::Unconfirmed && !mayBePaid_) show(Step::Failed);
        if (!asksAgain) return;
        if (!output || way_ != Way::Store) return toastFailure(output);
        LXStoreObserver::shared().askAgain(ordersn_, Money(order_.info.price).text());
    };
    ui::showBusy(view());
    LXOrderStatusCommand().getOrderStateWith(oid_, {weakly(this, answered), weakly(this, ended)});
}

void LXPayViewController::paid() {
    if (step_ == Step::Paid) return;
    show(Step::Paid);
    orders::announcePurchase();
    if (way_ == Way::Store) LXStoreObserver::startPostIAPData(); // its receipt may still be kept
}

void LXPayViewController::startLearning() {
    auto& delegate = AppDelegate::shared();
    if (navigation()) navigation()->popToRoot(false);
    delegate.studyMainVC->popToSelf(false);
    delegate.tabBarController->select(0);
}
