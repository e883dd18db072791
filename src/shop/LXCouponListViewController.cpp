/*
 * Lists coupons in one of three modes, set by the constructor: the student's own, the expired
 * ones, or those usable for an order. `viewDidLoad` builds the table and the bars of the mode, and
 * each answer passes through `rowsOf`, which filters it when picking. A choice goes to `onPick`
 * and closes the screen. A code that was added, or may have been, is announced by a notification,
 * and the observer set up here loads the list again.
 */
#include "shop/LXCouponListViewController.h"

#include <algorithm>

#include "api/shop/LXAddCouponCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Callback.h"
#include "platform/core/Notifications.h"
#include "platform/core/Text.h"
#include "shop/ShopLook.h"

using namespace shop;

namespace {

constexpr auto couponsChangedNotify = "CouponsChangedNotify"; // she has, or may have, another one

constexpr double codeBarHeight = 56;
constexpr double ticketHeight = 76;
constexpr double cardHeight = 122;
constexpr double stubWidth = 92;

// A coupon as a white card: worth on the left stub, name and expiry beside it, and the info below
// the line. The card starts `gap` below the cell's top and the row height is `gap + cardHeight`,
// so the transparent cell leaves a space between cards.
class CouponCell : public ui::TableCell {
public:
    CouponCell() {
        setBackgroundColor(Qt::transparent);
        setHighlightColor(Qt::transparent);
        card_->setBackgroundColor(Qt::white);
        card_->setCornerRadius(6);
        card_->setClips(true);
        worth_->setShrinksToWidth(0.5);
        info_->setLines(2);
        tick_->setCenter({card_->width() - 24, ticketHeight / 2});
        addFill(card_, {stubWidth, ticketHeight - 0.5, card_->width(), 0.5}, artwork::lineGray);
    }

    // Cells are reused, so every text, colour and flag that depends on the coupon is set in both
    // cases; one set only when expired or picked would stay on for the next coupon.
    void fill(const LXCouponData& coupon, bool isExpired, bool isPicked) {
        worth_->setText(coupon.worth());
        worth_->setBackgroundColor(isExpired ? ui::rgb(200, 204, 208) : artwork::blue);
        name_->setText(coupon.tname);
        name_->setTextColor(isExpired ? artwork::gray : artwork::ink);
        expiry_->setText(captioned("过期时间 : ", coupon.eday) +
                         (coupon.state == "2" ? "(已使用)" : ""));
        info_->setText(coupon.info);
        tick_->setHidden(!isPicked);
    }

private:
    // The members below are built from `card_` and `left_`, and C++ initialises them in the order
    // of declaration, so these two must stay ahead of the labels that use them.
    ui::View* card_ =
        content()->add<ui::View>(QRectF(gap, gap, ui::screenWidth() - 2 * gap, cardHeight));
    double left_ = stubWidth + 12;
    ui::Label* worth_ =
        addText(card_, {0, 0, stubWidth, ticketHeight}, {}, 24, Qt::white, ui::Alignment::Center);
    ui::Label* name_ = addText(card_, {left_, 15, card_->width() - left_ - 40, 22}, {}, 15);
    ui::Label* expiry_ =
        addText(card_, {left_, 42, card_->width() - left_, 18}, {}, 12, artwork::gray);
    ui::Label* info_ =
        addText(card_, {12, ticketHeight, card_->width() - 24, cardHeight - ticketHeight}, {}, 12,
                artwork::gray);
    ui::View* tick_ = card_->add<ui::ImageView>(ui::Image::named("shop_picked"));
};

} // namespace

void LXCouponListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    // Only the student's own list has the field for a code, so only there does the table start
    // below `codeBarHeight`. The expired list has no bottom bar and reaches down to the end.
    const bool isOwn = !picking_ && !showsExpired_;
    setTitle(picking_ ? "选择优惠券" : showsExpired_ ? "过期优惠券" : "优惠券");
    auto* table = addFilling<LXRefreshTableView>(view(), isOwn ? codeBarHeight : 0,
                                                 showsExpired_ ? 0 : barHeight);
    table->setSeparators(false);
    table->setRowHeight(gap + cardHeight);
    table->setInsets({0, 0, 0, gap});
    if (picking_) addBottomButton("不使用优惠券", [this] { pick({}); });
    if (isOwn) {
        addCodeBar();
        addBottomButton("查看过期优惠券", [this] {
            pushView(std::make_shared<LXCouponListViewController>(Expired{}));
        });
    }

    const auto ask = [this](bool, auto done) {
        LXCouponListCommand command;
        if (showsExpired_) command.getMyOveredCouponListWith(done);
        else command.getMyCouponListWith(done);
    };
    // The list must exist before the table gets its data source, because `numberOfRows` and
    // `cellForRow` read `list_` without a check.
    list_.emplace(table, 0, ask, [this](auto& output) { return rowsOf(output.list); });
    list_->emptyTips = Tips{showsExpired_ ? "没有过期的优惠券" : "暂无可用的优惠券", "", {}};
    table->setDataSource(this);
    table->setDelegate(this);
    platform::observe(this, couponsChangedNotify, [this] { loadAgain(); });
}

void LXCouponListViewController::addCodeBar() {
    auto* bar = addFill(view(), {0, 0, view()->width(), codeBarHeight}, Qt::white);
    auto* add =
        addFilled(bar, {bar->width() - margin - 70, gap, 70, 36}, "添加", [this] { addCode(); });
    add->setCornerRadius(4);
    // The field fills what the button leaves: it starts at `margin` and ends `gap` before the
    // button, so the button has to be made first.
    code_ =
        bar->add<ui::TextField>(QRectF(margin, gap, add->x() - margin - gap, 36), "请输入兑换码");
    code_->setBackgroundColor(artwork::fieldGray);
    code_->setCornerRadius(4);
    code_->setLeftInset(gap);
    code_->onReturn = [this] {
        addCode();
        return true;
    };
}

void LXCouponListViewController::addBottomButton(const QString& title,
                                                 std::function<void()> onTap) {
    auto* bar = addBottomBar(view());
    bar->add<ui::Button>(bar->bounds(), title, ui::systemFont(14), artwork::darkGray)->onTap =
        std::move(onTap);
}

// Turns an answer into rows and also updates the link to the rules. When picking, coupons that the
// order's goods can't use are left out.
QList<LXCouponData> LXCouponListViewController::rowsOf(const LXCouponListData& coupons) {
    showLinkInBar(this, "使用规则", coupons.ruleData.url);
    auto rows = coupons.list;
    if (!picking_) return rows;
    rows.removeIf([this](const auto& row) { return !row.isUsable(picking_->goods); });
    const bool isThere = std::ranges::any_of(
        rows, [this](const auto& row) { return row.coupon_id == picking_->pickedId; });
    // If coupon 5 was picked and is no longer among the usable rows, the order is told to go on
    // without one. The screen stays open, so `onPick` may be called again by a tap.
    if (!isThere) call(picking_->onPick, std::nullopt); // used or taken back meanwhile
    return rows;
}

ui::TableCell* LXCouponListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    const auto& coupon = list_->rows[path.row];
    auto* cell = table.dequeue<CouponCell>("coupon");
    cell->fill(coupon, showsExpired_, picking_ && picking_->pickedId == coupon.coupon_id);
    return cell;
}

void LXCouponListViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    if (picking_) pick(list_->rows[path.row]);
}

// Needs `picking_`: the row tap checks it, and the button for no coupon is added only when
// picking. An empty `coupon` means that the order goes without one.
void LXCouponListViewController::pick(const std::optional<LXCouponData>& coupon) {
    call(picking_->onPick, coupon);
    popView();
}

void LXCouponListViewController::addCode() {
    if (platform::isBlank(code_->text())) return ui::toast("请输入兑换码");
    code_->unfocus();
    // `page` keeps this screen alive until the answer has come, which makes the use of `this`
    // inside valid.
    const auto added = [this, page = shared_from_this()](auto* output, bool failed) {
        // A refusal changes nothing, so the list isn't loaded again. Without any output the code
        // may still have been accepted: the list is loaded again, but the text stays in the field
        // for another try.
        if (output && failed) return toastFailure(output);
        platform::notify(couponsChangedNotify);
        if (!output) return ui::toast("没有收到结果，请看看优惠券是否已在列表中");
        code_->setText("");
        ui::toast("添加成功");
    };
    LXAddCouponCommand().startAddCouponWith(code_->text().trimmed(),
                                            {forStudent(added), busy(this)});
}
