/*
 * Shows the cart with one bar that serves two modes: ordering and, while editing, removing. Each
 * mode has its own set of ids: leftOut_ names what is not to be ordered, toRemove_ what is to be
 * deleted. isPicked() and pick() hide that difference from the rest. A change of rows, mode or
 * picks ends in showCart(), which works out the total, the titles and the boxes afresh, so none of
 * these is stored.
 */
#include "shop/LXShoppingCartViewController.h"

#include <algorithm>

#include "api/shop/LXShopCartDelCommand.h"
#include "app/Failure.h"
#include "app/Links.h"
#include "app/Waiting.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Text.h"
#include "shop/ShopLook.h"

using namespace shop;

namespace {

constexpr double cartRowHeight = 78;
constexpr double boxWidth = 50;

ui::Button* addBox(ui::View* parent, const QRectF& frame, const QString& title = {}) {
    auto* box = parent->add<ui::Button>(frame, title, ui::systemFont(14), artwork::ink);
    box->setImage(ui::Image::named("shop_unpicked"));
    box->setImage(ui::Image::named("shop_picked"), ui::Button::Selected);
    box->setImage(ui::Image::named("shop_unpickable"), ui::Button::Disabled);
    return box;
}

ui::StyledText priceOf(const LXShopCartData& goods) {
    // Goods that can't be bought show the reason in place of a price; state 1 means that the
    // student has the course already.
    if (!goods.canBeBought()) {
        return {goods.state == 1 ? "您已购买该课程" : "课程无法购买或已下架", ui::systemFont(13),
                artwork::gray};
    }
    // An old price is there only for reduced goods. It decides both the caption and whether the
    // struck-through amount follows.
    const bool isReduced = !platform::isBlank(goods.oprice);
    ui::StyledText text(isReduced ? "活动价 " : "现价 ", ui::systemFont(12), artwork::gray);
    text.append(priceText(goods.price), {.font = ui::systemFont(16), .color = artwork::priceRed});
    if (isReduced) text.append("   ").append("￥" + goods.oprice, {.struckThrough = true});
    return text;
}

class CartCell : public ui::TableCell {
public:
    void fill(const LXShopCartData& goods) {
        name_->setText(goods.name);
        // The colour is set either way, because a reused cell may still be grey from other goods.
        name_->setTextColor(goods.canBeBought() ? artwork::ink : artwork::gray);
        price_->setStyledText(priceOf(goods));
    }

    // Public, as the page sets its state and its tap for the goods in the row.
    ui::Button* box = addBox(content(), {0, 0, boxWidth, cartRowHeight});

private:
    // Has to stay above the labels: members are initialised in the order of declaration, and both
    // labels use this width.
    double room_ = ui::screenWidth() - boxWidth - margin;
    ui::Label* name_ = addText(content(), {boxWidth, 15, room_, 22}, {}, 15);
    ui::Label* price_ = addText(content(), {boxWidth, 41, room_, 24}, {}, 12);
};

} // namespace

void LXShoppingCartViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("购物车");
    loadsEachTime = true; // the screens behind it order and add
    edit_ = newBarItem("编辑", [this] { toggleEditing(); });
    setRightItems({edit_});

    table_ = addFilling<LXRefreshTableView>(view(), 0, barHeight);
    table_->setRowHeight(cartRowHeight);
    table_->setSeparators(true, boxWidth, artwork::lineGray);
    addBar();
    // The cart comes in one piece, so the flag for refreshing or continuing is ignored.
    list_.emplace(
        table_, 0, [](bool, auto done) { LXShopCartGetCommand().getShopCartWith(done); },
        [this](auto& output) {
            // Kept until order() passes it on to the order form.
            consultation_ = output.messageData.url;
            courseurl_ = output.res["courseurl"].toString();
            return output.cartArray;
        });
    list_->emptyTips = Tips::of(Tips::EmptyCart);
    list_->onEmptyTips = [this] { openLink(courseurl_, this); };
    list_->onRows = [this](int) { showCart(); };
    table_->setDataSource(this);
    table_->setDelegate(this);
    platform::observe(this, routes::cartChangedNotify, [this] { loadAgain(); });
    // With no rows yet this hides the bar and the edit button until the cart has loaded. It reads
    // list_, so it has to come after the list is created.
    showCart();
}

void LXShoppingCartViewController::addBar() {
    bar_ = addBottomBar(view());
    all_ = addBox(bar_, {margin, 0, 62, barHeight}, "全选");
    all_->setContentAlignment(ui::Alignment::Left);
    all_->setTitleInsets({8, 0, 0, 0});
    all_->onTap = [this] { pick(list_->rows, !all_->isSelected()); };
    proceed_ = addFilled(bar_, {bar_->width() - 105, 0, 105, barHeight}, {}, [this] {
        if (isEditing_) removePicked();
        else order();
    });
    total_ =
        addText(bar_, {all_->right(), 0, proceed_->x() - all_->right() - gap, barHeight}, {}, 14);
}

