/*
 * Lists the student's orders as cards, a page at a time, filtered by the tab above. list_ requests
 * the rows through command_ and fills the table, while this class supplies cells and heights.
 * Changes take three paths: a state notice edits the one row, a general change notice loads again,
 * and a ledger change just redraws. The height is worked out apart from the drawing, so
 * cardHeight() and OrderCell::fill() have to agree.
 */
#include "shop/LXOrderListViewController.h"

#include <algorithm>

#include "app/routes/ShopRoutes.h"
#include "shop/Ledger.h"
#include "shop/ShopLook.h"
#include "ui/LXHeadSelectView.h"

using namespace shop;

namespace {

constexpr double tabsHeight = 44;
constexpr double lineHeight = 40; // of the number, each goods and the sum
constexpr double actionsHeight = 48;

// Two lines are added for the number and the sum. An order of two goods with buttons takes 40 * 4
// + 48 = 208, and without buttons 160.
double cardHeight(const LXOrderFatherData& order) {
    return lineHeight * double(order.goods.size() + 2) +
           (orders::hasActions(order.state) ? actionsHeight : 0);
}

class OrderCell : public ui::TableCell {
public:
    OrderCell() {
        // See-through, so the gap above the white card shows what is behind the table.
        setBackgroundColor(Qt::transparent);
        setHighlightColor(Qt::transparent);
        card_->setBackgroundColor(Qt::white);
    }

    /// Returns the strip for the order's buttons.
    ui::View* fill(const LXOrderFatherData& order) {
        // The cell is reused, so whatever the previous order left has to go first. That includes
        // the strip returned last time, so its pointer is good until the next fill.
        card_->removeAllSubviews();
        card_->setFrame(0, gap, ui::screenWidth(), cardHeight(order));
        double y = 0;
        const auto addPair = [&](const QString& left, double size, const QColor& color,
                                 const QString& right, const QColor& rightColor) {
            const double split = card_->width() - margin - 70;
            addText(card_, {margin, y, split - margin, lineHeight}, left, size, color);
            addText(card_, {split, y, 70, lineHeight}, right, 13, rightColor, ui::Alignment::Right);
            y += lineHeight;
        };
        addPair("订单号:" + order.ordersn, 13, artwork::darkGray,
                orders::stateText({order.ordersn, order.state}), orders::stateColor(order.state));
        addLine(card_, y);
        for (const auto& goods : order.goods)
            addPair(goods.name, 15, artwork::ink, priceText(goods.price), artwork::darkGray);
        addText(card_, {margin, y, card_->width() - 2 * margin, lineHeight}, {}, 14)
            ->setStyledText(sum(QString("共%1件商品，合计：").arg(order.goods.size()),
                                priceText(order.price, "¥")));
        y += lineHeight;
        if (orders::hasActions(order.state)) addLine(card_, y);
        // What is left of the card: 48 high when the state has actions, otherwise 0.
        return card_->add<ui::View>(QRectF(0, y, card_->width(), card_->height() - y));
    }

private:
    ui::View* card_ = content()->add<ui::View>();
};

} // namespace

void LXOrderListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("我的订单");
    table_ = addFilling<LXRefreshTableView>(view(), tabsHeight);
    table_->setSeparators(false);
    tabs_ = view()->add<LXHeadSelectView>(QRectF(0, 0, view()->width(), tabsHeight));
    tabs_->setBackgroundColor(Qt::white);
    tabs_->setItems({"全部", "已付款", "待付款"});
    // Reads list_, which is created further down, so no tab may be selected from code before that.
    tabs_->selectBlock = [this](int) { list_->restart(); };

    // The tab's index goes to the command as the filter, so the order of the titles above matters.
    // States that come in with a page are passed on to the shared order code before the rows are
    // shown.
    list_.emplace(
        table_, command_.input.psize,
        [this](bool refresh, auto done) {
            command_.getOrderListWith(tabs_->selectIndex(), refresh, done);
        },
        [this](auto& output) {
            showLinkInBar(this, output.list.h5url.name, output.list.h5url.url);
            for (const auto& order : output.list.list) orders::heard(order.ordersn, order.state);
            return output.list.list;
        });
    list_->emptyTips = Tips{"您还没有相关订单", "", {}};
    table_->setDataSource(this);
    table_->setDelegate(this);

    platform::observe(this, orders::stateNotify,
                      [this](const orders::Order& order) { showState(order); });
    platform::observe(this, orders::changedNotify, [this] { loadAgain(); });
    // The rows themselves haven't changed, so drawing them again is enough and no request is made.
    ledger::changed.connect(this, [this] { table_->reload(); });
}

ui::TableCell* LXOrderListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    const auto& order = list_->rows[path.row];
    auto* cell = table.dequeue<OrderCell>("order");
    orders::showActions(cell->fill(order), this,
                        {order.ordersn, order.state, order.order_id, order.price});
    return cell;
}

double LXOrderListViewController::heightForRow(ui::TableView&, ui::IndexPath path) {
    // The same gap by which fill() moves the card down; without it the card's lower end would be
    // cut off or covered.
    return gap + cardHeight(list_->rows[path.row]);
}

void LXOrderListViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    pushView(screens::make(routes::OrderDetail{list_->rows[path.row].order_id}));
}

/// Changes the row in place, as the student may have scrolled far.
void LXOrderListViewController::showState(const orders::Order& changed) {
    const auto row = std::ranges::find(list_->rows, changed.ordersn, &LXOrderFatherData::ordersn);
    // The order may be on a page that isn't loaded yet or under another tab.
    if (row == list_->rows.end()) return;
    row->state = changed.state;
    const int wanted = tabs_->selectIndex();
    // A tab's index is also the state that it shows, and 0 takes every state but Deleted. Under
    // the third tab wanted is 2, so an order that changes to any other state leaves the list,
    // while under the first it stays with its new state.
    if (changed.state == orders::Deleted || (wanted != 0 && wanted != changed.state)) {
        list_->rows.erase(row);
        // The command does the paging, so it has to hear that a row is gone.
        command_.rowLeft();
    }
    // Later pages may still hold orders, so an emptied table asks the service again.
    if (list_->rows.isEmpty()) list_->refresh();
    else table_->reload();
}
