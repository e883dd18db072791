/*
 * Builds the panel that asks whether similar goods in the cart shall be replaced. reloadView
 * throws away the old panel and stacks a heading, a scrolling list of the groups and two buttons,
 * so dataArray has to be filled before it is called. Taps on the buttons reach the caller through
 * onEvent.
 */
#include "app/views/LXReplaceView.h"

#include <algorithm>

#include "app/views/PlainLook.h"
#include "app/views/ValueText.h"
#include "platform/core/Callback.h"
#include "platform/view/controls/Button.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"

namespace {

constexpr double margin = 15;
constexpr double headingHeight = 50;
constexpr double buttonHeight = 49;

} // namespace

LXReplaceView::LXReplaceView(const QRectF& frame) : View(frame) {
    setBackgroundColor(ui::rgb(0, 0, 0, 0.4));
}

void LXReplaceView::reloadView() {
    removeAllSubviews();
    auto* panel = add<ui::View>(bounds());
    panel->setBackgroundColor(Qt::white);
    plain::addText(panel, {0, 0, width(), headingHeight}, "购物车中已有相似商品，是否替换？", 15,
                   artwork::ink, ui::Alignment::Center);

    auto* list = panel->add<ui::ScrollView>();
    double bottom = 0;
    for (const auto& group : dataArray) bottom = addGroup(list, group, bottom);
    // The list is as high as its rows, up to 60% of the view. In a view 600 high, one group of two
    // goods takes 30 + 2 * 64 = 158; with six goods it would need 414, gets 360 and scrolls.
    list->setFrame(0, headingHeight, width(), std::min(bottom, height() * 0.6));
    list->setContentSize({width(), bottom});

    // The height comes first, because setBottom and the buttons below are placed by it.
    panel->setHeight(list->bottom() + buttonHeight);
    panel->setBottom(height());
    addButton(panel, "取消", Event::Cancel);
    addButton(panel, "确定替换", Event::Replace);
}

// Returns where the next group begins, which after the last group is the height of the content.
double LXReplaceView::addGroup(ui::View* list, const Group& group, double top) {
    const double room = width() - 2 * margin;
    auto* band = plain::addFill(list, {0, top, width(), 30}, artwork::fieldGray);
    plain::addText(band, {margin, 0, room, band->height()}, group.title, 12, artwork::gray);
    top = band->bottom();
    for (const auto& goods : group.data) {
        plain::addText(list, {margin, top + 10, room, 22}, goods.name, 15, artwork::ink);
        plain::addText(list, {margin, top + 34, room, 20}, "现价: " + plain::priceText(goods.price),
                       13, artwork::priceRed);
        top += 64;
    }
    return top;
}

void LXReplaceView::addButton(ui::View* panel, const QString& title, Event event) {
    const bool replaces = event == Event::Replace;
    auto* button = panel->add<ui::Button>(
        QRectF(replaces ? width() / 2 : 0, panel->height() - buttonHeight, width() / 2,
               buttonHeight),
        title, ui::systemFont(16), replaces ? QColor(Qt::white) : artwork::ink);
    button->setBackgroundColor(replaces ? artwork::blue : artwork::pageGray);
    // onEvent is read at the tap, so it may also be set after reloadView.
    button->onTap = [this, event] { call(onEvent, event); };
}
