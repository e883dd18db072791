/*
 * Takes the contact details and an optional coupon for a set of goods, shows the amounts and sends
 * the order. `submit` first asks the service whether such an order or a payment exists, and only
 * then calls `send`, whose answer ends in `submitted`. The ledger carries an order of unknown fate
 * from one try to the next, under the key that `sentOrder` makes. `lookForOrder` compares that
 * entry with the service's list, so that a lost answer doesn't lead to a second order.
 */
#include "shop/LXOrderAddViewController.h"

#include <algorithm>

#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "api/shop/LXOrderAddCommand.h"
#include "app/Failure.h"
#include "app/PhoneNumber.h"
#include "app/Waiting.h"
#include "app/routes/CourseRoutes.h"
#include "platform/core/Text.h"
#include "platform/view/text/InputPanel.h"
#include "shop/LXCouponListViewController.h"
#include "shop/LXPayViewController.h"
#include "shop/Orders.h"
#include "ui/LXAlertView.h"

using namespace shop;

constexpr int nothingToPay = -1; // a state of the answer

static QStringList idsOf(const QList<LXOrderFatherData>& orders) {
    QStringList ids;
    for (const auto& order : orders) ids << order.order_id;
    return ids;
}

void LXOrderAddViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("确认订单");
    showLinkInBar(this, "咨询", order_.h5url);

    form_ = addFilling<Form>(view(), 0, barHeight);
    addContact();
    form_->addGap();
    for (const auto& goods : order_.goodsArray) {
        addGoods(*form_, goods.name, goods.price,
                 [this, id = goods.good_id] { pushView(screens::make(routes::CourseDetail{id})); });
    }
    addAmounts();

    auto* bar = addBottomBar(view());
    auto* send =
        addFilled(bar, {bar->width() - 120, 0, 120, barHeight}, "提交订单", [this] { submit(); });
    amountToPay_ = addText(bar, {margin, 0, send->x() - 2 * margin, barHeight}, {}, 14);
    // Comes last, because it writes to `amountOff_` and `amountToPay_`, which the steps above
    // create.
    showAmounts();
}

void LXOrderAddViewController::addContact() {
    form_->addGap();
    name_ = form_->addField("姓名", "请输入真实姓名");
    phone_ = form_->addField("手机号", "请输入手机号");
    qq_ = form_->addField("QQ", "选填，用于加入班级群");
    address_ = form_->addField("收货地址", "选填，用于寄送讲义");
    phone_->setKeyboard(ui::Keyboard::Phone);
    const auto& user = UserDataCenter::defaultCenter();
    if (user.isLogined()) phone_->setText(user.phone); // the record stays after signing out
    qq_->setKeyboard(ui::Keyboard::Number);

    // The return key leads from name to phone, QQ and address. The loop stops one short, so the
    // address field gets no successor.
    const std::array fields{name_, phone_, qq_, address_};
    for (size_t i = 0; i + 1 < fields.size(); ++i) {
        fields[i]->onReturn = [next = fields[i + 1]] {
            next->focus();
            return true;
        };
    }
}

void LXOrderAddViewController::addAmounts() {
    // With `iospay` set there is no coupon row, so `coupon_` can't be picked and `showAmounts` has
    // to test `couponName_`.
    if (!LXStartupCommand::defaultCommand().output->iospay) {
        form_->addGap();
        couponName_ = form_->addValue("优惠券", {}, [this] { pickCoupon(); });
    }
    form_->addGap();
    form_->addValue("商品总额", amountText(totalOf(order_.goodsArray), order_.goodsArray));
    amountOff_ = form_->addValue("优惠金额", {});
}

// Has to be called after each change of `coupon_`. With goods for 300 and a coupon worth 50 off,
// `toPay` is 250 and the amount off is 300 - 250 = 50; without a coupon it is zero.
void LXOrderAddViewController::showAmounts() {
    if (couponName_) couponName_->setText(coupon_ ? coupon_->tname : "选择优惠券");
    amountOff_->setText("-¥" + (totalOf(order_.goodsArray) - toPay()).text());
    amountToPay_->setStyledText(sum("应付：", amountText(toPay(), order_.goodsArray)));
}

