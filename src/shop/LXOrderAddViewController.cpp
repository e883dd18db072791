#include "shop/LXOrderAddViewController.h"

#include <algorithm>

#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "api/shop/LXOrderAddCommand.h"
#include "api/shop/LXOrderListCommand.h"
#include "app/Failure.h"
#include "app/PhoneNumber.h"
#include "app/Waiting.h"
#include "app/routes/CourseRoutes.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "platform/view/text/InputPanel.h"
#include "shop/LXCouponListViewController.h"
#include "shop/LXPayViewController.h"
#include "shop/Orders.h"
#include "ui/LXAlertView.h"

using namespace shop;
using platform::UserDefaults;

constexpr int nothingToPay = -1; // a state of the answer

// Orders that were sent and not answered, by student and goods: they may exist, also when the form
// or the process has gone.
static const QString unansweredKey = "orders_unanswered";

static bool isOrderOf(const QList<LXShopCartData>& goods, const LXOrderFatherData& order) {
    const auto isOrdered = [&order](const QString& id) {
        return std::ranges::find(order.goods, id, &LXOrderGoodData::gid) != order.goods.end();
    };
    return (order.state == orders::Unpaid || order.state == orders::Paid) &&
           order.goods.size() == goods.size() &&
           std::ranges::all_of(goods, isOrdered, &LXShopCartData::good_id);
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
    toPay_ = addText(bar, {margin, 0, send->x() - 2 * margin, barHeight}, {}, 14);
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

    const std::array fields{name_, phone_, qq_, address_};
    for (size_t i = 0; i + 1 < fields.size(); ++i) {
        fields[i]->onReturn = [next = fields[i + 1]] {
            next->focus();
            return true;
        };
    }
}

void LXOrderAddViewController::addAmounts() {
    if (!LXStartupCommand::defaultCommand().output->iospay) {
        form_->addGap();
        couponName_ = form_->addValue("优惠券", {}, [this] { pickCoupon(); });
    }
    form_->addGap();
    form_->addValue("商品总额", amountText(totalOf(order_.goodsArray), order_.goodsArray));
    amountOff_ = form_->addValue("优惠金额", {});
}

void LXOrderAddViewController::showAmounts() {
    const auto total = totalOf(order_.goodsArray);
    const auto off = coupon_ ? std::min(coupon_->amountOff(order_.goodsArray), total) : Money();
    if (couponName_) couponName_->setText(coupon_ ? coupon_->tname : "选择优惠券");
    amountOff_->setText("-¥" + off.text());
    toPay_->setStyledText(sum("应付：", amountText(total - off, order_.goodsArray)));
}

void LXOrderAddViewController::pickCoupon() {
    const auto picked = [this](const std::optional<LXCouponData>& coupon) {
        coupon_ = coupon;
        showAmounts();
        popToSelf();
    };
    pushView(std::make_shared<LXCouponListViewController>(LXCouponListViewController::Picking{
        order_.goodsArray, coupon_ ? coupon_->coupon_id : QString(), weakly(this, picked)}));
}

void LXOrderAddViewController::submit() {
    if (platform::isBlank(name_->text())) return ui::toast("请填写姓名");
    if (!acceptsPhone(phone_->text())) return;
    ui::InputPanel::shared().dismiss();
    mayExist() ? lookForOrder([this] { send(); }) : send();
}

QString LXOrderAddViewController::nameOfOrder() const {
    auto ids = idsOf(order_.goodsArray).split(',');
    ids.sort();
    return UserDataCenter::defaultCenter().uid + ':' + ids.join(',');
}

bool LXOrderAddViewController::mayExist() const {
    return mayExist_ || UserDefaults::value(unansweredKey).toStringList().contains(nameOfOrder());
}

void LXOrderAddViewController::setMayExist(bool mayExist) {
    mayExist_ = mayExist;
    auto unanswered = UserDefaults::value(unansweredKey).toStringList();
    unanswered.removeAll(nameOfOrder());
    if (mayExist) unanswered << nameOfOrder();
    UserDefaults::set(unansweredKey, unanswered);
}

void LXOrderAddViewController::send() {
    setMayExist(true); // until the answer comes
    QVariantMap fields{{"realname", name_->text().trimmed()},
                       {"phone", phone_->text()},
                       {"qq", qq_->text()},
                       {"address", address_->text()},
                       {"coupon", coupon_ ? coupon_->coupon_id : ""}};
    if (order_.isjoint) {
        fields["aids"] = order_.aids;
    } else {
        fields["gids"] = idsOf(order_.goodsArray);
    }
    LXOrderAddCommand().startAddOrderWith(
        fields, waiting(this, [this](auto* output, bool failed) { submitted(output, failed); }));
}

void LXOrderAddViewController::submitted(const LXBaseCommand_output* output, bool failed) {
    const auto id = output ? output->res["id"].toString() : QString();
    if (!output || (!failed && id.isEmpty())) return lookForOrder([] { toastFailure(nullptr); });
    if (failed || isOnStack()) setMayExist(false); // who has left hasn't heard of the order
    if (output->state == nothingToPay) {
        ui::toast("提交报名成功");
        giveWayTo(screens::make(routes::Orders{}), order_.parentVC.get());
        return orders::announcePurchase();
    }
    if (failed) return toastFailure(output);
    giveWayTo(LXPayViewController::make(id, output->res["ordersn"].toString()));
}

/// After a lost answer: the order may be there, and may have used the coupon.
void LXOrderAddViewController::lookForOrder(const std::function<void()>& ifNone) {
    const auto loaded = [=, this](auto* output, bool failed) {
        if (failed) {
            auto* alert = new LXAlertView("没有收到提交结果",
                                          "订单可能已生成，优惠券也可能已使用。"
                                          "请先到“我的订单”查看，以免重复下单。");
            alert->addAction({"取消", LXAlertAction::Outlined});
            alert->addAction({"我的订单", LXAlertAction::Filled,
                              [this](auto&) { pushView(screens::make(routes::Orders{})); }});
            return alert->show(this);
        }
        const bool exists = std::ranges::any_of(output->list.list, [this](const auto& order) {
            return isOrderOf(order_.goodsArray, order);
        });
        if (!exists) return ifNone();
        setMayExist(false); // the student learns of it
        ui::toast("订单已提交，请勿重复下单");
        giveWayTo(screens::make(routes::Orders{}), order_.parentVC.get());
        orders::announcePurchase(); // one without payment is one
    };
    LXOrderListCommand().getOrderListWith(0, true, waiting(this, loaded));
}