void LXShoppingCartViewController::showCart() {
    const auto& rows = list_->rows;
    // The edit button is hidden for an empty cart, so the page would otherwise be stuck in editing
    // when goods are added later.
    if (rows.isEmpty()) isEditing_ = false;
    const auto goods = picked();
    edit_->setHidden(rows.isEmpty());
    edit_->setTitle(isEditing_ ? "完成" : "编辑");
    bar_->setHidden(rows.isEmpty());
    // Goods that can't be picked don't count. Of three rows with one unavailable, picking the
    // other two turns the box on. If nothing can be picked it stays off, because an empty choice
    // is ruled out first.
    all_->setSelected(!goods.isEmpty() && std::ranges::all_of(rows, [this](const auto& row) {
        return isPicked(row) || !canPick(row);
    }));
    total_->setStyledText(sum("合计：", amountText(totalOf(goods), goods)));
    // While editing, the picked goods are those to be removed, and their sum would mislead.
    total_->setHidden(isEditing_);
    proceed_->setTitle(QString(isEditing_ ? "删除(%1)" : "去结算(%1)").arg(goods.size()));
    proceed_->setEnabled(!goods.isEmpty());
    table_->reload();
}

ui::TableCell* LXShoppingCartViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    // A copy, because the box's handler keeps the goods while the rows may be replaced. Whether
    // they are picked is looked up at the tap, not when the cell was filled.
    const auto goods = list_->rows[path.row];
    auto* cell = table.dequeue<CartCell>("goods");
    cell->fill(goods);
    cell->box->setEnabled(canPick(goods));
    cell->box->setSelected(isPicked(goods));
    cell->box->onTap = [this, goods] { pick({goods}, !isPicked(goods)); };
    return cell;
}

void LXShoppingCartViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    const auto goods = list_->rows[path.row];
    if (isEditing_) return pick({goods}, !isPicked(goods));
    pushView(screens::make(routes::CourseDetail{goods.good_id}));
}

void LXShoppingCartViewController::toggleEditing() {
    isEditing_ = !isEditing_;
    // Each round of editing starts with nothing marked. leftOut_ isn't touched, so the choice for
    // ordering is the same after editing.
    toRemove_.clear();
    showCart();
}

bool LXShoppingCartViewController::isPicked(const LXShopCartData& goods) const {
    if (isEditing_) return toRemove_.contains(goods.good_id);
    // Goods are picked unless they were left out, so newly added ones are part of the order
    // without any entry. Those that can't be picked are excluded even if no one left them out.
    return canPick(goods) && !leftOut_.contains(goods.good_id);
}

void LXShoppingCartViewController::pick(const QList<LXShopCartData>& goods, bool picked) {
    auto& ids = isEditing_ ? toRemove_ : leftOut_;
    for (const auto& item : goods) {
        ids.remove(item.good_id);
        // The sets have opposite meanings. While editing, picking adds the id to toRemove_; when
        // ordering, unpicking adds it to leftOut_. In the other two cases taking the id out above
        // was enough.
        if (picked == isEditing_) ids.insert(item.good_id);
    }
    showCart();
}

QList<LXShopCartData> LXShoppingCartViewController::picked() const {
    auto goods = list_->rows;
    goods.removeIf([this](const auto& item) { return !isPicked(item); });
    return goods;
}

void LXShoppingCartViewController::order() {
    pushView(screens::make(
        routes::OrderForm{.goodsArray = picked(), .h5url = consultation_, .parentVC = this}));
}

void LXShoppingCartViewController::removePicked() {
    // The ids are copied when the request starts, as the marks may change before the answer. The
    // page is held as well, so the notices go out even if it has been left.
    const auto removed = [this, page = shared_from_this(), ids = toRemove_](auto* output,
                                                                            bool failed) {
        // Sent on failure too, since the cart may have changed although the answer was lost. This
        // page hears it as well and loads again.
        platform::notify(routes::cartChangedNotify);
        if (failed) return toastFailure(output);
        // Takes the goods out at once, without waiting for that load.
        list_->rows.removeIf([&](const auto& goods) { return ids.contains(goods.good_id); });
        showCart();
        // Comes after the removal, because the notice carries the goods that remain.
        platform::notify(routes::cartDeleteNotify, list_->rows);
    };
    // The ids come from the rows and not from toRemove_, which may still hold goods that a newer
    // load no longer has.
    LXShopCartDelCommand().startDelShopWithGids(idsOf(picked()), {forStudent(removed), busy(this)});
}