Money LXOrderAddViewController::toPay() const {
    const auto total = totalOf(order_.goodsArray);
    return coupon_ ? total - coupon_->amountOff(order_.goodsArray) : total;
}

void LXOrderAddViewController::pickCoupon() {
    // May run more than once for one visit: with nothing when the list finds the picked coupon
    // unusable, then again with the student's choice. It therefore only stores the coupon and
    // redraws.
    const auto picked = [this](const std::optional<LXCouponData>& coupon) {
        coupon_ = coupon;
        showAmounts();
    };
    pushView(std::make_shared<LXCouponListViewController>(LXCouponListViewController::Picking{
        order_.goodsArray, coupon_ ? coupon_->coupon_id : QString(), weakly(this, picked)}));
}

// Checks the fields, then makes two requests before ordering: one for an earlier order like this,
// one for a payment of the same goods. The first passes on the ids of the orders that exist now,
// which `send` notes as the state before this try.
void LXOrderAddViewController::submit() {
    if (platform::isBlank(name_->text())) return ui::toast("请填写姓名");
    if (!acceptsPhone(phone_->text())) return;
    ui::InputPanel::shared().dismiss();
    lookForOrder([this, signIn = UserDataCenter::signIn()](const QStringList& orders) {
        orders::lookForPayment(this, {}, sentOrder().goods, [=, this](bool isFound) {
            // The sign-in was remembered before the first request. If it has changed during the
            // two, the order would go to another account, so nothing is sent.
            if (signIn != UserDataCenter::signIn()) return;
            if (isFound) return tellOfOrder("所选课程可能已付款，请勿重复下单");
            send(orders);
        });
    });
}

// The key for `note`, `end` and `ordersBefore`, which must agree on it. It holds neither coupon
// nor contact details, so a second try with another coupon still finds the entry of the first.
ledger::SentOrder LXOrderAddViewController::sentOrder() const {
    return {idsOf(order_.goodsArray).split(','), order_.aids};
}

void LXOrderAddViewController::send(const QStringList& before) {
    // Noted before the request goes out, so that an entry exists even if no answer ever comes.
    ledger::note(sentOrder(), before);
    // Exactly one of `gids` and `aids` is filled, depending on `isjoint`.
    const LXOrderAddCommand_input fields{
        .gids = order_.isjoint ? QString() : idsOf(order_.goodsArray),
        .aids = order_.isjoint ? order_.aids : QString(),
        .phone = phone_->text(),
        .qq = qq_->text(),
        .realname = name_->text().trimmed(),
        .address = address_->text(),
        .coupon = coupon_ ? coupon_->coupon_id : ""};
    // `form` keeps this screen alive until the answer has come, even if the student has left it.
    const auto answered = [this, form = shared_from_this(), before](auto* output, bool failed) {
        submitted(output, failed, before);
    };
    // `ended` comes before any answer, and `submitted` notes the order again if nobody knows what
    // became of it. When the sign-in has ended no answer follows, and nothing is ordered.
    const auto ended = [this] { ledger::end(sentOrder()); };
    LXOrderAddCommand().startAddOrderWith(fields,
                                          {forStudent(answered), busy(this, forStudent(ended))});
}

// Sorts the answer into lost, free, refused or waiting for payment. The order of the checks
// matters: a free order may arrive marked as failed, so `isFree` is tested before `failed`.
void LXOrderAddViewController::submitted(const LXBaseCommand_output* output, bool failed,
                                         const QStringList& orders) {
    platform::notify(routes::cartChangedNotify); // what is ordered leaves it
    const bool isFree = output && output->state == nothingToPay;
    const auto id = output ? output->res["id"].toString() : QString();
    // An answer without failure but also without an id counts as lost too, since there is nothing
    // to pay by. A free order needs its id as well, unless it is marked as failed.
    const bool isLost = !output || (!failed && id.isEmpty());
    // A student who has left the form may miss what it tells, as if the answer were lost.
    if (isLost || ((!failed || isFree) && !isOnStack())) ledger::note(sentOrder(), orders);
    if (isLost) {
        platform::notify(orders::changedNotify); // it may be among them
        const auto tellOfLoss = [](const QStringList&) { toastFailure(nullptr); };
        // While the form is open, the service is asked at once whether the order got through; the
        // loss is told only if no such order turns up. Once the form has been left, just the
        // message appears.
        return isOnStack() ? lookForOrder(tellOfLoss) : tellOfLoss({});
    }
    if (isFree) return tellOfOrder("提交报名成功");
    // A refusal leaves the form as it is, and the ledger entry has already been ended, so the
    // student can correct the fields and submit again.
    if (failed) return toastFailure(output);
    if (!isOnStack()) return tellOfOrder("订单已提交，请到“我的订单”付款");
    giveWayTo(std::make_shared<LXPayViewController>(
        id, output->res["ordersn"].toString(),
        isPriced(order_.goodsArray) ? toPay().text() : QString()));
}

/// Asks the service for an earlier order like this one whose answer was lost. Goes on with `ifNone`
/// only if there is none.
void LXOrderAddViewController::lookForOrder(
    const std::function<void(const QStringList& orders)>& ifNone) {
    const auto loaded = [=, this](auto* output, bool failed) {
        const auto earlierTry = ledger::ordersBefore(sentOrder());
        // Without the list, an earlier try can be neither confirmed nor ruled out. If one is
        // noted, the student is warned of a possible order; otherwise this is a plain failure.
        // Neither goes on to `ifNone`.
        if (failed) return earlierTry ? tellOfDoubt() : toastFailure(output);
        for (const auto& order : output->list.list) {
            // Only an order that wasn't there before the noted try can stem from it: with 7 and 8
            // noted and 9, 8, 7 in the list, only 9 is compared. Without a noted try, no order
            // holds the student up.
            if (!earlierTry || earlierTry->contains(order.order_id) || !isSame(order)) continue;
            // `isSame` accepts a paid order only at a price of zero. Nothing is left to do for it,
            // so its entry ends and doesn't block a later order of the same goods. An unpaid one
            // stays noted.
            if (order.state == orders::Paid) ledger::end(sentOrder());
            return tellOfOrder("订单已提交，请勿重复下单");
        }
        ifNone(idsOf(output->list.list));
    };
    LXOrderListCommand().getOrderListWith(0, true, waiting(this, loaded));
}

/// Whether an order is this one, as far as the service tells. An order that was paid or closed
/// since keeps nobody from ordering again.
bool LXOrderAddViewController::isSame(const LXOrderFatherData& order) const {
    const auto& goods = order_.goodsArray;
    const auto isOrdered = [&order](const QString& id) {
        return std::ranges::find(order.goods, id, &LXOrderGoodData::gid) != order.goods.end();
    };
    const bool isFree = order.state == orders::Paid && Money(order.price) == Money();
    // Equal sizes rule out an order with extra goods: for A and B, an order of A, B and C fails by
    // its size, and one of A and C because B is missing.
    return (order.state == orders::Unpaid || isFree) && order.goods.size() == goods.size() &&
           std::ranges::all_of(goods, isOrdered, &LXShopCartData::good_id);
}

void LXOrderAddViewController::tellOfOrder(const QString& text) {
    ui::toast(text);
    orders::announcePurchase(); // an order that costs nothing is one
    giveWayTo(screens::make(routes::Orders{}), order_.parentVC.get());
}

void LXOrderAddViewController::tellOfDoubt() {
    // Nothing is sent from here and the ledger entry stays, so the next `submit` asks the service
    // again.
    auto* alert = new LXAlertView("没有收到提交结果",
                                  "订单可能已生成，优惠券也可能已使用。"
                                  "请先到“我的订单”查看，以免重复下单。");
    alert->addAction({"取消", LXAlertAction::Outlined});
    alert->addAction({"我的订单", LXAlertAction::Filled,
                      [this](auto&) { pushView(screens::make(routes::Orders{})); }});
    alert->show(this);
}
